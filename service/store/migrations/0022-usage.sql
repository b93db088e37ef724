create table usage (
  account_id integer not null references account on delete cascade,
  kind text not null,
  -- The local day, as 2026-03-07.
  day text not null,
  count real not null,
  primary key (account_id, kind, day)
) strict, without rowid;
