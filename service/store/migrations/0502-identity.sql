create table identity (
  account_id integer primary key references account on delete cascade,
  masked_name text not null,
  masked_number text not null,
  -- Only for minors: when they come of age, in epoch milliseconds
  adult_at integer,
  verified_at integer not null
) strict;
