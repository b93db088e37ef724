-- Null for requests without a login.
alter table reply add column account_id integer references account on delete cascade;
create index reply_by_account on reply (account_id);
