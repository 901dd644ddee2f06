/** A house of one's own to look at, with so many pieces in it: `?place=HouseForSale&pieces=300`, or 0 for none. */

import { FURNISHINGS, nextPieceId } from '../../rules/property/furnishings';
import type { Furnishing } from '../home/furnishing';
import type { Bank } from '../towns/bank';
import type { WorldRuntime } from '../worldRuntime';

const RICH = 20_000;
/** Pieces in a row, and metres between them. */
const ROW = 12;
const APART = 0.5;
/** Metres around the player that stay free. */
const ROOM = 1.8;
const VISITS = 5;

/** Answers the milliseconds for which one waits before the door, without and with the pieces, and what they cost to draw. */
export async function homeTrial(
  world: WorldRuntime,
  bank: Bank,
  furnishing: Furnishing,
  pieces: number,
): Promise<Readonly<Record<string, number>>> {
  const { controller, player, body, control, renderer } = world;
  player.gold = RICH;
  if (!controller.scene.site || !bank.give(controller.scene.site)) return {};
  const enter = async () => {
    const { inner } = controller;
    const begun = performance.now();
    await controller.refurbish({ position: inner!.fromScene(body.pos), yaw: control.camera.yaw });
    await world.until(() => furnishing.rooms !== null);
    return performance.now() - begun;
  };
  const quickest = async () => {
    const times: number[] = [];
    for (let visit = 0; visit < VISITS; visit++) times.push(await enter());
    return Math.min(...times);
  };
  const emptyMs = await quickest();
  await world.until(() => renderer.figures.draws > 0);
  const emptyDraws = renderer.figures.draws;
  const house = furnishing.rooms!.house;
  const kinds = FURNISHINGS.filter(({ stands }) => stands === 'floor' || stands === 'top');
  const [px, , pz] = controller.inner!.fromScene(body.pos);
  for (let at = 0; house.pieces.length < pieces; at++) {
    const [x, z] = [0.6 + (at % ROW) * APART, 0.4 + Math.floor(at / ROW) * APART * 0.4];
    // One sees nothing from within a cupboard.
    if (Math.hypot(x - px, z - pz) < ROOM) continue;
    house.pieces.push({
      id: nextPieceId(house),
      key: kinds[at % kinds.length]!.key,
      item: null,
      position: [x, 0, z],
      yaw: at,
      normal: [0, 1, 0],
      holds: [],
    });
  }
  if (pieces === 0) return { emptyMs };
  const furnishedMs = await quickest();
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  return { emptyMs, furnishedMs, emptyDraws, furnishedDraws: renderer.figures.draws };
}
