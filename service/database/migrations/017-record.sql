-- What an account's card tells: since when it has a name of its own, and what its characters have earned by their crafts.
alter table accounts add column registered_at bigint;
update accounts set registered_at = since where not guest;
alter table characters add column silver bigint not null default 0;
