-- The characters that the user has deleted, each with the last days that its services were paid for, as 2026-03-07. A
-- restore may bring one back, and must neither switch these on again nor charge such a day twice.
create table ended_character (
  account_id integer not null references account on delete cascade,
  -- Of the character's key, so that nothing readable outlives a deletion
  digest text not null,
  lived_until text not null,
  moments_paid text not null,
  proactive_paid text not null,
  primary key (account_id, digest)
) strict, without rowid;
