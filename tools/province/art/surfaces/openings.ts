/** Doors, gates and windows. Each texture covers its leaf or frame once. */

import { hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel, inside } from '../patterns';
import { type Grain, TRANSPARENT } from '../relief';
import { put, putMetal, putWood, type SurfacePicture } from './surface';

/** Seen close up, so they need a higher resolution than walls, and stronger relief to match. */
const FINE = { pixels: [128, 128], relief: 1.7, hollows: 0.8, wraps: false } as const;
/**
 * Door recipes measure in units of 48 by 88, window recipes in 48 by 64 and gate recipes in 192 by
 * 192. All are 40 units to the metre, so changing the metres here without those numbers would
 * distort round parts.
 */
const DOOR = { metres: [1.2, 2.2], ...FINE } as const;
const WINDOW = { metres: [1.2, 1.6], ...FINE } as const;
const GATE = { metres: [4.8, 4.8], wraps: false } as const;

function doorPlank(u: number, v: number, grain: Grain): void {
  const x = u * 48;
  const y = v * 88;
  const plank = Math.floor(u * 5);
  // Distance to the nearer side of the plank. Five planks share 48 units, hence 9.6 each.
  const edge = Math.min((u * 5) % 1, 1 - ((u * 5) % 1)) * 9.6;
  // The hash moves each plank to another part of the wood pattern, so the fibres do not run on
  // from one board to the next.
  putWood(
    grain,
    u * 0.4 + hash(plank, 0, 701),
    v,
    6 + hash(plank, 1, 701) * 1.3,
    bevel(edge, 1.5) * 1.3,
    702,
  );
  if (edge < 0.5) put(grain, RAMP.dark, 3, 0);
  for (const hinge of [16, 68]) {
    // The iron hinge strap narrows towards its end.
    const strap = Math.min(2.6 - Math.abs(y - hinge) - x * 0.02, 38 - x);
    if (strap > 0) putMetal(grain, RAMP.steel, u, v, 4.4, 2 + bevel(strap, 1.6), 703);
    // Nail heads at x = 5, 14, 23 and 32 along the strap. Only the shade changes, so the strap
    // keeps its relief.
    if (strap > 0 && Math.abs((x % 9) - 5) < 0.8 && Math.abs(y - hinge) < 0.8) grain.shade = 10;
  }
  const ring = 1.1 - Math.abs(Math.hypot(x - 41, y - 46) - 2.8);
  if (ring > 0) putMetal(grain, RAMP.steel, u, v, 7.5, 4, 704);
}

function doorPanelled(u: number, v: number, grain: Grain): void {
  // Corners as left, top, right and bottom in door units.
  const panels = [
    [7, 7, 22, 36],
    [26, 7, 41, 36],
    [7, 42, 22, 80],
    [26, 42, 41, 80],
  ] as const;
  // The panels do not overlap, so the largest value belongs to the panel that holds the point; if
  // none is positive, the point is on the frame.
  const panel = Math.max(...panels.map((at) => inside(u, v, 48, 88, at)));
  // The outer 1.4 units of a panel sink to -1 as a groove, and the field inside rises again.
  if (panel > 0) putWood(grain, u * 0.4, v, 6.6, panel < 1.4 ? -1 : bevel(panel - 2, 3) * 2, 711);
  else putWood(grain, u * 0.4, v, 5.8, 1.8, 712);
  const knob = 2 - Math.hypot(u * 48 - 43.5, v * 88 - 45);
  if (knob > 0) put(grain, RAMP.gold, 8, 3 + bevel(knob, 2) * 2.5);
}

function doorIron(u: number, v: number, grain: Grain): void {
  const x = u * 48;
  const y = v * 88;
  putMetal(grain, RAMP.steel, u, v, 4.2, 0, 721);
  const frame = 4 - Math.min(x, 48 - x, y, 88 - y);
  const band = Math.max(...[29, 58].map((at) => 3 - Math.abs(y - at)));
  const raised = Math.max(frame, band);
  if (raised > 0) putMetal(grain, RAMP.steel, u, v, 5.6, 1.4 + bevel(raised, 1.5), 722);
  // Rivets repeat every 8 units. On a cross band the vertical distance is measured from that
  // band's centre line, with y = 44 deciding between the two, so the rivets stay centred on it; on
  // the frame they follow the regular grid.
  if (
    raised > 1 &&
    Math.hypot(((x + 2) % 8) - 4, band > frame ? y - (y < 44 ? 29 : 58) : ((y + 2) % 8) - 4) < 1.4
  ) {
    put(grain, RAMP.steel, 8, 4.5);
  }
  const slot = inside(u, v, 48, 88, [15, 14, 33, 20]);
  // Bars 1.4 wide, repeating every 4 units, cross a dark opening that lies deeper than the door.
  if (slot > 0) put(grain, RAMP.dark, x % 4 < 1.4 ? 9 : 1, x % 4 < 1.4 ? 2 : -3);
  // Recolours whatever was painted before, bands and rivets included, so it has to come last.
  if (noise(u, v, 6, 8, 723) > 0.4) grain.ramp = RAMP.brick;
}

