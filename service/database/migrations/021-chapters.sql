-- The recovery codes before the newest ones: who types one of them reads that there are newer ones.
alter table accounts add column replaced_codes text[] not null default '{}';

-- Since when a character belongs to a classic guild, in real time. Chairs are for members of some days.
create table chapter_members (
  character text not null references characters on delete cascade,
  guild text not null,
  since bigint not null,
  primary key (character, guild)
);
-- A week begins on Sunday, 18:00 UTC; week 0 began 90 hours after the Unix epoch.
insert into chapter_members
  select character, guild, min(week) * 604800000::bigint + 324000000 from merits group by character, guild;

-- When a fighter fell, and whether the battle paid Honours. Past battles count as paid.
alter table battle_fighters add column fell_at bigint;
alter table battles add column paid boolean not null default false;
update battles set paid = true where taken is not null;
