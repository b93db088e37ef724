create table recent_sticker (
  account_id integer not null references account on delete cascade,
  pack_id text not null,
  sticker_id text not null,
  used_at integer not null,
  primary key (account_id, pack_id, sticker_id)
) strict;
