-- When a fighter's game has last asked for the battle.
alter table battle_fighters add column seen_at bigint not null default 0;
