/** All house designs for towns: exterior, interior and building type. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { BUILDING, type BuildingType } from '../../../../src/core/codes/places';
import type { Surface } from '../../catalogue';
import { alehouse } from '../interiors/alehouse';
import { cellarCottage, herbalistsCottage, herdersCottage, joinersCottage } from '../interiors/cottages';
import { BROTHERHOOD, den, FIGHTERS, hallOfArms, KNIGHTS, magesGuild, THIEVES } from '../interiors/guilds';
import { bank, library, townHall } from '../interiors/halls';
import { barn, cottage, manor, townHouse, warehouse } from '../interiors/homes';
import { mirrored } from '../interiors/mirror';
import { palace } from '../interiors/palace';
import { shop } from '../interiors/shop';
import { tavern } from '../interiors/tavern';
import { temple } from '../interiors/temple';
import { familyHall, galleryHouse, lodgings, scholarsHouse, weaversHouse } from '../interiors/townHomes';
import type { MeshBuilder } from '../kit/mesh';
import type { Opening } from '../kit/panel';
import { type ModelStore, type Person, Stage } from '../stage';
import { DOOR, doorX, drawHouse, type HouseShape, SILL } from './facade';
import { drawMageTower, drawPalace, drawPortico, drawTemple, drawTower } from './landmarks';
import { STYLES, type Style } from './styles';

/**
 * Everything `buildHouse` needs for one building. Outside and inside are independent: `interior`
 * is never told the `shape`, so a plan has to be matched to the size and storeys of its house by
 * hand.
 */
export interface Design {
  readonly type: BuildingType;
  /**
   * Left out for homes and other buildings that belong to no faction.
   */
  readonly faction?: number;
  /**
   * Also affects the looks: in the southern style a quality above 11 gives sandstone walls.
   */
  readonly quality: number;
  /**
   * Used for northern houses. `southern` replaces it, except for landmarks that stand alone.
   */
  readonly style: Style;
  /**
   * Landmarks that stand alone take only width and depth from it for their drawing; storeys and
   * roof are there because the type requires them.
   */
  readonly shape: HouseShape;
  /** Draws the whole exterior if `alone` is set. Otherwise adds to an ordinary house. */
  readonly landmark?: {
    /**
     * Set, it also puts the entrance in the middle at x = 0 and keeps the southern style from
     * changing the design.
     */
    readonly alone: boolean;
    /** Has a roof over the door. */
    readonly shelters?: boolean;
    /**
     * Draws into the same mesh as the ordinary house and after it, so both become one model.
     */
    readonly draw: (b: MeshBuilder, shape: HouseShape) => void;
  };
  /** Size of the door, if it is not the usual one. */
  readonly door?: { readonly width: number; readonly height: number };
  /**
   * The name it gets is the design's name with the number of the plan, such as 'cottage 0', which
   * tells the plans of one house apart.
   */
  readonly interior: (store: ModelStore, name: string) => ScenePart;
  /** Other plans for the same household, so that neighbours differ. */
  readonly others?: readonly Design['interior'][];
}

/**
 * A plan that can be given different residents. `home` fixes `who` and so turns it into an
 * ordinary `interior`.
 */
type HomePlan = (store: ModelStore, name: string, who: readonly Person[]) => ScenePart;

/**
 * Plans take turns along a street. The first one must stay the first: saves refer to the household as it is numbered
 * there. Every second house is mirrored, so an even number of plans would show each of them only one way round.
 */
const COTTAGES = [cottage, joinersCottage, cellarCottage, herdersCottage, herbalistsCottage] as const;
/**
 * Here too the first place matters, because `home` makes the first plan the `interior` of the
 * design and the rest its `others`.
 */
const TOWN_HOUSES = [townHouse, weaversHouse, lodgings, familyHall, scholarsHouse] as const;

/**
 * Meant to be spread into a design. All plans get the same residents, which `withHouseholdOf`
 * relies on when it pairs them up. For the cottage, five plans become one `interior` and four
 * `others`, and with their mirror images ten interiors.
 */
function home(who: readonly Person[], interior: HomePlan, ...others: readonly HomePlan[]) {
  const livedIn =
    (plan: HomePlan): Design['interior'] =>
    (store, name) =>
      plan(store, name, who);
  return { interior: livedIn(interior), others: others.map(livedIn) };
}

