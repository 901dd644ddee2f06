-- A relay that does not say in time that it lives has lost its rooms. Nothing here outlives a crash, so it is not logged.
create unlogged table relays (
  id text primary key,
  url text not null,
  until timestamptz not null,
  players integer not null default 0
);

create unlogged table rooms (
  name text primary key,
  relay text not null references relays on delete cascade
);
create index rooms_of_relay on rooms (relay);
