-- The shared book about the user consists of the facts marked as shared and of the notes below.
alter table chat_fact add column is_shared integer not null default 1;

create table user_note (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  -- 'manual' or 'legacy_shared'
  source_type text not null,
  content text not null,
  written_at integer not null
) strict;
create index user_note_by_account on user_note (account_id);

-- A row means that the user has paused the automatic memory.
create table memory_pause (
  account_id integer primary key references account on delete cascade
) strict, without rowid;

-- A character without a row may write.
create table memory_access (
  character_id integer primary key references character on delete cascade,
  level text not null
) strict, without rowid;

-- When a line entered a character's memory text. A line without a row is as old as the character.
create table memory_line (
  character_id integer not null references character on delete cascade,
  digest text not null,
  written_at integer not null,
  primary key (character_id, digest)
) strict, without rowid;
