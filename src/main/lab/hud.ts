/** The HUD over light and dark backgrounds, with all its parts shown. */

import type { Entity } from '../../rules/entity';
import { input } from '../../systems/input/input';
import { queryParam, reportLoaded } from '../../systems/pageReport';
import { Hud } from '../../ui/hud/hud';
import { say } from '../../ui/notify';
import { t } from '../../ui/words';

/**
 * Neighbouring bands share the same stop, which gives hard edges: four stripes from near white to
 * near black.
 */
const GROUND = 'linear-gradient(100deg, #f4f6fa 25%, #c9b98a 25% 50%, #3d5c2e 50% 75%, #0c0b12 75%)';

/**
 * `by` is left out altogether when not given, rather than being present as undefined.
 */
const effect = (kind: string, minutesLeft: number | null, by?: string) =>
  ({ kind, source: kind, name: kind, magnitude: 1, minutesLeft, ...(by ? { by } : {}) }) as const;

export function show(stage: HTMLElement): void {
  stage.style.background = GROUND;
  // Needed to move the HUD's parts, as in the game.
  input.attach(stage);
  const hud = new Hud(stage);
  const vitals = { maxHealth: 100, maxFatigue: 100, maxMagicka: 100, fatigue: 83, magicka: 46 };
  const activeEffects = ['levitate', 'shield', 'light', 'heal', 'resist'].map((kind) => effect(kind, 20));
  // These add the special cases to the five plain effects: a named source, a last minute, and no
  // time limit at all (null).
  activeEffects.push(effect('poison', 3, 'spider'), effect('invisibility', 1), effect('vampirism', null));
  const health = Number(queryParam('health') ?? 71);
  // The HUD reads only these fields of a character.
  const player = { ...vitals, health, activeEffects } as unknown as Entity;
  say('You are now inside Corvelline.');
  // Sent twice in a row, so that a repeated message is on show as well.
  say('The door is locked.');
  say('The door is locked.');
  // The two companions differ in kind, since only the resident has a `residentFace`. Below, one
  // leads in good health and the other is at 0 with a note.
  const friend = { kind: 'member', race: 'nord', gender: 'female', face: 2 } as const;
  const guard = { kind: 'resident', race: 'breton', gender: 'male', face: 0, residentFace: 26 } as const;
  const party = [
    { ...friend, id: 'a', name: 'Ingrid Northham', health: 0.8, leads: true },
    { ...guard, id: 'b', name: 'Aldric Wynn', health: 0, note: t('company.down') },
  ];
  const before = performance.now();
  const frames = 200;
  // The yaw changes with every update, so no two in a row get the same view. It runs from 5.3 down
  // to exactly 0.3, which keeps the final picture the same for any number of frames.
  for (let frame = 0; frame <= frames; frame++) {
    hud.update({
      player,
      eye: [0, 0],
      yaw: 0.3 + (frames - frame) / 40,
      minutes: 870,
      degrees: () => -12,
      marks: [
        { xz: [40, 60], mark: 'quest', a: 1 },
        { xz: [-10, 60], mark: 'gate', a: 1 },
        { xz: [25, 30], mark: 'fire', a: 0.6 },
      ],
      target: 'Innkeeper',
      foe: { name: 'Aldrith Woodham', about: 'Outlaw chief - the Red Hands', share: 0.62 },
      party,
    });
  }
  const updateMs = (performance.now() - before) / frames;
  // The loop runs without a pause, so only its last state is painted. The report waits for the
  // next animation frame.
  requestAnimationFrame(() => reportLoaded({ updateMs }));
}
