/** Reads and writes the foes, by number: name, figure and sounds. */

import { f32, flag, record, text, u16, u32 } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const MONSTERS_FILE = 'MONSTER.QBA';
export const MONSTERS_KIND: FileKind = { tag: 'monsters', kind: 'MNST', version: 1 };

export interface MonsterRecord {
  readonly name: string;
  /** Texture archive of its figure. */
  readonly figure: number;
  /** Sound numbers: from afar, close by, and when it strikes. */
  readonly farVoice: number;
  readonly nearVoice: number;
  readonly attackVoice: number;
  /** Height in metres. */
  readonly height: number;
  readonly flies: boolean;
  readonly swims: boolean;
}

export const monsterLayout = record<MonsterRecord>('Monster', {
  name: text,
  figure: u16,
  farVoice: u32,
  nearVoice: u32,
  attackVoice: u32,
  height: f32,
  flies: flag,
  swims: flag,
});

export class MonsterFile {
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = MONSTERS_FILE) {
    this.#file = new RecordFile(MONSTERS_KIND, name, bytes);
  }

  get ids(): number[] {
    return Array.from({ length: this.#file.count }, (_, index) => this.#file.idAt(index));
  }

  getMonster(id: number): MonsterRecord | null {
    return this.#file.read(id, monsterLayout);
  }

  static write(monsters: ReadonlyMap<number, MonsterRecord>): Uint8Array<ArrayBuffer> {
    return writeRecordFile(
      MONSTERS_KIND,
      new Map([...monsters].map(([id, monster]) => [id, encode(monsterLayout, monster)])),
    );
  }
}