/** Two leaves of pale wood below a golden sun. */
function doorTemple(u: number, v: number, grain: Grain): void {
  const x = (u - 0.5) * 48;
  const y = v * 88;
  putWood(grain, u * 0.4, v, 8.4, 1, 731);
  const reach = Math.hypot(x, y - 28);
  // The absolute cosine of six times the angle peaks twelve times per turn, giving twelve rays
  // that reach from 10.5 to 14 units.
  const rays = 10.5 + 3.5 * Math.abs(Math.cos(Math.atan2(y - 28, x) * 6));
  const panel = Math.min(8.5 - Math.abs(Math.abs(x) - 12.2), 14 - Math.abs(y - 66));
  // Changes the height only, so the panels keep the pale wood of the door. The sun is painted
  // afterwards and sets its own height.
  if (panel > 0) grain.height = panel < 1.3 ? -0.6 : 1 + bevel(panel - 2, 2);
  if (reach < rays) put(grain, RAMP.gold, reach < 6.4 ? 9 : 7.5, 2.4 + bevel(7 - reach, 7) * 2);
  const border = 2.6 - Math.min(24 - Math.abs(x), y, 88 - y);
  if (border > 0) put(grain, RAMP.gold, 7, 2 + bevel(border, 1));
  if (Math.abs(x) < 0.6) put(grain, RAMP.dark, 2, -1);
  if (Math.hypot(Math.abs(x) - 3.5, y - 48) < 1.7) put(grain, RAMP.gold, 11, 4);
}

function cityGate(u: number, v: number, grain: Grain): void {
  const x = u * 192;
  const y = v * 192;
  const plank = Math.floor(u * 16);
  const edge = Math.min((u * 16) % 1, 1 - ((u * 16) % 1)) * 12;
  putWood(grain, u + hash(plank, 0, 741), v, 5 + hash(plank, 2, 741) * 1.4, bevel(edge, 1.6) * 1.3, 742);
  if (edge < 0.5) put(grain, RAMP.dark, 2, 0);
  // Distance inside the nearest of four iron bars, each 10 units high.
  const bar = Math.max(...[22, 74, 126, 172].map((at) => 5 - Math.abs(y - at)));
  if (bar > 0) {
    putMetal(grain, RAMP.steel, u, v, 4.4, 2 + bevel(bar, 2), 743);
    const stud =
      2.4 -
      Math.hypot(
        (x % 12) - 6,
        [22, 74, 126, 172].reduce((near, at) => (Math.abs(y - at) < Math.abs(near) ? y - at : near), 99),
      );
    if (stud > 0) put(grain, RAMP.steel, 7.5, 4 + bevel(stud, 2.4) * 3);
  }
  if (Math.abs(x - 96) < 1) put(grain, RAMP.dark, 1, -2);
}

/** Transparent between the bars. */
function portcullis(u: number, v: number, grain: Grain): void {
  const x = u * 192;
  const y = v * 192;
  const upright = 3 - Math.abs((x % 24) - 12);
  const cross = 2.5 - Math.abs((y % 32) - 16);
  const tip = y > 176 ? 3 - Math.abs((x % 24) - 12) - (y - 176) * 0.18 : upright;
  const bar = Math.max(y > 176 ? tip : upright, y < 176 ? cross : -1);
  if (bar <= 0) put(grain, TRANSPARENT, 0, 0);
  else
    putMetal(grain, RAMP.steel, u, v, 5.2, bevel(bar, 2.5) * 3 + (cross > 0 && upright > 0 ? 1.5 : 0), 751);
}

type Pane = (u: number, v: number, grain: Grain, edge: number) => void;

/** Small leaded panes. By day each reflects the blue sky slightly differently. */
function leaded(lit: boolean): Pane {
  return (u, v, grain) => {
    const a = u * 4.5 + v * 4.5;
    const b = u * 4.5 - v * 4.5 + 9;
    const lead = Math.min(a % 1, 1 - (a % 1), b % 1, 1 - (b % 1)) * 7.5;
    const id = hash(Math.floor(a), Math.floor(b), 761);
    if (lead < 0.65) put(grain, RAMP.dark, lit ? 6 : 5, 0.8);
    else if (lit) put(grain, RAMP.gold, 10.4 + id * 1.6 - v * 1.4, id * 0.3);
    else put(grain, RAMP.steel, 4 + id * 3 + (1 - v) * 2, id * 0.8);
  };
}

