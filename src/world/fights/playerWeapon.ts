/** What the player does with weapon and magic: reads the keys, swings, finds whom it hits, and shows the hands. */

import type { Fighter } from '../../combat/battlefield';
import { hasLineOfSight } from '../../combat/foes/enemySenses';
import { yawBetween, yawOf } from '../../combat/foes/enemySteering';
import { ClimbHands } from '../../combat/weapon/climbHands';
import { type ArmDeed, type ArmWish, PlayerArm } from '../../combat/weapon/playerArm';
import { ShieldGuard } from '../../combat/weapon/shieldGuard';
import { SwingGesture } from '../../combat/weapon/swingGesture';
import { strikeVoice } from '../../combat/weapon/voices';
import { missVfxPosition, type RigView, WeaponRig } from '../../combat/weapon/weaponRig';
import { swingSoundFor } from '../../combat/weapon/weaponSounds';
import { SOUND } from '../../core/codes/sounds';
import { HANDS_VIEW } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import { isAffected } from '../../rules/character/attributes';
import { exert } from '../../rules/character/exertion';
import type { Swing } from '../../rules/combat/blow';
import { meleeHitConnects } from '../../rules/combat/knockback';
import { setPlayerGuard } from '../../rules/combat/registry';
import type { SpellRecord } from '../../rules/entity';
import { isArrow } from '../../rules/items/condition';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight } from '../../rules/items/lights';
import { takeFromList } from '../../rules/items/stacks';
import { BARE_HANDS, isBow, isShield, isTwoHanded, weaponKind } from '../../rules/items/weapons';
import { castRefusal } from '../../rules/magic/cast';
import { weaponGleam } from '../../rules/magic/weaponGleam';
import { EFFECT } from '../../scenes/foes/bursts';
import { ELEMENT_COLOURS } from '../../scenes/foes/missilePictures';
import type { Creature } from '../../scenes/people/creatures';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { getPref } from '../../systems/settings/uiPrefs';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Fights } from './fights';

/** Seconds that the button is held before the shield comes up. */
const GUARD_AFTER = 0.22;
/** Share of blows behind which one grunts. */
/** From the eye to where a blow begins. */
const ARM = 0.4;
const GRUNTS = 0.2;
/** Metres that the eyes of somebody who hangs are below the edge. */
const HANGING_BELOW = 0.3;
const DEGREES = 180 / Math.PI;
const REFUSALS = { silenced: 'combat.silenced', held: 'combat.held', tooCostly: 'combat.notEnoughMagic' };

