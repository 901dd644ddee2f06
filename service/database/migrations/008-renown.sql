-- What a character is known for, and how much of it came in the present hour.
alter table characters
  add column renown integer not null default 0,
  add column renown_hour integer not null default 0,
  add column renown_earned integer not null default 0,
  -- Champions of the arena that it has beaten, and bouts that it has won there, as its saves tell.
  add column champions integer not null default 0,
  add column bouts_won integer not null default 0;
create index hall_of_arena on characters (champions desc, bouts_won desc) where champions > 0;
