create table failure (
  id integer primary key,
  -- Null when nobody was logged in.
  account_id integer references account on delete cascade,
  at integer not null,
  source text not null,
  message text not null,
  stack text not null
) strict;

create table model_call (
  id integer primary key,
  at integer not null,
  purpose text not null,
  model text not null,
  milliseconds integer not null,
  input_tokens integer not null,
  cached_tokens integer not null,
  output_tokens integer not null,
  error text not null
) strict;
