-- Machines on which an account was signed in. Only their digests are stored.
create table machines (
  account text not null references accounts on delete cascade,
  machine text not null,
  seen_at bigint not null,
  primary key (account, machine)
);

-- Names one creation of a character, so that trying again does not make a second one.
alter table characters add column attempt text;
