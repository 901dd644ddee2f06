/** Icons drawn with lines. Each fills a unit square around the origin; y points down. */

import { firstLetter, splitGraphemes } from '../../text/graphemes';

/**
 * The caller moves and scales the context to the unit square first. It must set both the fill and
 * the stroke colour, since some glyphs are filled and others partly or wholly stroked.
 */
export type GlyphPainter = (context: CanvasRenderingContext2D) => void;

type Point = readonly [x: number, y: number];
/**
 * A quadratic curve: its control point, then its end. It starts where the curve before it ended.
 */
type Curve = readonly [controlX: number, controlY: number, x: number, y: number];

/**
 * Adds a closed outline to the current path without starting or filling one, so that several
 * outlines can share a single even-odd fill.
 */
function polygon(context: CanvasRenderingContext2D, points: readonly Point[]): void {
  context.moveTo(...points[0]!);
  for (const point of points) context.lineTo(...point);
  context.closePath();
}

/**
 * Flips the points left to right but keeps their order. A caller that joins both halves into one
 * outline must reverse the result.
 */
const mirror = (points: readonly Point[]): Point[] => points.map(([x, y]) => [-x, y]);

/**
 * Leaves the outline open, so that a caller can close it, continue it with further lines or simply
 * stroke it.
 */
function curves(context: CanvasRenderingContext2D, [x, y]: Point, parts: readonly Curve[]): void {
  context.moveTo(x, y);
  for (const part of parts) context.quadraticCurveTo(...part);
}

function circle(context: CanvasRenderingContext2D, x: number, y: number, radius: number): void {
  // Moves to the point where the arc begins. Otherwise `arc` would draw a line to it from the end
  // of the previous outline.
  context.moveTo(x + radius, y);
  context.arc(x, y, radius, 0, Math.PI * 2);
}

/** A filled shape made of curves. */
const shape =
  (from: Point, ...parts: readonly Curve[]): GlyphPainter =>
  (context) => {
    context.beginPath();
    curves(context, from, parts);
    context.closePath();
    context.fill();
  };

/**
 * The right half, from the top centre down to the chin. The first and last points lie on the axis,
 * where the mirrored half joins.
 */
const HALF_FACE: readonly Point[] = [
  [0, -0.12],
  [0.2, -0.14],
  [0.26, 0],
  [0.22, 0.22],
  [0.1, 0.4],
  [0, 0.44],
];
const EYE: readonly Point[] = [
  [0.05, -0.02],
  [0.19, -0.06],
  [0.15, 0.04],
];

function daedra(context: CanvasRenderingContext2D): void {
  context.beginPath();
  // Runs down the right side and back up the left. Without the reversal the outline would jump
  // from the chin to the top and cross itself.
  polygon(context, [...HALF_FACE, ...mirror(HALF_FACE).reverse()]);
  polygon(context, EYE);
  polygon(context, mirror(EYE));
  polygon(context, [
    [-0.1, 0.2],
    [0.1, 0.2],
    [0, 0.3],
  ]);
  // The eyes and the mouth lie inside the face, so the even-odd rule cuts them out as holes.
  context.fill('evenodd');
  // Draws the two horns, mirrored by the sign. `shape` begins a path of its own, so this must
  // follow the fill of the face.
  for (const s of [1, -1]) {
    shape([0.12 * s, -0.13], [0.34 * s, -0.2, 0.34 * s, -0.48], [0.52 * s, -0.12, 0.25 * s, 0])(context);
  }
}

function shadow(context: CanvasRenderingContext2D): void {
  context.beginPath();
  curves(
    context,
    [-0.44, -0.06],
    [
      [0, -0.4, 0.44, -0.06],
      [0, 0.26, -0.44, -0.06],
    ],
  );
  context.closePath();
  // Two circles inside the eye: the even-odd rule leaves the ring between them empty and fills the
  // inner one as the pupil.
  circle(context, 0, -0.06, 0.13);
  circle(context, 0, -0.06, 0.065);
  context.fill('evenodd');
  // A new path keeps the eye out of the stroke below, which is meant for the three open curves
  // only.
  context.beginPath();
  curves(context, [-0.3, 0.18], [[-0.18, 0.3, -0.3, 0.44]]);
  curves(context, [0, 0.22], [[0.12, 0.34, 0, 0.48]]);
  curves(context, [0.3, 0.18], [[0.42, 0.3, 0.3, 0.44]]);
  // Line widths are scaled with the context too, so this is a share of the unit square, not
  // pixels.
  context.lineWidth = 0.06;
  context.stroke();
}