/**
 * Defaults for shops. The sign is excluded because each shop passes its own to `trade`, or none.
 */
const SHOP: Omit<HouseShape, 'sign'> = {
  width: 9.5,
  depth: 9,
  storeys: 2,
  jetty: 0.45,
  roof: 'gableToStreet',
};

/**
 * Later spreads win, so a shop's own `shape` overrides the defaults: `jetty: 0` removes the
 * overhang of 0.45 for the bookseller. Without a sign the key is left out altogether and not set
 * to undefined, as for the furniture store.
 */
function trade(
  type: BuildingType,
  quality: number,
  style: Style,
  sign: Surface | undefined,
  shape: Partial<HouseShape> = {},
): Design {
  return {
    type,
    quality,
    style,
    faction: FACTION.Merchants,
    shape: { ...SHOP, ...(sign ? { sign } : {}), ...shape },
    // One plan serves all shops, and the building type tells it which one to furnish.
    interior: (store, name) => shop(store, name, type),
  };
}

/**
 * Used both for the opening in the model and for the portal, so that the door one can enter is as
 * large as the one drawn.
 */
const TEMPLE_DOOR = { width: 2, height: 3 } as const;
const PALACE_DOOR = { width: 2.2, height: 3 } as const;

function opening(size: { readonly width: number; readonly height: number }, fill: Surface): Opening {
  return { ...size, left: 0, bottom: 0, fill, depth: 0.35, frame: 'marble' };
}

/**
 * Common part of the temples. Faction, quality, shape and interior are added by each design.
 */
const TEMPLE = {
  type: BUILDING.Temple,
  style: 'sacred',
  door: TEMPLE_DOOR,
  landmark: {
    alone: true,
    // Width and depth come from the shape passed in, so the same function draws the great temples
    // of 13 by 28 m and the smaller one of 10 by 22 m.
    draw: (b: MeshBuilder, shape: HouseShape) =>
      drawTemple(b, shape.width, shape.depth, opening(TEMPLE_DOOR, 'doorTemple')),
  },
} as const;

/**
 * The faction is needed twice: in the design itself and for the furnishing of the interior.
 */
function greatTemple(faction: number): Design {
  return {
    ...TEMPLE,
    faction,
    quality: 14,
    shape: { width: 13, depth: 28, storeys: 2, roof: 'gableToStreet' },
    interior: (store, name) => temple(store, name, faction),
  };
}

/**
 * An addition to an ordinary house. `shelters` keeps the southern style from hanging an awning
 * over a door that already has a roof.
 */
function portico(top: number, sign?: Surface): NonNullable<Design['landmark']> {
  return {
    alone: false,
    shelters: true,
    // The portico takes 72% of the front: 8.64 m for the bank, which is 12 m wide.
    draw: (b, shape) => drawPortico(b, shape.width * 0.72, top, SILL, sign),
  };
}

/**
 * Also the base of the named palaces below. They replace only `interior`, passing one more number
 * to `palace`, so all look the same from outside.
 */
const PALACE: Design = {
  type: BUILDING.Palace,
  quality: 20,
  style: 'castle',
  door: PALACE_DOOR,
  landmark: {
    alone: true,
    draw: (b, shape) => drawPalace(b, shape.width, shape.depth, opening(PALACE_DOOR, 'doorPanelled')),
  },
  shape: { width: 32, depth: 26, storeys: 3, roof: 'flat' },
  interior: (store, name) => palace(store, name),
};

/**
 * Shared by a lived-in cottage and the one for sale, which therefore look alike from outside. Each
 * adds its type, quality and interior.
 */
const COTTAGE_WITH_SHED = {
  style: 'cottage',
  shape: {
    width: 8,
    depth: 6.5,
    storeys: 1,
    roof: 'eavesToStreet',
    pitch: 1.1,
    door: 0.7,
    annexe: 'right',
  },
} as const;

/**
 * Shared by the manor and the manor for sale.
 */
const MANOR = {
  quality: 16,
  style: 'noble',
  shape: { width: 16, depth: 11, storeys: 2, roof: 'hipped', pitch: 0.8, porch: true },
} as const;

/**
 * Keys are the names by which `buildHouse` finds a design, and they become part of the names of
 * its models. `as const satisfies` checks each entry but keeps its narrow type, so optional fields
 * can only be read after widening an entry to `Design`.
 */
