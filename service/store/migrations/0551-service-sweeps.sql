-- The last time that an account's leftover paid services were closed.
create table service_sweep (
  account_id integer primary key references account on delete cascade,
  -- What was closed and when, as JSON
  record text not null
) strict, without rowid;
