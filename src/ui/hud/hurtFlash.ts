/** The screen's edge flashes red when the player is hurt, and an arc points to the attacker. */

import { readSetting } from '../../systems/settings/settings';

const FLASH_SECONDS = 0.55;
/** The arc stays longer, so that the player has time to find the attacker. */
const ARC_SECONDS = 1.4;
/** Fraction of maximum health that a blow must take to leave drops on the screen. */
const HEAVY_BLOW = 0.2;
const DROPS = 9;
const DROPS_MS = 2600;

export class HurtFlash {
  readonly #element = document.createElement('div');
  readonly #arc = document.createElement('div');
  #running: Animation | null = null;

  constructor(stage: HTMLElement) {
    this.#element.style.cssText =
      'position:absolute;inset:0;pointer-events:none;opacity:0;' +
      'background:radial-gradient(ellipse at center, transparent 45%, rgb(150 10 6 / 0.75) 120%)';
    this.#arc.style.cssText =
      'position:absolute;left:50%;top:50%;width:52vh;height:52vh;margin:-26vh 0 0 -26vh;pointer-events:none;' +
      'opacity:0;border-radius:50%;' +
      'background:conic-gradient(from -32deg, transparent, rgb(214 34 20 / 0.95) 32deg, transparent 64deg);' +
      'mask:radial-gradient(closest-side, transparent 90%, black 92%)';
    stage.append(this.#element, this.#arc);
  }

  /**
   * `share` is the fraction of maximum health that was lost. `turn` is the attacker's direction in radians to
   * the right of the view, or null if there is none.
   */
  show(share: number, turn: number | null): void {
    if (turn !== null) {
      this.#arc.style.rotate = `${turn}rad`;
      this.#arc.animate([{ opacity: 1 }, { opacity: 0 }], {
        duration: ARC_SECONDS * 1000,
        easing: 'ease-in',
      });
    }
    const isBloody = readSetting('Gameplay', 'Blood') && readSetting('Video', 'BloodOnLens');
    if (share > HEAVY_BLOW && isBloody) this.#splash();
    this.#running?.cancel();
    const opacity = Math.min(1, 0.35 + share * 3);
    this.#running = this.#element.animate([{ opacity }, { opacity: 0 }], {
      duration: FLASH_SECONDS * 1000,
      easing: 'ease-out',
    });
  }

  /** A heavy blow leaves drops of blood on the screen, which run down and fade. */
  #splash(): void {
    const drops = document.createElement('div');
    const blots = Array.from({ length: DROPS }, () => {
      const [x, y, size] = [Math.random() * 100, Math.random() * 80, 1 + Math.random() * 3.5];
      return `radial-gradient(circle at ${x}% ${y}%, rgb(110 8 6 / 0.85) ${size * 0.6}vh, transparent ${size}vh)`;
    });
    drops.style.cssText = `position:absolute;inset:0;pointer-events:none;background:${blots.join(',')}`;
    this.#element.after(drops);
    const falls = [
      { opacity: 1, translate: '0 0' },
      { opacity: 0, translate: '0 3vh' },
    ];
    drops.animate(falls, { duration: DROPS_MS, easing: 'ease-in' }).onfinish = () => drops.remove();
  }

  end(): void {
    this.#element.remove();
    this.#arc.remove();
  }
}
