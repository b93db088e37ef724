create table backup_plan (
  account_id integer primary key references account on delete cascade,
  is_member integer not null default 0,
  -- The local day of a member's last backup, as 2026-03-07
  saved_day text,
  -- Derived from a recovery code that was issued before the first backup, which then locks the backup key with it
  pending_recovery_key text
) strict;

-- The rows that an account was opened with: a backup from another device replaces those that are still untouched
create table seeded_row (
  account_id integer not null references account on delete cascade,
  table_name text not null,
  -- The values of the primary key, as JSON
  row_key text not null,
  digest text not null,
  character_id integer references character on delete cascade,
  primary key (account_id, table_name, row_key)
) strict, without rowid;
create index seeded_row_by_character on seeded_row (character_id);

-- The ids that restored rows were given here, so that a second restore finds them again
create table restored_id (
  account_id integer not null references account on delete cascade,
  origin text not null,
  table_name text not null,
  archived_id any not null,
  local_id any not null,
  primary key (account_id, origin, table_name, archived_id)
) strict, without rowid;
