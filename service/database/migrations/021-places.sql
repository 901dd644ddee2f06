-- A place has one state for each group of players who were there together.
alter table kept_places drop constraint kept_places_pkey;
alter table kept_places add column id text;
update kept_places set id = room;
alter table kept_places alter column id set not null, add primary key (id);
create index kept_places_by_room on kept_places (room);