export class PlayerWeapon {
  readonly arm: PlayerArm;
  /** The spell that the hand casts next. */
  spell: SpellRecord | null = null;
  readonly rig: WeaponRig;
  /** Its pictures are there. */
  shown = false;
  /** One looks at the player from outside. */
  hidden = false;
  /** The shield is up for as long as the button is held. */
  guarding = false;
  readonly #hands = new ClimbHands();
  #at: MutableVec3 = [0, 0, 0];
  /** The weapon whose powers were looked into, and seconds until they are again. */
  #seen: ItemRecord | null = null;
  #looked = 0;
  readonly #gesture = new SwingGesture();
  readonly #wish: ArmWish = { swing: null, held: false };
  #yaw = 0;
  #pitch = 0;
  #blows = 0;
  #heldFor = 0;
  #tapped = false;
  readonly #view: { -readonly [field in keyof RigView]: RigView[field] } = {
    bobRight: 0,
    bobUp: 0,
    yaw: 0,
    pitch: 0,
    aspect: 1.6,
  };

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    this.arm = new PlayerArm(() => world.player);
    this.rig = new WeaponRig(this.arm);
    setPlayerGuard(
      new ShieldGuard({
        get player() {
          return world.player;
        },
        get guarding() {
          return fights.weapon.guarding;
        },
        lookYaw: () => world.control.camera.yaw,
        feet: () => world.body.pos,
        attackerOf: (entity) => fights.stage?.fighters.find((foe) => foe.entity === entity) ?? null,
        play: (sound) => world.playAt(sound, world.body.eye),
        random: Math.random,
      }),
    );
  }

  update(seconds: number): void {
    const { arm, world } = this;
    if (input.pressed('readyWeapon')) this.#toggle();
    if (input.pressed('switchHand') && !arm.busy) {
      arm.usingRightHand = !arm.usingRightHand;
      hudText(t(arm.usingRightHand ? 'combat.leadRightHand' : 'combat.leadLeftHand'));
    }
    if (input.pressed('recastSpell')) this.castSpell(this.spell ?? this.world.player.spells[0] ?? null);
    const bound = isAffected(world.player, 'paralyze');
    this.#wish.held = input.held('swingWeapon') && !bound;
    const asked = this.#askedSwing(seconds);
    this.#wish.swing = bound ? null : asked;
    const deed = arm.update(seconds, this.#wish);
    if (deed) this.#answer(deed);
    // On a slow machine a tap may last for two long frames, and is still a tap.
    this.#heldFor = this.#wish.held ? this.#heldFor + Math.min(seconds, GUARD_AFTER / 3) : 0;
    this.guarding = arm.phase === 'ready' && this.#heldFor > GUARD_AFTER && isShield(this.#shield);
    const { camera, bob } = world.control;
    const view = this.#view;
    view.bobRight = bob.right;
    view.bobUp = bob.up;
    view.yaw = camera.yaw;
    view.pitch = camera.pitch;
    view.aspect = world.canvas.width / world.canvas.height;
    const beast = world.player.racialOverride;
    this.rig.claws = HANDS_VIEW[beast?.transformed && beast.kind !== 'vampire' ? beast.kind : 'fists'];
    this.rig.light = beast?.transformed ? null : (burningLight(world.player)?.index ?? null);
    this.#look(seconds);
    this.#climb(seconds);
    this.rig.update(seconds, view, this.guarding, this.#shield);
  }

  /** The picture gleams as its weapon does, which is looked into now and then. */
  #look(seconds: number): void {
    const { weapon } = this.arm;
    this.#looked -= seconds;
    if (weapon === this.#seen && this.#looked > 0) return;
    this.#seen = weapon;
    this.#looked = 1;
    const gleam = weapon && readSetting('Gameplay', 'WeaponGlow') ? weaponGleam(weapon) : null;
    this.rig.gleam = gleam && { colour: ELEMENT_COLOURS[gleam.element]!, strength: gleam.strength };
  }

  /** The hands on a ledge follow the body along it. */
  #climb(seconds: number): void {
    const { control, body } = this.world;
    const grip = control.climber.grip;
    if (!grip) {
      this.rig.climbing = null;
      return;
    }
    if (!this.rig.climbing) {
      this.#hands.begin();
      this.#at = [...body.pos];
    }
    const [x, y, z] = this.#at;
    this.#hands.hang(seconds, grip.normal, [body.pos[0] - x, body.pos[1] - y, body.pos[2] - z]);
    for (const axis of [0, 1, 2] as const) this.#at[axis] = body.pos[axis];
    this.rig.climbing = this.#hands;
    this.rig.climbed = body.eye[1] - grip.lipY + HANGING_BELOW;
  }

  get #shield(): ItemRecord | null {
    return this.world.player.equip.slots[SLOT.LeftHand] ?? null;
  }

  #toggle(): void {
    const { arm, world } = this;
    arm.toggle();
    if (arm.drawn && arm.weapon) world.playAt(SOUND.DrawWeapon, world.body.pos, 0.6);
  }

  #askedSwing(seconds: number): Swing | null {
    const { camera } = this.world.control;
    const yaw = yawBetween(this.#yaw, camera.yaw);
    const pitch = camera.pitch - this.#pitch;
    this.#yaw = camera.yaw;
    this.#pitch = camera.pitch;
    const pressed = input.pressed('swingWeapon');
    const { sitter } = this.world.control;
    if (pressed && sitter.seat) {
      sitter.standUp();
      return null;
    }
    if (pressed && !this.arm.drawn) {
      this.#toggle();
      return null;
    }
    const clicks = readSetting('Controls', 'ClickToAttack') || input.device === 'pad';
    if (!clicks) return this.#gesture.read(this.#wish.held, yaw, pitch, seconds);
    if (!isShield(this.#shield) || isBow(this.arm.weapon)) return pressed ? this.#swingBySteps() : null;
    // Behind a shield a tap strikes, and whoever keeps the button down keeps the shield up.
    if (pressed) this.#tapped = true;
    if (!this.#tapped || (this.#wish.held && this.#heldFor <= GUARD_AFTER)) return null;
    this.#tapped = false;
    return this.#wish.held ? null : this.#swingBySteps();
  }

  /** The way one steps tells the stroke; on the spot they take turns. */
  #swingBySteps(): Swing {
    const { x, y } = input.move();
    if (Math.abs(x) > 0.3 && Math.abs(y) < 0.6) return 'side';
    if (y > 0.5) return 'thrust';
    if (y < -0.5) return 'up';
    return this.#blows++ % 2 === 0 ? 'down' : 'side';
  }

  #answer(deed: ArmDeed): void {
    const { world } = this;
    switch (deed.kind) {
      case 'swing':
        exert(world.player, this.arm.weapon && isTwoHanded(this.arm.weapon) ? 'heavySwing' : 'swing');
        world.playAt(swingSoundFor(this.arm.weapon), world.body.eye, 0.6);
        if (readSetting('Audio', 'CombatVoices') && Math.random() < GRUNTS) {
          world.playAt(strikeVoice(world.player), world.body.eye, 0.4);
        }
        break;
      case 'strike':
        this.#strike(deed.weapon, deed.swing);
        break;
      case 'loose':
        this.#loose(deed.bow, deed.draw);
        break;
      case 'cast':
        this.#cast();
        break;
    }
  }

  // --- Blows

  /** The foe before the player's eyes that an arm of this reach meets first. */
  #foeWithin(reach: number): Fighter | null {
    const { stage, player } = this.fights;
    if (!stage) return null;
    const { eye } = this.world.body;
    const { yaw } = this.world.control.camera;
    let best: Fighter | null = null;
    let least = Infinity;
    for (const foe of stage.fighters) {
      const dx = foe.feet[0] - eye[0];
      const dz = foe.feet[2] - eye[2];
      const distance = Math.max(0, Math.hypot(dx, dz) - foe.radius);
      const above = foe.feet[1] - eye[1];
      if (above > reach * 0.7 || above + foe.height < -reach) continue;
      // Whoever stands against one's chest is hit wherever one looks.
      const off = distance < 0.2 ? 0 : yawBetween(yaw, yawOf(dx, dz)) * DEGREES;
      if (!meleeHitConnects(off, distance, reach)) continue;
      const rank = distance + Math.abs(off) / 25;
      if (rank >= least || !hasLineOfSight(stage.collider, player, foe)) continue;
      least = rank;
      best = foe;
    }
    return best;
  }

  #strike(weapon: ItemRecord | null, swing: Swing): void {
    const { stage, player } = this.fights;
    if (!stage) return;
    const { reach } = weaponKind(weapon) ?? BARE_HANDS;
    const foe = this.#foeWithin(reach);
    if (foe) {
      if (stage.hit(player, foe, { weapon, swing }) > 0) this.arm.bite();
      this.fights.struckFoe(foe);
      this.fights.tellBroken();
      return;
    }
    if (this.world.hooks.strikeOther(weapon, swing, reach)) return;
    const bystander = this.#bystanderWithin(reach);
    if (bystander) this.world.hooks.strikePerson(bystander, weapon);
    else this.envAttack(weapon, reach);
  }

  /** Nobody is struck by accident: only whoever one looks at. */
  #bystanderWithin(reach: number): Creature | null {
    const { control, controller } = this.world;
    const { things, creatures, collider } = controller.scene.stage;
    const aim = things.aimedAt(control.camera.position, control.look, reach + ARM, collider);
    if (aim?.thing.kind !== 'person') return null;
    const [x, , z] = aim.thing.position;
    const isIt = ({ struck, dead, feet }: Creature) =>
      struck !== undefined && !dead && Math.hypot(feet[0] - x, feet[2] - z) < 0.1;
    return creatures.all.find(isIt) ?? null;
  }

  /** A swing into the surroundings: stone rings, and what waits for a blow gets it. */
  envAttack(weapon: ItemRecord | null, reach: number): void {
    const { stage } = this.fights;
    if (!stage) return;
    const { world } = this;
    const { control, controller } = world;
    const eye = control.camera.position;
    const hit = stage.collider.raycastHit(eye, control.look, reach);
    if (!Number.isFinite(hit.dist)) return;
    const at = missVfxPosition(along(eye, control.look, hit.dist), eye);
    this.rig.recoil(getPref('techniqueMotion'));
    world.playAt(weapon ? SOUND.SwordClang : SOUND.FistSmackDeep, at, 0.6);
    if (weapon) stage.bursts.show(EFFECT.spark, at, 0.4);
    if (hit.key !== null) controller.inner?.strike(hit.key);
  }

  #loose(bow: ItemRecord, draw: number): void {
    const { world } = this;
    const { stage, player } = this.fights;
    const arrows = world.player.items.find(isArrow);
    if (!stage) return;
    if (!arrows) {
      hudText(t('combat.noArrows'));
      return;
    }
    takeFromList(world.player.items, arrows, 1);
    const { look, camera } = world.control;
    const from = along(camera.position, look, 0.5);
    from[1] -= 0.12;
    const aim: Vec3 = [look[0], look[1] + 0.012, look[2]];
    stage.shoot(player, from, aim, bow, draw);
  }

  // --- Spells

  /** Begins to cast; what it costs is paid when it leaves the hand. */
  castSpell(spell: SpellRecord | null): void {
    const { world } = this;
    if (!spell) {
      hudText(t('combat.noSpell'));
      return;
    }
    this.spell = spell;
    const refusal = castRefusal(world.player, spell);
    if (refusal) {
      hudText(t(REFUSALS[refusal]));
      world.playAt(SOUND.SpellFizzle, world.body.pos, 0.6);
    } else if (this.arm.beginCast()) this.rig.element = Math.min(4, Math.max(0, spell.element));
  }

  #cast(): void {
    const { spell, world } = this;
    const { stage, player } = this.fights;
    if (!spell || !stage) return;
    const { look, camera } = world.control;
    const target = spell.rangeType === 2 ? this.#foeWithin(2.6) : null;
    stage.cast(player, target, spell, along(camera.position, look, 0.6), look);
    if (target) this.fights.struckFoe(target);
  }

  /** The hands, over the world. */
  draw(): void {
    if (!this.shown || this.hidden || this.world.control.fallen !== null) return;
    const { renderer } = this.world;
    this.rig.draw(this.#shield, this.#view, (picture) => renderer.drawOverlay(picture));
  }

  end(): void {
    setPlayerGuard(null);
  }
}

function along(from: Vec3, direction: Vec3, distance: number): MutableVec3 {
  return [
    from[0] + direction[0] * distance,
    from[1] + direction[1] * distance,
    from[2] + direction[2] * distance,
  ];
}
