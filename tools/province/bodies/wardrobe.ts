/** Clothes, armour and weapons of players, fitted to a body. */

import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { PlayerLayer } from '../../../src/core/codes/players';
import type { Gender } from '../../../src/core/codes/races';
import type { Body } from '../art/figures/body';
import { wearableOf } from '../art/items/wearables';
import type { Part, Solid } from '../art/solids/solid';
import type { Pieces } from '../formats/bodies';
import type { Held } from './arms';
import {
  bodyWeights,
  cloakWeights,
  shoulderWeights,
  singleBone,
  skirtWeights,
  type WeightsAt,
} from './boneWeights';
import { drapedCloak, drapedSkirt } from './drape';
import { coverHull, inPieces, mantleHull } from './flesh';
import { restingBody } from './skeleton';
import { mergeMeshes, toSkinMesh } from './skinMesh';
import type { Hull } from './surfaces/hull';
import { meshParts } from './surfaces/meshParts';
import { withBand } from './surfaces/trimming';

/** A part with its own shape: body part, bone weights, and the function that builds it. */
interface More {
  /**
   * Key under which the mesh ends up in the result. It may be a part that the covering hull fills
   * too; both are then merged.
   */
  readonly part: PartName;
  readonly shares: WeightsAt;
  /**
   * Gets the solids of all the layer's items in one list, even those that another entry uses, so
   * an entry picks its own by position.
   */
  readonly make: (parts: readonly Part[], body: Body) => Hull;
}

/**
 * Recipe for one layer. Hulls close to the skin come from what the items cover, and `more` adds
 * shapes of their own.
 */
interface Garment {
  /** Items that represent each layer. */
  readonly things: readonly (readonly [name: string, group: string, look?: number])[];
  /** Distance from the clothes below, in metres. */
  readonly loose?: number;
  /** In addition to the covered parts of the body. */
  readonly more?: readonly More[];
  /**
   * Dropped from the covering hull alone. Shapes from `more` stay, so a tunic loses its cover on
   * the hips but keeps its skirt.
   */
  readonly hides?: readonly PartName[];
}

/**
 * GARMENTS is a Record over this type, so a new layer outside Held does not compile until it has a
 * garment.
 */
export type Worn = Exclude<PlayerLayer, Held>;

/** Largest deviation by simplification, in metres. */
const WITHIN = 0.0018;
/**
 * Needs no body, as `garment` already passed one to `cut.more` when the solids were made.
 */
const asIs = (parts: readonly Part[]): Hull => meshParts(parts, { within: WITHIN });
const cloth = (parts: readonly Part[]): Hull => meshParts(parts, { within: WITHIN, bends: true });

const SKIRT: More = {
  part: 'skirt',
  shares: skirtWeights,
  make: (parts, body) => withBand(drapedSkirt(cloth(parts), body, 1.12)),
};
/** Plates that hang from the cuirass, over other clothes. */
const FAULD: More = {
  part: 'belly',
  shares: skirtWeights,
  make: (parts, body) => drapedSkirt(cloth(parts), body, 1.2),
};
const CAPE: More = {
  part: 'cloak',
  shares: cloakWeights,
  // Takes the first solid only. The hood's 'helm' entry takes the others with `slice(1)`, so the
  // order in the wearable matters.
  make: (parts, body) => drapedCloak(cloth(parts.slice(0, 1)), body),
};
const MANTLE: More = {
  part: 'collar',
  shares: bodyWeights,
  // Borrows just the material, since the shape comes from the body. The first part must therefore
  // exist and be a Solid.
  make: ([cape], body) => mantleHull(body, (cape as Solid).material),
};

/** Parts that a long skirt hides. */
const LEGS = ['hips', 'thighs', 'shins'] as const;

/**
 * `loose` decides what lies over what: shirt 0.003, tunic 0.005, cuirass 0.009. A layer worn over
 * another needs the larger value.
 */
export const GARMENTS: Readonly<Record<Worn, Garment>> = {
  trousers: { things: [['Work Trousers', 'MensClothing']] },
  shirt: { things: [['Linen Shirt', 'MensClothing']], loose: 0.003 },
  tunic: {
    things: [['Tunic', 'MensClothing']],
    loose: 0.005,
    more: [SKIRT],
    hides: ['hips'],
  },
  skirt: {
    things: [['Long Skirt', 'WomensClothing']],
    more: [SKIRT],
    hides: LEGS,
  },
  dress: {
    things: [['Day Gown', 'WomensClothing']],
    loose: 0.004,
    more: [SKIRT],
    hides: LEGS,
  },
  robe: {
    things: [['Robe', 'MensClothing']],
    loose: 0.006,
    more: [SKIRT],
    hides: LEGS,
  },
  shoes: { things: [['Shoes', 'MensClothing']] },
  boots: { things: [['Boots', 'MensClothing']], loose: 0.002 },
  greaves: {
    things: [['Greaves', 'Armor']],
    loose: 0.003,
    more: [{ part: 'thighs', shares: bodyWeights, make: asIs }],
  },
  cuirass: { things: [['Cuirass', 'Armor']], loose: 0.009, more: [FAULD] },
  plateBoots: { things: [['Boots', 'Armor']], loose: 0.004 },
  gauntlets: { things: [['Gauntlets', 'Armor']], loose: 0.003 },
  cloak: {
    things: [['Plain Cloak', 'MensClothing']],
    more: [CAPE, MANTLE],
  },
  hood: {
    things: [['Plain Cloak', 'MensClothing', 1]],
    more: [CAPE, MANTLE, { part: 'helm', shares: bodyWeights, make: (parts) => asIs(parts.slice(1)) }],
    hides: ['hair'],
  },
  helm: {
    things: [['Helm', 'Armor']],
    more: [{ part: 'helm', shares: singleBone('head'), make: asIs }],
    hides: ['hair'],
  },
  pauldrons: {
    things: [
      ['Left Pauldron', 'Armor'],
      ['Right Pauldron', 'Armor'],
    ],
    more: [{ part: 'shoulders', shares: shoulderWeights, make: asIs }],
  },
};

/** The pieces of a garment for one sex. */
export function garment(layer: Worn, gender: Gender): Pieces {
  const { things, loose = 0, more = [], hides = [] } = GARMENTS[layer];
  const body = restingBody(gender);
  // An item without a wearable adds nothing instead of failing.
  const cuts = things.flatMap(
    ([name, group, look = 0]) => wearableOf(name, group, look, gender === 'female') ?? [],
  );
  // A list for each part, because several cuts and extra shapes can land on the same one.
  const pieces = new Map<PartName, SkinMesh[]>();
  const put = (part: PartName, mesh: SkinMesh) => pieces.set(part, [...(pieces.get(part) ?? []), mesh]);
  for (const { covers, thick = 1 } of cuts) {
    // Such a cut has no hull on the skin, but its solids are still used below.
    if (!covers) continue;
    const cover = coverHull(body, gender, covers, thick, loose);
    for (const [part, hull] of inPieces(cover))
      if (!hides.includes(part)) put(part, toSkinMesh(hull, bodyWeights));
  }
  // Pooled before shaping, so the left and right pauldrons become one mesh for the shoulders.
  const parts = cuts.flatMap((cut) => cut.more?.(body) ?? []);
  for (const { part, shares, make } of more) put(part, toSkinMesh(make(parts, body), shares));
  // A part that got no mesh has no key here, rather than an empty mesh.
  return Object.fromEntries([...pieces].map(([part, meshes]) => [part, { mesh: mergeMeshes(meshes) }]));
}
