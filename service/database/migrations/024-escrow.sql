-- Duels for a piece of gear that were lost. The winner may claim one piece for each.
create table falls (
  loser text not null references characters on delete cascade,
  winner text not null references characters on delete cascade,
  at bigint not null,
  primary key (loser, winner)
);

-- Claimed pieces, until the winner collects them. Then they go back.
create table held_pieces (
  id text primary key,
  owner text not null references characters on delete cascade,
  winner text references characters on delete set null,
  item json not null,
  until bigint not null
);
create index held_pieces_by_time on held_pieces (until);
