-- `name` and `template` are what searches and filters compare. Until now all prices were in gold.
alter table listings
  add column currency text not null default 'gold',
  add column name text not null default '',
  add column template integer not null default 0;
alter table orders
  add column currency text not null default 'gold',
  add column name text not null default '',
  add column template integer not null default 0,
  -- The lowest quality, and the lowest condition in percent.
  add column quality integer not null default 0,
  add column condition integer not null default 0;
alter table auctions
  add column currency text not null default 'gold',
  add column name text not null default '',
  add column template integer not null default 0;
update listings set name = lower(item->>'name'), template = (item->>'templateIndex')::int;
update auctions set name = lower(item->>'name'), template = (item->>'templateIndex')::int;
update orders set name = lower(item->>'name'), template = (item->>'templateIndex')::int,
  quality = coalesce((item->'made'->>'quality')::int, 0),
  condition = coalesce(floor(100 * (item->>'currentCondition')::float8 / nullif((item->>'maxCondition')::float8, 0)), 0);

-- Why a deal came that the player did not request.
alter table deals add column note json;

-- Everything that hangs on the boards. `price` is the highest bid of an auction, or its least price.
create view market_rows as
  select id, 'piece' as kind, view, region, character, map, item, family, name, template, currency, price, at,
    null::integer as count, 0 as quality, 0 as condition, false as bid, null as bidder, null::bigint as ends
  from listings
  union all
  select id, 'order', 'orders', region, character, map, item, family, name, template, currency, price, at,
    count, quality, condition, false, null, null
  from orders where count > 0
  union all
  select id, 'auction', 'auctions', region, character, map, item, family, name, template, currency,
    coalesce(bid, least), ends, null, 0, 0, bid is not null, bidder, ends
  from auctions;

create table market_reports (
  listing text not null,
  account text not null references accounts on delete cascade,
  at bigint not null,
  primary key (listing, account)
);
create index market_reports_of_account on market_reports (account, at);
