-- Titles that an account holds, and the one that it wears.
alter table accounts
  add column titles text[] not null default '{}',
  add column title text;
create index titled_accounts on accounts (id) where titles <> '{}';
