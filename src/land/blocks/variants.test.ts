/*
 * Checks that setting variants replaces whole tables, leaves absent or null ones alone, and
 * restores them from JSON.
 */
import { expect, it } from 'vitest';
import { blockVariant, getWorldDataVariants, setWorldDataVariants } from './variants';

const locationVariant = (id: number) => getWorldDataVariants().locationVariants?.[id];

it('replaces the given tables and keeps the others', () => {
  setWorldDataVariants({ locationVariants: { '12': 'burnt' }, blockVariants: { '0/3/INN': 'closed' } });
  setWorldDataVariants({ blockVariants: { '0/4/INN': 'open' }, locationVariants: null });
  setWorldDataVariants(null);
  expect(locationVariant(12)).toBe('burnt');
  expect(blockVariant('0/3/INN')).toBeNull();
  expect(blockVariant('0/4/INN')).toBe('open');

  const saved = JSON.parse(JSON.stringify(getWorldDataVariants()));
  // An empty object still counts as given, so this clears both tables and only `saved` can bring
  // the variant back.
  setWorldDataVariants({ locationVariants: {}, blockVariants: {} });
  setWorldDataVariants(saved);
  expect(locationVariant(12)).toBe('burnt');
});
