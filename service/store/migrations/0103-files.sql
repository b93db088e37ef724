-- Every file of an account. Its bytes lie in files/accounts/<account_id>/<id>.
create table file (
  account_id integer not null references account on delete cascade,
  id text not null,
  -- Null for a file that belongs to no character
  character_id integer references character on delete cascade,
  -- What it is for, as its feature names it: 'avatar', 'generated' …
  purpose text not null,
  -- The media type
  type text not null,
  size integer not null,
  -- Whatever the feature notes about it, as JSON
  details text,
  created_at integer not null,
  primary key (account_id, id)
) strict, without rowid;
create index file_by_purpose on file (account_id, purpose, character_id, created_at);
create index file_by_character on file (character_id);

-- Files whose row is gone, also by a cascade, and whose bytes are still to be deleted from the disk.
create table removed_file (
  owner integer not null,
  id text not null
) strict;
create trigger file_removed after delete on file begin
  insert into removed_file values (old.account_id, old.id);
end;

-- Type and size follow when the bytes are moved: see store/characters/legacyPictures.ts
insert or ignore into character (account_id, key, created_at, updated_at)
  select account_id, character_id, created_at, created_at from picture;
insert into file
  select picture.account_id, picture.id, character.id, kind, '', 0, seen, picture.created_at
  from picture join character on character.account_id = picture.account_id and key = picture.character_id;
drop table picture;
