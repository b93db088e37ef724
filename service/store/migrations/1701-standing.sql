-- Free income by day: the starter gift, rewards and prizes. What two devices both gave counts once after a restore.
create table gift (
  account_id integer not null references account on delete cascade,
  currency text not null check (currency in ('credits', 'stars')),
  -- The ledger's note, without its numbers
  subject text not null,
  day text not null,
  amount real not null,
  primary key (account_id, currency, subject, day)
) strict, without rowid;
insert into gift select id, 'credits', '新用户礼包', date(created_at / 1000, 'unixepoch', 'localtime'), 500 from account;
insert into gift select id, 'stars', '新用户礼包', date(created_at / 1000, 'unixepoch', 'localtime'), 300 from account;

-- What the balances here include of another device's purchases and spending, as of that device's backup.
create table adopted_share (
  account_id integer not null references account on delete cascade,
  origin text not null,
  saved_at integer not null,
  -- JSON: an amount for each balance
  amounts text not null,
  primary key (account_id, origin)
) strict, without rowid;

-- A card that went into another one keeps its row, so that no backup brings it back unused.
alter table chat_card add column is_merged integer not null default 0;
-- Starting a card moves its expiry; this stays, and identifies the card on another device.
alter table chat_card add column first_expires_at integer not null default 0;
update chat_card set first_expires_at = expires_at;
