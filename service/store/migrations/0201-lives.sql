create table life (
  account_id integer not null references account on delete cascade,
  character_id text not null,
  -- The whole simulated life as JSON; only the simulation reads into it
  state text not null,
  is_enabled integer not null default 1,
  is_paused integer not null default 0,
  -- The last day that was lived, as 2026-12-26
  lived_until text not null,
  primary key (account_id, character_id)
) strict, without rowid;

create table star_receipt (
  account_id integer not null references account on delete cascade,
  biz_key text not null,
  primary key (account_id, biz_key)
) strict, without rowid;

-- How close a character feels to the user; grows with what they do together.
create table bond (
  account_id integer not null references account on delete cascade,
  character_id text not null,
  affinity real not null default 0,
  highest real not null default 0,
  primary key (account_id, character_id)
) strict, without rowid;

create table bond_step (
  account_id integer not null,
  character_id text not null,
  ts integer not null,
  affinity real not null,
  foreign key (account_id, character_id) references bond on delete cascade
) strict;
create index bond_step_by_character on bond_step (account_id, character_id, ts);
