create table profile (
  account_id integer primary key references account on delete cascade,
  gender text not null default '',
  avatar text not null default '',
  bio text not null default '',
  age integer,
  birthday text not null default ''
) strict;
