-- Lives and bonds named their character by its key; now they reference its row and are deleted with it.
insert or ignore into character (account_id, key, created_at, updated_at)
  select account_id, character_id, unixepoch() * 1000, unixepoch() * 1000
  from (select account_id, character_id from life union select account_id, character_id from bond);

create table new_life (
  character_id integer primary key references character on delete cascade,
  -- The whole simulated life as JSON; only the simulation reads into it
  state text not null,
  is_enabled integer not null default 1,
  is_paused integer not null default 0,
  -- The last day that was lived, as 2026-12-26
  lived_until text not null
) strict;
insert into new_life
  select character.id, state, is_enabled, is_paused, lived_until
  from life join character on character.account_id = life.account_id and key = life.character_id;
drop table life;
alter table new_life rename to life;

-- How close a character feels to the user; grows with what they do together.
create table new_bond (
  character_id integer primary key references character on delete cascade,
  affinity real not null default 0,
  highest real not null default 0
) strict;
insert into new_bond
  select character.id, affinity, highest
  from bond join character on character.account_id = bond.account_id and key = bond.character_id;
drop table bond;
alter table new_bond rename to bond;

create table new_bond_step (
  character_id integer not null references bond on delete cascade,
  ts integer not null,
  affinity real not null
) strict;
insert into new_bond_step
  select character.id, ts, affinity
  from bond_step join character on character.account_id = bond_step.account_id and key = bond_step.character_id;
drop table bond_step;
alter table new_bond_step rename to bond_step;
create index bond_step_by_character on bond_step (character_id, ts);
