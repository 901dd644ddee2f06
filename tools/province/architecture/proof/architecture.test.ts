/*
 * Builds the models, dungeon blocks, town blocks and house interiors once, and checks that players
 * and foes can get around in them and that things stand where they should. Most tests collect the
 * names and places of offenders and expect an empty list, so a failure shows what to look for and
 * where. Solids made from placed parts answer the questions: a walk explores them from an
 * entrance, and rays and spheres probe single spots. The interiors refer to models in the shared
 * store, while dungeon and town blocks refer to the other set, so each check must be given the one
 * that belongs to its parts.
 */
import { describe, expect, test } from 'vitest';
import type { MarkerKind, PlacedLight, TownBlock } from '../../../../src/assets/records';
import { GROUND } from '../../../../src/core/codes/ground';
import { BUILDING, CLIMATE, DUNGEON, type DungeonType, LOCATION } from '../../../../src/core/codes/places';
import {
  ANIMALS_ARCHIVE,
  BLOCK_NATURE_ARCHIVE,
  DECOR_ARCHIVE,
  LIGHTS_ARCHIVE,
  LOOT_ARCHIVE,
} from '../../../../src/core/codes/textures';
import {
  DUNGEON_BLOCK_METRES,
  TILES_PER_BLOCK,
  TOWN_BLOCK_METRES,
  type Vec3,
} from '../../../../src/core/units';
import { heldBy, orderOf } from '../../../../src/life/towns/orderHalls';
import { spanUnder } from '../../../../src/physics/navmesh/spans';
import { exportNavmesh, INDOOR_AGENT, navmeshBuild } from '../../../../src/physics/navmeshBuild';
import { NavWays } from '../../../../src/physics/navWays';
import { TriangleList } from '../../../../src/physics/triangles';
import { GUILDS } from '../../../../src/rules/guilds/guilds';
import { FURNISHINGS } from '../../../../src/rules/property/furnishings';
import { roomsOf } from '../../../../src/rules/property/homes';
import { DECOR, LIGHTS } from '../../catalogue';
import type { PlaceRequest } from '../../parts';
import { DungeonBuilder } from '../dungeon/dungeonBuilder';
import { DEN_PIECES } from '../dungeon/rooms/dens';
import { THEMES } from '../dungeon/themes';
import { buildHouse, DESIGNS, type DesignName } from '../houses/designs';
import { buildDungeonBlocks, buildModels, buildTownBlocks, planPlace } from '../index';
import { FURNITURE } from '../interiors/furniture';
import { TRADES } from '../interiors/shop';
import { MeshBuilder, placed } from '../kit/mesh';
import { ModelStore } from '../stage';
import { addMonumentModels } from '../town/monuments';
import { SCENERY } from '../town/scenery';
import { findFlicker } from './flicker';
import { findFloating, type PlacedModel } from './support';
import { findGaps, type PlacedPart, solidsOf, Walk } from './walk';

/**
 * For dungeon and town blocks only. The interiors further down find their meshes in store.models.
 */
const models = buildModels();
const dungeonBlocks = new Map(buildDungeonBlocks().map(({ name, scene }) => [name, scene]));

/**
 * Tests spread this request and replace what matters to them. It has no dungeon type, so whoever
 * wants a dungeon must set one.
 */
const PLACE: PlaceRequest = {
  name: 'Somewhere',
  locationType: LOCATION.Labyrinth,
  dungeonType: null,
  climate: CLIMATE.Woodlands,
  size: 1,
  port: false,
  walled: false,
  capital: false,
  startingDungeon: false,
  seed: 0,
};

/**
 * The plan counts in whole blocks, so x and z are multiplied by the size of a block; the blocks
 * lie at height 0 and are not turned. A plan that names a block which was not built fails here
 * with the name.
 */
function dungeonParts(dungeonType: DungeonType, seed: number, startingDungeon = false): PlacedPart[] {
  const { dungeon } = planPlace({ ...PLACE, dungeonType, seed, startingDungeon });
  return dungeon!.blocks.map(({ name, x, z }) => {
    const part = dungeonBlocks.get(name);
    if (!part) throw new Error(`no block ${name}`);
    return { part, position: [x * DUNGEON_BLOCK_METRES, 0, z * DUNGEON_BLOCK_METRES], yaw: 0 };
  });
}

/** Up to this distance from a light's radius, a corner of a room may be dim. */
const DIM_M = 1.5;

/**
 * Finds faults of a closed place: everything in it must be reachable from the entrance, and every place within the
 * radius of one of the `lights`, if there are any.
 */
