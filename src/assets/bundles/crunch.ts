/** Reads the header of crunched textures. Their pixels are not decoded. */

import { DataFileError } from '../classic/bytes';
import { UnityByteReader } from './unityByteReader';

interface Part {
  readonly ofs: number;
  readonly size: number;
  readonly num: number;
}

export interface CrunchHeader {
  readonly headerSize: number;
  readonly dataSize: number;
  readonly width: number;
  readonly height: number;
  readonly levels: number;
  readonly faces: number;
  readonly format: number;
  readonly colorEndpoints: Part;
  readonly colorSelectors: Part;
  readonly alphaEndpoints: Part;
  readonly alphaSelectors: Part;
  readonly tablesSize: number;
  readonly tablesOfs: number;
  readonly levelOfs: readonly number[];
}

const SIGNATURE = 0x4878;
const SHORTEST = 62;

export function readCrunchHeader(bytes: Uint8Array): CrunchHeader {
  const reader = new UnityByteReader(bytes);
  if (bytes.length < SHORTEST || reader.u16() !== SIGNATURE)
    throw new DataFileError('crunch: not a CRN stream');
  const u24 = () => reader.u8() * 0x10000 + reader.u16();
  const part = (): Part => ({ ofs: u24(), size: u24(), num: reader.u16() });
  const headerSize = reader.u16();
  reader.position = 6;
  const dataSize = reader.u32();
  reader.position = 12;
  const [width, height, levels, faces, format] = [
    reader.u16(),
    reader.u16(),
    reader.u8(),
    reader.u8(),
    reader.u8(),
  ];
  reader.position = 33;
  return {
    headerSize,
    dataSize,
    width,
    height,
    levels,
    faces,
    format,
    colorEndpoints: part(),
    colorSelectors: part(),
    alphaEndpoints: part(),
    alphaSelectors: part(),
    tablesSize: reader.u16(),
    tablesOfs: u24(),
    levelOfs: Array.from({ length: levels }, () => reader.u32()),
  };
}
