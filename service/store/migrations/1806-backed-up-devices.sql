-- The devices that a member has backed up on `saved_day`, with a space between their names: each holds chats of its own.
alter table backup_plan add column saved_devices text not null default '';
