-- A life that came with the first start is never charged for.
alter table life add column is_free integer not null default 0;

-- What the rules have decided and the model has yet to put into the character's words.
create table life_draft (
  character_id integer not null references character on delete cascade,
  -- 'world', or a day as 2026-12-26
  subject text not null,
  primary key (character_id, subject)
) strict;