function faults(
  parts: readonly PlacedPart[],
  shapes = models,
  lights: readonly PlacedLight[] = [],
): string[] {
  const world = solidsOf(parts, shapes);
  // Lists what a walker must get to, in the coordinates of the world, with the distance that
  // counts as there. Doors get a whole metre because their position is the hinge, which is at the
  // edge of the opening. Seats are left out.
  const all = parts.flatMap(({ part, position, yaw }) => {
    const here = (at: Vec3): Vec3 => placed(at, position, yaw);
    return [
      ...part.markers
        .filter(({ kind }) => kind !== 'seat')
        .map((marker) => ({ ...marker, position: here(marker.position), near: 0.5 })),
      ...part.portals.map((portal) => ({
        kind: portal.to,
        value: -1,
        position: here(portal.position),
        near: 0.9,
      })),
      ...part.doors.map((door) => ({ kind: 'door', value: -1, position: here(door.hinge), near: 1 })),
    ];
  });
  const enter = all.find(({ kind }) => kind === 'enter');
  // Without an entrance there is nowhere to start the walk, so the other checks are skipped.
  if (!enter) return ['no way in'];
  const walk = new Walk(world, enter.position);
  // Ladders connect places that steps do not.
  for (const bottom of all.filter(({ kind }) => kind === 'ladderBottom')) {
    // The two ends of a ladder carry the same value.
    const top = all.find(({ kind, value }) => kind === 'ladderTop' && value === bottom.value);
    if (!top) continue;
    // Whichever end has been reached, the walk goes on from the other, so ladders count both
    // upwards and downwards.
    if (walk.reaches(bottom.position)) walk.continueFrom(top.position);
    else if (walk.reaches(top.position)) walk.continueFrom(bottom.position);
  }
  // So do portal stones.
  for (const { part, position, yaw } of parts) {
    for (const model of part.models) {
      // A model without an action looks up index -1, finds nothing and is passed over.
      const action = part.actions[model.action ?? -1];
      if (action?.kind !== 'teleport') continue;
      // Standing within a metre of the stone is enough. The target is given in the coordinates of
      // the block, like the stone itself, so both are placed in the same way.
      if (walk.reaches(placed(model.position, position, yaw), 1))
        walk.continueFrom(placed(action.by, position, yaw));
    }
  }
  // Must come after the ladders and portal stones, since each of them can add to what the walk
  // reaches.
  const found = all
    .filter(({ position, near }) => !walk.reaches(position, near))
    .map(({ kind, position }) => `${kind} at ${position.map((v) => v.toFixed(1))} is out of reach`);
  // Measures from a metre above the floor. A light of radius 4 therefore serves places up to 5.5 m
  // away from it. The lights are used as given, without the position of their part, so they fit
  // only a part that lies at the origin. With an empty list, nothing counts as dark.
  const isDark = ([x, y, z]: Vec3) =>
    lights.length > 0 &&
    lights.every(
      ({ position: at, radius }) => Math.hypot(at[0] - x, at[1] - y - 1, at[2] - z) > radius + DIM_M,
    );
  const dark = walk.places.filter(isDark).map((at) => `no light at ${at.map((v) => v.toFixed(1))}`);
  return [...found, ...dark, ...findGaps(world, walk.places)];
}

/**
 * Shared by the houses and several tests below. Model ids in the interiors mean something only
 * together with this store.
 */
const store = new ModelStore();
/** Every plan of every design, and those of two designs mirrored. */
const interiors = (Object.keys(DESIGNS) as DesignName[]).flatMap((name) =>
  buildHouse({ store, manner: 'northern' }, name).interiors.flatMap(([rooms, otherWay], index) => {
    // The first plan keeps the bare name of its design, which the tests of shops and of houses for
    // sale look up. Later ones become, for example, "barn 2" and "barn 2 mirrored".
    const title = index === 0 ? name : `${name} ${index + 1}`;
    const both = name === 'barn' || name === 'townHouse';
    return [[title, rooms] as const, ...(both ? [[`${title} mirrored`, otherWay] as const] : [])];
  }),
);

// Unlike the walk in faults, this builds the navigation mesh for the size of an indoor agent and
// asks it for ways.
test.each(interiors)('foes find a way from the door or a ladder to every room: %s', (_, interior) => {
  const all = new TriangleList();
  all.begin(-100, -100, -100, 100, 100, 100);
  solidsOf([{ part: interior, position: [0, 0, 0], yaw: 0 }], store.models).gather(all);
  const placesOf = (...kinds: readonly MarkerKind[]) =>
    interior.markers.filter(({ kind }) => kinds.includes(kind)).map(({ position }) => position);
  const rooms = placesOf('quest', 'questItem', 'rest');
  const entries = placesOf('enter', 'ladderTop', 'ladderBottom');
  // Triangles share no corners here: each has nine numbers and three indices of its own. Two
  // triangles give 18 numbers and the indices 0 to 5. The slice takes just the part of the array
  // that the count covers.
  const build = navmeshBuild(all.corners.slice(0, all.count * 9), [...Array(all.count * 3).keys()], {
    floor: -50,
    anchor: entries[0]!,
    // As in the game. Without them, a closed room would count as a part of the nearest open one.
    anchors: rooms,
    agent: INDOOR_AGENT,
  });
  const ways = NavWays.read(exportNavmesh(build));
  // Room for the ways that are found, used again for each search. Only the returned number matters
  // here.
  const way = new Float32Array(192);
  const isCutOff = (room: Vec3) => {
    const floor = spanUnder(build.chf, room, INDOOR_AGENT);
    // A marker needs a floor at most 1 m below it. Otherwise the span belongs to something further
    // down, and a way to it would prove nothing about this room.
    if (!floor || room[1] - floor.y > 1) return true;
    // The way must exist in both directions from the same entry, as a drop can be passable in one
    // direction only.
    return !entries.some((entry) => ways.findWay(entry, room, way) > 0 && ways.findWay(room, entry, way) > 0);
  };
  expect(rooms.filter(isCutOff)).toEqual([]);
});

test('residents keep the flat index and name seed that saves refer to, whatever the plan of their house', () => {
  for (const name of Object.keys(DESIGNS) as DesignName[]) {
    // Flats without a person become null instead of being dropped, so that the index of each
    // person stays what it is in the house.
    const [first, ...others] = buildHouse({ store, manner: 'northern' }, name).interiors.map(([{ flats }]) =>
      flats.map(({ archive, person }) => (person ? [archive, person.factionId, person.nameSeed] : null)),
    );
    // Pairs each person with the index of its flat. Plans may differ in their other flats as long
    // as the people keep their indices, archives, factions and name seeds.
    const members = (flats: typeof first = []) => Object.entries(flats).filter(([, person]) => person);
    for (const other of others) expect(members(other), name).toEqual(members(first));
  }
});

