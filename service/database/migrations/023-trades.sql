-- Why a trade was cancelled, for both sides.
alter table trades add column why text not null default '';
