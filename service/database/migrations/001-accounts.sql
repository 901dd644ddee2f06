-- Times are Unix times in milliseconds. Secrets are stored as digests only.

create table accounts (
  id text primary key,
  name text not null,
  -- The name in the form that must be unique.
  key text not null,
  guest boolean not null,
  password text,
  codes text[] not null default '{}',
  since bigint not null,
  glyphs text[] not null default '{}',
  auras text[] not null default '{}',
  shown text[] not null default '{}',
  aura text,
  deeds jsonb not null default '{}',
  muted_until bigint not null default 0
);
create unique index username on accounts (key) where not guest;

create table devices (
  secret text primary key,
  account text not null references accounts on delete cascade,
  seen_at bigint not null
);
create index devices_of_account on devices (account);

create table characters (
  id text primary key,
  account text not null references accounts on delete cascade,
  name text not null,
  key text not null,
  level integer not null,
  place text not null default '',
  -- The offline character that it was made from, so that each comes in only once.
  origin text,
  -- The device that plays it now.
  device text,
  -- Rises with every save. A save that is based on an older one is refused.
  seq integer not null default 0,
  saved_at bigint,
  minutes_played integer not null default 0,
  -- What the service believes that the character owns. Only this can be traded.
  gold bigint not null default 0 check (gold >= 0),
  goods json not null default '[]',
  -- Gold's worth of new things that the next save may bring, and the time when it was calculated.
  credit double precision not null,
  credit_at bigint not null
);
create unique index character_name on characters (key);
create unique index character_origin on characters (account, origin);

create table saves (
  character text primary key references characters on delete cascade,
  stamp text not null,
  body bytea not null
);
-- It is compressed already.
alter table saves alter column body set storage external;

-- Deals that were carried out and are not in the character's save yet.
create table deals (
  character text not null references characters on delete cascade,
  id text not null,
  no bigint generated always as identity,
  gives json not null,
  gets json not null,
  primary key (character, id)
);

-- Replies to requests that changed something, so that a repeated request counts once. Encrypted with a key
-- made from the request.
create table answers (
  request text primary key,
  reply bytea not null,
  at bigint not null
);
create index answers_by_age on answers (at);
