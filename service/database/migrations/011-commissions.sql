-- Pieces that players order from other players. The service holds the pay.
create table commissions (
  id text primary key,
  character text not null references characters on delete cascade,
  region text not null,
  -- If a crafter was named and has been deleted since, only the poster sees the commission.
  named boolean not null,
  crafter text references characters on delete set null,
  recipe text not null,
  quality integer not null,
  pay bigint not null check (pay > 0),
  ends bigint not null
);
create index commissions_of_region on commissions (region, ends);
