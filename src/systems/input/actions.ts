/**
 * All actions that can have a key, with their default keys. The display name of an action is the text
 * `keys.action.<action>`.
 */

/** A keyboard code, or `Mouse0` (left) and so on, `WheelUp`, `WheelDown`, `Pad0` and so on. */
export type KeyCode = string;

/**
 * The field names are also the `Slot` names that bindings.ts uses to read, compare and store keys,
 * so both must change together. `null` means that the slot has no key.
 */
interface ActionKeys {
  readonly primary: KeyCode | null;
  readonly secondary: KeyCode | null;
  /** Button of a gamepad with the standard layout. */
  readonly pad: KeyCode | null;
}

/** The directions of a gamepad's cross, clockwise. */
export const PAD_CROSS = { up: 'Pad12', right: 'Pad15', down: 'Pad13', left: 'Pad14' } as const;

/**
 * Omitted slots become `null` rather than staying undefined: `keys('KeyA')` gives `{ primary:
 * 'KeyA', secondary: null, pad: null }`. `storeBindings` compares slots with `===`, so a default
 * must use the same `null` as a cleared key.
 */
const keys = (primary: KeyCode | null, secondary: KeyCode | null = null, pad: KeyCode | null = null) =>
  ({ primary, secondary, pad }) satisfies ActionKeys;

/**
 * An action's name must be unique across all groups, because they are merged into one flat record
 * below and a later entry would replace an earlier one. `keys(null)` declares an action that the
 * player can bind but that starts without a key. `as const satisfies` checks the shape and still
 * keeps the literal names for the types below.
 */
export const ACTION_GROUPS = {
  moving: {
    moveForwards: keys('KeyW', 'ArrowUp'),
    moveBackwards: keys('KeyS', 'ArrowDown'),
    moveLeft: keys('KeyA'),
    moveRight: keys('KeyD'),
    turnLeft: keys('ArrowLeft'),
    turnRight: keys('ArrowRight'),
    run: keys('ShiftLeft', null, 'Pad10'),
    autoRun: keys('Mouse2'),
    jump: keys('Space', null, 'Pad0'),
    crouch: keys('KeyC', null, 'Pad1'),
    sneak: keys('ControlLeft'),
    floatUp: keys('PageUp'),
    floatDown: keys('PageDown'),
  },
  doing: {
    activate: keys('Mouse0', 'KeyE', 'Pad2'),
    takeAll: keys('KeyF', null, 'Pad6'),
    readyWeapon: keys('KeyZ', null, 'Pad3'),
    swingWeapon: keys('Mouse1', null, 'Pad7'),
    switchHand: keys('KeyH'),
    castSpell: keys('Backspace', null, 'Pad5'),
    recastSpell: keys('KeyQ'),
    useMagicItem: keys('KeyU'),
    rest: keys('KeyR'),
    transport: keys('KeyT'),
    decorate: keys('KeyB'),
    ownPlaces: keys('KeyK'),
    agree: keys('KeyY', null, 'Pad11'),
    refuse: keys('KeyO'),
    viewFarther: keys('WheelDown'),
    viewNearer: keys('WheelUp'),
  },
  quick: {
    quickWheel: keys('Tab', null, 'Pad4'),
    quick1: keys('Digit1'),
    quick2: keys('Digit2'),
    quick3: keys('Digit3'),
    quick4: keys('Digit4'),
    quick5: keys('Digit5'),
    quick6: keys('Digit6'),
    quick7: keys('Digit7'),
    quick8: keys('Digit8'),
    quick9: keys('Digit9'),
    quick10: keys('Digit0'),
  },
  modes: {
    stealMode: keys('F1'),
    grabMode: keys('F2'),
    infoMode: keys('F3'),
    talkMode: keys('F4'),
  },
  windows: {
    characterSheet: keys('F5', null, 'Pad12'),
    masterSkills: keys(null),
    inventory: keys('F6', 'KeyI', 'Pad13'),
    automap: keys('KeyM', null, 'Pad8'),
    travelMap: keys('KeyV', null, 'Pad15'),
    logBook: keys('KeyL', null, 'Pad14'),
    notebook: keys('KeyN'),
    professions: keys('KeyP'),
    chat: keys('Enter'),
    party: keys('KeyJ'),
    firmament: keys(null),
    pause: keys('Escape', null, 'Pad9'),
  },
  game: {
    quickSave: keys('F9'),
    quickLoad: keys('F11'),
    screenshot: keys('F8'),
  },
} as const satisfies Record<string, Record<string, ActionKeys>>;

export type ActionGroup = keyof typeof ACTION_GROUPS;
/**
 * Takes the names group by group and then joins them. `keyof` on the union of the groups would
 * only give names that all groups have in common.
 */
export type Action = { [Group in ActionGroup]: keyof (typeof ACTION_GROUPS)[Group] }[ActionGroup];

/**
 * The spread loses the types, so the compiler does not check this cast.
 */
export const DEFAULT_KEYS = Object.assign({}, ...Object.values(ACTION_GROUPS)) as Readonly<
  Record<Action, ActionKeys>
>;
/**
 * Keeps the order of the groups above, which is also the order in which `readKeys` reports lost
 * keys.
 */
export const ACTIONS = Object.keys(DEFAULT_KEYS) as Action[];