export const DESIGNS = {
  // Inns and shops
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
      board: 'signTavern',
    },
    interior: tavern,
  },
  alehouse: {
    type: BUILDING.Tavern,
    faction: FACTION.Merchants,
    quality: 5,
    style: 'log',
    shape: {
      width: 11,
      depth: 8,
      storeys: 2,
      roof: 'eavesToStreet',
      door: 0.6,
      sign: 'signTavern',
      board: 'signTavern',
      annexe: 'left',
    },
    interior: alehouse,
  },
  generalStore: trade(BUILDING.GeneralStore, 9, 'plaster', 'signGeneral'),
  alchemist: trade(BUILDING.Alchemist, 11, 'timber', 'signAlchemist', { width: 8.5, door: 0.2 }),
  armorer: trade(BUILDING.Armorer, 12, 'stone', 'signArmorer', {
    annexe: 'right',
    storeys: 1,
    width: 10,
    pitch: 1.1,
  }),
  weaponSmith: trade(BUILDING.WeaponSmith, 10, 'stone', 'signWeapons', {
    annexe: 'left',
    roof: 'eavesToStreet',
  }),
  bookseller: trade(BUILDING.Bookseller, 13, 'brick', 'signBookseller', {
    roof: 'eavesToStreet',
    dormers: 1,
    jetty: 0,
  }),
  clothingStore: trade(BUILDING.ClothingStore, 12, 'timberSlate', 'signClothing', { door: 0.8 }),
  furnitureStore: trade(BUILDING.FurnitureStore, 9, 'timber', undefined, {
    width: 11,
    roof: 'eavesToStreet',
  }),
  gemStore: trade(BUILDING.GemStore, 16, 'brick', 'signGems', { width: 8.5, jetty: 0 }),
  pawnShop: trade(BUILDING.PawnShop, 6, 'timber', 'signPawn', { width: 8, door: 0.2, roof: 'eavesToStreet' }),

  // Halls
  bank: {
    type: BUILDING.Bank,
    faction: FACTION.Merchants,
    quality: 15,
    style: 'noble',
    shape: {
      width: 12,
      depth: 12,
      storeys: 2,
      roof: 'hipped',
      pitch: 0.6,
      chimney: 'left',
    },
    landmark: portico(3.6, 'signBank'),
    interior: bank,
  },
  library: {
    type: BUILDING.Library,
    quality: 14,
    style: 'noble',
    shape: {
      width: 14,
      depth: 11,
      storeys: 2,
      roof: 'gableToStreet',
      pitch: 0.6,
      chimney: 'none',
    },
    landmark: portico(4, 'signLibrary'),
    interior: library,
  },
  townHall: {
    type: BUILDING.Town4,
    quality: 13,
    style: 'brick',
    shape: { width: 14, depth: 13, storeys: 2, roof: 'hipped', pitch: 0.7, porch: true },
    interior: townHall,
  },
  magesGuild: {
    type: BUILDING.GuildHall,
    faction: FACTION.MagesGuild,
    quality: 15,
    style: 'noble',
    shape: {
      width: 13,
      depth: 14,
      storeys: 3,
      roof: 'hipped',
      pitch: 0.8,
      sign: 'signMages',
      chimney: 'none',
    },
    landmark: { alone: false, draw: (b, shape) => drawMageTower(b, shape.width, shape.depth) },
    interior: magesGuild,
  },
  fightersGuild: {
    type: BUILDING.GuildHall,
    faction: FACTION.FightersGuild,
    quality: 12,
    style: 'stone',
    shape: { width: 14, depth: 12, storeys: 2, roof: 'eavesToStreet', sign: 'signFighters' },
    interior: (store, name) => hallOfArms(store, name, FIGHTERS),
  },
  knightsHall: {
    type: BUILDING.House2,
    faction: FACTION.KnightlyOrder,
    quality: 16,
    style: 'castle',
    shape: { width: 14, depth: 12, storeys: 2, roof: 'hipped', pitch: 0.8, chimney: 'none', towers: 1.7 },
    landmark: {
      alone: false,
      draw: (b, { width, towers = 0 }) => {
        // The towers stand on the two front corners, at x = -7 and 7 for a width of 14. `southern`
        // copies `towers`, so they are there in both styles.
        for (const side of [-1, 1]) drawTower(b, 'castleStone', [(side * width) / 2, 0], towers, 9, 'slate');
      },
    },
    interior: (store, name) => hallOfArms(store, name, KNIGHTS),
  },
  temple: greatTemple(FACTION.OrderOfArkay),
  templeMara: {
    ...TEMPLE,
    faction: FACTION.BenevolenceOfMara,
    quality: 11,
    shape: { width: 10, depth: 22, storeys: 2, roof: 'gableToStreet' },
    // Calls `temple` by itself because `greatTemple` fixes both the quality and the larger shape.
    interior: (store, name) => temple(store, name, FACTION.BenevolenceOfMara),
  },
  templeZen: greatTemple(FACTION.ResolutionOfZen),
  templeAkatosh: greatTemple(FACTION.AkatoshChantry),
  templeJulianos: greatTemple(FACTION.SchoolOfJulianos),
  templeDibella: greatTemple(FACTION.HouseOfDibella),
  templeStendarr: greatTemple(FACTION.TempleOfStendarr),
  templeVidevuru: greatTemple(FACTION.TempleOfVidevuru),
  palace: PALACE,
  palaceOfCorvelline: { ...PALACE, interior: (store, name) => palace(store, name, 0xc36a) },
  palaceOfWayrest: { ...PALACE, interior: (store, name) => palace(store, name, 0xc36c) },
  palaceOfSentinel: { ...PALACE, interior: (store, name) => palace(store, name, 0xc370) },
  palaceOfVidadadi: { ...PALACE, interior: (store, name) => palace(store, name, 0xc35e) },

  // Homes
  cottage: {
    type: BUILDING.House5,
    quality: 3,
    style: 'cottage',
    shape: { width: 7.5, depth: 6.5, storeys: 1, roof: 'eavesToStreet', pitch: 1.1, chimney: 'left' },
    ...home(['farmerWoman'], ...COTTAGES),
  },
  cottageShed: {
    ...COTTAGE_WITH_SHED,
    type: BUILDING.House6,
    quality: 4,
    ...home(['farmerMan', 'girl'], ...COTTAGES),
  },
  logHouse: {
    type: BUILDING.House4,
    quality: 4,
    style: 'log',
    shape: { width: 8, depth: 7, storeys: 1, roof: 'gableToStreet', pitch: 1, door: 0.3 },
    ...home(['oldMan', 'boy'], ...COTTAGES),
  },
  narrowHouse: {
    type: BUILDING.House3,
    quality: 7,
    style: 'timber',
    shape: { width: 7, depth: 9, storeys: 3, jetty: 0.4, roof: 'gableToStreet', door: 0.2 },
    ...home(['scholarMan', 'oldWoman'], townHouse, scholarsHouse, lodgings),
  },
  townHouse: {
    type: BUILDING.House3,
    quality: 8,
    style: 'plaster',
    shape: { width: 9, depth: 9, storeys: 2, jetty: 0.45, roof: 'eavesToStreet', dormers: 1, door: 0.8 },
    ...home(['servantWoman', 'shopkeeperMan'], ...TOWN_HOUSES),
  },
  timberHouse: {
    type: BUILDING.House2,
    quality: 8,
    style: 'timberSlate',
    shape: { width: 8.5, depth: 9, storeys: 2, jetty: 0.5, roof: 'gableToStreet', door: 0.75 },
    ...home(['boy', 'servantWoman', 'oldMan'], ...TOWN_HOUSES),
  },
  brickHouse: {
    type: BUILDING.House1,
    quality: 11,
    style: 'brick',
    shape: { width: 10, depth: 9, storeys: 2, roof: 'eavesToStreet', dormers: 2, door: 0.5, pitch: 1 },
    ...home(['nobleWoman', 'servantMan'], townHouse, scholarsHouse, galleryHouse),
  },
  manor: {
    ...MANOR,
    type: BUILDING.House1,
    // Passes no list of residents, unlike the manor for sale, which passes an empty one.
    interior: (store, name) => manor(store, name),
  },
  barn: {
    type: BUILDING.House7,
    quality: 2,
    style: 'barn',
    shape: { width: 13, depth: 9, storeys: 1, roof: 'eavesToStreet', pitch: 1.2, chimney: 'none' },
    interior: barn,
  },
  warehouse: {
    type: BUILDING.House7,
    quality: 5,
    style: 'brick',
    shape: { width: 12, depth: 10, storeys: 2, roof: 'gableToStreet', pitch: 0.8, chimney: 'none' },
    interior: warehouse,
  },
  // Players own these and have furnished them: their interiors must stay as they are.
  houseForSale: {
    type: BUILDING.HouseForSale,
    quality: 10,
    style: 'timber',
    shape: { width: 9.5, depth: 8.5, storeys: 2, jetty: 0.4, roof: 'eavesToStreet', door: 0.3 },
    // The empty list leaves the house without residents. As there are no `others`, `furnish` makes
    // just this plan and its mirror image.
    interior: (store, name) => townHouse(store, name, []),
  },
  cottageForSale: {
    ...COTTAGE_WITH_SHED,
    type: BUILDING.HouseForSale,
    quality: 4,
    interior: (store, name) => cottage(store, name, []),
  },
  manorForSale: {
    ...MANOR,
    type: BUILDING.HouseForSale,
    interior: (store, name) => manor(store, name, []),
  },
  thievesDen: {
    type: BUILDING.House2,
    faction: FACTION.ThievesGuild,
    quality: 5,
    style: 'timber',
    shape: { width: 8, depth: 8, storeys: 2, jetty: 0.4, roof: 'gableToStreet', door: 0.25 },
    // The same plan as for the other den, fitted out for this guild. Outside there is no sign,
    // only an ordinary house.
    interior: (store, name) => den(store, name, THIEVES),
  },
  brotherhoodDen: {
    type: BUILDING.House2,
    faction: FACTION.DarkBrotherhood,
    quality: 7,
    style: 'timberSlate',
    shape: { width: 8, depth: 8, storeys: 2, roof: 'eavesToStreet', door: 0.25, pitch: 1.1 },
    interior: (store, name) => den(store, name, BROTHERHOOD),
  },
} as const satisfies Record<string, Design>;
export type DesignName = keyof typeof DESIGNS;

