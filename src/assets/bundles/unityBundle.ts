/**
 * The pictures in an asset bundle, by their names.
 *
 * A bundle is read where its bytes lie, by range: `openContainer` finds the files in it, `parseSerializedFile` the objects
 * in those, and only pictures that are asked for are decoded.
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
/** More layers than graphics cards know. */
const MOST_LAYERS = 2048;
const HEAD = ['m_Name', 'm_Width', 'm_Height', 'm_TextureFormat', 'm_Format', 'm_Depth'];

/** Where a picture lies: whoever remembers that finds it without looking through the bundle again. */
export interface PicturePlace {
  /** Counted over all objects of the bundle. */
  readonly object: number;
  /** In a list of pictures; -1 for one by itself. */
  readonly layer: number;
}

export interface BundledPicture extends PicturePlace {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  /** It is in a format that can be decoded. */
  readonly isKnown: boolean;
}

export interface BundleContents {
  /** By which other bundles call it; often empty. */
  readonly name: string;
  /** The names of bundles that it is built on. */
  readonly needs: readonly string[];
  /** One for each name. */
  readonly pictures: readonly BundledPicture[];
}

export class UnityBundle {
  readonly #files: readonly BundledFile[];
  readonly #objects: readonly SerializedObject[];

  /** Bytes, or whoever hands them out by range. */
  constructor(source: unknown) {
    this.#files = openContainer(source);
    this.#objects = this.#files
      .filter(({ isSerialized }) => isSerialized)
      .flatMap((file) => parseSerializedFile(file, file.path).objects);
  }

  /** Looks at every object: that takes its time. */
  contents(): BundleContents {
    const own = this.#objects.find(({ classId }) => classId === CLASS.bundle)?.read() ?? {};
    const needs = own['m_Dependencies'];
    const found = new Map<string, BundledPicture>();
    for (const [at, object] of this.#objects.entries()) {
      for (const picture of picturesOf(object, at))
        if (!found.has(picture.name)) found.set(picture.name, picture);
    }
    return {
      name: textOf(own['m_AssetBundleName']) || textOf(own['m_Name']),
      needs: Array.isArray(needs) ? needs.map(textOf) : [],
      pictures: [...found.values()],
    };
  }

  /** The pictures in that order, none larger than `maxSize`; instead of one that cannot be decoded comes the fault. */
  *decode(places: readonly PicturePlace[], maxSize: number): Generator<RgbaImage | Error> {
    /** The list that was read last: its layers are asked for one after the other. */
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

  /** Objects name other files by a path that begins with the bundle. */
  readonly #resolve: ResolveResource = (path, offset, size) => {
    const file = this.#files.find((known) => known.path === path.slice(path.lastIndexOf('/') + 1));
    if (!file) throw bundleFault(`${path} is not in the bundle`);
    return file.read(offset, size);
  };
}

function* picturesOf(object: SerializedObject, at: number): Generator<BundledPicture> {
  if (object.classId !== CLASS.picture && object.classId !== CLASS.list) return;
  const head = object.head(HEAD);
  const numberOf = (field: string) => (isNumber(head[field]) ? head[field] : 0);
  const name = textOf(head['m_Name']);
  const size = { width: numberOf('m_Width'), height: numberOf('m_Height') };
  if (object.classId === CLASS.picture) {
    yield { name, ...size, isKnown: canDecode(numberOf('m_TextureFormat')), object: at, layer: -1 };
    return;
  }
  const isKnown = canDecodeList(numberOf('m_Format'));
  for (let layer = 0; layer < Math.min(numberOf('m_Depth'), MOST_LAYERS); layer++) {
    yield { name: layerName(name, layer), ...size, isKnown, object: at, layer };
  }
}

function fitted(image: RgbaImage, maxSize: number): RgbaImage {
  const scale = maxSize / Math.max(image.width, image.height);
  return scale >= 1 ? image : boxDownscaleRgba(image, image.width * scale, image.height * scale);
}
