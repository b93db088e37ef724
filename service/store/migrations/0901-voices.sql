-- Designed and cloned voices
create table voice (
  id text primary key,
  -- Null for the voices that come with the service
  account_id integer references account on delete cascade,
  type text not null check (type in ('voice_design', 'clone')),
  name text not null,
  intro text not null,
  -- What the speech engines need, as JSON; null until a clone is ready
  sound text,
  -- Why a clone failed
  error text,
  is_listed integer not null default 1,
  download_count integer not null default 0,
  created_at integer not null
) strict;
create index voice_by_account on voice (account_id);
