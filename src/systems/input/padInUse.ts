/** Which gamepad the player holds: a docked handheld also has its own, and some keyboards and pedals count as one. */

export interface PadState {
  readonly index?: number;
  readonly buttons: readonly { readonly pressed: boolean }[];
  readonly connected?: boolean;
  readonly mapping?: string;
}

const isPressed = ({ buttons }: PadState): boolean => buttons.some(({ pressed }) => pressed);

let last: number | undefined;

/**
 * The gamepad whose buttons were pressed last, at first any. Those without the standard layout count only if no other is
 * connected.
 */
export function padInUse<Pad extends PadState>(pads: Iterable<Pad | null | undefined>): Pad | undefined {
  const connected = [...pads].filter((pad): pad is Pad => pad != null && pad.connected !== false);
  const standard = connected.filter(({ mapping }) => mapping === 'standard');
  const usable = standard.length > 0 ? standard : connected;
  const known = usable.find(({ index }) => index === last);
  const pad = known && isPressed(known) ? known : (usable.find(isPressed) ?? known ?? usable[0]);
  if (pad) last = pad.index;
  return pad;
}
