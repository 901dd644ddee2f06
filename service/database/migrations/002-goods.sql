create table trades (
  id text primary key,
  at bigint not null,
  one text not null,
  other text not null,
  state text not null check (state in ('waiting', 'committed', 'cancelled')),
  -- The side that agreed first, and to what.
  agreed text,
  gives json,
  gets json
);
create index trades_by_age on trades (at);

create table listings (
  id text primary key,
  character text not null references characters on delete cascade,
  region text not null,
  map bigint not null,
  item json not null,
  view text not null,
  family text not null,
  price bigint not null check (price > 0),
  at bigint not null
);
create index listings_of_region on listings (region, view, at);
create index listings_of_character on listings (character);

-- Gold from sales, until it is collected in the region.
create table held_gold (
  character text not null references characters on delete cascade,
  region text not null,
  gold bigint not null check (gold >= 0),
  primary key (character, region)
);
