/*
 * Writes generated data into the classic file formats, reads it back and compares the two. The
 * data comes from the same makers that build the province, apart from a tiny font made by hand.
 * Formats lose some precision, so the expected values are first rounded with `single` or `kept` to
 * what a file can hold. The palette is checked first among the images, because the texture reader
 * then uses it.
 */
import { isDeepStrictEqual } from 'node:util';
import { describe, expect, it } from 'vitest';
import { Arch3dFile } from '../../../src/assets/classic/arch3dFile';
import { encodePicture, writePictures } from '../../../src/assets/classic/baseImageFile';
import { BlocksFile } from '../../../src/assets/classic/blocksFile';
import { CORVPalette } from '../../../src/assets/classic/corvPalette';
import { FntFile } from '../../../src/assets/classic/fntFile';
import { MonsterFile } from '../../../src/assets/classic/monsterFile';
import { SongFile } from '../../../src/assets/classic/songFile';
import { encodeClip, SoundFile } from '../../../src/assets/classic/soundFile';
import { TextureFile, texName } from '../../../src/assets/classic/textureFile';
import type { CpuMesh } from '../../../src/assets/records';
import { LOOT_ARCHIVE } from '../../../src/core/codes/textures';
import { architecture, art, sound } from '../makers';
import { monsters } from './monsters';

/** The files store single precision. */
function single<T>(value: T): T {
  // For example, 0.1 becomes 0.10000000149011612. Arrays and plain objects are rebuilt part by
  // part, while typed arrays are returned as they are.
  if (typeof value === 'number') return Math.fround(value) as T;
  if (Array.isArray(value)) return value.map(single) as T;
  if (value === null || typeof value !== 'object' || ArrayBuffer.isView(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, single(part)])) as T;
}

/** Normals are stored as 16-bit integers. */
const kept = (mesh: CpuMesh): CpuMesh => ({
  ...mesh,
  normals: mesh.normals.map((part) => (Math.round(part * 32767) + 0) / 32767),
});

describe('the readers return what was written', () => {
  it('for models and blocks', () => {
    const models = architecture.buildModels();
    const file = new Arch3dFile(Buffer.from(Arch3dFile.write(models)));
    expect(file.modelIds.length).toBe(models.size);
    // `kept` adds 0 to turn -0 into 0: a 16-bit integer has no -0, and the strict comparison tells
    // the two apart.
    expect([...models].filter(([id, mesh]) => !isDeepStrictEqual(file.getMesh(id), kept(mesh)))).toEqual([]);

    const towns = architecture.buildTownBlocks();
    // Rotated blocks need no separate test.
    const dungeons = architecture.buildDungeonBlocks().filter(({ name }) => !/[123]\.RDB$/.test(name));
    const blocks = new BlocksFile(BlocksFile.write(towns, dungeons));
    // There are thousands of rooms: a fast comparison finds the wrong block, and the slow `toEqual` then shows the
    // difference.
    const differs = (made: unknown, read: unknown) => !isDeepStrictEqual(single(made), read);
    // Only the made block is rounded here, so the reader has to return values that are already in
    // single precision.
    const town = towns.find((block) => differs(block, blocks.getTownBlock(block.name)));
    const dungeon = dungeons.find((block) => differs(block, blocks.getDungeonBlock(block.name)));
    if (town) expect(single(blocks.getTownBlock(town.name))).toEqual(single(town));
    if (dungeon) expect(single(blocks.getDungeonBlock(dungeon.name))).toEqual(single(dungeon));
    // Fails even if `toEqual` above found nothing, as it is more lenient than the strict
    // comparison, for instance about properties that are undefined.
    expect([town?.name, dungeon?.name]).toEqual([undefined, undefined]);
  });

  it('for images, colours, foes, sounds and songs', () => {
    const palette = new CORVPalette(CORVPalette.write(art.palette));
    expect(palette.rgb).toEqual(Uint8Array.from(art.palette.rgb));

    const name = texName(LOOT_ARCHIVE);
    // The place in this list is the record number in the file, which the loop below relies on.
    const painted = [0, 1, 2].map((record) => art.paint(name, record));
    const pictures = new TextureFile(LOOT_ARCHIVE, writePictures(painted.map(encodePicture)), palette);
    for (const [record, picture] of painted.entries()) {
      // The reader is given the palette and hands it out with its frames, so the painted frames
      // need it too before they are compared.
      const frames = picture.frames.map((frame) => ({ ...frame, palette }));
      expect(single(pictures.getRecord(record))).toEqual(single({ ...picture, frames }));
      expect(pictures.getFrameCount(record)).toBe(frames.length);
      expect(pictures.getSize(record)).toEqual({ width: frames[0]?.width, height: frames[0]?.height });
    }

    const foes = new MonsterFile(MonsterFile.write(monsters()));
    // `monsters` builds fresh records on each call, so the expected ones cannot have been changed
    // by writing.
    for (const [id, foe] of monsters()) expect(foes.getMonster(id)).toEqual(single(foe));

    const clips = sound
      .listSounds()
      .slice(0, 3)
      .map(({ id }) => sound.makeSound(id));
    // Clips are encoded for the file, yet must come back equal to the originals, without any
    // rounding.
    const sounds = new SoundFile(SoundFile.write(new Map(clips.map((clip) => [clip.id, encodeClip(clip)]))));
    for (const clip of clips) expect(sounds.getSound(clip.id)).toEqual(clip);

    const songs = sound.listSongs().map(sound.makeSong);
    const songFile = new SongFile(SongFile.write(songs));
    for (const song of songs) expect(songFile.getSong(song.name)).toEqual(song);

    // The numbers differ where a mix-up should show: the advance is 3 but the width 2. Two rows of
    // two pixels make the four bytes of ink, set on the diagonal.
    const font = {
      height: 2,
      baseline: 1,
      glyphs: new Map([[65, { advance: 3, width: 2, ink: Uint8Array.of(1, 0, 0, 1) }]]),
    };
    // Only these three properties are compared, since the loaded font is an object of its own
    // class.
    const { height, baseline, glyphs } = new FntFile().load(FntFile.write(font));
    expect({ height, baseline, glyphs }).toEqual(font);
  });
});
