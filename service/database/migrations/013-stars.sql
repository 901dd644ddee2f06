-- Stars that renown has lit in a character's Firmament, the birthsign first.
alter table characters add column stars text[] not null default '{}';
