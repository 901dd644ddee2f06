/*
 * Builds the ship panel on a stubbed document whose elements are plain objects, then counts the
 * visible meters and joins all the text for two pairs of crew and sails.
 */
import { expect, test, vi } from 'vitest';
import { ShipPanel, type ShipPanelView } from './shipPanel';

vi.mock('../hud/hudPlacer', () => ({ placeHud: () => {} }));

test('the panel of a rowing boat hides crew and sails', () => {
  const made: { tag: string; hidden: boolean; textContent: string }[] = [];
  const createElement = (tag: string) => {
    const children: unknown[] = [];
    const append = (...more: unknown[]) => children.push(...more);
    const element = {
      tag,
      hidden: false,
      textContent: '',
      children,
      append,
      classList: { toggle: () => {} },
    };
    made.push(element);
    return element;
  };
  vi.stubGlobal('document', { createElement });
  const panel = new ShipPanel({ append: () => {} } as unknown as HTMLElement);
  // The field initialisers create all elements during construction, so `show` no longer needs the
  // stub.
  vi.unstubAllGlobals();
  const view = { hull: 1, burns: false, shot: null, aim: null, foe: null, advice: '', values: '' };
  const seen = (more: Pick<ShipPanelView, 'crew' | 'sails'>) => {
    panel.show({ ...view, ...more });
    const bars = made.filter(({ tag, hidden }) => tag === 'meter' && !hidden).length;
    return [bars, made.map(({ textContent }) => textContent).join('')];
  };
  // Null hides a value, but a crew of 0 is still reported: the second view has hull and sails, so
  // 2 meters.
  expect([seen({ crew: null, sails: null }), seen({ crew: 0, sails: 1 })]).toEqual([
    [1, ''],
    [2, 'No crew'],
  ]);
});
