-- A character's tier goes with the character, so that a new one of the same name doesn't inherit it.
create table character_tier (
  character_id integer not null references character on delete cascade,
  -- A skill's slug, or "agent_" and an agent's id: a skill and an agent of one name share their character row
  character_key text not null,
  tier text not null,
  primary key (character_id, character_key)
) strict, without rowid;
insert or ignore into character_tier
  select character.id, character_key, tier from context_tier join character using (account_id)
  where character_key in (key, 'agent_' || key);

create table default_tier (
  account_id integer primary key references account on delete cascade,
  tier text not null
) strict, without rowid;
insert into default_tier select account_id, tier from context_tier where character_key = '';

drop table context_tier;
