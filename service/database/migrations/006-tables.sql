-- Gold at card tables. The relay that runs the table writes what is paid back; if that relay is gone, all of
-- it is.
create table stakes (
  id text primary key,
  character text not null references characters on delete cascade,
  gold bigint not null check (gold > 0),
  relay text,
  pays bigint check (pays >= 0),
  at bigint not null
);
create index stakes_of_character on stakes (character);

-- A season is a month. Only games between registered accounts count.
create table ratings (
  season integer not null,
  game text not null,
  character text not null references characters on delete cascade,
  rating integer not null default 1500,
  wins integer not null default 0,
  losses integer not null default 0,
  primary key (season, game, character)
);
create index board_of_season on ratings (season, game, rating desc);

create table matches (
  season integer not null,
  game text not null,
  winner text not null,
  loser text not null,
  at bigint not null
);
create index matches_of_pair on matches (season, game, winner, loser);
