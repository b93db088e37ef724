create table story (
  id text primary key,
  account_id integer not null references account on delete cascade,
  -- JSON: everything but the transcript
  book text not null,
  updated_at integer not null,
  -- Orders the list. Only ever grows within an account, also when the clock stands still
  read_order integer not null
) strict;
create index story_by_account on story (account_id, read_order);

create table story_turn (
  id integer primary key autoincrement,
  story_id text not null references story on delete cascade,
  position integer not null,
  role text not null,
  name text not null,
  text text not null,
  inner_voice text not null
) strict;
create unique index story_turn_by_story on story_turn (story_id, position);

-- How a story stood before one of its turns.
create table story_checkpoint (
  id integer primary key autoincrement,
  story_id text not null references story on delete cascade,
  -- The length of the transcript at that time
  position integer not null,
  opens_chapter integer not null,
  -- JSON
  snapshot text not null
) strict;
create index story_checkpoint_by_story on story_checkpoint (story_id, position);

create table story_memento (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  book_title text not null,
  chapter integer not null,
  name text not null,
  excerpt text not null,
  era text not null,
  place text not null
) strict;
create unique index story_memento_by_account on story_memento (account_id, book_title, chapter);
