-- Decks of Nimbrel Hand that the realm knows to be somebody's own.
create table vouchers (
  id text primary key,
  character text not null references characters on delete cascade,
  deck text not null,
  at bigint not null
);
