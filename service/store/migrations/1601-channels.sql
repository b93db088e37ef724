-- An account's link to one messenger. Times are epoch milliseconds.
create table channel (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  kind text not null,
  character_id integer references character on delete set null,
  -- What the messenger calls the bound chat; null while nothing is bound
  address text unique,
  -- The bound party as the messenger shows it
  peer text not null default '',
  is_lapsed integer not null default 0,
  is_paused integer not null default 0,
  -- Both null until the user has chosen
  splits integer,
  speaks integer,
  received integer not null default 0,
  sent integer not null default 0,
  exchanged_at integer not null default 0,
  forwarded_at integer not null default 0,
  last_error text not null default '',
  unique (account_id, kind)
) strict;
create index channel_by_character on channel (character_id);

create table channel_event (
  id integer primary key autoincrement,
  channel_id integer not null references channel on delete cascade,
  kind text not null,
  is_ok integer not null,
  reason text not null,
  who text not null,
  detail text not null,
  at integer not null
) strict;
create index channel_event_by_channel on channel_event (channel_id, id);

-- The messenger stand-in's own books. A chat's address is the hash of the secret in its page's address.
create table messenger_chat (
  address text primary key,
  account_id integer not null references account on delete cascade,
  kind text not null
) strict;
create index messenger_chat_by_account on messenger_chat (account_id);

create table messenger_line (
  id integer primary key autoincrement,
  address text not null references messenger_chat on delete cascade,
  is_own integer not null,
  text text not null,
  -- The file of a spoken line
  sound text
) strict;
create index messenger_line_by_chat on messenger_line (address, id);
