-- Guilds of players, and what they own together.
create table guilds (
  id text primary key,
  name text not null,
  key text not null,
  tag text not null,
  arms json not null,
  words text not null default '',
  gold bigint not null default 0 check (gold >= 0),
  -- Pieces that each rank may take from the vault in a day.
  grants integer[] not null,
  since bigint not null,
  named_at bigint not null
);
create unique index guild_name on guilds (key);
create unique index guild_tag on guilds (tag);

create table guild_members (
  character text primary key references characters on delete cascade,
  guild text not null references guilds on delete cascade,
  -- 0 leads the guild.
  rank integer not null,
  no bigint generated always as identity,
  -- Pieces taken from the vault on the day `taken_on`, counted from 1970.
  taken integer not null default 0,
  taken_on integer not null default 0
);
create index members_of_guild on guild_members (guild, rank, no);

-- Invitations, and requests to join.
create table guild_wishes (
  guild text not null references guilds on delete cascade,
  character text not null references characters on delete cascade,
  by_guild boolean not null,
  at bigint not null,
  primary key (guild, character)
);
create index wishes_of_character on guild_wishes (character);

create table guild_pieces (
  id text primary key,
  guild text not null references guilds on delete cascade,
  item json not null,
  giver text not null,
  no bigint generated always as identity
);
create index pieces_of_guild on guild_pieces (guild, no);

-- Materials by the member who brought them: members may take back their own.
create table guild_materials (
  guild text not null references guilds on delete cascade,
  material integer not null,
  giver text not null,
  count integer not null check (count >= 0),
  primary key (guild, material, giver)
);

-- Guilds that hold the Charter of a town, by the town's map id, and when they were last paid for it.
create table charters (
  seat integer primary key,
  guild text not null references guilds on delete cascade,
  paid_at bigint not null
);
create unique index charter_of_guild on charters (guild);

create table battles (
  id text primary key,
  seat integer not null,
  town text not null,
  attacker text not null references guilds on delete cascade,
  defender text not null references guilds on delete cascade,
  begins bigint not null,
  ends bigint not null,
  -- Whether the attackers have won; null until it is over.
  taken boolean
);
create index battles_of_seat on battles (seat, ends desc);
create index battles_under_way on battles (ends) where taken is null;

create table battle_fighters (
  battle text not null references battles on delete cascade,
  character text not null references characters on delete cascade,
  attacks boolean not null,
  came_at bigint not null,
  down boolean not null default false,
  felled integer not null default 0,
  primary key (battle, character)
);

-- Weeks of the Royal Tourney that were paid out. `champion` is null if nobody won enough.
create table tourneys (
  week integer not null,
  seat integer not null,
  champion text,
  primary key (week, seat)
);

-- Merit that characters earned for the classic guilds, by week. Only high ranks may win a chair with it.
create table merits (
  week integer not null,
  guild text not null,
  character text not null references characters on delete cascade,
  merit integer not null,
  is_high boolean not null,
  primary key (week, guild, character)
);
