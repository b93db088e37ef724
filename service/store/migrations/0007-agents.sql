create table agent (
  number integer primary key,
  account_id integer not null references account on delete cascade,
  id text not null,
  record text not null,
  unique (account_id, id)
) strict;
