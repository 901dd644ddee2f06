/**
 * 3D bodies, made from the solids of the sprites. Each cut is made separately in a worker thread. Together they are
 * stored in the game's two files of bodies.
 */

import { deserialize, serialize } from 'node:v8';
import { GRAINS, type SkinMesh } from '../../../src/assets/tarnwick/body';
import type { Hue } from '../../../src/assets/tarnwick/tarnItemMap';
import { type Gender, RACE_KEYS, type RaceKey } from '../../../src/core/codes/races';
import { FACES_PER_KIND } from '../../../src/core/codes/textures';
import { PEOPLES } from '../art/figures/peoples';
import { type Pieces, type StockFiles, type StockPlan, writeStock } from '../formats/bodies';
import { ARMS, armed, type Held } from './arms';
import { bodyWeights, singleBone } from './boneWeights';
import { bodyHull, inPieces, SKIN } from './flesh';
import { headHulls } from './heads';
import { HORSE_MOVES, horseMesh } from './horse';
import { CLIPS } from './movements/moves';
import { restingBody, SKELETON } from './skeleton';
import { toSkinMesh } from './skinMesh';
import { GARMENTS, garment, type Worn } from './wardrobe';

/** Everything that is assembled from pieces. */
type Pieced =
  | { readonly of: 'body'; readonly gender: Gender }
  | { readonly of: 'head'; readonly race: RaceKey; readonly gender: Gender; readonly face: number }
  | { readonly of: 'garment'; readonly layer: Worn; readonly gender: Gender }
  | { readonly of: 'arms'; readonly layer: Held };
/**
 * The horse stands apart from `Pieced` because it yields one whole mesh instead of pieces by name,
 * so `piecesOf` never receives it.
 */
export type Cut = Pieced | { readonly of: 'horse' };

const GENDERS: readonly Gender[] = ['male', 'female'];

/**
 * The order matters: `filesOfBodies` finds each result by its index in this list. Bodies and
 * garments carry no race, and arms no gender, so that shared meshes are made only once.
 */
const PIECED: readonly Pieced[] = [
  ...GENDERS.flatMap((gender): Pieced[] => [
    { of: 'body', gender },
    ...(Object.keys(GARMENTS) as Worn[]).map((layer): Pieced => ({ of: 'garment', layer, gender })),
    ...RACE_KEYS.flatMap((race) =>
      Array.from({ length: FACES_PER_KIND }, (_, face): Pieced => ({ of: 'head', race, gender, face })),
    ),
  ]),
  ...ARMS.map((layer): Pieced => ({ of: 'arms', layer })),
];
/**
 * The horse must stay last, because its result is read at index `PIECED.length`.
 */
export const CUTS: readonly Cut[] = [...PIECED, { of: 'horse' }];

function piecesOf(cut: Pieced): Pieces {
  switch (cut.of) {
    case 'body': {
      const hull = bodyHull(restingBody(cut.gender), cut.gender);
      return Object.fromEntries(
        inPieces(hull).map(([part, own]) => [part, { mesh: toSkinMesh(own, bodyWeights) }]),
      );
    }
    case 'head': {
      const { head, hair } = headHulls(cut.race, cut.gender, cut.face);
      // Without hair, the key is left out instead of holding null. Hair takes its weights from the
      // head bone alone, while the head uses the same weights as the body.
      return {
        head: { mesh: toSkinMesh(head, bodyWeights) },
        ...(hair ? { hair: { mesh: toSkinMesh(hair, singleBone('head')) } } : {}),
      };
    }
    case 'garment':
      return garment(cut.layer, cut.gender);
    case 'arms':
      return armed(cut.layer);
  }
}

/** Runs in a worker. Returns serialised pieces. */
export const makeCut = (cut: Cut): Uint8Array<ArrayBuffer> =>
  new Uint8Array(serialize(cut.of === 'horse' ? horseMesh() : piecesOf(cut)));

/** Builds the files from the results for `CUTS`, in the same order. */
export function filesOfBodies(made: readonly Uint8Array[]): StockFiles {
  // Pairs each cut with its result by position alone, so results must be put back in the order of
  // `CUTS` if workers finish in another order.
  const cuts = PIECED.map((cut, index) => ({ ...cut, pieces: deserialize(made[index]!) as Pieces }));
  // One result can become several entries: a body is entered once for each race, and arms once for
  // each gender. Heads and garments are entered once, as they were made.
  return writeStock({
    skeleton: SKELETON,
    clips: CLIPS,
    horse: { ...HORSE_MOVES, mesh: deserialize(made[PIECED.length]!) as SkinMesh },
    bodies: cuts.flatMap((cut) =>
      cut.of === 'body' ? RACE_KEYS.map((race) => ({ ...cut, race, pieces: inSkin(race, cut.pieces) })) : [],
    ),
    heads: cuts.flatMap((cut) => (cut.of === 'head' ? [cut] : [])),
    worn: cuts.flatMap((cut): StockPlan['worn'] => {
      // Garments that hide nothing get an empty list, so `hides` is always present.
      if (cut.of === 'garment') return [{ ...cut, hides: GARMENTS[cut.layer].hides ?? [] }];
      return cut.of === 'arms' ? GENDERS.map((gender) => ({ ...cut, gender })) : [];
    }),
  });
}

/** All races share the bodies, each with its own skin colour. */
function inSkin(race: RaceKey, pieces: Pieces): Pieces {
  const { ramp, tone, grain = 'smooth' } = PEOPLES[race].skin;
  // The tone is stored relative to `SKIN`, with which the body was modelled: a race whose tone is
  // 2 above that of `SKIN` gets `lighter` 2, and a darker one gets a negative number.
  const hue: Hue = { from: SKIN.ramp, to: ramp, lighter: tone - SKIN.tone, grain: GRAINS.indexOf(grain) };
  // Copies only the outer objects. The entries of all races keep pointing to the same mesh, so
  // changing a mesh here would change it for every race.
  return Object.fromEntries(Object.entries(pieces).map(([part, piece]) => [part, { ...piece, hues: [hue] }]));
}
