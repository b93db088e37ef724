-- One row for each character, skill or agent. Whatever belongs to a character references this row and goes with it.
create table character (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  -- The slug of a skill or the id of an agent
  key text not null,
  memory text not null default '',
  -- Null until the user has chosen
  auto_read integer,
  -- Microseconds, as in chat_message: what the user has seen, and what is merged into the memory
  read_until integer not null default 0,
  extracted_until integer not null default 0,
  created_at integer not null,
  updated_at integer not null,
  unique (account_id, key)
) strict;
insert into character
  select id, account_id, slug, memory, auto_read, read_until, extracted_until, created_at, updated_at from skill;
-- An agent record under a skill's slug describes that skill, and shares its row
insert or ignore into character (account_id, key, created_at, updated_at)
  select account_id, id, unixepoch() * 1000, unixepoch() * 1000 from agent order by number;

create table new_skill (
  character_id integer primary key references character on delete cascade,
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
  signature text not null default '',
  official integer not null default 0
) strict;
insert into new_skill
  select id, name, gender, age, avatar, profile, voice, impression, temperature, style_tags, boundaries, image_sharing,
    persona, signature, official
  from skill;
drop table skill;
alter table new_skill rename to skill;

create table new_agent (
  character_id integer primary key references character on delete cascade,
  -- JSON, exactly as the client saved it
  record text not null
) strict;
insert into new_agent
  select character.id, record from agent join character on character.account_id = agent.account_id and key = agent.id;
drop table agent;
alter table new_agent rename to agent;

create table new_chat_message (
  character_id integer not null references character on delete cascade,
  -- Epoch microseconds; no two messages of a conversation share them
  at integer not null,
  role text not null check (role in ('user', 'assistant')),
  content text not null,
  -- The other members of the message as JSON
  more text,
  -- Written outside any request of the client, which therefore has to fetch it
  is_pushed integer not null default 0,
  primary key (character_id, at)
) strict, without rowid;
insert into new_chat_message select skill_id, at, role, content, more, 0 from chat_message;
drop table chat_message;
alter table new_chat_message rename to chat_message;
create index pushed_message on chat_message (character_id, at) where is_pushed;

-- One turn of the user: written, charged and answered once, however often it is sent.
create table new_chat_turn (
  character_id integer not null references character on delete cascade,
  client_msg_id text not null,
  -- The user's message
  at integer not null,
  price real not null,
  search integer not null,
  -- Null while the character is still writing
  answer text,
  primary key (character_id, client_msg_id)
) strict, without rowid;
insert into new_chat_turn select skill_id, client_msg_id, at, price, search, answer from chat_turn;
drop table chat_turn;
alter table new_chat_turn rename to chat_turn;
create index open_turn on chat_turn (character_id, at) where answer is null;

-- What the user has told a character about themselves, with the time of the message that told it.
create table new_chat_fact (
  character_id integer not null references character on delete cascade,
  at integer not null,
  kind text not null,
  value text not null,
  -- When a plan comes true, in epoch milliseconds
  due integer,
  primary key (character_id, kind, value)
) strict, without rowid;
insert into new_chat_fact select skill_id, at, kind, value, due from chat_fact;
drop table chat_fact;
alter table new_chat_fact rename to chat_fact;
create index chat_fact_by_message on chat_fact (character_id, at);
