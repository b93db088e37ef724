-- A ban ends at `expires_at`, or earlier by an appeal.
create table chat_ban (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  began_at integer not null,
  expires_at integer not null,
  appealed_at integer
) strict;
create index chat_ban_by_account on chat_ban (account_id, began_at);

create table safety_report (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  content text not null,
  reason text not null,
  created_at integer not null
) strict;
create index safety_report_by_account on safety_report (account_id);

create table consent (
  account_id integer not null references account on delete cascade,
  item_key text not null,
  item_version text not null,
  signed_at integer not null,
  choice text not null,
  user_id text not null,
  device_id text not null,
  primary key (account_id, item_key, item_version, signed_at)
) strict;
