-- Where muted players connected from. Guests there, and accounts that are registered later, are muted as well.
create table muted_addresses (
  account text not null references accounts on delete cascade,
  address text not null,
  since bigint not null,
  until bigint not null,
  primary key (account, address)
);
create index mutes_of_address on muted_addresses (address);

create index reports_about on reports (about, at desc);
