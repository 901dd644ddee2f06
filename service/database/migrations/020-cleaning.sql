-- Places are limited for each character whose game has sent their state.
alter table kept_places add column state_by text not null default '';
create index places_by_sender on kept_places (state_by, at desc);

-- When a player was last sent to the room: rooms that nobody entered are given back.
alter table rooms add column at timestamptz not null default now();

-- Until now it was the time of the sign-in. Devices must not expire for that.
update devices set seen_at = extract(epoch from now()) * 1000;
create index devices_by_age on devices (seen_at);
