create table parties (
  id text primary key,
  leader text not null,
  -- Invitation code. It changes when a member is removed.
  code text not null unique
);

create table party_members (
  character text primary key references characters on delete cascade,
  party text not null references parties on delete cascade,
  no bigint generated always as identity
);
create index members_of_party on party_members (party, no);

create table party_invitations (
  character text not null references characters on delete cascade,
  party text not null references parties on delete cascade,
  inviter text not null references characters on delete cascade,
  at bigint not null,
  primary key (character, party)
);
