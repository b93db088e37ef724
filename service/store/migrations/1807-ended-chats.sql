-- The places of the messages in its chat, as a JSON list: another device may still hold them, and must not hand them to a
-- character that is made anew with the same key.
alter table ended_character add column messages text not null default '[]';
