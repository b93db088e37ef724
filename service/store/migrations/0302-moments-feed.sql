create table moment_switch (
  character_id integer primary key references character on delete cascade,
  -- On by the user's choice, and so charged for
  is_enabled integer not null default 0,
  -- On from the first start, at no charge. Apart from is_enabled, so that a restore can't turn it into a paid one.
  is_free integer not null default 0,
  paused_by text not null default '' check (paused_by in ('', 'user', 'credits')),
  -- The last local days that were paid for and planned, as "2026-03-07"
  paid_day text not null default '',
  planned_day text not null default '',
  cover text not null default '',
  -- When the user last looked at this character's moments
  visited_at integer not null default 0
) strict;

-- In posts and comments, a character_id of null means the user. Times are epoch milliseconds.
create table moment_post (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  character_id integer references character on delete cascade,
  content text not null,
  -- A character's post: the happening it tells of. The user's: what a vision model saw in its first picture.
  topic text not null default '',
  -- JSON list of addresses
  pictures text not null default '[]',
  is_private integer not null default 0,
  is_pinned integer not null default 0,
  is_liked_by_user integer not null default 0,
  created_at integer not null
) strict;
create index moment_post_in_feed on moment_post (account_id, is_pinned, created_at, id, character_id);
create index moment_post_by_author on moment_post (character_id, account_id, is_pinned, created_at);

create table moment_audience (
  post_id integer not null references moment_post on delete cascade,
  character_id integer not null references character on delete cascade,
  role text not null check (role in ('blocked', 'mentioned')),
  primary key (post_id, character_id)
) strict, without rowid;
create index moment_audience_by_character on moment_audience (character_id);

create table moment_like (
  post_id integer not null references moment_post on delete cascade,
  character_id integer not null references character on delete cascade,
  primary key (post_id, character_id)
) strict, without rowid;
create index moment_like_by_character on moment_like (character_id);

create table moment_comment (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  post_id integer not null references moment_post on delete cascade,
  character_id integer references character on delete cascade,
  -- The comment or reply that it answers
  parent_id integer references moment_comment on delete set null,
  content text not null,
  created_at integer not null
) strict;
create index moment_comment_by_account on moment_comment (account_id);
create index moment_comment_by_post on moment_comment (post_id);
create index moment_comment_by_character on moment_comment (character_id);
create index moment_comment_by_parent on moment_comment (parent_id);

-- A character looked at the user's moments.
create table moment_visit (
  character_id integer not null references character on delete cascade,
  created_at integer not null,
  primary key (character_id, created_at)
) strict, without rowid;

-- What a character still has to do. A row goes in the transaction that stores its result.
create table moment_task (
  id integer primary key autoincrement,
  character_id integer not null references character on delete cascade,
  kind text not null check (kind in ('post', 'picture', 'react', 'answer', 'visit')),
  post_id integer references moment_post on delete cascade,
  comment_id integer references moment_comment on delete cascade,
  due_at integer not null
) strict;
create index moment_task_by_character on moment_task (character_id);
create index moment_task_by_post on moment_task (post_id);
create index moment_task_by_comment on moment_task (comment_id);
