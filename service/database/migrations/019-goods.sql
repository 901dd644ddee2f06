-- Credit grows with time played, and no longer by itself.
alter table characters
  drop column credit_at,
  -- Identifies the person that the character is, also in copies. Null until the first save.
  add column birth text,
  -- What a copied character has brought in, which cannot be traded.
  add column bound json;
create index characters_by_birth on characters (birth);

-- Deleted characters whose goods may have been traded.
create table past_births (birth text primary key);

-- Merit that was earned in the current hour.
alter table merits
  add column hour integer not null default 0,
  add column earned integer not null default 0;
