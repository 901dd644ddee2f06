/*
 * Checks the pure parts behind the HUD's pictures: positions and fire marks on the compass, the
 * layout of effect icons, badges and marker icons. The icon tests either write the effects by hand
 * or let the rules produce them on a test character, through a disease or a worn ring. No test
 * needs a canvas, since the layout is returned as data.
 */
import { describe, expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { passTime } from '../../rules/character/passTime';
import type { ActiveEffect } from '../../rules/entity';
import { powerType } from '../../rules/items/artifacts';
import { equipItem } from '../../rules/items/equip';
import { makeByName } from '../../rules/items/makeItem';
import { contractDisease } from '../../rules/magic/diseases';
import { testCharacter } from '../../rules/testCharacter';
import { addFireMarks, type CompassMark, stripPosition } from './compass';
import { layEffectIcons } from './effectIcons';
import { initialsBadge, markerIconSvg } from './glyphs';

describe('the compass', () => {
  // The strip covers 120 degrees with the view in its middle: 45 degrees to the right gives 0.5 +
  // 45 / 120 = 0.875. A target straight behind is held at the end.
  it.each([
    [[0, 10], 0, 0.5],
    [[10, 0], Math.PI / 2, 0.5],
    [[10, 10], 0, 0.875],
    [[-10, 10], 0, 0.125],
    [[0, -10], 0, 1],
    // Across north, the shorter way round.
    [[1, 100], Math.PI * 2 - 0.01, 0.5095],
  ] as const)('a target at %j is, at a yaw of %f, at %f on the strip', (target, yaw, share) => {
    expect(stripPosition(target, [0, 0], yaw)).toBeCloseTo(share, 3);
  });

  it('fires in range come before the other marks, and those close together share one', () => {
    const marks: CompassMark[] = [{ xz: [1, 1], mark: 'quest', a: 1 }];
    // The first two fires are 10 apart, from 8 along one axis and 6 along the other, and share a
    // mark. The third, at 121, is out of range.
    const shown = addFireMarks(
      marks,
      [
        [120, 0, 0],
        [112, 0, 6],
        [0, 0, 121],
      ],
      [0, 0],
    );
    expect(shown.map(({ mark }) => mark)).toEqual(['fire', 'quest']);
    // With no fire to add, the same array comes back, not a copy.
    expect(addFireMarks(marks, [[200, 0, 0]], [0, 0])).toBe(marks);
    expect(addFireMarks(marks, null, [0, 0])).toBe(marks);
  });
});

it('icons of effects that end soon come first, and a full row goes on in the next one', () => {
  const worn = Array.from({ length: 11 }, (_, slot) => ({ source: `worn:${slot}`, minutesLeft: null }));
  const effects = [...worn, { source: 'a', minutesLeft: 30 }, { source: 'b', minutesLeft: 1 }].map(
    (effect): ActiveEffect => ({ ...effect, kind: 'levitate', name: '', magnitude: 1 }),
  );
  const byOther: ActiveEffect = { ...effects[0]!, by: 'Ben' };
  const icons = layEffectIcons([...effects, byOther], 380, 'lamp');
  expect(icons.map(({ blinks }) => blinks).slice(0, 3)).toEqual([true, false, false]);
  expect(icons.every(({ rect }) => rect.x >= 0)).toBe(true);
  // Ten icons of 38 fit into the width of 380, so place 10 opens the second row. Place 13, the
  // last of the 14, is in a third row although the second has room.
  expect([9, 10, 13].map((place) => icons[place]!.rect.y)).toEqual([0, 38, 76]);
  expect(layEffectIcons(effects, 380, 'off')).toEqual([]);
});

it('a disease has no icon before its first symptoms', () => {
  const ada = testCharacter();
  contractDisease(ada, 8, 0, () => 0);
  const iconsAt = (day: number) => {
    passTime(ada, day * MINUTES_PER_DAY - 1, day * MINUTES_PER_DAY + 1);
    return layEffectIcons(ada.activeEffects, 380, 'lamp').map(({ glyph }) => glyph);
  };
  // Both calls change the same character, so the earlier day must come first.
  expect([iconsAt(0.5), iconsAt(1)]).toEqual([[], ['skull']]);
});

it('a spell that an item casts while it is worn has an icon', () => {
  const ada = testCharacter();
  const levitate = { type: powerType('CastWhenHeld'), param: 4 };
  const ring = { ...makeByName('Ring'), enchantments: [levitate] };
  ada.items.push(ring);
  equipItem(ada, ring);
  // No time passes in this test: putting the ring on is enough to start the spell.
  expect(layEffectIcons(ada.activeEffects, 380, 'lamp').map(({ glyph }) => glyph)).toEqual(['feather']);
});

describe('badges', () => {
  // A hyphen separates words, an apostrophe does not. Several words give at most three capitals; a
  // single word gives its first two letters.
  it.each([
    ["Ria's-Keep", 'RK'],
    ['  ', '?'],
    ['x', 'X'],
    ['brenna', 'Br'],
    ['Order of the Hour', 'OOT'],
    [null, '?'],
  ])('the badge for %j is %s', (name, badge) => expect(initialsBadge(name)).toBe(badge));

  it('marker icons accept only colours with six digits', () => {
    expect(markerIconSvg('#ABCDEF')).toBe(markerIconSvg('#abcdef'));
    expect(markerIconSvg('#abc')).toBe(markerIconSvg());
    // Put into the SVG text as it is, this value would end the attribute and add an element.
    expect(markerIconSvg('"/><script>')).toBe(markerIconSvg());
  });
});
