/*
 * Runs SpellHand together with a real PlayerArm and checks which spells come out, in what order
 * and on whom. The stubbed stage and other players write each release to one list. The tests play
 * the part of the frame loop: they update the hand, then the arm, and call cast when the arm
 * reports it.
 */
import { expect, test } from 'vitest';
import { PlayerArm } from '../../combat/weapon/playerArm';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import { RANGE } from '../../rules/entity';
import { spellOf } from '../../rules/magic/spells';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import type { Fights } from './fights';
import type { PlayerBlows } from './playerBlows';
import { SpellHand } from './spellHand';

const [light, fire] = [spellOf(5)!, spellOf(14)!];

/** A caster's hand, and the names of the spells that it has cast. `metres` are those to a companion and to another player. */
function caster(metres: { readonly companion?: number; readonly peer?: number } = {}) {
  const player = testCharacter({ magicka: 900, maxMagicka: 900 });
  const cast: string[] = [];
  const stage = {
    cast: (_: unknown, __: unknown, { name }: { name: string }) => void cast.push(name),
    strikeBySpell: (_: unknown, __: unknown, { name }: { name: string }) =>
      void cast.push(`${name}: companion`),
  };
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0] },
    control: { look: [0, 0, 1], camera: { position: [0, 0, 0] } },
    clock: { ownMinutes: 0 },
    playAt: () => {},
  });
  // With no peer given the distance is Infinity, which is never less than within, so castOnOther
  // reports that nobody was hit.
  const { companion, peer = Infinity } = metres;
  world.others = {
    ...world.others,
    // Here within is the companion's distance, or Infinity without one. A peer at 5 is hit before
    // a companion at 9, but one at 9 is not hit behind a companion at 5. The push returns the new
    // length, so the comparison turns it into true.
    castOnOther: ({ name }, _, within) => peer < within && cast.push(`${name}: peer`) > 0,
  };
  const arm = new PlayerArm(() => player);
  const hand = new SpellHand(
    world,
    { stage, player } as unknown as Fights,
    arm,
    {} as WeaponRig,
    {
      pointInFront: () => [0, 0, 0],
      directionFrom: () => [0, 0, 1],
      // With neither a mark nor a foe, a spell that finds no friend or peer ends in stage.cast.
      markWithin: () => null,
      foeWithin: () => null,
      // The caster stands at the origin, so the flat distance to these feet is exactly the given
      // number.
      friendAhead: () => (companion === undefined ? null : { feet: [0, 0, companion] }),
      aimed: { follow: () => {} },
    } as unknown as PlayerBlows,
  );
  return { arm, hand, cast, player };
}

test('a spell requested during a cast is cast next', () => {
  const { arm, hand, cast } = caster();
  const asked = [light, fire, light, fire];
  for (let frame = 0; frame < 240; frame++) {
    // Requests fall on frames 0, 33, 66 and 99, 0.55 seconds apart. After that the list is empty
    // and the remaining frames let the queue run out.
    const next = frame % 33 === 0 ? asked.shift() : undefined;
    if (next) hand.request(next);
    hand.update(1 / 60);
    if (arm.update(1 / 60, { swing: null, held: false })?.kind === 'cast') hand.cast();
  }
  expect(cast).toEqual([light.name, fire.name, light.name, fire.name]);
});

test('a spell requested at the start of a blow is cast after it', () => {
  const { arm, hand, cast } = caster();
  arm.toggle();
  for (let frame = 0; frame < 200; frame++) {
    // One frame after the blow begins. The arm is busy, so the request stays queued and
    // hand.update tries again each frame.
    if (frame === 31) hand.request(fire);
    hand.update(1 / 60);
    if (arm.update(1 / 60, { swing: frame === 30 ? 'down' : null, held: false })?.kind === 'cast')
      hand.cast();
  }
  expect(cast).toEqual([fire.name]);
});

test.each([
  ['on the caster alone', RANGE.self, { companion: 2 }, 'Heal'],
  ['around the caster', RANGE.around, { companion: 2 }, 'Heal'],
  ['by touch: the companion in front', RANGE.touch, { companion: 2 }, 'Heal: companion'],
  ['from afar: the companion in front', RANGE.target, { companion: 5, peer: 9 }, 'Heal: companion'],
  ['from afar: the player before a companion', RANGE.target, { companion: 9, peer: 5 }, 'Heal: peer'],
])('a healing spell works %s', (_, rangeType, metres, expected) => {
  const { arm, hand, cast, player } = caster(metres);
  // Wounded, so that the healing is not refused as needless.
  player.health = 1;
  // A copy with another range, which leaves the shared spell record unchanged.
  hand.request({ ...spellOf(64)!, rangeType });
  // The request has already begun the cast, so the arm alone needs to advance. If the request were
  // refused, this loop would not end.
  while (arm.update(1 / 60, { swing: null, held: false })?.kind !== 'cast');
  hand.cast();
  expect(cast).toEqual([expected]);
});
