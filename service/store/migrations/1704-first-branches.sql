-- Accounts from before there were branches have one without a name: their backups name it after the data folder.
insert or ignore into balance_branch (account_id, id) select id, '' from account;

create trigger account_opened after insert on account begin
  insert into balance_branch (account_id, id) values (new.id, lower(hex(randomblob(8))));
end;
