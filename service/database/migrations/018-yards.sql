-- Players' texts may hold characters that jsonb refuses, and the service would refuse every save with them.
alter table yards alter column pieces type json using pieces::json;
