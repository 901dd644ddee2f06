import { afterEach, expect, test, vi } from 'vitest';
import { equipItem } from '../../rules/items/equip';
import { makeArrows, makeByName } from '../../rules/items/makeItem';
import { spellOf } from '../../rules/magic/spells';
import { testCharacter } from '../../rules/testCharacter';
import { input } from '../../systems/input/input';
import { testWorld } from '../testWorld';
import type { OwnFight } from './ownFight';
import { PlayerWeapon } from './playerWeapon';

// The 3D arms need the player's wardrobe.
vi.mock('./ownArms', () => ({
  OwnArms: class {
    update() {}
    end() {}
  },
}));

afterEach(() => void vi.restoreAllMocks());

/** The hands of a player who looks north, with the camera at `cameraZ`. */
function armed(stage: object | null, cameraZ = 0, name = 'Iron:Dagger') {
  const player = testCharacter({ items: [makeByName(name), makeArrows(9)] });
  equipItem(player, player.items[0]!);
  const climber: { grip: object | null } = { grip: null };
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0], eye: [0, 1.7, 0], velocity: [0, 0, 0], grounded: true },
    canvas: { width: 16, height: 9 },
    control: {
      camera: { position: [0, 1.7, cameraZ], yaw: 0, pitch: 0 },
      look: [0, 0, 1],
      bob: { right: 0, up: 0 },
      climber: climber as never,
      sitter: { seatPose: () => null },
    },
    origin: { register: () => () => {} },
    playAt: () => {},
    renderer: {},
    sky: { environment: { submerged: false } },
  });
  world.sea.atGuns.answer('gunDeck', () => false);
  return { weapon: new PlayerWeapon(world, { stage, player: {} } as unknown as OwnFight), climber };
}

/** Holds the attack button for a second. Returns the number of blows and shots. */
function attack(name: string, hangsFromFrame: number): number {
  const { weapon, climber } = armed(null, 0, name);
  weapon.arm.toggle();
  const update = vi.spyOn(weapon.arm, 'update');
  let frame = 0;
  vi.spyOn(input, 'held').mockImplementation((key) => key === 'swingWeapon' && frame > 30 && frame < 90);
  vi.spyOn(input, 'pressed').mockImplementation((key) => key === 'swingWeapon' && frame === 31);
  for (; frame < 180; frame++) {
    if (frame === hangsFromFrame) climber.grip = { normal: [0, 0, -1], lipY: 2 };
    weapon.update(1 / 60);
  }
  weapon.end();
  return update.mock.results.filter(({ value }) => ['strike', 'loose'].includes(value?.kind)).length;
}

test.each(['Iron:Dagger', 'Short Bow'])('%s: no attacks with both hands on a ledge', (name) => {
  expect(attack(name, Infinity)).toBe(1);
  expect(attack(name, 0)).toBe(0);
});

test('a bow that is drawn when the player catches a ledge does not shoot', () => {
  expect(attack('Short Bow', 80)).toBe(0);
});

test("in third person, an item's spell starts in front of the player, not of the camera", () => {
  const releaseSpell = vi.fn();
  armed({ releaseSpell }, -3).weapon.releaseSpell(spellOf(5)!);
  expect(releaseSpell.mock.calls[0]![3]).toEqual([0, 1.7, 0.6]);
});
