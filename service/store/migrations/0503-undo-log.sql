-- A restore that is still being written. One that is found here at a start was killed, and is undone.
create table open_restore (
  account_id integer primary key references account on delete cascade
) strict;

-- How to undo one transaction of a restore, as JSON
create table undo_entry (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  steps text not null
) strict;
create index undo_entry_by_account on undo_entry (account_id, id);
