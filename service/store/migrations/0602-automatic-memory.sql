-- The turns from which a model has yet to take memories.
create table unread_turn (
  character_id integer primary key references character on delete cascade,
  -- The first of them, in microseconds as in chat_message; without a meaning when `count` is 0
  since integer not null,
  count integer not null,
  -- Turns that no call to the model has used up yet
  allowance integer not null,
  last_at integer not null,
  failures integer not null default 0,
  retry_at integer not null default 0
) strict, without rowid;

-- What the user has deleted or taken back, as hashes of its pairs of characters, so that it can be known again but not read.
create table forgotten_memory (
  account_id integer not null references account on delete cascade,
  traces text not null,
  forgotten_at integer not null,
  primary key (account_id, traces)
) strict, without rowid;

-- Old memories in fewer words, for prompts. It holds only while all that it covers is still there.
create table memory_gist (
  character_id integer primary key references character on delete cascade,
  content text not null,
  -- The digests of the lines, separated by spaces
  covered text not null
) strict, without rowid;