test('lamps in dungeons stand on something', () => {
  const standing = (['candle', 'candelabra', 'standingTorch', 'brazier'] as const).map((name) =>
    LIGHTS.indexOf(name),
  );
  const floating = [...dungeonBlocks].flatMap(([name, part]) => {
    const world = solidsOf([{ part, position: [0, 0, 0], yaw: 0 }], models);
    // The ray starts 0.3 m above the lamp and must hit within 0.5 m, so the support may be at most
    // 0.2 m below the position of the lamp. Starting higher up also finds a surface that the lamp
    // sinks into slightly.
    const isFloating = ([x, y, z]: Vec3) => !(world.raycast([x, y + 0.3, z], [0, -1, 0], 0.6) < 0.5);
    return part.flats
      .filter(({ archive, record }) => archive === LIGHTS_ARCHIVE && standing.includes(record))
      .filter(({ position }) => isFloating(position))
      .map(({ position }) => `${name} at ${position.map((v) => v.toFixed(1))}`);
  });
  expect(floating).toEqual([]);
});

/**
 * Draws a piece by itself at the origin, so nothing around it can hold up a loose part.
 */
const built = (name: string, draw: (b: MeshBuilder) => void): PlacedModel => {
  const b = new MeshBuilder();
  draw(b);
  return { name, mesh: b.build(), matrix: IDENTITY };
};

// The condition given to findFloating names the parts that need no support: those that begin less
// than 8 cm above the floor and, for furniture only, those that reach back to the wall near z = 0.
test('no part of a piece of furniture or scenery floats beside the rest', () => {
  const dens = Object.entries(DEN_PIECES).map(([name, draw]) => built(name, (b) => draw(b, 'caveRock')));
  const others = Object.entries({ ...FURNITURE, ...SCENERY }).map(([name, draw]) => built(name, draw));
  const monuments = new ModelStore();
  addMonumentModels(monuments);
  const onMarkets = Array.from(monuments.models, ([id, mesh]) => ({
    name: String(id),
    mesh,
    matrix: IDENTITY,
  }));
  // Furniture may also hang on the wall behind it.
  const floating = [...dens, ...others, ...onMarkets].flatMap((model) =>
    findFloating([model], ({ low }) => low[1] < 0.08 || (model.name in FURNITURE && low[2] < 0.05)),
  );
  expect(floating.map(({ name, low }) => [name, ...low])).toEqual([]);
});

// Each exterior model is tested alone. A part counts as held if it begins less than 8 cm above the
// ground or is wider than 15 m.
test('every part of a house touches the rest: signs, chimneys, roofs, awnings', () => {
  const houses = (Object.keys(DESIGNS) as DesignName[]).flatMap((name) =>
    (['northern', 'southern'] as const).flatMap((manner) =>
      buildHouse({ store, manner }, name).exterior.models.map(({ modelId }) => ({
        name: `${manner} ${name}`,
        mesh: store.models.get(modelId)!,
        matrix: IDENTITY,
      })),
    ),
  );
  // The walls of wide houses begin on a base that is too large to be tested.
  const loose = houses.flatMap((house) =>
    findFloating([house], ({ low, high }) => low[1] < 0.08 || high[0] - low[0] > 15),
  );
  expect(loose.map(({ name, low }) => [name, ...low])).toEqual([]);
});

test('nothing in the great rooms of dungeons floats', () => {
  // Picks the blocks by their names. If these change, the list becomes empty, and the check of its
  // length below fails instead of letting the test pass with nothing tested.
  const rooms = [...dungeonBlocks].filter(([name]) => /GREAT0|START|ARENA/.test(name));
  const floating = rooms.flatMap(([block, part]) => {
    const placedModels = part.models.map(({ modelId, position, yaw }): PlacedModel => {
      const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
      // Column by column: a turn about the vertical axis, with the position in the last column. A
      // yaw of a quarter turn gives sin 1 and cos 0, so the x axis of the model points towards -z.
      const matrix = [cos, 0, -sin, 0, 0, 1, 0, 0, sin, 0, cos, 0, ...position, 1];
      return { name: block, mesh: models.get(modelId)!, matrix };
    });
    // The models of a block are tested together, because furniture may rest on the floor or on
    // other models. Parts longer than 7 m in x or z, such as floors and walls, count as held.
    return findFloating(placedModels, ({ low, high }) => high[0] - low[0] > 7 || high[2] - low[2] > 7);
  });
  expect(rooms.length).toBeGreaterThan(0);
  expect(floating.map(({ name, low }) => [name, ...low])).toEqual([]);
});

test('chains and skeletons that hang on walls do not float in the middle of a prison', () => {
  // The room measures 10 by 10 m, so [5, 5] is its middle and [0.5, 5] is half a metre from a
  // wall.
  const d = new DungeonBuilder(store, 'prison', THEMES[DUNGEON.Prison]);
  const room = d.room([0, 10], [0, 10]);
  const scattered = (at: readonly [number, number]) => {
    // Five times the same spot, so that several kinds of decoration get their turn there.
    d.scatter(room, Array(5).fill(at));
    // Taking the flats out empties the list, otherwise the second call would also see those of the
    // first.
    return new Set(d.stage.part.flats.splice(0).map(({ record }) => DECOR[record]));
  };
  expect(scattered([5, 5])).toEqual(new Set(['cage', 'bucket', 'barrel']));
  expect(scattered([0.5, 5])).toContain('skeletonChained');
});

test('chandeliers in dungeons hang from the ceiling', () => {
  const loose = [...dungeonBlocks].flatMap(([name, part]) => {
    const world = solidsOf([{ part, position: [0, 0, 0], yaw: 0 }], models);
    // The ray goes up from 0.75 m above the position and must hit in less than 0.25 m, so the
    // ceiling has to be between 0.75 and 1 m above the chandelier's position. With the chandelier
    // at 2.2 m and the ceiling at 3.1 m, it hits after 0.15 m.
    return part.flats
      .filter(({ archive, record }) => archive === LIGHTS_ARCHIVE && record === LIGHTS.indexOf('chandelier'))
      .filter(({ position: [x, y, z] }) => !(world.raycast([x, y + 0.75, z], [0, 1, 0], 0.5) < 0.25))
      .map(({ position }) => [name, ...position]);
  });
  expect(loose).toEqual([]);
});

