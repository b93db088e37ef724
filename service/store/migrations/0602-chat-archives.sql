create table chat_archive (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  -- Of the messages, so that a conversation is not archived twice
  digest text not null,
  title text not null,
  source text not null,
  assistant_name text not null,
  message_count integer not null,
  created_at integer,
  imported_at integer not null,
  -- A long conversation is written in many transactions, and shown only after the last
  is_complete integer not null default 0
) strict;
create index chat_archive_by_account on chat_archive (account_id, digest);

create table chat_archive_page (
  archive_id integer not null references chat_archive on delete cascade,
  page integer not null,
  -- A hundred messages as JSON
  messages text not null,
  primary key (archive_id, page)
) strict;
