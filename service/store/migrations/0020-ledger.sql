alter table credit_entry add column category text not null default 'other';
alter table credit_entry add column role text;
alter table credit_entry add column is_refund integer not null default 0;

update credit_entry set category = 'chat', is_refund = amount > 0 where note in ('主聊', '主聊退回');
update credit_entry set category = 'life' where note like '%的生活' or note like '%的生活档案';

-- A refund is no income.
drop index income;
create index income on credit_entry (account_id, amount) where amount > 0 and is_refund = 0;

-- Prices taken for work that is still running. What a process leaves here when it dies is refunded.
create table open_charge (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  price real not null,
  category text not null,
  note text not null,
  role text,
  process_id integer not null,
  created_at integer not null
) strict;
