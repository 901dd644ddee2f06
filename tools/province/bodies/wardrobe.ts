/** What players wear and hold, fitted to a body. */

import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import type { Gender } from '../../../src/core/codes/races';
import { wearableOf } from '../art/items/wearables';
import type { Part } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import type { Held } from './arms';
import { finished, sewn } from './finish';
import { coverHull, inPieces } from './flesh';
import { modelled } from './model';
import { cloakShares, fleshShares, type SharesAt, skirtShares, stiff } from './shares';
import { restingBody } from './skeleton';

interface More {
  readonly part: PartName;
  readonly shares: SharesAt;
  readonly which?: (part: Part, at: number) => boolean;
}

interface Garment {
  /** Things of the inventory that stand for all of their kind. */
  readonly things: readonly (readonly [name: string, group: string, look?: number])[];
  /** Metres by which it lies over what is worn beneath. */
  readonly loose?: number;
  /** What it has besides the parts that it covers: where that belongs, and what carries it. */
  readonly more?: readonly More[];
  readonly hides?: readonly PartName[];
}

export type Worn = Exclude<PlayerLayer, Held>;

const LEGS = ['thighs', 'shins'] as const;

export const GARMENTS: Readonly<Record<Worn, Garment>> = {
  trousers: { things: [['Work Trousers', 'MensClothing']] },
  shirt: { things: [['Linen Shirt', 'MensClothing']], loose: 0.001 },
  tunic: {
    things: [['Tunic', 'MensClothing']],
    loose: 0.003,
    more: [{ part: 'skirt', shares: skirtShares }],
  },
  skirt: {
    things: [['Long Skirt', 'WomensClothing']],
    more: [{ part: 'skirt', shares: skirtShares }],
    hides: LEGS,
  },
  dress: {
    things: [['Day Gown', 'WomensClothing']],
    loose: 0.002,
    more: [{ part: 'skirt', shares: skirtShares }],
    hides: LEGS,
  },
  robe: {
    things: [['Robe', 'MensClothing']],
    loose: 0.004,
    more: [{ part: 'skirt', shares: skirtShares }],
    hides: LEGS,
  },
  shoes: { things: [['Shoes', 'MensClothing']] },
  boots: { things: [['Boots', 'MensClothing']], loose: 0.002 },
  greaves: { things: [['Greaves', 'Armor']], loose: 0.003, more: [{ part: 'thighs', shares: fleshShares }] },
  cuirass: { things: [['Cuirass', 'Armor']], loose: 0.006, more: [{ part: 'belly', shares: skirtShares }] },
  plateBoots: { things: [['Boots', 'Armor']], loose: 0.004 },
  gauntlets: { things: [['Gauntlets', 'Armor']], loose: 0.003 },
  cloak: {
    things: [['Plain Cloak', 'MensClothing']],
    more: [
      { part: 'cloak', shares: cloakShares, which: (_, at) => at === 0 },
      { part: 'collar', shares: fleshShares, which: (_, at) => at > 0 },
    ],
  },
  hood: {
    things: [['Plain Cloak', 'MensClothing', 1]],
    more: [
      { part: 'cloak', shares: cloakShares, which: (_, at) => at === 0 },
      { part: 'helm', shares: fleshShares, which: (_, at) => at > 0 },
    ],
    hides: ['hair'],
  },
  helm: { things: [['Helm', 'Armor']], more: [{ part: 'helm', shares: stiff('head') }], hides: ['hair'] },
  pauldrons: {
    things: [
      ['Left Pauldron', 'Armor'],
      ['Right Pauldron', 'Armor'],
    ],
    more: [{ part: 'shoulders', shares: fleshShares }],
  },
};

const WITHIN = 0.0018;

/** The pieces of a garment on the body of a sex. */
export function garment(layer: Worn, gender: Gender): Pieces {
  const { things, loose = 0, more = [] } = GARMENTS[layer];
  const body = restingBody(gender);
  const cuts = things.flatMap(
    ([name, group, look = 0]) => wearableOf(name, group, look, gender === 'female') ?? [],
  );
  const pieces = new Map<PartName, SkinMesh[]>();
  const put = (part: PartName, mesh: SkinMesh) => pieces.set(part, [...(pieces.get(part) ?? []), mesh]);
  for (const { covers, thick = 1 } of cuts) {
    if (!covers) continue;
    const cover = coverHull(body, gender, covers, thick, loose);
    for (const [part, hull] of inPieces(cover)) put(part, finished(hull, fleshShares));
  }
  const parts = cuts.flatMap((cut) => cut.more?.(body) ?? []);
  for (const { part, shares, which = () => true } of more) {
    put(part, finished(modelled(parts.filter(which), { within: WITHIN }), shares));
  }
  return Object.fromEntries([...pieces].map(([part, meshes]) => [part, { mesh: sewn(meshes) }]));
}