function frost(context: CanvasRenderingContext2D): void {
  context.beginPath();
  for (let arm = 0; arm < 6; arm++) {
    const [x, y] = [Math.cos((arm * Math.PI) / 3), Math.sin((arm * Math.PI) / 3)];
    context.moveTo(0, 0);
    context.lineTo(x * 0.44, y * 0.44);
    // Two barbs start at 0.26 along the arm and spread 0.15 to either side. On the first arm they
    // end at (0.38, 0.15) and (0.38, -0.15).
    for (const side of [0.5, -0.5]) {
      context.moveTo(x * 0.26, y * 0.26);
      context.lineTo(x * 0.38 - y * side * 0.3, y * 0.38 + x * side * 0.3);
    }
  }
  context.lineWidth = 0.07;
  context.stroke();
}

function skull(context: CanvasRenderingContext2D): void {
  context.beginPath();
  curves(
    context,
    [-0.2, 0.2],
    [
      [-0.4, 0.06, -0.34, -0.14],
      [-0.24, -0.42, 0, -0.42],
      [0.24, -0.42, 0.34, -0.14],
    ],
  );
  // Continues from the right temple, where the curves ended, down to the jaw. `closePath` then
  // supplies the left edge of the jaw.
  context.quadraticCurveTo(0.4, 0.06, 0.2, 0.2);
  context.lineTo(0.16, 0.4);
  context.lineTo(-0.16, 0.4);
  context.closePath();
  circle(context, -0.14, -0.06, 0.09);
  circle(context, 0.14, -0.06, 0.09);
  polygon(context, [
    [0, 0.06],
    [0.05, 0.16],
    [-0.05, 0.16],
  ]);
  context.fill('evenodd');
}

/** A loaf with its cuts. */
function bread(context: CanvasRenderingContext2D): void {
  context.beginPath();
  curves(
    context,
    [-0.44, 0.12],
    [
      [-0.42, -0.32, 0, -0.32],
      [0.42, -0.32, 0.44, 0.12],
      [0.44, 0.34, 0, 0.34],
      [-0.44, 0.34, -0.44, 0.12],
    ],
  );
  context.closePath();
  // Slanted cuts, which must stay inside the loaf: the even-odd rule would fill any part that
  // stuck out.
  for (const x of [-0.2, 0.02, 0.24]) {
    polygon(context, [
      [x - 0.02, -0.2],
      [x + 0.05, -0.2],
      [x - 0.05, 0.08],
      [x - 0.12, 0.08],
    ]);
  }
  context.fill('evenodd');
}

