create table account (
  id integer primary key,
  phone text unique,
  email text unique collate nocase,
  password text,
  nickname text not null default '',
  -- The invitation code typed at the registration.
  invited_with text not null default '',
  credits real not null default 0,
  created_at integer not null
) strict;

-- `id` is the digest of what the cookie holds, so that this file alone opens no login.
create table login (
  id text primary key,
  account_id integer not null references account on delete cascade,
  remembered integer not null,
  created_at integer not null,
  expires_at integer not null
) strict, without rowid;
create index login_by_account on login (account_id);

create table credit_entry (
  id integer primary key,
  account_id integer not null references account on delete cascade,
  amount real not null,
  balance real not null,
  note text not null,
  created_at integer not null
) strict;
create index credit_entry_by_account on credit_entry (account_id, created_at);

create table secret (
  name text primary key,
  value text not null
) strict;
