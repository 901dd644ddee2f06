-- Buy orders. The service holds the gold for all pieces.
create table orders (
  id text primary key,
  character text not null references characters on delete cascade,
  region text not null,
  map bigint not null,
  -- One piece of the kind, to show and to compare with.
  item json not null,
  family text not null,
  count integer not null check (count >= 0),
  price bigint not null check (price > 0),
  at bigint not null
);
create index orders_of_region on orders (region, at);

create table auctions (
  id text primary key,
  character text not null references characters on delete cascade,
  region text not null,
  map bigint not null,
  item json not null,
  family text not null,
  least bigint not null check (least > 0),
  bid bigint,
  bidder text references characters on delete set null,
  ends bigint not null
);
create index auctions_of_region on auctions (region, ends);
