-- Whether the user deleted just this character, not all of them with a reset.
alter table ended_character add column is_alone integer not null default 0;
