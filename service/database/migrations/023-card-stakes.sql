-- Players of Nimbrel Hand can also play for a card: the deck that they stake, whose loser pays one of its cards.
alter table stakes drop constraint stakes_gold_check;
alter table stakes add check (gold >= 0);
alter table stakes add column deck text;
