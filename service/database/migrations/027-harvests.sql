-- Who has gathered where, until the ground is proven.
create table diggers (
  ground integer not null,
  account text not null references accounts on delete cascade,
  primary key (ground, account)
);
-- Map pixels whose precious ore everybody finds.
create table proven_ground (ground integer primary key);
-- How often an account has gathered on a day of the world.
create table harvests (
  account text not null references accounts on delete cascade,
  day integer not null,
  kind text not null,
  count integer not null,
  primary key (account, day, kind)
);
