-- When somebody other than the user last posted, liked or commented in the moments feed.
create table moment_news (
  account_id integer primary key references account on delete cascade,
  at integer not null
) strict;
