-- Texts of players may hold characters that jsonb refuses; the save with them would never be taken.
alter table yards alter column pieces type json using pieces::json;
