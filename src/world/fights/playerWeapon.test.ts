/*
 * Runs PlayerWeapon against a small test world and checks which attacks and spells come out. armed
 * builds the weapon, and attack drives it for 180 frames with a scripted button and counts the
 * finished attacks. The climber's grip is the state they share: attack sets it during the run and
 * PlayerWeapon reads it in every frame. The last test needs no frames and looks only at where a
 * released spell starts and heads.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Vec3 } from '../../core/units';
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

const EYE = [0, 1.7, 0] as const;

/** The hands of a player who looks north. */
function armed(stage: object | null, camera: Vec3 = EYE, name = 'Iron:Dagger') {
  const [x, y] = camera;
  const player = testCharacter({ items: [makeByName(name), makeArrows(9)] });
  equipItem(player, player.items[0]!);
  const climber: { grip: object | null } = { grip: null };
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0], eye: [...EYE], velocity: [0, 0, 0], grounded: true },
    canvas: { width: 16, height: 9 },
    control: {
      camera: { position: [...camera], yaw: 0, pitch: 0 },
      aside: [x - EYE[0], y - EYE[1], 0],
      aimFrom: [x, y, 0],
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
  // PlayerWeapon.update asks this in every frame. A true answer would only let the current action
  // finish, so no attack could start.
  world.sea.atGuns.answer('gunDeck', () => false);
  return { weapon: new PlayerWeapon(world, { stage, player: {} } as unknown as OwnFight), climber };
}

/** Holds the attack button for a second. Returns the number of blows and shots. */
function attack(name: string, hangsFromFrame: number): number {
  const { weapon, climber } = armed(null, EYE, name);
  // Drawn beforehand, because a press with a sheathed weapon only draws it and does not attack.
  weapon.arm.toggle();
  const update = vi.spyOn(weapon.arm, 'update');
  let frame = 0;
  vi.spyOn(input, 'held').mockImplementation((key) => key === 'swingWeapon' && frame > 30 && frame < 90);
  vi.spyOn(input, 'pressed').mockImplementation((key) => key === 'swingWeapon' && frame === 31);
  for (; frame < 180; frame++) {
    // Infinity never equals a frame, so that run has no ledge.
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
  // The button is held in frames 31 to 89, so the grip at 80 comes before the release, and
  // arm.relax must drop the shot.
  expect(attack('Short Bow', 80)).toBe(0);
});

test("in third person, an item's spell starts in front of the player and flies to what is at the crosshair", () => {
  const releaseSpell = vi.fn();
  const foe = { feet: [0.55, 0, 10.5], height: 2, radius: 0.25 };
  const stage = { releaseSpell, fighters: [foe], collider: { raycast: () => Infinity } };
  armed(stage, [0.55, 1.85, -3]).weapon.releaseSpell(spellOf(5)!);
  const [, , , from, way] = releaseSpell.mock.calls[0]!;
  expect(from).toEqual([0, 1.7, 0.6]);
  // Time from z 0.6 to z 10. Dividing by the speed along z means that only the direction of the
  // path matters, not how fast the spell flies.
  const seconds = (10 - from[2]) / way[2];
  expect(from[0] + way[0] * seconds).toBeCloseTo(0.55);
  expect(from[1] + way[1] * seconds).toBeCloseTo(1.85);
});
