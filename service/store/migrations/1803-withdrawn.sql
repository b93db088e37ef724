-- What the user has taken off the public shelves: roles, stories and voices, by their random public ids. A restore must
-- not publish them again.
create table withdrawn (
  account_id integer not null references account on delete cascade,
  id text not null,
  primary key (account_id, id)
) strict, without rowid;
