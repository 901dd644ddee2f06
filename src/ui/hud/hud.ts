/**
 * The HUD. The scene calls `update` once a frame; every part writes to its elements directly, and only if a
 * value has changed.
 */

import { hourText } from '../../core/clock';
import { wholePoints } from '../../rules/character/vitals';
import type { Entity } from '../../rules/entity';
import { input } from '../../systems/input/input';
import { watchSetting } from '../../systems/settings/settings';
import { watchPref } from '../../systems/settings/uiPrefs';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import { type VialName, vialBarLayers, vialBarLayersUp } from '../skin/vials';
import { inEveryLanguage, t } from '../words';
import { showCaptions } from './captions';
import { Compass, type CompassMark, type GroundPoint } from './compass';
import { drawHudEffectIcons } from './effectIcons';
import { type GlyphName, glyphPainters } from './glyphs';
import { HudLines } from './hudLines';
import { HudPlaces } from './hudPlaces';
import { watchHudLock } from './hudPlacing';
import { createPartyPanel, type PartyMember } from './partyPanel';
import { attachTouch } from './touchControls';
import './hud.css';

export interface HudView {
  readonly player: Entity;
  readonly eye: GroundPoint;
  /** View direction in radians: 0 is north, a quarter turn is east. */
  readonly yaw: number;
  readonly marks: readonly CompassMark[];
  /** Game minutes, for the clock. */
  readonly minutes: number;
  /** Temperature to show beside the clock; null if hidden. */
  degrees?(): number | null;
  /** The name of the object that the player could use, or an empty text. */
  readonly target: string;
  /** The current mode of the use key, such as stealing; empty for the normal one. */
  readonly manner?: string;
  /** The player's current foe. */
  readonly foe?: { readonly name: string; readonly about: string; readonly share: number } | null;
  /** Remaining air under water, 0 to 1. */
  readonly breath?: number | null;
  /** The player's companions. */
  readonly party?: readonly PartyMember[];
}

/**
 * The default for a view without companions. As a constant it spares a new array in each frame.
 */
const NO_PARTY: readonly PartyMember[] = [];

/**
 * Appends the new element at once, so the order of calls is the order of the elements in the
 * parent.
 */
function part(className: string, parent: HTMLElement, tag = 'div'): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  parent.append(element);
  return element;
}

/** Writes a text or a style only if it differs. */
function setText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

function setHidden(element: HTMLElement, hidden: boolean): void {
  if (element.hidden !== hidden) element.hidden = hidden;
}

/** Icons for players who cannot tell the bars apart by colour. */
const SIGNS = { Magic: 'star', Health: 'heart', Fatigue: 'bolt' } as const satisfies Record<
  VialName,
  GlyphName
>;
const SIGN_SIZE = 32;

function drawSign(parent: HTMLElement, name: VialName): void {
  const canvas = part('sign', parent, 'canvas') as HTMLCanvasElement;
  canvas.width = canvas.height = SIGN_SIZE;
  const context = canvas.getContext('2d');
  if (!context) return;
  // Moves the origin to the centre and makes one unit 25.6 pixels. A glyph that spans one unit
  // around the origin thus leaves 3.2 of the 32 pixels free on each side.
  context.translate(SIGN_SIZE / 2, SIGN_SIZE / 2);
  context.scale(SIGN_SIZE * 0.8, SIGN_SIZE * 0.8);
  context.fillStyle = context.strokeStyle = '#fff1d0';
  glyphPainters[SIGNS[name]](context);
}

/**
 * One bar of the HUD. The constructor builds the background, liquid, sign and figures once; `set`
 * then changes only the liquid's width and the text of the figures.
 */
class Vial {
  readonly element: HTMLElement;
  private readonly liquid: HTMLElement;
  private readonly figures: HTMLElement;
  /**
   * A share in thousandths lies between 0 and 1000, so -1 makes the first `set` write the width.
   */
  private shown = -1;
  private whole = -1;
  private most = -1;

