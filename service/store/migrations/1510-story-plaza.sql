-- A story on the shelves of the plaza. Every account sees it.
create table story_upload (
  id text primary key,
  -- Null for those that come with the service
  account_id integer references account on delete cascade,
  -- JSON: everything but the text
  details text not null,
  content text not null,
  created_at integer not null
) strict;
create index story_upload_by_account on story_upload (account_id);
