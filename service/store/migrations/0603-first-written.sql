-- When a note was first written. It tells the note apart also after a change of its text.
alter table user_note add column first_written_at integer not null default 0;
update user_note set first_written_at = written_at;