export const glyphPainters = {
  bread,
  daedra,
  shadow,
  frost,
  skull,
  flame: shape(
    [0, 0.44],
    [-0.42, 0.34, -0.26, -0.02],
    [-0.16, 0.12, -0.06, 0.02],
    [-0.2, -0.2, 0.06, -0.46],
    [0.04, -0.2, 0.22, -0.04],
    [0.42, 0.3, 0, 0.44],
  ),
  drop: shape(
    [0, -0.44],
    [0.32, -0.04, 0.28, 0.16],
    [0.22, 0.42, 0, 0.42],
    [-0.22, 0.42, -0.28, 0.16],
    [-0.32, -0.04, 0, -0.44],
  ),
  heart: shape(
    [0, 0.4],
    [-0.46, 0.06, -0.4, -0.18],
    [-0.2, -0.46, 0, -0.16],
    [0.2, -0.46, 0.4, -0.18],
    [0.46, 0.06, 0, 0.4],
  ),
  shield: shape(
    [0, -0.42],
    [0.16, -0.3, 0.34, -0.3],
    [0.38, 0.2, 0, 0.44],
    [-0.38, 0.2, -0.34, -0.3],
    [-0.16, -0.3, 0, -0.42],
  ),
  moon: shape(
    [0.1, -0.44],
    [-0.46, -0.36, -0.4, 0.06],
    [-0.3, 0.46, 0.12, 0.44],
    [0.34, 0.42, 0.42, 0.2],
    [0.02, 0.26, -0.06, -0.06],
    [-0.08, -0.3, 0.1, -0.44],
  ),
  feather: shape(
    [-0.32, 0.42],
    [-0.3, -0.1, 0.36, -0.44],
    [0.34, 0.2, -0.14, 0.22],
    [-0.22, 0.3, -0.32, 0.42],
  ),
  bolt(context) {
    context.beginPath();
    polygon(context, [
      [0.1, -0.46],
      [-0.24, 0.08],
      [-0.02, 0.08],
      [-0.12, 0.46],
      [0.26, -0.12],
      [0.02, -0.12],
    ]);
    context.fill();
  },
  sun(context) {
    context.beginPath();
    circle(context, 0, 0, 0.19);
    // Eight separate triangles, 45 degrees apart. Their bases begin at 0.27, which leaves a gap
    // around the disc of radius 0.19.
    for (let ray = 0; ray < 8; ray++) {
      const angle = (ray * Math.PI) / 4;
      // A turn of 0 on the first ray points straight up, because y is negated.
      const at = (turn: number, radius: number): Point => [
        Math.sin(angle + turn) * radius,
        -Math.cos(angle + turn) * radius,
      ];
      polygon(context, [at(-0.22, 0.27), at(0, 0.47), at(0.22, 0.27)]);
    }
    context.fill();
  },
  star(context) {
    context.beginPath();
    polygon(
      context,
      Array.from({ length: 8 }, (_, index) => {
        // Long and short radii alternate, so eight corners make four points. Corner 0 is at (0,
        // -0.46) and corner 1 at about (0.11, -0.11).
        const radius = index % 2 === 0 ? 0.46 : 0.15;
        const angle = (index * Math.PI) / 4;
        return [Math.sin(angle) * radius, -Math.cos(angle) * radius];
      }),
    );
    context.fill();
  },
} satisfies Record<string, GlyphPainter>;

/**
 * Taken from the keys of the table, which `satisfies` keeps exact. A new painter therefore extends
 * this type by itself.
 */
export type GlyphName = keyof typeof glyphPainters;

const MARKER_COLOUR = '#e8c168';
const MARKER = 'M8 1 13 6 8 15 3 6Z';
const markers = new Map<string, string>();

/** URL of the marker's icon. Colours other than `#` with six digits give the default colour. */
export function markerIconSvg(colour?: string | null): string {
  // Lower case makes `#AABBCC` and `#aabbcc` share one cached address. Null and any other notation
  // end up at the default.
  const fill = /^#[0-9a-f]{6}$/i.test(colour ?? '') ? colour!.toLowerCase() : MARKER_COLOUR;
  let address = markers.get(fill);
  if (!address) {
    const svg =
      '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-1 -1 18 18" shape-rendering="crispEdges">' +
      `<path d="${MARKER}" fill="${fill}" stroke="#050608" stroke-width="2" paint-order="stroke"/></svg>`;
    // The encoding is needed for the `#` of the colours, which would otherwise begin the fragment
    // of the URL and cut the picture short.
    address = `data:image/svg+xml;utf8,${encodeURIComponent(svg)}`;
    markers.set(fill, address);
  }
  return address;
}

/** Two or three initials for a badge. */
export function initialsBadge(name?: string | null): string {
  // Drops a possessive ending, splits at spaces and hyphens, then strips punctuation. "Miller's
  // Red-Barn" becomes Miller, Red and Barn, and so MRB.
  const parts = (name ?? '')
    .replace(/['’]s\b/gi, '')
    .split(/[\s-]+/)
    .map((part) => part.replace(/[^\p{L}\p{N}]/gu, ''))
    .filter(Boolean);
  const [first] = parts;
  // Reached for null, for an empty name and for one that holds only punctuation.
  if (first === undefined) return '?';
  if (parts.length === 1) {
    // A single word gives its first two graphemes, as in "harbour" to "Ha"; a word of one letter
    // gives just that letter. Graphemes keep a letter and its combining accents together.
    const [capital = '', next = ''] = splitGraphemes(first);
    return capital.toUpperCase() + next.toLowerCase();
  }
  // Words after the third are ignored, so the badge stays short.
  return parts
    .slice(0, 3)
    .map((part) => firstLetter(part).toUpperCase())
    .join('');
}
