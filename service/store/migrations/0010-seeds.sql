-- The first-start seeds that have run in this data folder.
create table seed (name text primary key) strict, without rowid;
