-- State of dungeons and houses when the last player left, for players who were there.
create table kept_places (
  room text primary key,
  seen_by text[] not null,
  state json not null,
  at bigint not null
);
create index kept_places_by_age on kept_places (at);