test.each([
  ['dungeons', [...dungeonBlocks], models],
  ['houses', interiors, store.models],
] as const)(
  'loot, lamps, people, foes and quest items in %s are not inside furniture, walls or decorations',
  (_, parts, shapes) => {
    // Each kind is probed with spheres at fitting heights. The lowest, at the feet of people,
    // spans from 0.02 to 0.22 m, so the floor itself does not count. The one for bodies spans from
    // 0.65 to 1.15 m.
    const blocked = parts.flatMap(([name, part]) => {
      const world = solidsOf([{ part, position: [0, 0, 0], yaw: 0 }], shapes);
      // Takes the height of the centre above the position, not that of the lower end of the
      // sphere.
      const isIn = ([x, y, z]: Vec3, high: number, radius: number) =>
        world.sphereOverlaps([x, y + high, z], radius).length > 0;
      const loot = part.flats.filter(({ archive }) => archive === LOOT_ARCHIVE);
      const lamps = part.flats.filter(
        ({ archive, record }) => archive === LIGHTS_ARCHIVE && record === LIGHTS.indexOf('candelabra'),
      );
      const people = part.flats.filter(({ person }) => person);
      const bodies = part.markers.filter(({ kind }) => kind === 'quest' || kind === 'foe');
      const items = part.markers.filter(({ kind }) => kind === 'questItem');
      // Compares positions, since a decoration here is a flat and not a model. Only quest items
      // are held to this distance.
      const isBehindDecor = ([x, y, z]: Vec3) =>
        part.flats.some(
          ({ archive, position: at }) =>
            archive === DECOR_ARCHIVE && Math.hypot(at[0] - x, at[1] - y, at[2] - z) < 0.3,
        );
      return [
        ...loot.filter(({ position }) => isIn(position, 0.5, 0.25)),
        ...lamps.filter(({ position }) => isIn(position, 0.4, 0.08)),
        ...people.filter(({ position }) => isIn(position, 0.12, 0.1)),
        ...[...people, ...bodies].filter(({ position }) => isIn(position, 0.9, 0.25)),
        ...items.filter(({ position }) => isIn(position, 0.3, 0.12) || isBehindDecor(position)),
      ].map(({ position }) => `${name} at ${position.map((v) => v.toFixed(1))}`);
    });
    expect(blocked).toEqual([]);
  },
);

// A door needs a free space as wide as itself and 0.7 m deep on both sides. Only flats are looked
// at, not models.
test.each([
  ['dungeons', [...dungeonBlocks], models],
  ['houses', interiors, store.models],
] as const)('nothing stands or hangs before a door in %s', (_, parts, shapes) => {
  const blocked = parts.flatMap(([name, { doors, flats }]) =>
    doors.flatMap(({ modelId, hinge, yaw }) => {
      // The first x above 0 in the mesh of the door serves as its width. This needs a door that is
      // drawn from its hinge at x = 0 towards positive x.
      const [width = 0] = shapes.get(modelId)!.positions.filter((at, i) => i % 3 === 0 && at > 0);
      const isBefore = ([x, y, z]: Vec3) => {
        // Undoes the placement of the door: subtracting the hinge and turning back by its yaw
        // gives the distance along the door and away from it.
        const [along, , away] = placed([x - hinge[0], 0, z - hinge[2]], [0, 0, 0], -yaw);
        // The height condition admits flats from 0.2 m below the hinge to 2.2 m above it, so
        // things on another storey do not count.
        return along > 0 && along < width && Math.abs(away) < 0.7 && Math.abs(y - hinge[1] - 1) < 1.2;
      };
      return flats.filter(({ position }) => isBefore(position)).map(({ position }) => [name, ...position]);
    }),
  );
  expect(blocked).toEqual([]);
});

test('nothing stands in the lava of volcanic caves', () => {
  const volcanic = [...dungeonBlocks].filter(([name]) => name.startsWith('VOLC'));
  const burning = volcanic.flatMap(([name, { models: things, flats, markers, actions }]) => {
    // Lava is recognised by its action, which harms, and not by its model.
    const pools = things.filter(({ action }) => action !== undefined && actions[action]?.kind === 'harm');
    // Lights may be above the lava. Markers count as well, since people, foes and items appear at
    // them.
    const standing = [...flats.filter(({ archive }) => archive !== LIGHTS_ARCHIVE), ...markers];
    return pools.flatMap(({ modelId, position: [x, , z] }) => {
      // The first number of the mesh is the x of its first vertex. It is the radius only while
      // pools are round, centred on their origin and begin on the x axis.
      const [radius = 0] = models.get(modelId)!.positions;
      return standing
        .filter(({ position: at }) => Math.hypot(at[0] - x, at[2] - z) < radius)
        .map(({ position }) => [name, ...position]);
    });
  });
  expect(volcanic.length).toBeGreaterThan(0);
  expect(burning).toEqual([]);
});

test('chests in caves stand on the ground', () => {
  const floating = [...dungeonBlocks].flatMap(([name, part]) => {
    const world = solidsOf([{ part, position: [0, 0, 0], yaw: 0 }], models);
    // The same probe as for lamps, but stricter: a hit in less than 0.4 m from 0.3 m above leaves
    // at most 0.1 m of air under a chest.
    return part.flats
      .filter(({ archive }) => archive === LOOT_ARCHIVE)
      .filter(({ position: [x, y, z] }) => !(world.raycast([x, y + 0.3, z], [0, -1, 0], 0.6) < 0.4))
      .map(({ position }) => [name, ...position]);
  });
  expect(floating).toEqual([]);
});

