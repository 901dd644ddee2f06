/*
 * Runs `Input` against a simulated window, document and navigator, and checks how keys, gamepad
 * buttons and mouse movements become actions. Events only collect what happened: a test sends
 * them, calls `update` for one frame, and then asks for the result. `padInUse` remembers its last
 * gamepad between calls, and changed bindings are announced through a shared emitter, so the order
 * of the steps matters.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { writeModSetting } from '../settings/modSettings';
import { DEFAULT_KEYS } from './actions';
import { bindingsChanged, comboOf } from './bindings';
import { Input } from './input';
import { padInUse } from './padInUse';

afterEach(() => vi.unstubAllGlobals());

/** A game with a keyboard and a gamepad that can be unplugged. */
function playing() {
  const page = new EventTarget();
  const pads: (Gamepad | null)[] = [];
  vi.stubGlobal('window', page);
  vi.stubGlobal('document', Object.assign(new EventTarget(), { pointerLockElement: null }));
  // Returns the same array each time, so a change to `pads[0]` is seen by the next `update`.
  vi.stubGlobal('navigator', { getGamepads: () => pads });
  const input = new Input();
  input.attach({} as HTMLElement);
  input.update();
  // Only `code` is set on these events, so they carry no other details of a real key press.
  const key = (type: 'keydown' | 'keyup', code: string) =>
    page.dispatchEvent(Object.assign(new Event(type), { code }));
  /** A gamepad in the standard layout with one pressed button, or none. */
  const pad = (index: number, held?: number) =>
    (pads[0] = {
      index,
      connected: true,
      mapping: 'standard',
      axes: [0, 0, 0, 0],
      buttons: Array.from({ length: 16 }, (_, button) => ({ pressed: button === held, value: 0 })),
    } as unknown as Gamepad);
  // An unplugged gamepad leaves `null` in its place, as in browsers.
  return { input, key, pad, unplug: () => (pads[0] = null) };
}

it("releases a gamepad's buttons when it is unplugged or replaced", () => {
  const { input, pad, unplug } = playing();
  // The first round removes the gamepad; the second puts one with another index and no pressed
  // button in the same place.
  for (const [index, change] of [unplug, () => pad(7)].entries()) {
    // The gamepad is first seen without pressed buttons, so that button 7, the default of
    // `swingWeapon`, is a new press afterwards.
    pad(index);
    input.update();
    pad(index, 7);
    input.update();
    expect(input.held('swingWeapon')).toBe(true);
    change();
    input.update();
    expect(input.held('swingWeapon')).toBe(false);
  }
});

it('a key that is pressed in a combination does not trigger its own action', () => {
  const { input, key } = playing();
  // `KeyE` is also the secondary key of `activate`, which makes the combination overlap with a
  // single key.
  const rest = { ...DEFAULT_KEYS.rest, primary: comboOf('ShiftLeft', 'KeyE') };
  // Announces the bindings without storing them.
  bindingsChanged.emit({ ...DEFAULT_KEYS, rest });
  const done = () => (['rest', 'activate'] as const).filter((action) => input.pressed(action));
  key('keydown', 'KeyE');
  input.update();
  expect(done()).toEqual(['activate']);
  // Released first, so that the next `KeyE` is a new press, this time with Shift already down.
  key('keyup', 'KeyE');
  key('keydown', 'ShiftLeft');
  key('keydown', 'KeyE');
  input.update();
  expect(done()).toEqual(['rest']);
  bindingsChanged.emit(DEFAULT_KEYS);
});

it('features can have combinations, too', () => {
  const { input, key } = playing();
  const code = comboOf('ControlLeft', 'KeyT');
  writeModSetting('horseCartAndCargo', 'Hotkeys.SummonTransport', code);
  key('keydown', 'ControlLeft');
  input.update();
  // The first key of a combination does nothing alone.
  expect(input.pressedKey(code)).toBe(false);
  key('keydown', 'KeyT');
  input.update();
  // `KeyT` is the default of `transport`, which must stay quiet while the combination is pressed.
  expect([input.pressedKey(code), input.heldKey(code), input.pressed('transport')]).toEqual([
    true,
    true,
    false,
  ]);
  writeModSetting('horseCartAndCargo', 'Hotkeys.SummonTransport', undefined);
});

it('the menu triggers actions whose keys the helm uses', () => {
  const { input, key } = playing();
  // While the keys are claimed, pressing them does not cause their action. `trigger` does not go
  // through a key, so it still works, from the next `update` on.
  const release = input.claim(['Backspace', ...input.handsOf('castSpell')]);
  key('keydown', 'Backspace');
  input.update();
  expect(input.pressed('castSpell')).toBe(false);
  input.trigger('castSpell');
  input.update();
  expect(input.pressed('castSpell')).toBe(true);
  release();
});

it('the view does not turn by what the mouse did during a journey or behind a door', () => {
  const { input } = playing();
  input.drag(100, 0);
  input.update();
  // The second `update` drops the movement, because nobody took it in the frame before.
  input.update();
  expect(input.takeLook(0.1).yaw).toBe(0);
  input.drag(100, 0);
  input.update();
  expect(input.takeLook(0.1).yaw).toBeGreaterThan(0);
});

it('keys open the menu during a journey, but nothing that needs a place', () => {
  const { input, key } = playing();
  const called: string[] = [];
  for (const action of ['inventory', 'rest', 'pause'] as const)
    input.onPressed(action, () => called.push(action));
  const pressAll = (isBetweenPlaces: boolean) => {
    for (const code of ['KeyI', 'KeyR', 'Escape']) key('keydown', code);
    input.update(isBetweenPlaces);
    // Returns the calls and empties the list, so each round starts from nothing.
    return called.splice(0);
  };
  expect(pressAll(true)).toEqual(['pause']);
  // A key pressed during the journey has no effect on arrival.
  input.update();
  expect(called).toEqual([]);
  expect(pressAll(false)).toEqual(['inventory', 'rest', 'pause']);
});

it('follows the player to another gamepad', () => {
  const pad = (index: number, pressed = false) => ({ index, mapping: 'standard', buttons: [{ pressed }] });
  expect(padInUse([null, pad(2), pad(3)])?.index).toBe(2);
  expect(padInUse([null, pad(2), pad(3, true)])?.index).toBe(3);
  // Nobody presses a button now, but the last gamepad used stays chosen. Only when it is gone does
  // the choice return to the other one.
  expect(padInUse([null, pad(2), pad(3)])?.index).toBe(3);
  expect(padInUse([null, pad(2)])?.index).toBe(2);
});

it('ignores a throttle on the desk until the player presses one of its buttons', () => {
  // The first button is always down, as a switch can be, and the empty `mapping` means that the
  // layout is not the standard one.
  const throttle = (pressed: boolean) => ({
    index: 1,
    mapping: '',
    buttons: [{ pressed: true }, { pressed }],
  });
  expect(padInUse([throttle(false)])).toBeUndefined();
  expect(padInUse([throttle(true)])?.index).toBe(1);
  // Once chosen, the device stays in use after its button is released, although the same state was
  // ignored at first.
  expect(padInUse([throttle(false)])?.index).toBe(1);
});
