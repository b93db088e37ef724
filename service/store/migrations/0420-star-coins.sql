create table star_wallet (
  account_id integer primary key references account on delete cascade,
  balance integer not null default 0 check (balance >= 0),
  -- Sent in group red packets, and not yet received by any member
  in_packets integer not null default 0 check (in_packets >= 0)
) strict;

create table star_entry (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  amount integer not null,
  type text not null,
  note text not null,
  created_at integer not null
) strict;
create index star_entry_by_account on star_entry (account_id, id);

-- Sent to one character, whose card has not been opened yet.
create table star_owed (
  character_id integer primary key references character on delete cascade,
  amount integer not null check (amount >= 0)
) strict;

-- The gifts, meals and coins that a character has received.
create table present (
  id integer primary key autoincrement,
  character_id integer not null references character on delete cascade,
  -- Set for an item of the gift shop
  gift_id text,
  description text not null,
  created_at integer not null
) strict;
create index present_by_character on present (character_id, id);
