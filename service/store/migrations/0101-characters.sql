create table skill (
  id integer primary key,
  account_id integer not null references account on delete cascade,
  slug text not null,
  name text not null default '',
  gender text not null default '',
  age integer,
  avatar text not null default '',
  -- Both as JSON, kept with members that this service doesn't know
  profile text not null default '{}',
  voice text,
  impression text not null default '',
  temperature real,
  style_tags text not null default '',
  boundaries text not null default '',
  image_sharing text not null default 'passive',
  persona text not null default '',
  memory text not null default '',
  signature text not null default '',
  official integer not null default 0,
  -- Null until the user has chosen
  auto_read integer,
  -- Microseconds, as in chat_message: what the user has seen, and what is merged into the memory
  read_until integer not null default 0,
  extracted_until integer not null default 0,
  created_at integer not null,
  updated_at integer not null,
  unique (account_id, slug)
) strict;

create table chat_message (
  skill_id integer not null references skill on delete cascade,
  -- Epoch microseconds; no two messages of a conversation share them
  at integer not null,
  role text not null check (role in ('user', 'assistant')),
  content text not null,
  -- The other members of the message as JSON
  more text,
  primary key (skill_id, at)
) strict, without rowid;

-- One turn of the user: written, charged and answered once, however often it is sent.
create table chat_turn (
  skill_id integer not null references skill on delete cascade,
  client_msg_id text not null,
  -- The user's message
  at integer not null,
  price real not null,
  search integer not null,
  -- Null while the character is still writing
  answer text,
  primary key (skill_id, client_msg_id)
) strict, without rowid;
create index open_turn on chat_turn (skill_id, at) where answer is null;

-- What the user has told a character about themselves, with the message that told it.
create table chat_fact (
  skill_id integer not null references skill on delete cascade,
  at integer not null,
  kind text not null,
  value text not null,
  -- When a plan comes true, in epoch milliseconds
  due integer,
  primary key (skill_id, kind, value)
) strict, without rowid;
create index chat_fact_by_message on chat_fact (skill_id, at);

-- Pictures of characters, whether skills or agents; the file bears the id as its name.
create table picture (
  id text primary key,
  account_id integer not null references account on delete cascade,
  character_id text not null,
  kind text not null check (kind in ('avatar', 'portrait', 'uploaded', 'generated')),
  -- What an engine saw in it, as JSON
  seen text,
  created_at integer not null
) strict, without rowid;
create index picture_by_character on picture (account_id, character_id, kind, created_at);
