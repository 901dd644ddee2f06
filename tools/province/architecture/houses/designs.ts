/** Every house that a town can be built of: its outside, its inside and what it is. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { BUILDING, type BuildingType } from '../../../../src/core/codes/places';
import { shop } from '../interiors/shop';
import { tavern } from '../interiors/tavern';
import { type ModelStore, Stage } from '../stage';
import { DOOR, doorX, drawHouse, type HouseShape, SILL } from './facade';
import { STYLES, type Style } from './styles';

export interface Design {
  readonly type: BuildingType;
  readonly faction?: number;
  readonly quality: number;
  readonly style: Style;
  readonly shape: HouseShape;
  readonly interior: (store: ModelStore, name: string) => ScenePart;
}

export const DESIGNS = {
  tavern: {
    type: BUILDING.Tavern,
    faction: FACTION.Merchants,
    quality: 10,
    style: 'timber',
    shape: {
      width: 13,
      depth: 9,
      storeys: 2,
      jetty: 0.5,
      roof: 'eavesToStreet',
      dormers: 2,
      door: 0.35,
      porch: true,
      sign: 'signTavern',
    },
    interior: tavern,
  },
  generalStore: {
    type: BUILDING.GeneralStore,
    faction: FACTION.Merchants,
    quality: 9,
    style: 'plaster',
    shape: {
      width: 9.5,
      depth: 9,
      storeys: 2,
      jetty: 0.45,
      roof: 'gableToStreet',
      door: 0.5,
      sign: 'signGeneral',
    },
    interior: (store, name) => shop(store, name, BUILDING.GeneralStore),
  },
} as const satisfies Record<string, Design>;
export type DesignName = keyof typeof DESIGNS;

export interface Raised {
  readonly design: Design;
  readonly exterior: ScenePart;
  readonly interior: ScenePart;
}

const raised = new WeakMap<ModelStore, Map<DesignName, Raised>>();

/** Builds a design once; every house of it shares its models. */
export function raise(store: ModelStore, name: DesignName): Raised {
  const known = raised.get(store) ?? new Map<DesignName, Raised>();
  raised.set(store, known);
  let house = known.get(name);
  if (!house) {
    const design: Design = DESIGNS[name];
    const stage = new Stage(store);
    const model = store.named(`house ${name}`, (b) => drawHouse(b, design.shape, STYLES[design.style]));
    stage.model(model, [0, 0, 0]);
    stage.portal({ to: 'interior', position: [doorX(design.shape), SILL, 0], yaw: 0, ...DOOR });
    house = { design, exterior: stage.part, interior: design.interior(store, name) };
    known.set(name, house);
  }
  return house;
}
