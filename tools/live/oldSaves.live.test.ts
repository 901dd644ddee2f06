/** Saves of earlier versions load completely. */

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import type { TimePaths } from '../../src/core/saveSection';
import type { Unread } from '../../src/core/schema';
import { convertSaveForJoin, convertSaveForLeaving } from '../../src/rules/online/convertSaveForJoin';
import { readSave, type Save } from '../../src/systems/saves/saveSlots';
import { until } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';
import { removeFolder } from '../drive/removeFolder';
import { lostBetween } from '../drive/threeDays';

const OLD = 'src/systems/saves/old';
const PROVINCE = path.resolve('build/province');
const SAVES = ['harbourTown', 'atTheHelm', 'firstDungeon', 'fullHold', 'firstErrand'] as const;

/** Differences after loading, for saves that nothing else changes. */
const CHANGES: Partial<Record<(typeof SAVES)[number], readonly string[]>> = {
  // There is no horse in this save, so it waits nowhere.
  fullHold: [
    'transport.record.HorseMode: "LooseStationary" is "WithPlayer"',
    'transport.record.HorseWorldX: 3 is 0',
    'transport.record.HorseWorldZ: 4 is 0',
  ],
  // A torch in use stays in the pack now.
  firstErrand: ['character.items.8.stackCount: 3 is 4'],
};

const INN = { name: 'The Black Crown', pixel: { x: 391, y: 129 } };

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-old-'));
const storage = createFileStorage(folder, { readTtlMs: 0 });
let player: KeyPlayer;

afterAll(async () => {
  await player?.app.close();
  removeFolder(folder);
});

function saveIn(slot: number): Save {
  const answer = readSave(storage.getItem(`corvel.save.${slot}`) ?? '');
  if (!answer.ok) throw new Error(`slot ${slot} is ${answer.fault}`);
  return answer.save;
}

/** The parts of a save that a player would miss, most noticeable first. */
// biome-ignore lint/suspicious/noExplicitAny: a save is looked into as it lies on the disk.
function belongings({ sections }: any) {
  const { character, family, holdings, boats, quest, townspeople, towns, scenes, maps, place } = sections;
  return {
    who: [character.name, character.level, character.career.name, character.skills],
    things: character.items.map((item: { name: string }) => item.name),
    gold: character.gold,
    family: { others: [], ...family },
    homes: holdings.homes,
    accounts: holdings.accounts,
    boats: boats.boats.map((boat: Record<string, unknown>) => [boat['uid'], boat['hull'], boat['due']]),
    aboard: boats.aboard?.uid,
    quests: quest.quests.map((one: Record<string, unknown>) => [one['uid'], one['key'], one['startedAt']]),
    townspeople: [townspeople.known, townspeople.dead],
    rooms: towns.rooms,
    scenes: Object.keys(scenes),
    maps: Object.keys(maps),
    pixel: place.pixel,
    inside: place.inside?.buildingKey,
  };
}

/** Moves the player above the ceiling of the first room, as if the dungeon's rooms had changed. */
function movedIntoRock(text: string): string {
  const save = JSON.parse(text);
  save.sections.place.inside.position[1] += 40;
  return JSON.stringify(save);
}

/** As if the inn had moved by two map pixels since the save was written. */
function beforeInnMoved(text: string): string {
  const save = JSON.parse(text);
  save.info.place = `The taproom, ${INN.name}`;
  save.sections.place.pixel = { x: INN.pixel.x + 2, y: INN.pixel.y };
  save.sections.place.inside.buildingKey = 1;
  return JSON.stringify(save);
}

/** Replaces all sections except the character and the place by invalid data. */
function withBrokenSections(text: string): string {
  const save = JSON.parse(text);
  for (const key of Object.keys(save.sections))
    if (key !== 'character' && key !== 'place') save.sections[key] = 'broken';
  return JSON.stringify(save);
}

/** Writes an old save into a slot. */
function writeSave(slot: number, name: string, change: (save: string) => string = (save) => save): void {
  const to = path.join(folder, 'Saves', `SAVE${slot}`);
  mkdirSync(to, { recursive: true });
  writeFileSync(path.join(to, 'SaveData.txt'), change(readFileSync(path.join(OLD, `${name}.txt`), 'utf8')));
}

/** Presses the key for quick saves and returns the save, whose slot the game chooses. */
async function quickSave(hands: KeyPlayer): Promise<Save> {
  const begun = Date.now();
  await hands.press('F9');
  return until('the quick save', () => {
    for (let index = 0; index < storage.length(); index++) {
      const slot = /^corvel\.save\.(\d+)$/.exec(storage.key(index) ?? '')?.[1];
      const save = slot === undefined ? null : saveIn(Number(slot));
      if (save?.info.quick && save.info.savedAt >= begun) return save;
    }
    return undefined;
  });
}

