create table backups (
  account text not null references accounts on delete cascade,
  -- The character's life and the slot, so that the same save on two computers has one backup.
  key text not null,
  info json not null,
  at bigint not null,
  body bytea not null,
  primary key (account, key)
);
alter table backups alter column body set storage external;
