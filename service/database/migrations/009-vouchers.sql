-- Decks of Nimbrel Hand that the service has approved: the character owns all their cards.
create table vouchers (
  id text primary key,
  character text not null references characters on delete cascade,
  deck text not null,
  at bigint not null
);
