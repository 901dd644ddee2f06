-- Players' reports about other players. They stay if the writer is deleted.
create table reports (
  id text primary key,
  writer text not null,
  about text not null references characters on delete cascade,
  words text not null,
  at bigint not null
);
create index reports_of_writer on reports (writer, at desc);
