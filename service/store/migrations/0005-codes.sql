create table code (
  id integer primary key,
  -- A phone number or an e-mail address.
  target text not null,
  digest text not null,
  wrong_tries integer not null default 0,
  state text not null default 'fresh',
  sent_at integer not null
) strict;
create index code_by_target on code (target, id);

-- The number that the carrier's stand-in has given to a browser.
create table sim (
  id text primary key,
  phone text not null unique
) strict, without rowid;