  constructor(
    parent: HTMLElement,
    name: VialName,
    private readonly pool: Parameters<typeof wholePoints>[0],
    corkRight = false,
  ) {
    const layers = corkRight ? vialBarLayersUp : vialBarLayers;
    this.element = part('vial', parent);
    this.element.style.background = layers(name, true);
    this.liquid = part('liquid', this.element);
    this.liquid.style.background = layers(name);
    drawSign(this.element, name);
    this.figures = part('vial-figures', this.element, 'span');
  }

  set(value: number, max: number): void {
    // A maximum of zero gives an empty bar instead of a division by zero. The limits keep other
    // values within the bar: 130 of 100 fills it, -5 of 100 empties it. The figures below get the
    // value without these limits.
    const share = max > 0 ? Math.min(1, Math.max(0, value / max)) : 0;
    const whole = wholePoints(this.pool, value);
    const most = Math.round(max);
    if (whole !== this.whole || most !== this.most) this.figures.textContent = `${whole} / ${most}`;
    this.whole = whole;
    this.most = most;
    // A thousandth is less than a pixel of the longest bar.
    const thousandths = Math.round(share * 1000);
    // This check comes after the figures because they can change while the share does not: 50 of
    // 100 and 60 of 120 are both 500 thousandths.
    if (thousandths === this.shown) return;
    this.shown = thousandths;
    this.liquid.style.width = `${thousandths / 10}%`;
  }
}

/** Fractions of health below which the screen's edge pulses, and pulses fast. */
const LOW_HEALTH = 0.4;
const LOWEST_HEALTH = 0.2;
/**
 * The blink state changes after this time, so a full cycle takes 800 ms.
 */
const BLINK_MS = 400;
const ICONS_WIDTH = 380;
/** The clock advances in steps of this many game minutes. */
const CLOCK_STEP_MINUTES = 5;

/**
 * Builds its elements once; `update` then changes them. Several fields remember what was written
 * last. Resetting one to a value that cannot occur forces a new write, which is how some
 * subscriptions in the constructor make their change visible. Call `end` when the HUD is no longer
 * needed, or its subscriptions go on.
 */
export class Hud {
  readonly element = document.createElement('div');
  private readonly compass = new Compass();
  private readonly lines = new HudLines();
  private readonly vials: { readonly health: Vial; readonly fatigue: Vial; readonly magic: Vial };
  private readonly hour: HTMLElement;
  private readonly target: HTMLElement;
  private readonly manner: HTMLElement;
  private readonly foe: HTMLElement;
  private readonly foeName: HTMLElement;
  private readonly foeAbout: HTMLElement;
  private readonly foeHealth: HTMLElement;
  private readonly breath: HTMLElement;
  private readonly breathLeft: HTMLElement;
  private readonly pulse: HTMLElement;
  private pulseShown = '';
  private readonly fps: HTMLElement;
  private readonly party = createPartyPanel();
  private readonly icons: CanvasRenderingContext2D;
  private readonly stops: (() => void)[];
  private warns = true;
  private calm = false;
  private iconsShown = '';
  /** When the icons were last drawn, and the number of effects then. */
  private blinked = -1;
  private effectsShown = 0;
  private hourShown = -1;
  private frames = 0;
  private countedFrom = performance.now();

