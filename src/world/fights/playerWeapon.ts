/**
 * The player's hands and weapon. `SwingKeys` reads the input, `PlayerArm` handles timing, `PlayerBlows` finds
 * targets, and `SpellHand` casts.
 */

import { ClimbHands } from '../../combat/weapon/climbHands';
import type { RigView } from '../../combat/weapon/handSprite';
import { type ArmAction, type ArmInput, PlayerArm } from '../../combat/weapon/playerArm';
import { BASH, canBash, ShieldGuard } from '../../combat/weapon/shieldGuard';
import { strikeVoice } from '../../combat/weapon/voices';
import { WeaponRig } from '../../combat/weapon/weaponRig';
import { swingSoundFor } from '../../combat/weapon/weaponSounds';
import { SOUND } from '../../core/codes/sounds';
import { HANDS_VIEW } from '../../core/codes/textures';
import { copyPoint, pointAlong } from '../../core/maths/points';
import type { MutableVec3 } from '../../core/units';
import { isAffected } from '../../rules/character/attributes';
import { exert } from '../../rules/character/exertion';
import { restoreFatigue } from '../../rules/character/vitals';
import { setPlayerGuard } from '../../rules/combat/registry';
import type { SpellRecord } from '../../rules/entity';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight } from '../../rules/items/lights';
import { isBow, isShield, isTwoHanded, readySoundOf } from '../../rules/items/weapons';
import { lycanthropeAttackVoice } from '../../rules/magic/lycanthropy';
import { weaponGleam } from '../../rules/magic/weaponGleam';
import { EFFECT } from '../../scenes/foes/bursts';
import { ELEMENT_COLOURS } from '../../scenes/foes/missileSprites';
import { buzz } from '../../systems/input/haptics';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { CastLight } from './castLight';
import { OwnArms } from './ownArms';
import { OwnAura } from './ownAura';
import type { OwnFight } from './ownFight';
import { PlayerBlows } from './playerBlows';
import { watchShieldWidget } from './shieldWidget';
import { HAND_DISTANCE_M, SpellHand } from './spellHand';
import { SwingKeys } from './swingKeys';
import { watchWeaponWidget } from './weaponWidget';

/** Fraction of attacks with a grunt. */
const GRUNT_CHANCE = 0.2;
/** Metres from a ledge down to the eyes of a hanging player. */
const HANGING_BELOW_M = 0.3;
/** Metres beyond the weapon's reach within which the use button attacks a foe. */
const USE_ATTACK_MARGIN_M = 1.2;
/** Metres from the camera at which sparks appear on the shield. */
const SHIELD_DISTANCE_M = 0.9;

