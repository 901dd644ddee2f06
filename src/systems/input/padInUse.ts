/** Which gamepad the player holds: a docked handheld also has its own, and some keyboards and pedals count as one. */

export interface PadState {
  readonly index?: number;
  readonly buttons: readonly { readonly pressed: boolean }[];
  readonly connected?: boolean;
  readonly mapping?: string;
}

const isPressed = ({ buttons }: PadState): boolean => buttons.some(({ pressed }) => pressed);

let last: number | undefined;
/** Of devices without the standard layout: the buttons that have been pressed since they were connected. */
const switches = new Map<number | undefined, readonly boolean[]>();

/** A throttle's switches may be on, and pedals at rest look like a leaning stick. */
function isTouched({ index, buttons }: PadState): boolean {
  const now = buttons.map(({ pressed }) => pressed);
  const before = switches.get(index) ?? now;
  switches.set(
    index,
    now.map((pressed, button) => pressed && before[button] === true),
  );
  return now.some((pressed, button) => pressed && !before[button]);
}

/**
 * The gamepad whose buttons were pressed last, at first any. Devices without the standard layout count only if no other is
 * connected, and once the player has pressed one of their buttons.
 */
export function padInUse<Pad extends PadState>(pads: Iterable<Pad | null | undefined>): Pad | undefined {
  const connected = [...pads].filter((pad): pad is Pad => pad != null && pad.connected !== false);
  const standard = connected.filter(({ mapping }) => mapping === 'standard');
  const others = () => connected.filter((pad) => pad.index === last || isTouched(pad));
  const usable = standard.length > 0 ? standard : others();
  const known = usable.find(({ index }) => index === last);
  const pad = known && isPressed(known) ? known : (usable.find(isPressed) ?? known ?? usable[0]);
  if (pad) last = pad.index;
  return pad;
}
