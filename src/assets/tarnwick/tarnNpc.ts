/** Finds the records of races, faces and items by the game's names. */

import { type PlayerLayer, substituteFor } from '../../core/codes/players';
import type { BodyLook } from './body';
import { type MasterRecord, masterRecords } from './masterFile';
import {
  type ItemRecord,
  readArmorRecord,
  readBodyRecord,
  readSettingRecord,
  type SettingRecord,
} from './tarnAnim';
import { type BodyRecord, type PartAdds, type PartName, tarnPartAdds } from './tarnItemMap';

/** All records of a master file, by kind. */
export interface MasterContents {
  /**
   * `tarnPartAdds` looks these up in lower case, so their ids must be in lower case to be found.
   */
  readonly parts: readonly BodyRecord[];
  readonly peoples: readonly ItemRecord[];
  readonly faces: readonly ItemRecord[];
  readonly armors: readonly ItemRecord[];
  readonly weapons: readonly ItemRecord[];
  readonly clothes: readonly ItemRecord[];
  readonly settings: readonly SettingRecord[];
}

export function readMaster(bytes: Uint8Array, name?: string): MasterContents {
  const records = masterRecords(bytes, name);
  // A reader may return null to drop its record; `flatMap` then adds nothing. The order of the
  // file is kept.
  const all = <T>(kind: string, read: (bytes: Uint8Array, record: MasterRecord) => T | null): T[] =>
    records.flatMap((record) => (record.kind === kind ? (read(bytes, record) ?? []) : []));
  return {
    parts: all('BODY', readBodyRecord),
    peoples: all('RACE', readArmorRecord),
    faces: all('FACE', readArmorRecord),
    armors: all('ARMO', readArmorRecord),
    weapons: all('WEAP', readArmorRecord),
    clothes: all('CLOT', readArmorRecord),
    settings: all('GMST', readSettingRecord),
  };
}

/** Record id of a face. */
export const faceId = (race: string, face: number): string => `${race}/${face}`;

/** The player's files have no body of this race. */
export class NoBodyError extends Error {
  override readonly name = 'NoBodyError';
  constructor(
    readonly race: string,
    readonly found: readonly string[],
  ) {
    super(`[tarn] no body of the people ${race}`);
  }
}

/** The visible models of one worn item, or of the body itself. */
export interface Dressed {
  /**
   * Null for the body and the head, which therefore take no dye.
   */
  readonly layer: PlayerLayer | null;
  readonly adds: PartAdds['adds'];
}

/**
 * Left out while `sheathed` is set; `CARRIED` is left out otherwise. Scabbards and quivers are in
 * neither set and can show both ways.
 */
const HELD: ReadonlySet<PartName> = new Set(['weapon', 'held']);
const CARRIED: ReadonlySet<PartName> = new Set(['atHip', 'onBack']);

export class Wardrobe {
  readonly #bodies: ReadonlyMap<string, BodyRecord>;
  readonly #items: ReadonlyMap<string, ItemRecord>;
  readonly peoples: readonly string[];

  constructor(contents: MasterContents) {
    this.#bodies = new Map(contents.parts.map((part) => [part.id, part]));
    const { peoples, faces, armors, weapons, clothes } = contents;
    // One map for all kinds: if two records share an id, the later one in this order replaces the
    // other, so clothing wins over a weapon.
    this.#items = new Map(
      [...peoples, ...faces, ...armors, ...weapons, ...clothes].map((item) => [item.id, item]),
    );
    this.peoples = peoples.map(({ id }) => id);
  }

  huesOf(recordId: string): BodyRecord['hues'] {
    return this.#bodies.get(recordId)?.hues ?? [];
  }

  /**
   * Tries the layer's own record, then that of its substitute. Undefined if neither exists, and
   * `assemble` then shows nothing for it.
   */
  #worn(layer: PlayerLayer): ItemRecord | undefined {
    const other = substituteFor(layer);
    return this.#items.get(layer.toLowerCase()) ?? (other ? this.#items.get(other) : undefined);
  }

  /** Goes from the outermost layer inwards, and skips parts that are already covered. */
  assemble({ race, gender, face, worn, sheathed }: BodyLook): readonly Dressed[] {
    const body = this.#items.get(race);
    // The map also holds items, so finding the id does not prove that it is a people.
    if (!body || !this.peoples.includes(race)) throw new NoBodyError(race, this.peoples);
    // An unknown face falls back to face 0; without that one too, the head is left out.
    const head = this.#items.get(faceId(race, face)) ?? this.#items.get(faceId(race, 0));
    // Listed from the inside out, so `worn` must have its outermost item last.
    const layers = [
      { layer: null, item: body },
      { layer: null, item: head },
      ...worn.map(({ layer }) => ({ layer, item: this.#worn(layer) })),
    ];
    const away = sheathed ? HELD : CARRIED;
    const taken = new Set<PartName>();
    // The callback depends on this order: an item adds to `taken` what the items below it must not
    // show. A helm that hides part 1 thus removes the hair of the head, which comes later.
    return layers.reverse().flatMap(({ layer, item }) => {
      if (!item) return [];
      const { adds, reserved } = tarnPartAdds(item, this.#bodies, gender === 'female');
      const seen = adds.filter(({ partName }) => !taken.has(partName) && !away.has(partName));
      for (const part of reserved) taken.add(part);
      for (const { partName } of seen) taken.add(partName);
      return [{ layer, adds: seen }];
    });
  }
}