test('no bed stands in a fireplace', () => {
  // Asks the store for the id that belongs to a name, so there is nothing to draw here. The names
  // must be spelled as they are where the houses place their furniture.
  const idOf = (furniture: string) => store.named(`furniture ${furniture}`, () => {});
  const beds = ['bedPoor', 'bedInn', 'bedDouble', 'bedRich'].map(idOf);
  const hearth = idOf('fireplace');
  const burning = interiors.flatMap(([name, { models: things }]) => {
    // The vertices of the beds in the coordinates of the house. A single one inside the fireplace
    // is enough to report the house.
    const corners = things
      .filter(({ modelId }) => beds.includes(modelId))
      .flatMap(({ modelId, position, yaw }) => {
        const { positions } = store.models.get(modelId)!;
        return Array.from({ length: positions.length / 3 }, (_, i) =>
          placed([positions[i * 3]!, positions[i * 3 + 1]!, positions[i * 3 + 2]!], position, yaw),
        );
      });
    const isIn = ([x, y, z]: Vec3) =>
      things.some(({ modelId, position: at, yaw }) => {
        // A difference in height of more than 1.5 m means that the bed is on another storey.
        if (modelId !== hearth || Math.abs(y - at[1]) > 1.5) return false;
        // Turned back into the coordinates of the fireplace, where the forbidden space is 2.2 m
        // wide and ends 0.6 m in front of its origin. There is no limit to the rear.
        const [across, , out] = placed([x - at[0], 0, z - at[2]], [0, 0, 0], -yaw);
        return Math.abs(across) < 1.1 && out < 0.6;
      });
    return corners.some(isIn) ? [name] : [];
  });
  expect(burning).toEqual([]);
});

test('goods of shops stand along the walls or on the counter, not where customers walk', () => {
  // The names of mirrored and further plans are not in DESIGNS, so this takes the first plan of
  // each shop.
  const shops = interiors.filter(([name]) => name in DESIGNS && DESIGNS[name as DesignName].type in TRADES);
  const inTheWay = shops.flatMap(([name, part]) => {
    const world = solidsOf([{ part, position: [0, 0, 0], yaw: 0 }], store.models);
    const sides: readonly Vec3[] = [
      [1, 0, 0],
      [-1, 0, 0],
      [0, 0, 1],
      [0, 0, -1],
    ];
    // Goods at 0.5 m or higher are taken to lie on a counter or shelf and are left out. The others
    // need something solid within 1.1 m in at least one of four directions, measured half a metre
    // above them.
    return part.flats
      .filter(({ archive, position: [, y] }) => archive === DECOR_ARCHIVE && y < 0.5)
      .filter(({ position: [x, y, z] }) =>
        sides.every((side) => world.raycast([x, y + 0.5, z], side, 2) > 1.1),
      )
      .map(({ record }) => `${name}: ${DECOR[record]}`);
  });
  expect(shops.length).toBeGreaterThan(0);
  expect(inTheWay).toEqual([]);
});

test('the bank counts the rooms of the houses that it sells', () => {
  // Mirrored and further plans have names of their own, so the three keys below stand for the
  // first plans.
  const rooms = Object.fromEntries(interiors.map(([name, interior]) => [name, roomsOf(interior)]));
  expect(rooms).toMatchObject({ cottageForSale: 2, houseForSale: 5, manorForSale: 6 });
});

/** The houses and the scenery of a town block. */
function solidsIn({ buildings, scenery }: TownBlock) {
  const parts = buildings.map(
    ({ exterior, position, yaw }): PlacedPart => ({ part: exterior, position, yaw }),
  );
  return solidsOf([...parts, { part: scenery, position: [0, 0, 0], yaw: 0 }], models);
}

/** Walks through a town block from its centre or, if a hill is there, from beside it. */
function stroll(block: TownBlock): Walk {
  // The solids do not include the ground, so a square of two triangles at height 0 is added to
  // walk on.
  const world = solidsIn(block);
  const [low, high] = [0, TOWN_BLOCK_METRES];
  world.addMesh(
    'ground',
    [low, 0, low, high, 0, low, high, 0, high, low, 0, high],
    [0, 1, 2, 0, 2, 3],
    IDENTITY,
  );
  // The last argument keeps the walk within the borders of the block.
  const walk = new Walk(world, [48.4, 0, 49.6], 0.5, [low, low, high, high]);
  // Few places mean that the first start was shut in. The walk then goes on from a second spot
  // further south and keeps what it has found.
  if (walk.places.length < 2000) walk.continueFrom([48.4, 0, 24.1]);
  return walk;
}

/**
 * Declared below some functions that use it. That works because they run only when the tests do,
 * after the whole module has been loaded.
 */
const IDENTITY = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

describe('everything is reachable', () => {
  test.each(interiors)('inside: %s', (_, interior) => {
    // The interior lies at the origin, so its lights are already in the coordinates that faults
    // expects.
    expect(faults([{ part: interior, position: [0, 0, 0], yaw: 0 }], store.models, interior.lights)).toEqual(
      [],
    );
  });

  // One of each plan and of each kind of great room, in all arrangements.
  test.each([
    ['Crypt', 0],
    ['HumanStronghold', 1],
    ['Prison', 2],
    ['DesecratedTemple', 3],
    ['Laboratory', 4],
    ['RuinedCastle', 5],
    ['Mine', 4],
    ['NaturalCave', 7],
    ['VolcanicCaves', 5],
    ['Cemetery', 6],
    ['BarbarianStronghold', 8],
    ['GiantStronghold', 9],
    ['SpiderNest', 10],
  ] as const)('in dungeons: %s', (name, seed) => {
    // Passes no lights, so dungeons are tested for reach and gaps but not for dark places.
    expect(faults(dungeonParts(DUNGEON[name], seed))).toEqual([]);
  });
});

