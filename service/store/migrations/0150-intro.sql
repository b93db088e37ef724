-- The first meeting with a character: a row means that it has been played or skipped.
create table intro (
  character_id integer primary key references character on delete cascade,
  score integer not null,
  skipped integer not null,
  played_at integer not null
) strict, without rowid;
