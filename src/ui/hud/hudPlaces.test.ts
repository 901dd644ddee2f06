/*
 * Checks how HUD parts are found, moved, stored and put back, on a page of 1000 by 500 pixels
 * without a real layout. `hud` builds a fresh `HudPlaces` over stub elements, which reads the
 * stored preferences at once. A test therefore sets a preference before that call to imitate an
 * earlier session, and calls `hud` again to see what was kept.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getPref, resetPrefs, setPref } from '../../systems/settings/uiPrefs';
import { placeHud } from './hudPlacer';
import { HudPlaces } from './hudPlaces';

/**
 * The rectangle does not follow the transform, so a part seems to stay at its default place after
 * a move.
 */
const piece = (left = 0, top = 0, width = 0, height = 0) => {
  const rect = { left, top, right: left + width, bottom: top + height };
  return { style: { transform: '' }, getBoundingClientRect: () => rect } as unknown as HTMLElement;
};

let resized = () => {};
beforeEach(() => {
  vi.stubGlobal('innerWidth', 1000);
  vi.stubGlobal('innerHeight', 500);
  // Keeps the callback, so a test can report a change of size by calling `resized`.
  const watcher = class {
    constructor(react: () => void) {
      resized = react;
    }
    observe() {}
  };
  vi.stubGlobal('ResizeObserver', watcher);
});

function hud() {
  const pieces = {
    compass: piece(400, 10, 200, 20),
    foe: piece(),
    vials: piece(300, 450, 400, 20),
    magic: piece(300, 450, 100, 20),
    health: piece(400, 450, 200, 20),
    fatigue: piece(600, 450, 100, 20),
    effects: piece(900, 400, 90, 40),
    party: piece(),
  };
  return { pieces, places: new HudPlaces(pieces) };
}

afterEach(() => {
  // Preferences outlive a test, and a stored place would move the parts of the next one.
  resetPrefs(['hudPlaces', 'splitBars']);
  vi.unstubAllGlobals();
});

it('a moved part stays on the page and keeps its place', () => {
  const { pieces, places } = hud();
  const move = places.grab(places.at(500, 15)!);
  move(100, 50);
  expect(pieces.compass.style.transform).toBe('translate(10vw, 10vh)');
  expect(getPref('hudPlaces')).toEqual({});
  // The compass starts at 400 from the left and ends at 30 from the top, so the move is cut to
  // -400 and 470 pixels: -40vw and 94vh.
  move(-5000, 5000, true);
  expect(hud().pieces.compass.style.transform).toBe('translate(-40vw, 94vh)');
  places.putBack('compass');
  expect(pieces.compass.style.transform).toBe('');
});

it('a moved part that grows stays on the page', () => {
  setPref('hudPlaces', { compass: [0.3, 0] });
  const { compass } = hud().pieces;
  // The right edge is 50 pixels beyond the page, which the second translate takes back.
  compass.getBoundingClientRect = () => ({ left: 650, right: 1050, top: 10, bottom: 40 }) as DOMRect;
  resized();
  expect(compass.style.transform).toBe('translate(30vw, 0vh) translate(-50px, 0px)');
});

it('a part that a feature adds later appears at its stored place', () => {
  setPref('hudPlaces', { helm: [0.1, 0] });
  const { places } = hud();
  // `preview` writes to the dataset, which the plain stub lacks.
  const helm = Object.assign(piece(0, 400, 60, 60), { dataset: {} as DOMStringMap });
  placeHud({ piece: 'helm', element: helm });
  expect([places.at(30, 430), helm.style.transform]).toEqual(['helm', 'translate(10vw, 0vh)']);
  places.preview(true);
  expect(helm.dataset['preview']).toBe('Helm panel');
  places.preview(false);
  expect(helm.dataset).toEqual({});
});

it('the bars move as one part unless they are split', () => {
  const { places } = hud();
  // The point lies in both the whole group and the magic bar; the preference decides which one
  // counts.
  expect(places.at(320, 460)).toBe('vials');
  setPref('splitBars', true);
  expect(places.at(320, 460)).toBe('magic');
});

it('a part with an invalid stored place stays at its default', () => {
  setPref('hudPlaces', { compass: [Number.NaN, 1], foe: 'left' as unknown as number[] });
  const { pieces } = hud();
  expect(pieces.compass.style.transform + pieces.foe.style.transform).toBe('');
});
