-- Gifts that are given once go to a person, not to an account. Numbers and addresses stand here as keyed digests, which
-- outlive their accounts.
create table known_contact (
  digest text primary key
) strict, without rowid;

-- What a deleted account had claimed and may not claim again: the rows of `source`, as JSON arrays
create table former_claim (
  digest text not null references known_contact on delete cascade,
  source text not null,
  claim text not null,
  primary key (digest, source, claim)
) strict, without rowid;