test('in the first dungeon, which also has an exit', () => {
  expect(faults(dungeonParts(DUNGEON.HumanStronghold, 0, true))).toEqual([]);
});

test('no two faces of a house overlap', () => {
  const houses = (Object.keys(DESIGNS) as DesignName[]).flatMap((name) =>
    (['northern', 'southern'] as const).map(
      (manner) => [`${manner} ${name}`, buildHouse({ store, manner }, name).exterior] as const,
    ),
  );
  // Keeps the faces along with the name, so that a failure shows which ones overlap.
  const faulty = [...houses, ...interiors].map(
    ([name, part]) => [name, findFlicker(part, store.models)] as const,
  );
  expect(faulty.filter(([, faces]) => faces.length > 0)).toEqual([]);
});

// The blocks are built while the tests are collected, because test.each needs their names.
// WALLS00.RMB stays in the list and WALLS01.RMB does not, but PALACE01.RMB stays, since the last
// digit matters only for walls, gates, corners and harbours.
describe('outdoors', () => {
  // Southern blocks have the same plans, and rotated ones are equal as well.
  const blocks = buildTownBlocks().filter(
    ({ name }) =>
      /^[A-Z]+0/.test(name) && !/^(WALLS|GATES|CORNE|HARBO).*[123]\.RMB$|^TEMPLE0[2-9]/.test(name),
  );
  test.each(blocks.map((block) => [block.name, block] as const))(
    '%s: all doors are reachable from the street',
    (_, block) => {
      const walk = stroll(block);
      // Doors of houses are given relative to their building and must be placed first. Those of
      // the scenery are already in the coordinates of the block.
      const doors = [
        ...block.buildings.flatMap(({ exterior, position, yaw }) =>
          exterior.portals.map((portal) => placed(portal.position, position, yaw)),
        ),
        ...block.scenery.portals.map(({ position }) => position),
      ];
      expect(doors.filter((door) => !walk.reaches(door, 1.1))).toEqual([]);
    },
  );

  test('nobody stands in a tree', () => {
    const crowded = blocks.flatMap(({ name, scenery: { flats } }) => {
      // Records from 24 on are treated as trees here, those from 8 to 15 as bushes in the tests
      // below.
      const trees = flats.filter(({ archive, record }) => archive === BLOCK_NATURE_ARCHIVE && record >= 24);
      return flats.flatMap(({ person, position: [x, , z] }) =>
        person && trees.some((tree) => Math.hypot(tree.position[0] - x, tree.position[2] - z) < 3)
          ? [[name, x, z]]
          : [],
      );
    });
    expect(crowded).toEqual([]);
  });

  test('no bush, tree or stone grows out of another one', () => {
    const shared = blocks.flatMap(({ name, scenery: { flats } }) => {
      const plants = flats.filter(({ archive, record }) => archive === BLOCK_NATURE_ARCHIVE && record >= 8);
      // Comparing each plant only with later ones reports a pair once and keeps a plant from being
      // compared with itself.
      return plants.flatMap(({ position: [x, , z] }, index) =>
        plants
          .slice(index + 1)
          .filter(({ position: at }) => Math.hypot(at[0] - x, at[2] - z) < 0.3)
          .map(() => [name, x, z]),
      );
    });
    expect(shared).toEqual([]);
  });

  test('no fence or garden wall runs through a house', () => {
    const crossed = blocks.flatMap((block) => {
      // Without its models, the scenery cannot stop the ray. Otherwise the fence would be found to
      // run into itself.
      const houses = solidsIn({ ...block, scenery: { ...block.scenery, models: [] } });
      return block.scenery.models.flatMap(({ modelId, position, yaw }) => {
        const { positions } = models.get(modelId)!;
        const along = positions.filter((_, i) => i % 3 === 0);
        // Fences and garden walls are recognised by their shape: the y of each vertex is below 1.3
        // m and its z below 0.3 m.
        const isBarrier = positions.every((at, i) => i % 3 === 0 || at < (i % 3 === 1 ? 1.3 : 0.3));
        // Barriers are taken to reach equally far to both sides of their origin. An end at 3 means
        // a length of 6 m, and the ray goes from -3 to 3 at a height of 0.6 m. Those shorter than
        // 4 m are skipped.
        const end = Math.max(...along);
        if (!isBarrier || end < 2) return [];
        const from = placed([-end, 0.6, 0], position, yaw);
        const way = placed([1, 0, 0], [0, 0, 0], yaw);
        return houses.raycast(from, way, 2 * end) < 2 * end ? [[block.name, ...position]] : [];
      });
    });
    expect(crossed).toEqual([]);
  });

  test('no cart, notice board or trough sticks in the wall of a house', () => {
    /** Vertices below the eaves. */
    const pointsOf = (modelId: number): Vec3[] => {
      const { positions } = models.get(modelId)!;
      return Array.from(
        { length: positions.length / 3 },
        (_, i): Vec3 => [positions[i * 3]!, positions[i * 3 + 1]!, positions[i * 3 + 2]!],
      ).filter(([, y]) => y < 2.2);
    };
    const margin = 0.3;
    const stuck = blocks.flatMap(({ name, buildings, scenery }) => {
      const things = scenery.models.flatMap(({ modelId, position, yaw }) => {
        const points = pointsOf(modelId);
        // Takes things that rise above 0.4 m and stay within 5 m of their origin, which leaves out
        // flat ones such as paving and large ones such as walls.
        const isSmall = points.some(([, y]) => y > 0.4) && points.every((at) => Math.hypot(...at) < 5);
        return isSmall ? [{ modelId, position, points: points.map((at) => placed(at, position, yaw)) }] : [];
      });
      return buildings.flatMap(({ exterior, position: [hx, , hz], yaw }) => {
        const walls = exterior.models.flatMap(({ modelId, position, yaw: turn }) =>
          pointsOf(modelId).map((at) => placed(at, position, turn)),
        );
        // The house is treated as a box around its low vertices, so that overhanging eaves do not
        // widen it.
        const [west, east] = [Math.min(...walls.map(([x]) => x)), Math.max(...walls.map(([x]) => x))];
        const back = Math.min(...walls.map(([, , z]) => z));
        const isInside = ([px, , pz]: Vec3) => {
          const [x, , z] = placed([px - hx, 0, pz - hz], [0, 0, 0], -yaw);
          // The front of a house is at z = 0, and its rooms lie towards negative z. With walls
          // from -4 to 4 and the back at -8, a point is inside if x is between -3.7 and 3.7 and z
          // between -7.7 and -0.3. The margin lets things lean against a wall.
          return x > west + margin && x < east - margin && z > back + margin && z < -margin;
        };
        return things
          .filter(({ points }) => points.some(isInside))
          .map(({ modelId, position }) => [name, modelId, ...position]);
      });
    });
    expect(stuck).toEqual([]);
  });

  test('no bush, tree, street lamp, animal or person is stuck in a wall, a stall or a well', () => {
    const stuck = blocks.flatMap((block) => {
      const world = solidsIn(block);
      const isStreetLamp = (archive: number, record: number) =>
        archive === LIGHTS_ARCHIVE && record === LIGHTS.indexOf('streetLamp');
      // The records from 16 to 23 are neither bushes nor trees and may touch a wall.
      const isBushOrTree = (record: number) => (record >= 8 && record < 16) || record >= 24;
      return block.scenery.flats
        .filter(({ archive, record, person }) =>
          archive === BLOCK_NATURE_ARCHIVE
            ? isBushOrTree(record)
            : person || archive === ANIMALS_ARCHIVE || isStreetLamp(archive, record),
        )
        .filter(({ position: [x, y, z] }) =>
          [0.3, 0.5].some((high) => world.sphereOverlaps([x, y + high, z], 0.12).length > 0),
        )
        .map(({ archive, record, position }) => [block.name, archive, record, ...position]);
    });
    expect(stuck).toEqual([]);
  });

  test('no street lamp stands in a doorway', () => {
    const blocked = blocks.flatMap(({ name, buildings, scenery: { flats } }) => {
      // Takes lights of any kind in the scenery, not just street lamps.
      const lamps = flats.filter(({ archive }) => archive === LIGHTS_ARCHIVE);
      return buildings
        .flatMap(({ exterior, position, yaw }) =>
          exterior.portals.map((door) => placed(door.position, position, yaw)),
        )
        .filter(([x, , z]) => lamps.some(({ position: at }) => Math.hypot(at[0] - x, at[2] - z) < 1.2))
        .map((at) => [name, ...at]);
    });
    expect(blocked).toEqual([]);
  });

  test('the lamps of a street end before the palace', () => {
    const { scenery } = blocks.find(({ name }) => name === 'PALACE01.RMB')!;
    const lamps = scenery.flats.filter(
      ({ archive, record }) => archive === LIGHTS_ARCHIVE && record === LIGHTS.indexOf('streetLamp'),
    );
    // The area runs from 43.2 to 59.2 in x and from 69 to 90 in z. The check that there are lamps
    // at all keeps this one from passing on an empty list.
    const inside = lamps.filter(({ position: [x, , z] }) => Math.abs(x - 51.2) < 8 && z > 69 && z < 90);
    expect(lamps.length).toBeGreaterThan(0);
    expect(inside).toEqual([]);
  });

  test('no bush grows on a street', () => {
    const tile = TOWN_BLOCK_METRES / TILES_PER_BLOCK;
    const inTheWay = blocks.flatMap(({ name, fldHeader: { groundData }, scenery: { flats } }) =>
      flats
        .filter(({ archive, record, position: [x, , z] }) => {
          const isBush = archive === BLOCK_NATURE_ARCHIVE && record >= 8 && record < 16;
          // The ground is stored row by row, with rows along z and columns along x. A bush 2.5
          // tiles east and 1.5 tiles north of the corner stands on entry 1 * TILES_PER_BLOCK + 2.
          const ground = groundData[Math.floor(z / tile) * TILES_PER_BLOCK + Math.floor(x / tile)];
          return isBush && ground === GROUND.Cobbles;
        })
        .map(({ position }) => [name, ...position]),
    );
    expect(inTheWay).toEqual([]);
  });

  test('no track of a village ends between two of its blocks', () => {
    // Village plans may name only blocks that are in the filtered list, because the lookup below
    // expects to find each of them.
    const groundOf = new Map(blocks.map(({ name, fldHeader }) => [name, fldHeader.groundData]));
    const last = TILES_PER_BLOCK - 1;
    const ends: string[] = [];
    for (let seed = 0; seed < 20; seed++) {
      const village = { ...PLACE, locationType: LOCATION.Village, size: 3, seed };
      const { blockNames, width } = planPlace(village).exterior.exteriorData;
      const hasTrack = (at: number, column: number, row: number) =>
        groundOf.get(blockNames[at]!)![row * TILES_PER_BLOCK + column] === GROUND.Track;
      for (const at of blockNames.keys()) {
        // Blocks are listed row by row from the south. With a width of 3, block 2 has no neighbour
        // to the east, and the one north of it is block 5.
        const hasEast = at % width < width - 1;
        const hasNorth = at + width < blockNames.length;
        for (let tile = 0; tile <= last; tile++) {
          // Compares the last column of a block with the first column of its neighbour, tile by
          // tile. A track on just one side of the border is reported, whichever side that is.
          if (hasEast && hasTrack(at, last, tile) !== hasTrack(at + 1, 0, tile))
            ends.push(`${blockNames[at]} east of it ${blockNames[at + 1]}`);
          if (hasNorth && hasTrack(at, tile, last) !== hasTrack(at + width, tile, 0))
            ends.push(`${blockNames[at]} north of it ${blockNames[at + width]}`);
        }
      }
    }
    expect(ends).toEqual([]);
  });

  test('nothing grows in a fountain', () => {
    const palace = blocks.find(({ name }) => name === 'PALACE01.RMB')!;
    // Finds the model by the exact position of one fountain in the palace block, then uses its id
    // to find fountains in the other blocks. Moving that fountain means changing the numbers here.
    const fountain = palace.scenery.models.find(({ position: [x, , z] }) => x === 16 && z === 74)!;
    const drowned = blocks.flatMap(({ name, scenery: { models, flats } }) =>
      models
        .filter(({ modelId }) => modelId === fountain.modelId)
        .flatMap(({ position: [x, , z] }) =>
          flats.filter(
            ({ archive, position: at }) =>
              archive === BLOCK_NATURE_ARCHIVE && Math.hypot(at[0] - x, at[2] - z) < 3.4,
          ),
        )
        .map(({ record }) => `${name}: ${record}`),
    );
    expect(drowned).toEqual([]);
  });

  test('stairs lead up to the city wall, and a plank to a ship', () => {
    // The target is 6 m above the ground, so the walk gets there only by the stairs.
    expect(stroll(blocks.find(({ name }) => name === 'WALLS00.RMB')!).reaches([40, 6, 28])).toBe(true);
    expect(stroll(blocks.find(({ name }) => name === 'HARBO000.RMB')!).reaches([36, 0.3, 20])).toBe(true);
  });
});

