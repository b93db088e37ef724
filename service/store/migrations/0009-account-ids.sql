-- With autoincrement, the id of a deleted account is never given to another.
create table new_account (
  id integer primary key autoincrement,
  phone text unique,
  email text unique collate nocase,
  password text,
  nickname text not null default '',
  -- The invitation code typed at the registration.
  invited_with text not null default '',
  credits real not null default 0,
  created_at integer not null
) strict;
insert into new_account select id, phone, email, password, nickname, invited_with, credits, created_at from account;
drop table account;
alter table new_account rename to account;
