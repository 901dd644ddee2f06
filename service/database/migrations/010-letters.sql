-- Letters between characters. Whoever wrote one may be gone before it is read.
create table letters (
  id text primary key,
  reader text not null references characters on delete cascade,
  -- The writer's account, for the limits, and the name that stands under the letter.
  writer text not null,
  name text not null,
  subject text not null,
  body text not null,
  at bigint not null,
  read boolean not null default false
);
create index letters_of_reader on letters (reader, at desc);
create index letters_of_writer on letters (writer, at desc);
