/*
 * Fetches the served page in place of a browser and checks that both lines of the detail become
 * separate paragraphs, with markup escaped and the browser's name linked.
 */
import { expect, test } from 'vitest';
import { showInPlayersBrowser } from './playersBrowser';

test('the reason why no window opens is shown as text in any browser', async () => {
  let page = '';
  const read = async (address: string) => {
    page = await (await fetch(address)).text();
  };
  let reading = Promise.resolve();
  await showInPlayersBrowser({ message: 'No window', detail: '<b>no screen\nTake Chrome' }, (address) => {
    reading = read(address);
  });
  await reading;
  expect(page).toMatch(/<p>&lt;b>no screen<\/p>\s*<p>Take <a href="https:[^>]*>Chrome<\/a><\/p>/);
});