  constructor(stage: HTMLElement) {
    ensureEnhancedStyle();
    this.element.className = 'skin hud';
    this.pulse = part('pulse', this.element);
    const top = part('hud-top', this.element);
    this.hour = part('hour', top);
    // The compass and the lines bring their own elements. They are appended between the `part`
    // calls to give the order hour, compass, foe, lines.
    top.append(this.compass.element);
    this.foe = part('foe', top);
    this.foeName = part('foe-name', this.foe, 'span');
    // The inner element is the filling: `showFoe` scales it and leaves the bar around it alone.
    this.foeHealth = part('', part('bar', this.foe), 'i');
    this.foeAbout = part('foe-about', this.foe, 'span');
    top.append(this.lines.element);
    this.element.append(this.party.element);
    part('crosshair', this.element);
    this.manner = part('manner', this.element);
    this.target = part('target', this.element);
    this.breath = part('breath', this.element);
    this.breathLeft = part('', part('bar', this.breath), 'i');
    const vials = part('vials', this.element);
    this.vials = {
      magic: new Vial(vials, 'Magic', 'magicka', true),
      health: new Vial(vials, 'Health', 'health'),
      fatigue: new Vial(vials, 'Fatigue', 'fatigue'),
    };
    const icons = part('effects', this.element, 'canvas') as HTMLCanvasElement;
    icons.width = ICONS_WIDTH;
    this.icons = icons.getContext('2d')!;
    this.fps = part('fps', this.element);
    // Must come before `HudPlaces`, which places the parts as soon as it is created and measures
    // those that were moved. Outside the page their rectangles would be empty, and a part beyond
    // the edge would not be noticed.
    stage.append(this.element);
    const places = new HudPlaces({
      compass: this.compass.element,
      foe: this.foe,
      vials,
      magic: this.vials.magic.element,
      health: this.vials.health.element,
      fatigue: this.vials.fatigue.element,
      effects: icons,
      party: this.party.element,
    });
    // Each entry undoes one subscription or helper; `end` calls them in this order.
    this.stops = [
      inEveryLanguage(() => {
        this.compass.writeDirections();
        // No step of the clock is -1, so the next `update` writes the time again, with the degrees
        // translated anew.
        this.hourShown = -1;
        this.breath.ariaLabel = t('hud.breath');
        this.vials.health.element.ariaLabel = t('hud.health');
        this.vials.fatigue.element.ariaLabel = t('hud.fatigue');
        this.vials.magic.element.ariaLabel = t('hud.magic');
      }),
      () => places.end(),
      // Settings changed in a window apply when it closes.
      input.windowsChanged.on(() => {
        // Makes the next `update` ask for the degrees again. Otherwise a changed setting would
        // show only at the next clock step, up to five game minutes later.
        this.hourShown = -1;
      }),
      watchHudLock(this.element, places),
      watchPref('barNumbers', (on) => vials.classList.toggle('with-figures', on)),
      showCaptions(),
      watchPref('splitBars', (split) => this.element.classList.toggle('split', split)),
      watchPref('foeBar', (bar) => this.foe.classList.toggle('blade', bar === 'blade')),
      attachTouch(stage, this.element),
      watchPref('crosshair', (on) => this.element.classList.toggle('no-crosshair', !on)),
      watchPref('calmHud', (on) => {
        // Only remembered here, because the class also depends on the player's values, which
        // `update` compares in each frame.
        this.calm = on;
      }),
      watchPref('effectIcons', () => {
        // `showEffects` builds either an empty text or one that starts with true or false. This
        // value equals neither, so the icons are drawn again at the next blink at the latest, even
        // if there are no effects.
        this.iconsShown = 'none';
      }),
      watchPref('fpsCounter', (on) => {
        this.fps.hidden = !on;
      }),
      watchSetting('Gameplay', 'NearDeathWarning', (on) => {
        this.warns = on;
      }),
    ];
  }

  update(view: HudView): void {
    const { player, eye, yaw, marks, minutes, target, foe, breath = null, party = NO_PARTY } = view;
    // Minute 607 counts as 605 until minute 610 is reached.
    this.showHour(Math.floor(minutes / CLOCK_STEP_MINUTES) * CLOCK_STEP_MINUTES, view.degrees);
    this.compass.update(yaw, eye, marks);
    this.lines.update();
    this.vials.health.set(player.health, player.maxHealth);
    this.vials.fatigue.set(player.fatigue, player.maxFatigue);
    this.vials.magic.set(player.magicka, player.maxMagicka);
    setText(this.target, target);
    setText(this.manner, view.manner ?? '');
    this.element.classList.toggle('has-target', target !== '');
    this.element.classList.toggle('calm', this.calm && isRested(player));
    this.showFoe(foe);
    // A missing breath has become null by now, so both hide the bar, while 0 shows it empty.
    setHidden(this.breath, breath === null);
    if (breath !== null) this.breathLeft.style.transform = `scaleX(${breath.toFixed(3)})`;
    this.showPulse(player.health / player.maxHealth);
    this.showEffects(player);
    this.party.update(party);
    if (!this.fps.hidden) this.countFrame();
  }

