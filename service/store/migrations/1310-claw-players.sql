create table claw_player (
  account_id integer not null references account (id) on delete cascade,
  activity_id text not null references activity (id),
  coins integer not null check (coins >= 0),
  plays integer not null,
  wins integer not null,
  fragments integer not null,
  -- Plays since the last fragments were won
  dry_spell integer not null,
  -- The index of the prize that the next play is for; null until it is drawn
  target integer,
  -- The target of the play that is paid for but not claimed yet
  outstanding integer,
  primary key (account_id, activity_id)
) strict;
create index claw_player_by_activity on claw_player (activity_id);
