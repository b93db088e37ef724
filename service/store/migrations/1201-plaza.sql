create table plaza_role (
  id integer primary key autoincrement,
  -- The id that the publisher chose, and by which clients know the role
  public_id text not null unique,
  -- Null for the roles of the first start, whose authors have no account
  account_id integer references account on delete cascade,
  author text not null,
  creator_name text not null,
  review_status text not null,
  review_reason text not null,
  download_count integer not null,
  like_count integer not null,
  -- What a download counts for in the popularity order, and the count times that
  weight real not null,
  heat real not null,
  -- Name, tags and author in lower case
  search_text text not null,
  created_at integer not null,
  -- JSON: what the list shows, and the reviewed data file
  listing text not null,
  data text not null
) strict;
create index plaza_role_by_account on plaza_role (account_id);
create index plaza_role_by_author on plaza_role (author);
create index plaza_role_by_creator_name on plaza_role (creator_name);
-- These two hold the search text, so that a search never reads the wide rows
create index plaza_role_by_heat on plaza_role (review_status, heat, id, search_text);
create index plaza_role_by_age on plaza_role (review_status, created_at, id, search_text);

create table plaza_download (
  account_id integer not null references account on delete cascade,
  role_id integer not null references plaza_role on delete cascade,
  primary key (account_id, role_id)
) strict;
create index plaza_download_by_role on plaza_download (role_id);

-- The trial lines of the last day on which the account tried the role
create table plaza_trial (
  account_id integer not null references account on delete cascade,
  role_id integer not null references plaza_role on delete cascade,
  day text not null,
  lines integer not null,
  primary key (account_id, role_id)
) strict;
create index plaza_trial_by_role on plaza_trial (role_id);

create table plaza_report (
  account_id integer not null references account on delete cascade,
  role_id integer not null references plaza_role on delete cascade,
  reason text not null,
  created_at integer not null,
  primary key (account_id, role_id)
) strict;
create index plaza_report_by_role on plaza_report (role_id);
