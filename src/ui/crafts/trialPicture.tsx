/** The drawing of the workpiece during the timing game. */

import type { TimedControl, TimingView } from '../../rules/crafts/minigames/timing';

/**
 * Draws one timing game as an SVG scene chosen by its control. TrialPicture looks up the drawing
 * and hands it the view and stroke counts; the drawings keep no state, so motion comes only from
 * rendering again with a new view.at.
 */
interface PictureProps {
  readonly view: TimingView;
  /** Strokes done, and the total. */
  readonly done: number;
  readonly strokes: number;
}

/**
 * The share is clamped to 0..1 before it becomes a whole percentage, so callers may pass values
 * beyond the range: 0.256 gives 26%, and 1.4 gives 100%.
 */
const mixed = (from: string, to: string, share: number): string =>
  `color-mix(in srgb, ${from}, ${to} ${Math.round(Math.min(1, Math.max(0, share)) * 100)}%)`;

const Anvil = ({ view }: PictureProps) => (
  <>
    <path class="iron" d="M120 118h160l-18-22h-26V80h78l22-18H86l16 18h62v16h-26z" />
    <rect
      class="edge"
      x="132"
      y="46"
      width="150"
      height="16"
      rx="3"
      fill={mixed('#34130e', '#ffe9a0', view.at)}
    />
  </>
);

function Cloth({ view, done, strokes }: PictureProps) {
  // The strokes share 320 units of cloth starting at x 40. With 8 strokes each is 40 wide, so
  // after 2 of them the needle stands at 40 + 2.5 * 40 = 140, the middle of the third.
  const wide = 320 / strokes;
  const x = 40 + (done + 0.5) * wide;
  return (
    <>
      <rect class="cloth" x="30" y="26" width="340" height="34" />
      <rect class="cloth" x="30" y="60" width="340" height="34" />
      {Array.from({ length: done }, (_, place) => (
        <path key={place} class="thread" d={`M${40 + (place + 0.25) * wide} 50l${wide / 2} 20`} />
      ))}
      <path class="needle" d={`M${x} ${view.at * 52 - 18}v44l-2 -8h4l-2 8`} />
    </>
  );
}

function Gem({ view }: PictureProps) {
  // The ray points at the middle of the window: 0.2 to 0.3 gives 90 degrees. The gem turns by
  // view.at about the same centre, so both angles agree when view.at is 0.25.
  const ray = ((view.from + view.to) / 2) * 360;
  return (
    <>
      <path class="ray" d="M194 62 172 -30h56l-22 92z" transform={`rotate(${ray} 200 62)`} />
      <g transform={`rotate(${view.at * 360} 200 62)`}>
        <path class="gem" d="M200 22l28 12 12 28-12 28-28 12-28-12-12-28 12-28z" />
        <path class="gem" d="M200 42l14 6 6 14-6 14-14 6-14-6-6-14 6-14z" />
        <path class="facet" d="M200 22l28 12-14 14-14-6-14 6-14-14z" />
      </g>
    </>
  );
}

function Pan({ view }: PictureProps) {
  const { at, from, to } = view;
  // Colour reaches its full tone at from, holds it until to, then darkens. With a window of 0.5 to
  // 0.7, 0.25 is half way to the full tone, 0.6 is clamped to it, and 0.85 is half way to burnt.
  const dish =
    at <= to ? mixed('#e7a9a0', '#c5822f', at / from) : mixed('#c5822f', '#1d1310', (at - to) / (1 - to));
  return (
    <>
      <path class="flame" d="M140 118q10-22 18-8 6-26 18-4 8-24 20-2 8-24 20 0 10-22 18 4 8-14 18 10z" />
      <path class="iron" d="M262 74h110q6 6 0 12H258z" />
      <ellipse class="iron" cx="194" cy="76" rx="86" ry="22" />
      <ellipse class="edge" cx="194" cy="70" rx="52" ry="11" fill={dish} />
    </>
  );
}

const PICTURES = { heat: Anvil, stitch: Cloth, facet: Gem, pans: Pan } as const;

export function TrialPicture({ control, ...props }: PictureProps & { readonly control: TimedControl }) {
  const Picture = PICTURES[control];
  return (
    <svg class={props.view.ready ? 'scene ready' : 'scene'} viewBox="0 0 400 120" aria-hidden="true">
      <Picture {...props} />
    </svg>
  );
}
