/*
 * Tests `loadBankWindowArt` against a set of names that stands for the data folder. The three
 * calls share one `art` object, so each starts from what the previous call left there and their
 * order matters.
 */
import { expect, test, vi } from 'vitest';
import { type BankArt, loadBankWindowArt } from './bankArt';

test('missing bank images are logged and requested again until the background is loaded', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const folder = new Set<string>();
  const asked: string[] = [];
  const read = async (name: string) => {
    asked.push(name);
    if (!folder.has(name)) throw new Error('missing');
    return name;
  };
  const art: BankArt<string> = { background: null, arrows: null };
  await loadBankWindowArt(art, read);
  expect(warned.mock.calls.flat()).toEqual([
    '[bank] BANK01I0 unavailable; the purchase window stays closed',
    '[bank] BANK01I1/BANK01I2 unavailable; the price list keeps the background arrows',
  ]);
  // BANK01I2 is still absent, so the pair of arrows fails as a whole: `arrows` stays null although
  // BANK01I1 can be read.
  folder.add('BANK01I0').add('BANK01I1');
  await loadBankWindowArt(art, read);
  expect(art).toEqual({ background: 'BANK01I0', arrows: null });
  asked.length = 0;
  // With a background in place the function returns before any read, even though `arrows` is null.
  await loadBankWindowArt(art, read);
  expect(asked).toEqual([]);
  warned.mockRestore();
});
