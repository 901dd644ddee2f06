/** The panel at the helm: how far the port of the voyage is, how fast time runs, and the keys for both. */

import { type MapPixel, middleOfPixel } from '../../core/units';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { KeyBar } from '../../ui/hud/keyBar';

export interface Voyage {
  /** Name and map pixel of the port; null without one. */
  readonly port: { readonly name: string; readonly pixel: MapPixel } | null;
  /** World metres. */
  readonly at: readonly [x: number, z: number];
  readonly pace: number;
  readonly leaveKey: string;
}

export class HelmPanel {
  readonly #bar: KeyBar;

  constructor(stage: HTMLElement) {
    this.#bar = new KeyBar(stage);
  }

  show({ port, at, pace, leaveKey }: Voyage): void {
    const [x, z] = port ? middleOfPixel(port.pixel) : at;
    const km = Math.round(Math.hypot(x - at[0], z - at[1]) / 1000);
    const keys =
      input.device === 'keys'
        ? t('walk.paceKeys', { faster: keyOf('floatUp'), slower: keyOf('floatDown') })
        : t('sea.paceInBook', { book: keyOf('activate') });
    this.#bar.show([
      ...(port ? [[port.name, km < 1 ? t('walk.leftNear') : t('sea.left', { km })] as const] : []),
      [t('walk.pace', { n: pace }), keys],
      [t('sea.helm'), t('sea.helm.leave', { leave: leaveKey })],
    ]);
  }

  hide(): void {
    this.#bar.hide();
  }

  end(): void {
    this.#bar.end();
  }
}
