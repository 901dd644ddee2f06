/*
 * Uses an opener that fetches the page in place of a browser, then checks that markup in the
 * reason arrives escaped.
 */
import { expect, test } from 'vitest';
import { noWindowWords, showInPlayersBrowser } from './noBrowser';

test('the reason why no window opens is shown as text in any browser', async () => {
  let page = '';
  const read = async (address: string) => {
    page = await (await fetch(address)).text();
  };
  let reading = Promise.resolve();
  await showInPlayersBrowser(noWindowWords('<b>no screen'), (address) => {
    reading = read(address);
  });
  await reading;
  expect(page).toContain('<p>&lt;b>no screen</p>');
});