/** Loads a slot from the main menu, saves at once, and returns the new save. */
async function loadAndSave(hands: KeyPlayer, slot: number): Promise<Save> {
  await hands.chooseFromMenu('Load Game');
  await hands.waitForWindow('Load Game');
  await hands.read(`document.querySelector('[data-slot="${slot}"] button').click()`);
  await hands.waitForWorld();
  return quickSave(hands);
}

async function backToMenu(hands: KeyPlayer): Promise<void> {
  await hands.press('Escape');
  await hands.waitForWindow('Menu');
  await hands.choose('Leave this game');
  await hands.waitForText('Last saved');
  await hands.choose('Leave without saving');
}

beforeAll(async () => {
  for (const [at, name] of SAVES.entries()) writeSave(at + 1, name);
  writeSave(11, 'firstDungeon', movedIntoRock);
  writeSave(12, 'firstDungeon', beforeInnMoved);
  writeSave(13, 'firstDungeon', withBrokenSections);
  player = await KeyPlayer.start({ dataFolder: PROVINCE, storageRoot: folder });
}, 100_000);

test('saves of a newcomer, a householder and a sailor load completely, with their quests', async () => {
  for (const [at, name] of SAVES.entries()) {
    const old = saveIn(at + 1);
    const now = await loadAndSave(player, at + 1);
    // Family members may have gained links to their kin.
    expect(belongings(now)).toMatchObject(belongings(old));
    expect(now.sections).not.toHaveProperty('unread');
    // Explored maps are stored in another format now, and camps whose bands have left are forgotten.
    const { maps, bands } = old.sections as { maps: never; bands: never };
    const changes = CHANGES[name];
    if (changes) expect(lostBetween(old.sections, { ...now.sections, maps, bands })).toEqual(changes);

    const moments = await player.read<Record<string, TimePaths>>('hands.moments()');
    const known = new Map(Object.entries(moments));
    const joined = convertSaveForJoin(old, 12_560_000, known);
    const shifted = JSON.stringify(joined.sections);
    expect(convertSaveForLeaving(joined, known).sections['family']).toEqual(old.sections['family']);
    if (name === 'harbourTown') {
      // Married ten days ago; the child is three days old; one person was met yesterday; the boat is due tomorrow.
      expect(joined.sections).toMatchObject({
        family: { day: 8722, bond: { wedding: 8712 }, members: [{}, { born: 0 }, { born: 8719 }] },
        townspeople: { known: { '188433/r3': [8721, 4, null] } },
      });
      expect(shifted).not.toMatch(/:22\d{4}\.\d/);
    }
    await backToMenu(player);
  }
  expect(player.app.errors).toEqual([]);
}, 300_000);

test('a player saved inside rock starts at the entrance, and one in an inn that has moved starts in front of it', async () => {
  const woken = await loadAndSave(player, 11);
  // biome-ignore lint/suspicious/noExplicitAny: a save is looked into as it lies on the disk.
  const { place } = woken.sections as any;
  expect(place.inside.buildingKey).toBe(0);
  expect(place.inside.position[1]).toBeLessThan(5);
  await backToMenu(player);
  const moved = await loadAndSave(player, 12);
  expect(moved.sections['place']).toMatchObject({ pixel: INN.pixel, inside: null });
  expect(moved.info.place).toBe(INN.name);
  await backToMenu(player);
  expect(player.app.errors).toEqual([]);
}, 300_000);

test('sections that cannot be read are named before play begins, and stay in the save', async () => {
  const old = saveIn(13);
  await player.chooseFromMenu('Load Game');
  await player.waitForWindow('Load Game');
  await player.read(`document.querySelector('[data-slot="13"] button').click()`);
  await player.waitForText('could not be read');
  await player.waitForText('your quests');
  await player.press('Enter');
  await player.waitForWorld();
  const kept = await quickSave(player);
  const { unread, ...sections } = kept.sections;
  for (const [key, section] of Object.entries(old.sections)) {
    // An unreadable section is kept under `unread`, or unchanged in its own place.
    const left = (unread as unknown as Readonly<Record<string, readonly Unread[]>>)[key]?.[0] ?? {
      raw: sections[key],
    };
    if (section === 'broken') expect(left, key).toMatchObject({ raw: section });
  }
}, 300_000);