  /**
   * Stops the subscriptions first, then the two parts that are not in that list, and removes the
   * element last. Nothing subscribes again, so a new HUD needs a new instance.
   */
  end(): void {
    for (const stop of this.stops) stop();
    this.lines.end();
    this.party.end();
    this.element.remove();
  }

  /**
   * Reads the degrees only when the clock step changes or was reset, so a temperature that changes
   * in between appears with the next step.
   */
  private showHour(minutes: number, air: HudView['degrees']): void {
    if (minutes === this.hourShown) return;
    this.hourShown = minutes;
    // The function was taken out of the view and is called without it, so it must not rely on
    // `this`. No function and a null result both leave the degrees out; 0 is shown.
    const degrees = air?.() ?? null;
    this.hour.textContent =
      hourText(minutes) + (degrees === null ? '' : ` · ${t('hud.degrees', { degrees })}`);
  }

  /**
   * Without a foe only the hidden flag changes. The old name and share stay in the elements until
   * the next foe replaces them.
   */
  private showFoe(foe: HudView['foe']): void {
    setHidden(this.foe, !foe);
    if (!foe) return;
    setText(this.foeName, foe.name);
    setText(this.foeAbout, foe.about);
    this.foeHealth.style.transform = `scaleX(${Math.min(1, Math.max(0, foe.share)).toFixed(3)})`;
  }

  private showPulse(share: number): void {
    // With warnings on, a share of 0.3 pulses slowly and 0.15 fast. The limits belong to the
    // calmer side: exactly 0.4 gives no pulse and exactly 0.2 a slow one. At 0 the pulse ends.
    const state =
      !this.warns || share >= LOW_HEALTH || share <= 0 ? '' : share < LOWEST_HEALTH ? 'fast' : 'slow';
    if (state === this.pulseShown) return;
    this.pulseShown = state;
    this.pulse.dataset['state'] = state;
  }

  /**
   * Draws the icons after two checks. The first costs no text and ends most frames: same blink,
   * same number of effects. An effect that is replaced by another therefore shows at the next
   * blink, at most 400 ms later.
   */
  private showEffects({ activeEffects }: Entity): void {
    const blink = Math.floor(performance.now() / BLINK_MS);
    if (blink === this.blinked && activeEffects.length === this.effectsShown) return;
    this.blinked = blink;
    this.effectsShown = activeEffects.length;
    const blinkState = blink % 2 === 0;
    // Holds what must cause a new drawing. A lasting levitate effect without `by` gives
    // "truelevitateundefinedfalse" in an even blink; its null minutes count as 9, so it is not
    // about to end. With effects the blink state changes the text each time; without them it stays
    // empty, and the canvas is left alone after one drawing.
    const shown =
      activeEffects.length === 0
        ? ''
        : `${blinkState}${activeEffects.map(({ kind, by, minutesLeft }) => `${kind}${by}${(minutesLeft ?? 9) < 2}`)}`;
    if (shown === this.iconsShown) return;
    this.iconsShown = shown;
    drawHudEffectIcons(this.icons, activeEffects, blinkState);
  }

  /**
   * Averages over at least half a second: 30 frames in 500 ms show as 60.
   */
  private countFrame(): void {
    this.frames++;
    const passed = performance.now() - this.countedFrom;
    if (passed < 500) return;
    setText(this.fps, String(Math.round((this.frames * 1000) / passed)));
    this.frames = 0;
    // Adds the measured time instead of reading the clock again, so no time is lost between two
    // counts.
    this.countedFrom += passed;
  }
}

/**
 * Values above their maximum count as rested too. One pool below its maximum is enough to end the
 * calm state.
 */
const isRested = ({ health, maxHealth, fatigue, maxFatigue, magicka, maxMagicka }: Entity): boolean =>
  health >= maxHealth && fatigue >= maxFatigue && magicka >= maxMagicka;