/** Width that a house takes along its street, including eaves and annexe. */
export function footprint(name: DesignName): number {
  // The annexe counts as 3.2 m. The armorer takes 13.65 m: a width of 10, the annexe and the
  // default jetty of 0.45 from `SHOP`. The design is read as listed, so a southern house, which
  // loses its jetty, gets the same space as a northern one.
  const { width, annexe, jetty }: HouseShape = DESIGNS[name].shape;
  return width + (annexe ? 3.2 : 0) + (jetty ?? 0);
}

/** Where houses are built, and in which regional style. */
export interface Land {
  /**
   * Receives the models and is also the key of the cache, so another store means building
   * everything again.
   */
  readonly store: ModelStore;
  readonly manner: 'northern' | 'southern';
}

export interface BuiltHouse {
  /**
   * The design as built. For southern houses its style and shape differ from the entry in
   * `DESIGNS`.
   */
  readonly design: Design;
  readonly exterior: ScenePart;
  /** Each plan as it is, and mirrored. */
  readonly interiors: readonly (readonly [ScenePart, ScenePart])[];
}

/** In the southern style, houses are plastered and have flat roofs to live on. */
function southern(design: Design): Design {
  // Temples and palaces look the same everywhere and keep their design.
  if (design.landmark?.alone) return design;
  // Only these fields carry over. Jetty, dormers and pitch are dropped because they don't go with
  // a flat roof.
  const { sign, board, porch, annexe, towers, width, depth, storeys, door } = design.shape;
  // Quality is tested first, then size. The brick house has quality 11, which is not above 11, and
  // 2 storeys of 10 m make 20, so it is whitewashed. The timber house comes to exactly 17 and is
  // still adobe, like the cottage with 7.5.
  const style: Style = design.quality > 11 ? 'sandstone' : storeys * width > 17 ? 'whitewash' : 'adobe';
  // Fields that are unset are left out and not copied as undefined. `door` is compared with
  // undefined because 0 is a number like any other and must survive; the other fields may be
  // dropped when they are 0 or false. An awning is added where neither a porch nor a landmark
  // shelters the door.
  return {
    ...design,
    style,
    shape: {
      width,
      depth,
      storeys,
      roof: 'flat',
      terrace: true,
      chimney: 'none',
      ...(sign ? { sign } : {}),
      ...(board ? { board } : {}),
      ...(porch ? { porch } : {}),
      awning: !porch && !design.landmark?.shelters,
      ...(annexe ? { annexe } : {}),
      ...(towers ? { towers } : {}),
      ...(door === undefined ? {} : { door }),
    },
  };
}

