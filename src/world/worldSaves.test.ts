/*
 * Checks what a quick save keeps and when it is refused, with a hand-made world hooked into the
 * real `saveGame`. Each test calls `play` to register that world, changes the world, saves, and
 * reads the quick slot back or restores it. The registration is shared state, so `afterEach` ends
 * it before the next test begins its own.
 */
import { afterEach, expect, it } from 'vitest';
import { Emitter } from '../core/emitter';
import type { SaveSection } from '../core/saveSection';
import { testCharacter } from '../rules/character/testCharacter';
import { saveGame } from '../systems/saves/saveGame';
import type { WorldRuntime } from './worldRuntime';
import { beginSaves, type WorldSaves } from './worldSaves';

const empty = (key: string): SaveSection => ({ key, moments: {}, write: () => null, load() {} });

let saves: WorldSaves | undefined;
afterEach(() => saves?.end());

function play() {
  const world = {
    player: testCharacter('Knight'),
    changing: false,
    clock: { ownMinutes: 0 },
    sky: { section: empty('sky') },
    living: { section: empty('living') },
    controller: { memorySection: empty('memory'), outsidePosition: [0, 0, 0], inner: null },
    streamer: { pixelAt: () => ({ x: 1, y: 1 }), pixelTranslation: () => [0, 0, 0] },
    control: {
      camera: { yaw: 0, pitch: 0 },
      sitter: { standingPlace: [0, 0, 0] },
      climber: {},
      crouches: false,
      behind: 0,
    },
    combat: { inBattle: () => false },
    others: { pledged: () => ({ items: [], gold: 0 }) },
    placeName: () => 'The Old Gate',
    playedFrame: new Emitter(),
    drawn: new Emitter(),
  };
  saves = beginSaves(world as unknown as WorldRuntime, []);
  return { world, saves };
}

it('keeps the last save if the player saves while dying', () => {
  const { world } = play();
  // Read before the player's health becomes 0, because `world.player` is changed in place.
  const { health } = world.player;
  const saved = () => {
    const answer = saveGame.slots.read(saveGame.quickSlot());
    return answer.ok && answer.save.sections['character'];
  };
  expect(saveGame.quickSave().ok).toBe(true);
  world.player.health = 0;
  expect(saveGame.quickSave().ok).toBe(false);
  // Compares the stored section itself. Loading would raise a health of 0 to 1 and so hide a save
  // made while dead.
  expect(saved()).toMatchObject({ health });
});

it.each([
  { crouches: true, behind: 0 },
  { crouches: false, behind: 3 },
])('crouching and the third-person view are as in the save after loading: %o', (saved) => {
  const { world, saves } = play();
  Object.assign(world.control, saved);
  saveGame.quickSave();
  const answer = saveGame.slots.read(saveGame.quickSlot());
  // Moves the world away from the save, so that only `restore` can bring the values back. The
  // first case proves `crouches`, the second `behind`, which goes from 3 to 0 and back.
  Object.assign(world.control, { crouches: !saved.crouches, behind: 0 });
  if (answer.ok) saves.restore(answer.save);
  expect(world.control).toMatchObject(saved);
});
