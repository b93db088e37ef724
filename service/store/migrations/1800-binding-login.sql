-- The login that bound the messenger, which ends with it. Null for bindings from before this was kept.
alter table channel add column login_id text references login on delete set null;
create index channel_by_login on channel (login_id);
