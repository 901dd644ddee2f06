-- Until now all pay was in gold.
alter table commissions add column currency text not null default 'gold';
