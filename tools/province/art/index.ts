/** All texture files of the sample province. Records are painted on demand. */

import { texName } from '../../../src/assets/classic/textureFile';
import { DEATH_VIDEO } from '../../../src/assets/classic/vidFile';
import type { TextureRecord } from '../../../src/assets/records';
import { FOE } from '../../../src/core/codes/foes';
import { GROUND_SURFACES } from '../../../src/core/codes/ground';
import { figureArchive, PERSON_LOOKS, type PersonLook } from '../../../src/core/codes/people';
import { CLIMATE } from '../../../src/core/codes/places';
import {
  FIGURE_SETS,
  heldLike,
  PLAYER_LAYERS,
  playerBodyArchive,
  playerLayerArchive,
} from '../../../src/core/codes/players';
import { RACE_KEYS } from '../../../src/core/codes/races';
import { SEA_BED } from '../../../src/core/codes/seaBed';
import {
  ANIMALS_ARCHIVE,
  CURSORS_ARCHIVE,
  DECOR_ARCHIVE,
  EFFECTS_ARCHIVE,
  FACES_PER_KIND,
  FIGURE_SIDES,
  FLYING_ARROW_ARCHIVE,
  faceArchive,
  foeArchive,
  groundArchive,
  HANDS_VIEW_ARCHIVE,
  INN_BOARDS_ARCHIVE,
  ITEM_ARCHIVE,
  ITEM_WORLD_ARCHIVE,
  LIGHTS_ARCHIVE,
  LOOT_ARCHIVE,
  MISSILES_ARCHIVE,
  MOONS_ARCHIVE,
  natureArchive,
  PEOPLE_ARCHIVE,
  PETS_ARCHIVE,
  PORTRAITS_ARCHIVE,
  paperBodyArchive,
  paperWornArchive,
  RIDERS_ARCHIVE,
  riderArchive,
  SEA_BED_ARCHIVE,
  SPELL_ICONS_ARCHIVE,
  WEAPON_VIEW_ARCHIVE,
  WILD_ANIMALS,
  WORK_NODES_ARCHIVE,
  wildAnimalArchive,
} from '../../../src/core/codes/textures';
import { WORK_NODES } from '../../../src/core/codes/workNodes';
import { INN_BOARDS } from '../../../src/life/towns/signs';
import { ITEM_TEMPLATES } from '../../../src/rules/items/templates';
import {
  ANIMALS,
  DECOR,
  EFFECTS,
  LIGHTS,
  LOOT,
  MISSILES,
  PEOPLE,
  SURFACES,
  type Surface,
  surfaceTexture,
} from '../catalogue';
import type { PictureFile } from '../parts';
import { CAT, DOG, paintAnimal } from './figures/animals';
import { beastFigure } from './figures/beast';
import {
  FIGURE_RECORDS,
  type Figure,
  MOVING_RECORDS,
  PLAYER_RECORDS,
  paintFigure,
  SEATED_RECORDS,
} from './figures/figure';
import { GAME } from './figures/game';
import { type Look, personFigure } from './figures/person';
import { paintPlayerBody, paintPlayerLayer, recordsOfLayer } from './figures/players';
import { paintFace, paintPortrait } from './figures/portraits';
import { RIDER_LOOKS, riderFigure, riderLook } from './figures/rider';
import { GUARD_LOOK, WALKER_LOOKS } from './figures/townsfolk';
import { PEOPLE_LOOKS, paintPerson } from './figures/trades';
import { paintDeathVideo } from './flat/deathVideo';
import { paintEffect, paintMissile } from './flat/effects';
import { CURSOR_COUNT, MOON_COUNT, paintCursor, paintMoon } from './flat/sky';
import { paintSpellIcon, SPELL_ICONS } from './flat/spellIcons';
import { listWindows, paintWindow } from './flat/windows';
import { foeFigure } from './foes';
import { paintGround } from './ground';
import { paintItem, paintLyingItem, paintWornItem } from './items';
import { paintDollBody } from './items/paperDoll';
import { HANDS_RECORDS, paintHands, paintWeaponView } from './items/view';
import { flyingArrow } from './items/weapons';
import { makePalette } from './palette';
import { PLANTS_PER_CLIMATE, paintNature } from './plants/nature';
import { paintSeaBed } from './plants/seaBed';
import { paintWorkNode } from './plants/workNodes';
import { paintSurface } from './surfaces';
import { paintInnBoard } from './surfaces/innBoards';
import { paintDecor, paintLoot } from './things/decor';
import { paintLight } from './things/lamps';

