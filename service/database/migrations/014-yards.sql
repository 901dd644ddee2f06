-- What players have put before their houses, as everybody sees it who comes by.
create table yards (
  character text not null references characters on delete cascade,
  town integer not null,
  building integer not null,
  -- Two may own the same house: others see the yard of whoever furnished theirs first.
  since bigint not null,
  pieces jsonb not null,
  primary key (character, town, building)
);
create index yards_of_town on yards (town, building, since);
