-- A relay that does not renew its row in time loses its rooms. Nothing here needs to survive a crash, so it
-- is not logged.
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
