-- The share of the balances that this data folder is adding to now. Each start of the service begins another, so that a
-- folder and its copy, which may both be used from then on, never count under one name.
create table balance_branch (
  account_id integer primary key references account on delete cascade,
  id text not null,
  -- When a backup last held it
  saved_at integer not null default 0,
  -- The newest cloud file of the standing that this folder has written
  standing text not null default ''
) strict;
