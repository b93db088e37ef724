-- A clearing, reset or deletion that has begun. One that is found here at a start was killed, and is finished.
create table open_erasure (
  account_id integer primary key references account on delete cascade,
  kind text not null check (kind in ('clear', 'reset', 'wipe', 'delete'))
) strict;
