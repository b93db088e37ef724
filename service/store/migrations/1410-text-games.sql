create table text_game (
  id text primary key,
  account_id integer not null references account on delete cascade,
  character_id integer not null references character on delete cascade,
  game text not null,
  -- JSON. The state holds the solution and never leaves the service.
  state text not null,
  messages text not null,
  moves integer not null,
  spent real not null,
  is_finished integer not null,
  played_at integer not null
) strict;
create index text_game_by_account on text_game (account_id, played_at);
create index text_game_by_character on text_game (character_id);

create table text_game_result (
  id integer primary key autoincrement,
  account_id integer not null references account on delete cascade,
  character_id integer references character on delete set null,
  game text not null,
  is_won integer not null,
  title text not null,
  review text not null,
  -- Questions, paragraphs, steps or years, by game
  turns integer not null,
  ended_at integer not null
) strict;
create index text_game_result_by_account on text_game_result (account_id, ended_at);
create index text_game_result_by_character on text_game_result (character_id);
