create table proactive_account (
  account_id integer primary key references account on delete cascade,
  is_enabled integer not null,
  is_silent_at_night integer not null
) strict;

create table proactive_character (
  character_id integer primary key references character on delete cascade,
  is_enabled integer not null default 0,
  is_blocked integer not null default 0,
  -- The last local days that were paid for and planned, as "2026-03-07"
  paid_day text not null default '',
  planned_day text not null default ''
) strict;

create table weekly_task (
  id integer primary key autoincrement,
  character_id integer not null references character on delete cascade,
  -- JSON; 0 is Monday
  days text not null,
  time text not null,
  content text not null,
  reason text not null,
  next_at integer not null
) strict;
create index weekly_task_by_character on weekly_task (character_id);

-- Each single message that a character is to send or has sent by itself. Times are epoch milliseconds.
create table planned_message (
  id integer primary key autoincrement,
  character_id integer not null references character on delete cascade,
  weekly_task_id integer references weekly_task on delete cascade,
  kind text not null check (kind in ('user', 'weekly', 'chat', 'reunion', 'idle')),
  due_at integer not null,
  content text not null,
  reason text not null,
  status text not null default 'pending' check (status in ('pending', 'sent', 'cancelled', 'skipped')),
  sent_at integer,
  is_collected integer not null default 0
) strict;
create index planned_message_by_character on planned_message (character_id, due_at);
create index planned_message_by_weekly_task on planned_message (weekly_task_id);
create index pending_message on planned_message (due_at) where status = 'pending';
