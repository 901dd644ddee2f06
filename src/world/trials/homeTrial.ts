/**
 * Gives the player a house with this many pieces of furniture: `?place=HouseForSale&pieces=300`, or 0 for
 * none.
 */

import { FURNISHINGS, type PlacedPiece } from '../../rules/property/furnishings';
import type { Furnishing } from '../home/furnishing';
import type { Bank } from '../towns/bank';
import type { WorldRuntime } from '../worldRuntime';

const GOLD = 20_000;
/** Pieces per row, and metres between them. */
const PIECES_PER_ROW = 50;
const GAP_M = 0.35;
/** Metres around the player that stay free. */
const FREE_RADIUS_M = 1.8;
/**
 * How often the house is entered without and with its pieces. The fastest of each counts, as nothing else
 * delayed it.
 */
const PAIRS = 12;

/** Returns the loading time in milliseconds, the additional time with the pieces, and their draw calls. */
export async function homeTrial(
  world: WorldRuntime,
  bank: Bank,
  furnishing: Furnishing,
  count: number,
): Promise<Readonly<Record<string, number>>> {
  const { controller, player, body, control, renderer } = world;
  player.gold = GOLD;
  if (!controller.scene.site || !bank.give(controller.scene.site)) return {};
  // The player stands in the first house for sale, and was perhaps given another one.
  const home = world.townHere()?.sites.find((site) => world.homes.owns(site));
  if (!home) return {};
  const outside = { position: controller.outsidePosition, yaw: controller.outsideYaw };
  if (home.key !== controller.scene.site.key) await controller.enterInterior(home, outside);
  const enter = async () => {
    const { inner } = controller;
    const begun = performance.now();
    await controller.refurbish({ position: inner!.fromScene(body.pos), yaw: control.camera.yaw });
    await world.until(() => furnishing.place !== null);
    return performance.now() - begun;
  };
  const draws = async () => {
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    return renderer.figures.draws;
  };
  await enter();
  const { house } = furnishing.place!;
  const { inner, scene } = controller;
  // No furniture around the player, as it would hide the room.
  const pieces = somePieces(count, (at) => {
    const [x, y, z] = inner!.toScene(at);
    const hasFloor = Number.isFinite(scene.stage.collider.raycast([x, y + 0.2, z], [0, -1, 0], 1));
    return hasFloor && Math.hypot(x - body.pos[0], z - body.pos[2]) >= FREE_RADIUS_M;
  });
  let [emptyMs, furnishedMs, emptyDraws] = [Infinity, Infinity, 0];
  for (let pair = 0; pair < (count > 0 ? PAIRS : 1); pair++) {
    house.pieces = [];
    emptyMs = Math.min(emptyMs, await enter());
    emptyDraws = await draws();
    house.pieces = [...pieces];
    furnishedMs = Math.min(furnishedMs, await enter());
  }
  const kinds = new Set(pieces.map(({ key }) => key)).size;
  return {
    emptyMs,
    piecesMs: furnishedMs - emptyMs,
    pieceDraws: (await draws()) - emptyDraws,
    pieceKinds: kinds,
    pieces: furnishing.place!.house.pieces.length,
  };
}

/** All kinds of furniture for the floor, in rows. */
function somePieces(count: number, isFree: (at: PlacedPiece['position']) => boolean): PlacedPiece[] {
  const kinds = FURNISHINGS.filter(({ stands }) => stands === 'floor' || stands === 'top');
  const pieces: PlacedPiece[] = [];
  for (let at = 0; pieces.length < count && at < PIECES_PER_ROW * PIECES_PER_ROW; at++) {
    const position = [
      ((at % PIECES_PER_ROW) - PIECES_PER_ROW / 2) * GAP_M,
      0,
      Math.floor(at / PIECES_PER_ROW) * GAP_M,
    ] as const;
    if (!isFree(position)) continue;
    pieces.push({
      id: at + 1,
      key: kinds[at % kinds.length]!.key,
      item: null,
      position,
      yaw: at,
      normal: [0, 1, 0],
      holds: [],
    });
  }
  return pieces;
}
