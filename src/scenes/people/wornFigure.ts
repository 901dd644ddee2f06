/** Sprites of players in their own equipment: layers of equal size, combined when a side is first drawn. */

import { inSizeOf, withIndices } from '../../assets/bitmaps';
import { type Bitmap, MASK_INDEX, type TextureArchive, type TextureRecord } from '../../assets/records';
import { figureArchive } from '../../core/codes/people';
import { playerBodyArchive, playerLayerArchive, substituteFor } from '../../core/codes/players';
import { RACE_KEYS } from '../../core/codes/races';
import { FIGURE_SIDES, paperBodyArchive, paperWornArchive } from '../../core/codes/textures';
import { dyePicture } from '../../rules/items/dyes';
import type { PeerLook } from '../../rules/online/looks';
import { readDoll, readLayers } from '../../rules/online/wornLook';
import type { SceneArt } from '../sceneArt';

interface Layer {
  readonly archive: TextureArchive;
  readonly dye: number;
}

class LayeredArchive implements TextureArchive {
  constructor(
    readonly archive: number,
    private readonly body: TextureArchive,
    private readonly layers: readonly Layer[],
  ) {}

  get recordCount(): number {
    return this.body.recordCount;
  }

  getRecord(record: number): TextureRecord {
    const body = this.body.getRecord(record);
    // Weapons and shields are put away for some poses.
    const over = this.layers
      .filter(({ archive }) => record < archive.recordCount)
      .map(({ archive, dye }) => ({ dye, frames: archive.getRecord(record).frames }));
    return {
      ...body,
      frames: body.frames.map((frame, at) =>
        over.reduce((under, { dye, frames }) => layOver(under, dyePicture(frames[at]!, dye)), frame),
      ),
    };
  }
}

/** Height of the paperdoll's frame in metres. */
const DOLL_HEIGHT = 2.15;

/** A paperdoll: the same picture from every side. */
class DollArchive implements TextureArchive {
  readonly recordCount = FIGURE_SIDES;

  constructor(
    readonly archive: number,
    private readonly picture: Bitmap,
  ) {}

  getRecord(): TextureRecord {
    const { picture } = this;
    return {
      frames: [picture],
      framesPerSecond: 0,
      worldWidth: (DOLL_HEIGHT * picture.width) / picture.height,
      worldHeight: DOLL_HEIGHT,
      glows: false,
    };
  }
}

function layOver(under: Bitmap, over: Bitmap): Bitmap {
  const { data: upper } = inSizeOf(under, over);
  if (!under.data || !upper) return under;
  const data = under.data.slice();
  for (let pixel = 0; pixel < data.length; pixel++) {
    const index = upper[pixel]!;
    if (index !== MASK_INDEX) data[pixel] = index;
  }
  return withIndices(under, data);
}

/** Above all archive numbers of the data folder, including coloured ones. */
const FIRST_ARCHIVE = 5_000_000;
/**
 * The most recent looks always stay in the cache, because a figure may be about to use them. Older ones stay
 * only while a visible figure uses them.
 */
const CACHE_SIZE = 64;

interface KnownLook {
  readonly number: number;
  readonly archive: Promise<number>;
}

export class WornFigures {
  /** In order of use, the most recent last. */
  readonly #known = new Map<string, KnownLook>();
  #next = FIRST_ARCHIVE;

  constructor(private readonly art: SceneArt) {}

  /** The archive of a player's paperdoll; falls back to their figure. */
  dollOf(look: PeerLook): Promise<number> {
    const { race, gender, face, doll } = look;
    const key = JSON.stringify([race, gender, face, doll, 'doll']);
    return this.#cached(key, (number) => this.#paint(look, number));
  }

  #cached(key: string, make: (number: number) => Promise<number>): Promise<number> {
    let look = this.#known.get(key);
    if (look) this.#known.delete(key);
    else {
      const number = this.#next++;
      look = { number, archive: make(number) };
      // A picture that failed to load is tried again the next time.
      look.archive.catch(() => this.#known.delete(key));
    }
    this.#known.set(key, look);
    let older = this.#known.size - CACHE_SIZE;
    for (const [old, { number }] of this.#known) {
      if (older-- <= 0) break;
      if (this.art.renderer.removeArchive(number)) this.#known.delete(old);
    }
    return look.archive;
  }

  async #paint(look: PeerLook, number: number): Promise<number> {
    const { data, renderer } = this.art;
    const { race, gender, face, doll } = look;
    const people = RACE_KEYS.find((known) => known === race.toLowerCase()) ?? RACE_KEYS[0];
    const [bodies, pieces] = await Promise.all(
      [paperBodyArchive(gender), paperWornArchive(gender)].map((archive) => data.archive(archive)),
    );
    const frameOf = (archive: TextureArchive | null | undefined, record: number, frame: number) => {
      const frames = archive && record < archive.recordCount ? archive.getRecord(record).frames : [];
      return frames[frame % frames.length];
    };
    const body = frameOf(bodies, RACE_KEYS.indexOf(people), face);
    if (!body) return this.archiveOf(look);
    const picture = readDoll(doll).reduce((under, { record, frame, dye }) => {
      const piece = frameOf(pieces, record, frame);
      return piece ? layOver(under, dyePicture(piece, dye)) : under;
    }, body);
    renderer.addArchive(new DollArchive(number, picture));
    return number;
  }

  /** The archive of a player's figure, loaded in the renderer; falls back to the figure of their class. */
  archiveOf(look: PeerLook): Promise<number> {
    const { race, gender, worn } = look;
    const key = JSON.stringify([race, gender, worn]);
    return this.#cached(key, (number) => this.#dress(look, number));
  }

  async #dress({ race, gender, worn, figure }: PeerLook, number: number): Promise<number> {
    const { data, renderer } = this.art;
    const people = RACE_KEYS.find((known) => known === race.toLowerCase());
    const body = people ? await data.archive(playerBodyArchive(people, gender)) : null;
    if (!body) {
      await this.art.showArchives([figureArchive(figure)]);
      return figureArchive(figure);
    }
    const layers = await Promise.all(
      readLayers(worn).map(async ({ layer, dye }) => {
        const own = await data.archive(playerLayerArchive(layer, gender));
        const other = own ? null : substituteFor(layer);
        return { archive: other ? await data.archive(playerLayerArchive(other, gender)) : own, dye };
      }),
    );
    renderer.addArchive(
      new LayeredArchive(
        number,
        body,
        layers.flatMap(({ archive, dye }) => (archive ? { archive, dye } : [])),
      ),
    );
    return number;
  }
}
