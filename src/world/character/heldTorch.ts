/**
 * Handheld Torches: a torch or lantern takes a free hand and is put away while both are in use. Keys light,
 * drop and throw it; `LyingLights` manages lights on the ground.
 */

import { audio } from '../../audio/audio';
import type { MissileHit } from '../../combat/missiles';
import { USUAL_SWAY } from '../../combat/weapon/handSway';
import { hasHandFree, USUAL_LIGHT } from '../../combat/weapon/lightHand';
import { SOUND } from '../../core/codes/sounds';
import { pointAlong } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { attributeOf } from '../../rules/character/attributes';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight, findLight, kindle, kindleAny, putAwayLight, putOut } from '../../rules/items/lights';
import { addItemToList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { isShield, isTwoHanded } from '../../rules/items/weapons';
import { setOnFire } from '../../rules/magic/setOnFire';
import { thingName } from '../../rules/tableNames';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { input } from '../../systems/input/input';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { swayStyleOf } from '../fights/swayStyle';
import { BOAT_KEY } from '../sailing/boatView';
import type { WorldRuntime } from '../worldRuntime';
import { LyingLights } from './lyingLights';

const MOD = 'handheldTorches';
const LANTERN = templateNamed('Lantern').index;

/** Metres per second of a throw at full strength. GRAVITY is in m/s². */
const THROW_SPEED = 25;
const GRAVITY = 9.8;
/** Fraction of the speed that a throw without windup has. */
const MIN_THROW = 0.35;
/** Metres in front of the eyes where the throw starts. */
const HAND_DISTANCE_M = 0.5;
/** Metres per second below which it no longer bounces, and the gap in metres kept from the surface it hit. */
const REST_SPEED = 2;
const WALL_GAP_M = 0.08;
const DEGREE = Math.PI / 180;
/** Quieter than a campfire, which uses the same sound. */
const CRACKLE = { tag: 'heldTorch', volume: 0.35, fades: 0.4 } as const;

const isOn = (setting: string, fallback = true) => readModSetting<boolean>(MOD, setting, fallback);
const numberSetting = (setting: string, fallback = 1) => readModSetting(MOD, setting, fallback);
const textSetting = (setting: string, fallback: string) => readModSetting<string>(MOD, setting, fallback);

export class HeldTorch {
  readonly #lights: LyingLights;
  /** Put away because no hand was free. It is lit again when one is. */
  #stowed = false;
  /** Template index of the last light that burned. */
  #last: number | null = null;
  /** Windup of the throw, 0 to 1. Null while no throw is prepared. */
  #windup: number | null = null;
  /** The player was on a boat in the last frame. */
  #wasAboard = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.#lights = new LyingLights(world, fights, () => numberSetting('Throwing.Emission'));
    world.loot.guarded.answer('torch', (pile) => this.#pick(pile));
    this.#style();
    this.#undo = [
      watchMod(MOD, () => this.#style()),
      world.played.on((seconds) => this.#update(seconds)),
      // A window ends all held keys, which must not throw the torch.
      input.windowsChanged.on(() => {
        this.#windup = null;
      }),
      // A new place may be bright enough.
      world.controller.entered.on(() => {
        this.#stowed = false;
      }),
    ];
  }

  /** Applies the mod's display settings to the light in the hand. */
  #style(): void {
    const { lamp } = this.fights.weapon.rig;
    const works = isActive(MOD);
    lamp.sway.style = works ? swayStyleOf(MOD, { countsBobs: true }) : USUAL_SWAY;
    lamp.style = works
      ? {
          shown: isOn('Modules.Sprite'),
          size: numberSetting('Presentation.Scale') / numberSetting('Compatibility.TextureScaleFactor'),
          flicker: numberSetting('Presentation.Speed'),
          stretched: !isOn('Presentation.LockAspectRatio'),
          tinted: isOn('Presentation.Tint'),
          changesHands: isOn('Presentation.Ambidexterity'),
          inwards: numberSetting('Presentation.Offset', USUAL_LIGHT.inwards),
          atBelt: this.#hangsAtBelt(LANTERN) ? LANTERN : null,
        }
      : USUAL_LIGHT;
  }

  #hangsAtBelt(light: number): boolean {
    return light === LANTERN && isOn('Handling.LanternsAtWaist', false);
  }

  /** Whether a hand is free for this kind of light. */
  #hasHandFor(light: number): boolean {
    if (this.#hangsAtBelt(light)) return true;
    const { player, control, body } = this.world;
    const { arm } = this.fights.weapon;
    if (control.climber.hanging && isOn('Handling.StowWhenClimbing')) return false;
    if (body.isPlayerSwimming && isOn('Handling.StowWhenSwimming')) return false;
    const casts = arm.phase === 'casting';
    if (casts) return !isOn('Handling.StowWhenSpellcasting');
    const held = player.equip.slots[SLOT.LeftHand] ?? null;
    const left = isShield(held) && light === LANTERN && isOn('Handling.RelaxedLanterns') ? null : held;
    if (!arm.drawn)
      return !arm.weapon || !isTwoHanded(arm.weapon) || isOn('Handling.RelaxedTwoHandedWeapons');
    return hasHandFree({ drawn: arm.drawn, casts, weapon: arm.weapon }, left);
  }

  #update(seconds: number): void {
    this.#lights.update(seconds);
    if (!isActive(MOD)) {
      this.#crackle(false);
      this.#takeOutAgain();
      return;
    }
    this.#readKeys(seconds);
    const { player } = this.world;
    const burning = burningLight(player);
    if (burning) this.#last = burning.index;
    if (burning && !this.#hasHandFor(burning.index)) this.#stow();
    else if (!burning && this.#stowed && (!player.light || this.#hasHandFor(player.light.kind)))
      this.#takeOutAgain();
    this.#crackle(burning !== null && isOn('Presentation.PlayerTorchAudio'));
  }

  /** Lights what was put away for want of a hand. */
  #takeOutAgain(): void {
    const { light } = this.world.player;
    if (this.#stowed && light) light.burning = true;
    this.#stowed = false;
  }

  #crackle(on: boolean): void {
    const volume = on ? CRACKLE.volume * numberSetting('Presentation.AudioVolume', 0.5) : 0;
    audio.keepFar(CRACKLE.tag, SOUND.FireLoop, volume, CRACKLE.fades);
  }

  #readKeys(seconds: number): void {
    const { hands, sea, body } = this.world;
    const wasAboard = this.#wasAboard;
    this.#wasAboard = sea.steers() || body.groundKey?.startsWith(BOAT_KEY) === true;
    if (hands.keysTaken) {
      this.#windup = null;
      return;
    }
    if (input.pressedKey(textSetting('Handling.ToggleLightInput', 'KeyG'))) this.#toggle();
    // The same key leads off a boat, and has already done so in this frame.
    const drops = input.pressedKey(textSetting('Handling.ManualDropInput', 'KeyX'));
    if (drops && !wasAboard) this.#drop();
    if (input.heldKey(textSetting('Throwing.ThrowTorchInput', 'Backquote'))) {
      this.#windup = Math.min(1, (this.#windup ?? 0) + seconds * numberSetting('Throwing.ThrowScaleSpeed'));
    } else if (this.#windup !== null) {
      this.#throw(this.#windup);
      this.#windup = null;
    }
  }

  // --- Lighting, putting out, dropping

  #toggle(): void {
    const { player } = this.world;
    this.#stowed = false;
    if (burningLight(player)) {
      putOut(player);
      hudText(t('gear.putOut'));
      return;
    }
    if (isOn('Handling.RememberLastLightSource')) {
      const last = player.light || this.#last === null ? undefined : findLight(player, this.#last);
      if (last) kindle(player, last);
    } else {
      const other = putAwayLight(player);
      if (other) addItemToList(player.items, other);
    }
    const isLit = burningLight(player) !== null || kindleAny(player);
    const hasHand = !player.light || this.#hasHandFor(player.light.kind);
    hudText(t(isLit ? (hasHand ? 'gear.lit' : 'light.noHand') : 'life.dark'));
  }

  #stow(): void {
    if (textSetting('Handling.OnStow', 'unequip') === 'drop') {
      this.#drop();
      return;
    }
    putOut(this.world.player);
    this.#stowed = true;
  }

  #drop(): void {
    const item = burningLight(this.world.player) && putAwayLight(this.world.player);
    if (item) this.#lights.lay(item, this.world.body.pos);
  }

  /** Answers a click on a pile: true if it was a burning light and has been taken. */
  #pick(pile: ItemPile): true | null {
    const { player } = this.world;
    const item = isActive(MOD) ? this.#lights.take(pile) : null;
    if (!item) return null;
    const how = textSetting('Handling.OnPick', 'equip');
    const isWanted = how === 'forceEquip' || (how === 'equip' && !burningLight(player));
    const kept = addItemToList(player.items, item);
    if (isWanted && this.#hasHandFor(item.templateIndex)) kindle(player, kept);
    hudText(t('light.taken', { name: thingName(item.name) }));
    return true;
  }

  // --- Throwing

  #throw(windup: number): void {
    const { world } = this;
    const { stage } = this.fights;
    const burning = burningLight(world.player);
    if (!stage || !burning) {
      hudText(t('light.noThrow'));
      return;
    }
    const item = putAwayLight(world.player);
    if (!item) return;
    item.alight = true;
    const { camera } = world.control;
    const spread = () => (Math.random() - 0.5) * numberSetting('Throwing.ThrowDispersion', 2) * DEGREE;
    const up = clamp(
      camera.pitch + numberSetting('Throwing.ThrowAngleOffset', 10) * DEGREE + spread(),
      -1.5,
      1.5,
    );
    const aside = camera.yaw + spread();
    const arm = (attributeOf(world.player, 'strength') / 100) * numberSetting('Throwing.ThrowStrength');
    const speed = THROW_SPEED * arm * (MIN_THROW + (1 - MIN_THROW) * windup);
    const flat = Math.cos(up) * speed;
    world.playAt(SOUND.SwingLowPitch, world.body.eye, 0.6);
    const hand = this.fights.weapon.blows.pointInFront(HAND_DISTANCE_M);
    this.#fly(hand, [Math.sin(aside) * flat, Math.sin(up) * speed, Math.cos(aside) * flat], item);
  }

  #fly(position: MutableVec3, velocity: MutableVec3, item: ItemRecord): void {
    this.fights.stage?.missiles.add({
      position,
      velocity,
      owner: this.fights.player,
      load: {
        kind: 'thrown',
        item,
        falls: GRAVITY * numberSetting('Throwing.GravityStrength'),
        lands: (hit) => this.#land(hit, item),
      },
      age: 0,
      spent: false,
    });
  }

  /** Burns the target it hits, bounces off walls, and comes to rest when it is slow. */
  #land({ missile: { position, velocity }, target, normal }: MissileHit, item: ItemRecord): void {
    const { stage, player } = this.fights;
    if (target && stage) {
      const lost = stage.hit(player, target, { weapon: null, aim: numberSetting('Throwing.Accuracy', 0) });
      const catches =
        isOn('Throwing.Combustion') && Math.random() * 100 < numberSetting('Throwing.Chance', 50);
      if (lost > 0 && catches) {
        const [rounds, most] = [
          numberSetting('Throwing.Duration', 3),
          numberSetting('Throwing.Magnitude', 4),
        ];
        setOnFire(target.entity, rounds, Math.random, most);
      }
    }
    const back = normal && bounce(velocity, normal, numberSetting('Throwing.Bounciness', 0.3));
    if (!back || Math.hypot(...back) < REST_SPEED) {
      this.#lights.lay(item, position);
      return;
    }
    this.#fly(pointAlong(position, back, WALL_GAP_M / Math.hypot(...back)), back, item);
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#crackle(false);
    this.#lights.end();
  }
}

/** Reflects the velocity off a surface; `share` is the fraction of the speed that remains. */
function bounce(velocity: Vec3, normal: Vec3, share: number): MutableVec3 {
  const into = 2 * (velocity[0] * normal[0] + velocity[1] * normal[1] + velocity[2] * normal[2]);
  return [
    (velocity[0] - normal[0] * into) * share,
    (velocity[1] - normal[1] * into) * share,
    (velocity[2] - normal[2] * into) * share,
  ];
}
