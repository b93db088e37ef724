-- The sample conversations of the first user, which the statistics don't count
alter table chat_message add column is_seeded integer not null default 0;
