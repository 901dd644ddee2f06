-- Things that players have put into the yards of their houses. Everybody can see them.
create table yards (
  character text not null references characters on delete cascade,
  town integer not null,
  building integer not null,
  -- Two players may own the same house: others see the yard of the one who furnished it first.
  since bigint not null,
  pieces jsonb not null,
  primary key (character, town, building)
);
create index yards_of_town on yards (town, building, since);
