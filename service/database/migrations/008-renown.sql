-- Renown of a character, and how much of it was earned in the current hour.
alter table characters
  add column renown integer not null default 0,
  add column renown_hour integer not null default 0,
  add column renown_earned integer not null default 0,
  -- Arena champions beaten and bouts won, read from its saves.
  add column champions integer not null default 0,
  add column bouts_won integer not null default 0;
create index hall_of_arena on characters (champions desc, bouts_won desc) where champions > 0;
