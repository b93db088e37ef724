create table feedback (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  type text not null,
  content text not null,
  contact text not null,
  -- Null until customer service has answered
  reply text,
  is_reply_seen integer not null default 0,
  created_at integer not null
) strict;
create index feedback_by_account on feedback (account_id, id);