/**
 * Fills one map from file name to a record count and a painter, then answers from it which
 * pictures there are and what a single record looks like. The top-level statements do the filling
 * while the module loads, so callers need no setup call. Numbered archives go in through `hang`
 * and its two helpers; windows and the death video are set under names of their own. List
 * positions serve as record numbers throughout, so reordering a source list changes which picture
 * a number means.
 */
export const palette = makePalette();
/** Pixels per metre of the many riders, which players only see from some metres behind. */
const SMALL_PER_METRE = 40;

/**
 * Valid record numbers run from 0 to `records` - 1. The painter gets the number unchecked.
 */
interface Painting {
  readonly records: number;
  readonly paint: (record: number) => TextureRecord;
}

/**
 * Setting a name a second time replaces the first painting without any error, so two groups must
 * not share an archive number.
 */
const paintings = new Map<string, Painting>();

/**
 * The key is the result of `texName`, so `paint` has to be asked for that name and not for the
 * archive number.
 */
function hang(archive: number, records: number, paint: Painting['paint']): void {
  paintings.set(texName(archive), { records, paint });
}

/** One record for each name in a list. */
function hangAll<Name>(archive: number, names: readonly Name[], paint: (name: Name) => TextureRecord): void {
  // The assertion holds as long as the record is below the length of the list: with three names,
  // records 0 to 2 find one.
  hang(archive, names.length, (record) => paint(names[record]!));
}

/**
 * The figure is built once by the caller and shared by all its records; only the record number
 * differs between calls. `records` sets how many of them are listed.
 */
function hangFigure(archive: number, figure: Figure, records = FIGURE_RECORDS): void {
  hang(archive, records, (record) => paintFigure(figure, record));
}

/**
 * Several surfaces can share an archive, so they are grouped before anything is hung.
 */
const surfaceArchives = new Map<number, Surface[]>();
for (const name of SURFACES) {
  const { textureArchive } = surfaceTexture(name);
  // A surface's record is its place among the names of the same archive. If three names in turn
  // belong to archives A, B and A, the third becomes record 1 of A.
  surfaceArchives.set(textureArchive, [...(surfaceArchives.get(textureArchive) ?? []), name]);
}
// This waits for the complete groups, because hanging an archive again would replace its earlier
// records.
for (const [archive, names] of surfaceArchives) hangAll(archive, names, paintSurface);
for (const climate of Object.values(CLIMATE)) {
  for (const season of ['summer', 'winter'] as const) {
    // Climate and season are fixed by the closure, so the record only has to choose the ground
    // surface.
    const paint = (record: number) => paintGround(climate, season, GROUND_SURFACES[record]!);
    hang(groundArchive(climate, season), GROUND_SURFACES.length, paint);
    hang(natureArchive(climate, season), PLANTS_PER_CLIMATE, (record) =>
      paintNature(climate, season, record),
    );
  }
}

hangAll(DECOR_ARCHIVE, DECOR, paintDecor);
hangAll(LIGHTS_ARCHIVE, LIGHTS, paintLight);
hangAll(LOOT_ARCHIVE, LOOT, paintLoot);
hangAll(PEOPLE_ARCHIVE, PEOPLE, paintPerson);
/**
 * Later entries win: a walker look replaces a people look of the same name, and the guard look
 * replaces both.
 */
const LOOKS: Readonly<Record<PersonLook, Look>> = { ...PEOPLE_LOOKS, ...WALKER_LOOKS, guard: GUARD_LOOK };
for (const name of PERSON_LOOKS) hangFigure(figureArchive(name), personFigure(LOOKS[name]), SEATED_RECORDS);
// Here all persons share one archive, with the place in `PERSON_LOOKS` as the record, whereas
// their figures above have an archive each.
hangAll(PORTRAITS_ARCHIVE, PERSON_LOOKS, (name) => paintPortrait(LOOKS[name]));
hangFigure(PETS_ARCHIVE, beastFigure(DOG));
hangFigure(PETS_ARCHIVE + 1, beastFigure(CAT));
// Rider looks take consecutive archive numbers: three looks would fill `RIDERS_ARCHIVE` + 0, + 1
// and + 2. A longer list therefore needs free numbers behind it.
for (const [place, look] of RIDER_LOOKS.entries()) hangFigure(RIDERS_ARCHIVE + place, riderFigure(look));
// The spread makes a new figure with the smaller scale and leaves the one from `riderFigure` as it
// was.
for (const set of FIGURE_SETS)
  for (const gender of ['male', 'female'] as const)
    hangFigure(
      riderArchive(set, gender),
      { ...riderFigure(riderLook(set, gender)), perMetre: SMALL_PER_METRE },
      MOVING_RECORDS,
    );
