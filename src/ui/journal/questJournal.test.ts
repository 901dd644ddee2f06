/*
 * Calls the component as a plain function and compares the tree it returns, so that nothing has to
 * be rendered.
 */
import { expect, it } from 'vitest';
import { keyOf } from '../../systems/input/keyOf';
import { Pages } from './questJournal';

it('names the keys in what was said in a quest', () => {
  const text = `Read it in your journal: ${keyOf('logBook')}`;
  const page = { props: { children: [{ props: { children: text } }] } };
  expect(Pages({ pages: [['Read it in your journal: {logBook}']] })).toMatchObject([page]);
});