/**
 * Houses built so far, by manner and name. The map is weak, so it doesn't keep a store alive that
 * nothing else uses.
 */
const raised = new WeakMap<ModelStore, Map<string, BuiltHouse>>();

/** Builds a design. Cached, so that all houses of one design share their models. */
export function buildHouse({ store, manner }: Land, name: DesignName): BuiltHouse {
  // The map is put back at once, so a new one is registered before the house is built.
  const known = raised.get(store) ?? new Map<string, BuiltHouse>();
  raised.set(store, known);
  const key = `${manner} ${name}`;
  let house = known.get(key);
  if (!house) {
    const design = manner === 'southern' ? southern(DESIGNS[name]) : DESIGNS[name];
    const stage = new Stage(store);
    // Widened to `Design` because many entries have no `landmark` key at all.
    const { shape, landmark }: Design = design;
    // A landmark that stands alone has no manner in its model's name, since its drawing is the
    // same in both. The cache key above still contains it, so each manner has its own entry.
    const model = store.named(`house ${landmark?.alone ? '' : manner} ${name}`, (b) => {
      // The ordinary house comes first and the landmark adds to it.
      if (!landmark?.alone) drawHouse(b, shape, STYLES[design.style]);
      landmark?.draw(b, shape);
    });
    stage.model(model, [0, 0, 0]);
    // `doorX` derives the position from the same shape that the facade is drawn with, so the
    // portal sits in the drawn door.
    const x = landmark?.alone ? 0 : doorX(shape);
    stage.portal({ to: 'interior', position: [x, SILL, 0], yaw: 0, ...((design as Design).door ?? DOOR) });
    // The part is read after the model and the portal have been added. `furnish` runs before this
    // house enters `known`, so what it finds there is the house of the other manner.
    house = { design, exterior: stage.part, interiors: furnish(store, name, known) };
    known.set(key, house);
  }
  return house;
}

