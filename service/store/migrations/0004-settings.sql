create table app_settings (
  account_id integer primary key references account on delete cascade,
  record text not null
) strict;