export class PlayerWeapon {
  readonly arm: PlayerArm;
  readonly rig: WeaponRig;
  readonly blows: PlayerBlows;
  /** The sprites are loaded. */
  shown = false;
  /** Third-person view: the hands are not drawn. */
  hidden = false;
  /** The same for the horse's head. */
  horseHidden = false;
  /** The shield is raised. */
  guarding = false;
  readonly #hands = new ClimbHands();
  #at: MutableVec3 = [0, 0, 0];
  /** The weapon whose glow was computed last, and seconds until the next check. */
  #seen: ItemRecord | null = null;
  #looked = 0;
  readonly #keys = new SwingKeys();
  readonly #wish: ArmInput = { swing: null, held: false };
  readonly #spells: SpellHand;
  readonly #arms: OwnArms;
  readonly #aura = new OwnAura();
  readonly #castLight: CastLight;
  readonly #undo: readonly (() => void)[];
  readonly #view: { -readonly [field in keyof RigView]: RigView[field] } = {
    bobRight: 0,
    bobUp: 0,
    yaw: 0,
    pitch: 0,
    speed: 0,
    aspect: 1.6,
  };

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: OwnFight,
  ) {
    this.arm = new PlayerArm(() => world.player);
    this.rig = new WeaponRig(this.arm);
    this.#arms = new OwnArms(world, this.rig);
    this.#castLight = new CastLight(world.renderer);
    this.blows = new PlayerBlows(world, fights, this.arm, this.rig);
    this.#undo = [
      watchWeaponWidget(this.rig, this.arm),
      watchShieldWidget(this.rig.shield),
      // A window ends all held keys, which must not shoot.
      input.windowsChanged.on((open) => open && this.arm.relax()),
      world.origin.register(this.blows.aimed),
    ];
    this.#spells = new SpellHand(world, fights, this.arm, this.rig, this.blows);
    world.hands.strikesInstead.answer('weapon', () => this.#strikesInstead());
    const isGuarding = () => this.guarding;
    setPlayerGuard(
      new ShieldGuard({
        get player() {
          return world.player;
        },
        get guarding() {
          return isGuarding();
        },
        lookYaw: () => world.control.camera.yaw,
        feet: () => world.body.pos,
        striker: () => fights.stage?.striker ?? null,
        stopped: (sound) => this.#blocked(sound),
        random: Math.random,
      }),
    );
  }

  update(seconds: number): void {
    const { arm, world } = this;
    if (world.hands.full || world.sea.atGuns()) {
      this.guarding = false;
      this.#castLight.end();
      this.#finishDeeds(seconds);
      return;
    }
    if (input.pressed('readyWeapon')) this.#toggle();
    if (input.pressed('switchHand') && !arm.busy) {
      arm.usingRightHand = !arm.usingRightHand;
      hudText(t(arm.usingRightHand ? 'combat.leadRightHand' : 'combat.leadLeftHand'));
    }
    if (input.pressed('recastSpell')) this.#spells.castAgain();
    this.#spells.update(seconds);
    this.blows.aimed.update(this.fights.stage);
    const deed = arm.update(seconds, this.#readArmInput(seconds));
    if (deed) this.#carryOut(deed);
    this.guarding = arm.phase === 'ready' && this.#keys.guards && this.canBlock && !this.#isBound;
    this.#bash(seconds);
    const { camera, bob } = world.control;
    const view = this.#view;
    view.bobRight = bob.right;
    view.bobUp = bob.up;
    view.yaw = camera.yaw;
    view.pitch = camera.pitch;
    view.speed = world.body.grounded ? Math.hypot(world.body.velocity[0], world.body.velocity[2]) : 0;
    view.aspect = world.canvas.width / world.canvas.height;
    const beast = world.player.racialOverride;
    this.rig.claws = HANDS_VIEW[beast?.transformed && beast.kind !== 'vampire' ? beast.kind : 'fists'];
    const isDark = beast?.transformed || world.sky.environment.submerged;
    this.rig.lamp.light = isDark ? null : (burningLight(world.player)?.index ?? null);
    this.#updateGlow(seconds);
    this.#climb(seconds);
    this.rig.update(seconds, view, this.guarding, this.#shield);
    this.#arms.update(seconds);
    if (arm.phase === 'casting')
      this.#castLight.update(arm.share, this.rig.element, this.blows.pointInFront(HAND_DISTANCE_M));
    else this.#castLight.end();
  }

  /** The hands do something else, but quick keys still cast spells. */
  #finishDeeds(seconds: number): void {
    this.#spells.update(seconds);
    this.blows.aimed.update(this.fights.stage);
    this.#wish.swing = null;
    this.#wish.held = false;
    const deed = this.arm.update(seconds, this.#wish);
    if (deed) this.#carryOut(deed);
  }

  /** The player is paralysed, or hangs from a ledge with both hands. */
  get #isBound(): boolean {
    const { control, player } = this.world;
    return control.climber.grip !== null || isAffected(player, 'paralyze');
  }

  /** The player's input for the arm in this frame. */
  #readArmInput(seconds: number): ArmInput {
    const { arm, world } = this;
    const keys = this.#keys;
    // Behind a shield that can bash, the use button bashes and must not swing the weapon.
    const isBehind = this.guarding && canBash(this.#shield);
    keys.read(!isBehind && this.#strikesInstead());
    const { sitter } = world.control;
    const sits = sitter.seatPose() !== null;
    // An attack first makes a sitting player stand up, or draws the weapon.
    if (keys.pressed && (sits || !arm.drawn)) {
      keys.pressed = false;
      if (sits) sitter.standUp();
      else this.#toggle();
    }
    const behindShield = this.canBlock && !isBow(arm.weapon);
    const swing = keys.swing(seconds, world.control.camera, behindShield);
    const isBound = this.#isBound;
    // Otherwise a drawn bow would shoot.
    if (isBound) arm.relax();
    this.#wish.held = keys.held && !isBound;
    this.#wish.swing = isBound ? null : swing;
    return this.#wish;
  }

  /** The use button is also the left mouse button: with a drawn weapon and an enemy in front, it attacks. */
  #strikesInstead(): boolean {
    const { arm } = this;
    if (!arm.drawn || !input.pressedKey('Mouse0') || !input.pressed('activate')) return false;
    const reach = this.blows.reachOf(arm.weapon) + USE_ATTACK_MARGIN_M;
    const foe = this.blows.foeWithin(reach);
    if (foe !== null && foe.ourSide !== true && !this.fights.holdsStill(foe)) return true;
    return this.blows.rivalAhead(reach) !== null;
  }

  /** With the shield raised, the use button bashes. */
  #bash(seconds: number): void {
    this.#untilBash -= seconds;
    if (!this.guarding || this.#untilBash > 0 || !input.pressed('activate') || !canBash(this.#shield)) return;
    const foe = this.blows.foeWithin(BASH.reach);
    if (!foe || this.world.player.fatigue < BASH.fatigue) return;
    this.#untilBash = BASH.every;
    restoreFatigue(this.world.player, -BASH.fatigue);
    this.rig.shield.feel('hitOnShield');
    this.fights.stage?.bash(this.fights.player, foe, BASH.push);
  }
  #untilBash = 0;

  /** An attack was blocked: sound, sparks and movement of the shield. */
  #blocked(sound: number): void {
    const { body, control } = this.world;
    this.world.playAt(sound, body.eye);
    this.rig.shield.feel('hitOnShield');
    const at = pointAlong(control.camera.position, control.look, SHIELD_DISTANCE_M);
    this.fights.stage?.bursts.show(EFFECT.spark, at, 0.35);
  }

  /** Updates the glow of the weapon, once per second or when it changes. */
  #updateGlow(seconds: number): void {
    const { weapon } = this.arm;
    this.#looked -= seconds;
    if (weapon === this.#seen && this.#looked > 0) return;
    this.#seen = weapon;
    this.#looked = 1;
    const gleam = weapon && readSetting('Gameplay', 'WeaponGlow') ? weaponGleam(weapon) : null;
    this.rig.gleam = gleam && { colour: ELEMENT_COLOURS[gleam.element]!, strength: gleam.strength };
  }

  /** Moves the hands on a ledge with the body. */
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
    copyPoint(this.#at, body.pos);
    this.rig.climbing = this.#hands;
    this.rig.climbed = body.eye[1] - grip.lipY + HANGING_BELOW_M;
  }

  /** Null in beast form, in which a character holds nothing. */
  get #shield(): ItemRecord | null {
    const { equip, racialOverride } = this.world.player;
    return racialOverride?.transformed ? null : (equip.slots[SLOT.LeftHand] ?? null);
  }

  /** Whether holding the attack button raises a shield. */
  get canBlock(): boolean {
    return readSetting('Gameplay', 'ShieldBlock') && isShield(this.#shield);
  }

  #toggle(): void {
    const { arm, world } = this;
    const wasDrawn = arm.drawn;
    arm.toggle();
    if (!wasDrawn && arm.weapon) world.playAt(SOUND[readySoundOf(arm.weapon)], world.body.pos, 0.6);
  }

  #carryOut(deed: ArmAction): void {
    const { world } = this;
    switch (deed.kind) {
      case 'swing':
        buzz('swing');
        exert(world.player, this.arm.weapon && isTwoHanded(this.arm.weapon) ? 'heavySwing' : 'swing');
        world.playAt(swingSoundFor(this.arm.weapon), world.body.eye, 0.6);
        if (readSetting('Audio', 'CombatVoices') && Math.random() < GRUNT_CHANCE) {
          world.playAt(
            lycanthropeAttackVoice(world.player) ?? strikeVoice(world.player),
            world.body.eye,
            0.4,
          );
        }
        break;
      case 'strike':
        this.blows.strike(deed.weapon, deed.swing);
        break;
      case 'loose':
        this.blows.shoot(deed.bow, deed.draw);
        break;
      case 'noArrows':
        hudText(t('combat.noArrows'));
        break;
      case 'cast':
        this.#spells.cast();
        break;
    }
  }

  castSpell(spell: SpellRecord | null): void {
    this.#spells.request(spell);
  }

  /** Releases an item's spell in the view direction. */
  releaseSpell(spell: SpellRecord): void {
    this.#spells.release(spell);
  }

  /** Draws the hands over the world. */
  draw(): void {
    const { control, hands, sea } = this.world;
    const areSeen = this.shown && !this.hidden && control.fallen === null && !hands.full && !sea.atGuns();
    const { renderer } = this.world;
    const { light: tint, shines } = this.#aura;
    if (areSeen)
      this.rig.draw(this.#shield, this.#view, (picture) =>
        renderer.drawOverlay(shines ? { ...picture, tint } : picture),
      );
    this.#arms.draw(areSeen, tint);
  }

  end(): void {
    setPlayerGuard(null);
    for (const undo of this.#undo) undo();
    this.#arms.end();
    this.#aura.end();
    this.#castLight.end();
  }
}
