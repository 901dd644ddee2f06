/** Images of every item: as an inventory icon, on the ground, and worn on the paper doll. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { Gender } from '../../../../src/core/codes/races';
import type { ItemTemplate } from '../../../../src/rules/items/item';
import { ITEM_TEMPLATES } from '../../../../src/rules/items/templates';
import { flesh } from '../figures/flesh';
import { Frame } from '../solids/frame';
import { fitted, longerSide } from '../solids/placing';
import { shoot } from '../solids/shoot';
import type { Part } from '../solids/solid';
import { GOODS } from './goods';
import { NATURAL } from './natural';
import { NOTHING } from './nothing';
import { dollBody, shootDoll } from './paperDoll';
import { TREASURES } from './treasures';
import { ARMS } from './weapons';
import { onBody, openings, wearableOf, withoutBody } from './wearables';
import { WORKED } from './worked';

const FOOT = new Frame([0, 0, 0]);
const SHIELDS = /Shield|Buckler|Spell Breaker/;
/** Length of the longer side of an inventory icon, in pixels. */
const ICON_PIXELS = 56;
/** Smallest size of an item on the ground, in metres. Smaller ones would be hard to find. */
const MIN_SIZE_M = 0.22;
/** Most things are enlarged to this size. Weapons, shields and clothes have their real one. */
const THING_SIZE_M = 0.3;
/** Includes empty margins, almost half of the width. */
const PAINTING_SIZE_M = 1.4;
/** Robes and cloaks are shown smaller than they are, as if they were folded. */
const MAX_CLOTHES_SIZE_M = 0.6;

interface View {
  readonly yaw: number;
  readonly pitch: number;
}

function modelOf(
  template: ItemTemplate,
  look: number,
): { readonly parts: readonly Part[]; readonly view: View; readonly metres: number } {
  const { name, group } = template;
  const arms = ARMS[name];
  if (arms) {
    const isShield = SHIELDS.test(name);
    // Weapons and staves lie diagonally, with their flat side to the viewer.
    const parts = arms(isShield ? FOOT : FOOT.pitch(0.75));
    const view = isShield ? { yaw: 0.5, pitch: 0.1 } : { yaw: -Math.PI / 2, pitch: 0 };
    return { parts, view, metres: longerSide(parts, view.yaw, view.pitch) };
  }
  const female = group === 'WomensClothing';
  const wearable = wearableOf(name, group, look, female);
  if (wearable) {
    const body = dollBody(female ? 'female' : 'male');
    const parts = [...withoutBody(onBody(wearable, body, female, flesh)), ...openings(wearable, body)];
    const view = { yaw: 0.2, pitch: 0.08 };
    return { parts, view, metres: Math.min(MAX_CLOTHES_SIZE_M, longerSide(parts, view.yaw, view.pitch)) };
  }
  const made = NATURAL[name]?.() ?? GOODS[name]?.(look) ?? TREASURES[name]?.(look) ?? WORKED[name]?.();
  if (!made) throw new Error(`[items] nobody paints ${name}`);
  // They hang on walls.
  if (group === 'Paintings') return { parts: made, view: { yaw: 0, pitch: 0 }, metres: PAINTING_SIZE_M };
  return { parts: made, view: { yaw: 0.3, pitch: 0.3 }, metres: THING_SIZE_M };
}

export function paintItem(record: number): TextureRecord {
  const template = ITEM_TEMPLATES[record]!;
  const looks = Array.from({ length: template.variants }, (_, look) => modelOf(template, look));
  const size = 0.6;
  const half = ICON_PIXELS / 2 + 2;
  const frames = looks.map(({ parts, view }) => ({ parts: fitted(parts, size, view.yaw, view.pitch) }));
  return shoot(frames, {
    ...looks[0]!.view,
    perMetre: ICON_PIXELS / size,
    window: { left: -half, bottom: -half, width: half * 2, height: half * 2 },
  });
}

/** An item on the ground, in its size there. */
export function paintLyingItem(record: number): TextureRecord {
  const { parts, view, metres } = modelOf(ITEM_TEMPLATES[record]!, 0);
  const seen = Math.max(MIN_SIZE_M, metres);
  const size = 0.6;
  const pixels = Math.round(24 + seen * 26);
  const picture = shoot([{ parts: fitted(parts, size, view.yaw, view.pitch) }], {
    ...view,
    perMetre: pixels / size,
    trimBelow: true,
  });
  const scale = seen / size;
  return { ...picture, worldWidth: picture.worldWidth * scale, worldHeight: picture.worldHeight * scale };
}

/** One layer of the paper doll. Empty for items that are neither worn nor held. */
export function paintWornItem(record: number, gender: Gender): TextureRecord {
  const template = ITEM_TEMPLATES[record]!;
  const female = gender === 'female';
  const looks = Array.from({ length: template.variants }, (_, look) => {
    const wearable = wearableOf(template.name, template.group, look, female);
    const arms = ARMS[template.name];
    const body = dollBody(gender);
    if (wearable) return onBody(wearable, body, female);
    return arms && template.worn ? inHand(arms, template.worn === 'LeftHand', gender) : undefined;
  });
  if (!looks[0]) return NOTHING;
  return shootDoll(looks.map((parts) => ({ parts: parts! })));
}

function inHand(arms: (at: Frame) => Part[], left: boolean, gender: Gender): Part[] {
  const body = dollBody(gender);
  const { end } = left ? body.leftArm : body.rightArm;
  const at = new Frame(end.point(0, -0.05, 0.03)).roll(left ? 0.1 : -0.3);
  return [
    ...onBody({}, body, gender === 'female'),
    ...arms(left ? at.yaw(-Math.PI / 2 + 0.5) : at.yaw(Math.PI / 2)),
  ];
}