test('every guild and temple that has a building somewhere accepts members, and none is missing', () => {
  const towns = buildTownBlocks();
  // Goes through ten regions, since the order that holds a hall depends on the region. The same
  // block can therefore yield different factions.
  const halls = Array.from({ length: 10 }, (_, region) => region).flatMap((region) =>
    towns
      .flatMap((block) => heldBy(orderOf(region), block).buildings)
      .filter(({ data }) => data.buildingType === BUILDING.GuildHall || data.buildingType === BUILDING.Temple)
      .map(({ data }) => data.factionId),
  );
  const inHiding = ['ThievesGuild', 'DarkBrotherhood'];
  const open = GUILDS.filter(({ key }) => !inHiding.includes(key)).map(({ faction }) => faction);
  // Comparing sets checks both directions: a hall of a faction that takes no members fails just
  // like a guild without a hall. A hall of one of the two hidden guilds would fail as well.
  expect(new Set(halls)).toEqual(new Set(open));
});

test('every dungeon block is used somewhere, and every dungeon has the rooms that it needs', () => {
  const used = new Set<string>();
  const blocksOf = (type: DungeonType, seed: number) =>
    planPlace({ ...PLACE, dungeonType: type, seed }).dungeon!.blocks.map(({ name }) => name);
  // This seed gives a crypt with the block for an abode. The first match must be the last block of
  // the plan, so there is exactly one, at the end.
  const home = blocksOf(DUNGEON.Crypt, 0xc378);
  expect(home.findIndex((name) => name.includes('ABODE'))).toBe(home.length - 1);
  // Entered by hand, because the seeds from 0 to 59 below do not include the one above.
  used.add('CRYPABODE');
  for (const type of [DUNGEON.Crypt, DUNGEON.NaturalCave]) {
    for (let seed = 0; seed < 60; seed++) {
      const names = blocksOf(type, seed);
      expect(names.filter((name) => name.includes('GREAT'))).toHaveLength(1);
      // Cuts off the ending and the digit before it, so variants that differ only in their last
      // digit count as one: a name ending in 01.RDB is noted with 0 at its end.
      for (const name of names) used.add(name.replace(/\d?\.RDB$/, ''));
    }
  }
  // Only the blocks of the two types that the loop has planned can be expected among the used
  // ones.
  const made = [...dungeonBlocks.keys()].filter((name) => /^(CRYP|CAVE)/.test(name));
  expect(made.filter((name) => !used.has(name.replace(/\d?\.RDB$/, '')))).toEqual([]);
});

test('every dungeon has an entrance and fourteen positions for quests', () => {
  for (const type of Object.values(DUNGEON)) {
    for (let seed = 0; seed < 12; seed++) {
      const markers = dungeonParts(type, seed).flatMap(({ part }) => part.markers);
      const count = (kind: MarkerKind): number => markers.filter((marker) => marker.kind === kind).length;
      // The entrance and the start must be there exactly once. Positions for quests are compared
      // as a yes or no, so more than fourteen are fine.
      expect([count('enter'), count('start'), count('quest') >= 14], `${type}, ${seed}`).toEqual([
        1,
        1,
        true,
      ]);
    }
  }
});

test('no two pieces of furniture that players can buy look alike', () => {
  // Furnishings without a model or mesh yield an empty list, which flatMap drops.
  const looks = FURNISHINGS.flatMap(({ model }) => {
    const mesh = model === null ? undefined : models.get(model);
    // Two pieces are alike if their vertices and their parts by surface are the same. The
    // positions are copied into a plain array so that they are written as a list.
    return mesh ? JSON.stringify([[...mesh.positions], mesh.subMeshes]) : [];
  });
  expect(looks.length).toBeGreaterThan(0);
  expect(new Set(looks).size).toBe(looks.length);
});