/** Lit windows shine as a whole, so what is around the glass is painted as dark as the night. */
const AT_NIGHT = 0.36;

/** A wooden frame around panes, with a sill below. */
function framed(lit: boolean, frame: number) {
  const panes = leaded(lit);
  const share = lit ? AT_NIGHT : 1;
  return (u: number, v: number, grain: Grain): void => {
    const opening = inside(u, v, 48, 64, [frame, frame, 48 - frame, 59 - frame * 0.5]);
    const bar = Math.max(1.4 - Math.abs(u * 48 - 24), 1.2 - Math.abs(v * 64 - 24));
    if (opening > 0 && bar < 0) panes(u, v, grain, opening);
    else if (opening > 0) putWood(grain, u, v, 6 * share, 1.5 + bevel(bar, 1.2), 771);
    else if (v * 64 > 59) putWood(grain, v, u, 7.4 * share, 4.5, 772);
    else putWood(grain, u, v, 5.8 * share, 2.6 + bevel(Math.min(-opening, 2), 2), 773);
  };
}

const windowShutters = (lit: boolean) => (u: number, v: number, grain: Grain) => {
  const x = Math.abs(u - 0.5) * 48;
  if (x < 11.5) {
    framed(lit, 4)(0.5 + (u - 0.5) * 1.9, v, grain);
    return;
  }
  // Shutters with slats in a painted frame.
  const share = lit ? AT_NIGHT : 1;
  const leaf = Math.min(x - 11.5, 24 - x, v * 64, 64 - v * 64);
  const slat = (v * 16) % 1;
  put(grain, RAMP.teal, (leaf < 2 ? 6.4 : 5.4 + slat * 1.6) * share, leaf < 2 ? 2.6 : 0.8 + slat * 1.6);
  if (leaf < 0.5) put(grain, RAMP.dark, 3 * share, 0);
};

/** Stone tracery around a pointed arch of coloured glass. */
const windowArched = (lit: boolean) => (u: number, v: number, grain: Grain) => {
  const x = (u - 0.5) * 48;
  const y = v * 64;
  const share = lit ? AT_NIGHT : 1;
  // Two arcs that meet in a point.
  const arch = y < 30 ? 31 - Math.hypot(Math.abs(x) + 12, y - 30) : Math.min(19 - Math.abs(x), 61 - y);
  if (arch < 0) {
    const grit = noise(u, v, 14, 18, 781);
    put(grain, RAMP.cream, (8.6 + grit) * share, 3 + bevel(-arch, 2.5) * 1.6 + grit * 0.4);
    return;
  }
  const rose = Math.hypot(x, y - 20);
  const tracery = Math.min(Math.abs(rose - 7.6), rose > 8 ? Math.abs(x) : 9, arch);
  if (tracery < 1) {
    put(grain, RAMP.cream, 7.5 * share, 2);
    return;
  }
  const petal = Math.floor((Math.atan2(y - 20, x) / Math.PI + 1) * 4);
  const field = rose < 7.6 ? petal : Math.floor(y / 7) * 2 + (x > 0 ? 1 : 0);
  const ramps: Ramp[] = [RAMP.blue, RAMP.red, RAMP.gold, RAMP.blue, RAMP.teal, RAMP.plum];
  const lead = rose > 8 && y % 7 < 0.9;
  // Candles behind the glass are brightest in its lower middle.
  const glow = lit ? 4.4 - Math.hypot(x / 16, (y - 40) / 34) * 2.4 : 0;
  put(
    grain,
    lead ? RAMP.dark : ramps[Math.floor(hash(field, 3, 782) * ramps.length)]!,
    lead ? 3 * share : 6.4 + hash(field, 1, 783) * 2 + glow,
    0,
  );
};

export const OPENINGS = {
  doorPlank: { recipe: doorPlank, ...DOOR },
  doorPanelled: { recipe: doorPanelled, ...DOOR },
  doorIron: { recipe: doorIron, ...DOOR },
  doorTemple: { recipe: doorTemple, ...DOOR },
  cityGate: { recipe: cityGate, ...GATE },
  portcullis: { recipe: portcullis, ...GATE },
  windowLeaded: { recipe: framed(false, 5), ...WINDOW },
  windowShutters: { recipe: windowShutters(false), ...WINDOW },
  windowArched: { recipe: windowArched(false), ...WINDOW },
  windowLit: { recipe: framed(true, 5), ...WINDOW, glows: true },
  windowShuttersLit: { recipe: windowShutters(true), ...WINDOW, glows: true },
  windowArchedLit: { recipe: windowArched(true), ...WINDOW, glows: true },
} satisfies Record<string, SurfacePicture>;
