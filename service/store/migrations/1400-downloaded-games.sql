create table downloaded_game (
  account_id integer not null references account on delete cascade,
  game_id text not null,
  -- The catalogue's entry as JSON, so that the game is still listed while the catalogue can't be reached
  entry text not null,
  page text not null,
  primary key (account_id, game_id)
) strict;
