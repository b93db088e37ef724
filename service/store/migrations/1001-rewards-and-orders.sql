-- One row for each local date on which the account checked in.
create table checkin (
  account_id integer not null references account on delete cascade,
  day text not null,
  streak integer not null,
  reward integer not null,
  is_repair integer not null,
  primary key (account_id, day)
) strict, without rowid;

create table newcomer_claim (
  account_id integer not null references account on delete cascade,
  day text not null,
  primary key (account_id, day)
) strict, without rowid;

create table invite_code (
  account_id integer primary key references account on delete cascade,
  code text not null unique
) strict;

-- Belongs to the inviter and outlives the invitee's account, so it holds only a masked name.
create table invitation (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  invitee text not null,
  created_at integer not null
) strict;
create index invitation_by_account on invitation (account_id, id);

-- Codes are worth credits, so only their digests are kept.
create table redeem_code (
  digest text primary key,
  credits integer not null check (credits > 0),
  used_at integer
) strict, without rowid;

create table payment_order (
  order_no text primary key,
  account_id integer not null references account on delete cascade,
  cents integer not null check (cents > 0),
  credits integer not null,
  status text not null check (status in ('pending', 'paid', 'cancelled')),
  created_at integer not null,
  paid_at integer
) strict;
create index payment_order_by_account on payment_order (account_id, created_at);
