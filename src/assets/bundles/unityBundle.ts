/**
 * The textures in an asset bundle, by name.
 *
 * A bundle is read by range: `openContainer` finds its files, `parseSerializedFile` the objects in those, and only
 * requested textures are decoded.
 */

import { isNumber, textOf } from '../../core/loose';
import { type BundledFile, openContainer } from './container';
import { boxDownscaleRgba, type RgbaImage } from './downscale';
import type { Fields } from './objectReader';
import { parseSerializedFile, type SerializedObject } from './serializedFile';
import {
  canDecode,
  canDecodeList,
  decodeTexture2D,
  layerName,
  type ResolveResource,
  splitTexture2DArray,
} from './textures';
import { bundleFault } from './unityByteReader';

const CLASS = { picture: 28, bundle: 142, list: 187 } as const;
/** More layers than any GPU supports. */
const MAX_LAYERS = 2048;
const HEAD = ['m_Name', 'm_Width', 'm_Height', 'm_TextureFormat', 'm_Format', 'm_Depth'];

/** Position of a texture. It can be stored, to read the texture later without scanning the bundle again. */
export interface PicturePlace {
  /** Index among all objects of the bundle. */
  readonly object: number;
  /** Index in a texture array; -1 for a single texture. */
  readonly layer: number;
}

export interface BundledPicture extends PicturePlace {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  /** The format can be decoded. */
  readonly isKnown: boolean;
}

export interface BundleContents {
  /** Name by which other bundles refer to it; often empty. */
  readonly name: string;
  /** Names of the bundles that it depends on. */
  readonly needs: readonly string[];
  /** One for each name. */
  readonly pictures: readonly BundledPicture[];
}

export class UnityBundle {
  readonly #files: readonly BundledFile[];
  readonly #objects: readonly SerializedObject[];
  /** Of the program that made the bundle. */
  readonly #unityVersion: string;

  /** Takes the bytes, or a ByteSource that reads them by range. */
  constructor(source: unknown) {
    this.#files = openContainer(source);
    const serialized = this.#files
      .filter(({ isSerialized }) => isSerialized)
      .map((file) => parseSerializedFile(file, file.path));
    this.#objects = serialized.flatMap(({ objects }) => objects);
    this.#unityVersion = serialized[0]?.unityVersion ?? '';
  }

  /** Slow: reads the head of every object. */
  contents(): BundleContents {
    const own = this.#objects.find(({ classId }) => classId === CLASS.bundle)?.read() ?? {};
    const needs = own['m_Dependencies'];
    const found = new Map<string, BundledPicture>();
    for (const [at, object] of this.#objects.entries()) {
      for (const picture of picturesOf(object, at, this.#unityVersion))
        if (!found.has(picture.name)) found.set(picture.name, picture);
    }
    return {
      name: textOf(own['m_AssetBundleName']) || textOf(own['m_Name']),
      needs: Array.isArray(needs) ? needs.map(textOf) : [],
      pictures: [...found.values()],
    };
  }

  /**
   * Decodes the textures in the given order, none larger than `maxSize`. Yields an error for one that cannot be
   * decoded.
   */
  *decode(places: readonly PicturePlace[], maxSize: number): Generator<RgbaImage | Error> {
    /** The texture array that was read last: its layers are usually requested in sequence. */
    let list: SerializedObject | undefined;
    let layers: readonly Fields[] = [];
    for (const { object: at, layer } of places) {
      let picture: RgbaImage | Error;
      try {
        const object = this.#objects[at];
        if (!object) throw bundleFault(`there is no object ${at}`);
        if (layer >= 0 && list !== object) {
          layers = splitTexture2DArray(object.read(), this.#resolve);
          list = object;
        }
        const fields = layer >= 0 ? layers[layer] : object.read();
        if (!fields) throw bundleFault(`there is no layer ${layer}`);
        picture = fitted(decodeTexture2D(fields, this.#resolve, { maxSize }), maxSize);
      } catch (error) {
        picture = error instanceof Error ? error : new Error(String(error));
      }
      yield picture;
    }
  }

  /** Objects refer to other files by paths that begin with the bundle's name. */
  readonly #resolve: ResolveResource = (path, offset, size) => {
    const file = this.#files.find((known) => known.path === path.slice(path.lastIndexOf('/') + 1));
    if (!file) throw bundleFault(`${path} is not in the bundle`);
    return file.read(offset, size);
  };
}

function* picturesOf(object: SerializedObject, at: number, unityVersion: string): Generator<BundledPicture> {
  if (object.classId !== CLASS.picture && object.classId !== CLASS.list) return;
  const head = object.head(HEAD);
  const numberOf = (field: string) => (isNumber(head[field]) ? head[field] : 0);
  const name = textOf(head['m_Name']);
  const size = { width: numberOf('m_Width'), height: numberOf('m_Height') };
  if (object.classId === CLASS.picture) {
    const isKnown = canDecode(numberOf('m_TextureFormat'), unityVersion);
    yield { name, ...size, isKnown, object: at, layer: -1 };
    return;
  }
  const isKnown = canDecodeList(numberOf('m_Format'));
  for (let layer = 0; layer < Math.min(numberOf('m_Depth'), MAX_LAYERS); layer++) {
    yield { name: layerName(name, layer), ...size, isKnown, object: at, layer };
  }
}

function fitted(image: RgbaImage, maxSize: number): RgbaImage {
  const scale = maxSize / Math.max(image.width, image.height);
  return scale >= 1 ? image : boxDownscaleRgba(image, image.width * scale, image.height * scale);
}
