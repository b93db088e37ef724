-- Earlier calls name no account, so nobody may be shown them.
delete from model_call;
alter table model_call add column account_id integer references account on delete cascade;
create index model_call_by_account on model_call (account_id, id);