/** Interiors are the same in both regional styles. */
function furnish(
  store: ModelStore,
  name: DesignName,
  known: ReadonlyMap<string, BuiltHouse>,
): BuiltHouse['interiors'] {
  // If the other manner has been built, its interiors are reused as the same objects and no plan
  // is drawn twice.
  const built = known.get(`northern ${name}`) ?? known.get(`southern ${name}`);
  if (built) return built.interiors;
  const { interior, others = [] }: Design = DESIGNS[name];
  const plans = [interior, ...others].map((plan, index) => plan(store, `${name} ${index}`));
  return plans.map((plan, index) => {
    // The first plan sets the household for all, including itself, for which this changes nothing.
    // Mirroring comes afterwards, so that both versions have the same residents.
    const rooms = withHouseholdOf(plans[0]!, plan);
    return [rooms, mirrored(store, `${name} ${index}`, rooms)];
  });
}

/**
 * Saves refer to residents by the index of their flat and by their name seed, so both are the same in all plans of a
 * house.
 */
function withHouseholdOf(first: ScenePart, plan: ScenePart): ScenePart {
  // Residents are taken out and put back at the indices they have in the first plan. With
  // residents at 1 and 3 there, a plan of resident, jug, resident, urn, crate becomes jug,
  // resident, urn, resident, crate. `filter` makes new lists, so `plan` itself stays as it was.
  const members = plan.flats.filter(({ person }) => person);
  const flats = plan.flats.filter(({ person }) => !person);
  // Indices rise, so a later insertion can't move an earlier one. The plan needs enough other
  // flats to fill the places between: beyond the end of the list, `splice` just appends and the
  // index would be lost.
  for (const [index, { person }] of first.flats.entries()) {
    if (!person) continue;
    // Each plan must have at least as many residents as the first one. With fewer, `member` is
    // undefined and reading its yaw throws; surplus ones are left out.
    const member = members.shift()!;
    // The place comes from this plan and the identity from the first. Only the yaw is kept from
    // this plan, so that people face the right way in their new rooms.
    flats.splice(index, 0, { ...member, person: { ...person, yaw: member.person!.yaw } });
  }
  return { ...plan, flats };
}
