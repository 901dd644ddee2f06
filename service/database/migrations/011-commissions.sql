-- Pieces that players ask other players to make; their pay lies with the boards meanwhile.
create table commissions (
  id text primary key,
  character text not null references characters on delete cascade,
  region text not null,
  -- Whoever shall make it. Of somebody who was named and is gone only the poster hears.
  named boolean not null,
  crafter text references characters on delete set null,
  recipe text not null,
  quality integer not null,
  pay bigint not null check (pay > 0),
  ends bigint not null
);
create index commissions_of_region on commissions (region, ends);
