-- Shown in the account's record: when it was registered, and the silver that its characters earned by crafts.
alter table accounts add column registered_at bigint;
update accounts set registered_at = since where not guest;
alter table characters add column silver bigint not null default 0;