for (const animal of WILD_ANIMALS) hangFigure(wildAnimalArchive(animal), beastFigure(GAME[animal]));
for (const foe of Object.values(FOE)) hangFigure(foeArchive(foe), foeFigure(foe));
hangAll(ANIMALS_ARCHIVE, ANIMALS, paintAnimal);
hangAll(WORK_NODES_ARCHIVE, WORK_NODES, paintWorkNode);
hangAll(SEA_BED_ARCHIVE, SEA_BED, paintSeaBed);
hangAll(INN_BOARDS_ARCHIVE, INN_BOARDS, paintInnBoard);

hangAll(EFFECTS_ARCHIVE, EFFECTS, paintEffect);
hangAll(MISSILES_ARCHIVE, MISSILES, paintMissile);
hang(FLYING_ARROW_ARCHIVE, FIGURE_SIDES, flyingArrow);
// The item archives for icons, the ground, the doll and the weapon view all use the place in
// `ITEM_TEMPLATES` as the record, so one number means the same item in each.
hang(ITEM_ARCHIVE, ITEM_TEMPLATES.length, paintItem);
hang(ITEM_WORLD_ARCHIVE, ITEM_TEMPLATES.length, paintLyingItem);
for (const gender of ['male', 'female'] as const) {
  hang(paperBodyArchive(gender), RACE_KEYS.length, (record) => paintDollBody(record, gender));
  hang(paperWornArchive(gender), ITEM_TEMPLATES.length, (record) => paintWornItem(record, gender));
  // Only layers that `heldLike` maps to themselves get a file here. A layer mapped to another one
  // is left out.
  for (const layer of PLAYER_LAYERS.filter((layer) => heldLike(layer) === layer))
    hang(playerLayerArchive(layer, gender), recordsOfLayer(layer), (record) =>
      paintPlayerLayer(layer, gender, record),
    );
  // The race chooses the file here, while on the paper doll's body above it chooses the record.
  for (const race of RACE_KEYS)
    hang(playerBodyArchive(race, gender), PLAYER_RECORDS, (record) => paintPlayerBody(race, gender, record));
  for (const race of RACE_KEYS)
    hang(faceArchive(race, gender), FACES_PER_KIND, (record) => paintFace(race, gender, record));
}
hang(WEAPON_VIEW_ARCHIVE, ITEM_TEMPLATES.length, paintWeaponView);
hang(HANDS_VIEW_ARCHIVE, HANDS_RECORDS, paintHands);
hang(SPELL_ICONS_ARCHIVE, SPELL_ICONS, paintSpellIcon);
hang(CURSORS_ARCHIVE, CURSOR_COUNT, paintCursor);
hang(MOONS_ARCHIVE, MOON_COUNT, paintMoon);

// Windows have no archive number. Each is a file with a single record, and its painter ignores the
// record number.
for (const name of listWindows())
  paintings.set(`${name}.IMG`, { records: 1, paint: () => paintWindow(name) });

paintings.set(DEATH_VIDEO, { records: 1, paint: paintDeathVideo });

/**
 * Returns a new array in the order of hanging, with the painters left out, so listing paints
 * nothing.
 */
export function listPictures(): readonly PictureFile[] {
  return [...paintings].map(([name, { records }]) => ({ name, records }));
}

/**
 * An unknown name throws at once. The record is passed on as it is, so callers keep it below the
 * count given by `listPictures`.
 */
export function paint(file: string, record: number): TextureRecord {
  const painting = paintings.get(file);
  if (!painting) throw new Error(`[art] nobody paints ${file}`);
  return painting.paint(record);
}

export { drawFont, listFonts } from './letters/fonts';
