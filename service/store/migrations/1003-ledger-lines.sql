-- An account's entries are numbered without gaps, so that any page of the ledger is found without counting rows.
alter table credit_entry add column line integer not null default 0;
update credit_entry set line = numbered.line
  from (select id, row_number() over (partition by account_id order by id) as line from credit_entry) as numbered
  where numbered.id = credit_entry.id;
create index credit_entry_by_line on credit_entry (account_id, line);
