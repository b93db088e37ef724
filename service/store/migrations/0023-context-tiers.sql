create table context_tier (
  account_id integer not null references account on delete cascade,
  -- A skill's slug, "agent_" and an agent's id, or empty for the account's default.
  character_key text not null,
  tier text not null,
  primary key (account_id, character_key)
) strict, without rowid;
