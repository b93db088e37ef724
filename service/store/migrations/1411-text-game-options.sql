-- JSON: the options that the game was started with, so that a resumed game can be started again alike
alter table text_game add column chosen text not null default '{}';

-- Puzzles whose solution the user has been shown. Apart from the results, which a reset deletes.
create table revealed_puzzle (
  account_id integer not null references account on delete cascade,
  title text not null,
  primary key (account_id, title)
) strict;
