-- How dungeons and houses were left by the last ones in them, for those who were there.
create table kept_places (
  room text primary key,
  seen_by text[] not null,
  state json not null,
  at bigint not null
);
create index kept_places_by_age on kept_places (at);
