-- The client holds a private chat itself. Its messages come here by import, under the client's own times.
alter table chat_message add column is_imported integer not null default 0;

-- The last weather that the user's device reported
create table user_weather (
  account_id integer primary key references account on delete cascade,
  -- JSON
  record text not null
) strict;
