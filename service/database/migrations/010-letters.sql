-- Letters between characters. The writer may be deleted before a letter is read.
create table letters (
  id text primary key,
  reader text not null references characters on delete cascade,
  -- The writer's account, for the limits, and the name under the letter.
  writer text not null,
  name text not null,
  subject text not null,
  body text not null,
  at bigint not null,
  read boolean not null default false
);
create index letters_of_reader on letters (reader, at desc);
create index letters_of_writer on letters (writer, at desc);
