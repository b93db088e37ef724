create table activity (
  id text primary key,
  type text not null,
  status text not null,
  starts_at integer,
  ends_at integer,
  -- JSON: texts, pictures, rules and prizes
  record text not null
) strict;

create table activity_participant (
  activity_id text not null references activity (id),
  account_id integer not null references account (id) on delete cascade,
  primary key (account_id, activity_id)
) strict;
create index activity_participant_by_activity on activity_participant (activity_id);

-- What can be done or claimed only so often a day: sign-ins, daily tasks, holiday gifts
create table activity_claim (
  account_id integer not null references account (id) on delete cascade,
  subject text not null,
  day text not null,
  count integer not null,
  primary key (account_id, subject, day)
) strict;

create table activity_draw (
  id integer primary key autoincrement,
  account_id integer not null references account (id) on delete cascade,
  activity_id text not null references activity (id),
  prize_type text not null,
  prize_name text not null,
  amount real not null,
  is_guaranteed integer not null,
  created_at integer not null
) strict;
create index activity_draw_by_account on activity_draw (account_id, activity_id, id);
create index activity_draw_by_activity on activity_draw (activity_id);

create table activity_submission (
  id integer primary key autoincrement,
  account_id integer not null references account (id) on delete cascade,
  activity_id text not null references activity (id),
  text text not null,
  -- The id of a file of this account, or empty
  screenshot text not null,
  platform text not null,
  link text not null,
  metric_value real not null,
  status text not null default 'pending',
  reward real not null default 0,
  reject_reason text not null default '',
  day text not null
) strict;
create index activity_submission_by_account on activity_submission (account_id, activity_id);
create index activity_submission_by_activity on activity_submission (activity_id);

-- The right to upload one screenshot; an account has one at a time
create table activity_upload (
  account_id integer primary key references account (id) on delete cascade,
  object_key text not null unique,
  expires_at integer not null,
  screenshot text
) strict;

create table mall_goods (
  id integer primary key autoincrement,
  type text not null,
  name text not null,
  emoji text not null,
  description text not null,
  cost real not null,
  -- Null for unlimited
  stock integer check (stock >= 0),
  -- Days of a chat card, or the number of star coins
  amount integer not null,
  shelf_days integer not null
) strict;

create table chat_card (
  id integer primary key autoincrement,
  account_id integer not null references account (id) on delete cascade,
  source text not null,
  unit text not null check (unit in ('hours', 'days')),
  length_ms integer not null,
  scopes text not null,
  expires_at integer not null,
  started_at integer,
  is_end_told integer not null default 0
) strict;
create index chat_card_by_account on chat_card (account_id, expires_at);
