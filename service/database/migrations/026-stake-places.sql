-- Where the table stands, so that a player can be told where gold waits.
alter table stakes add column place text not null default '';
