create table reply (
  id text primary key,
  status integer not null,
  headers text not null,
  body blob not null,
  expires_at integer not null
) strict;
create index reply_by_end on reply (expires_at);
