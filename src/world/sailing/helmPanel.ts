/** The panel at the helm: how far the port of the voyage is, how fast time runs, and the keys for both. */

import { MAP_PIXEL_METRES, type MapPixel, WORLD_HEIGHT } from '../../core/units';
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
  /** What the panel shows now: the texts are only built again if it changes. */
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#bar = new KeyBar(stage);
  }

  show({ port, at, pace, leaveKey }: Voyage): void {
    const km = port ? Math.round(awayFrom(port.pixel, at) / 1000) : 0;
    const shown = `${port?.name}:${km}:${pace}:${leaveKey}:${input.device}`;
    if (shown === this.#shown) return;
    this.#shown = shown;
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
    if (this.#shown === '') return;
    this.#shown = '';
    this.#bar.hide();
  }

  end(): void {
    this.#bar.end();
  }
}

const awayFrom = ({ x, y }: MapPixel, [east, north]: readonly [number, number]): number =>
  Math.hypot((x + 0.5) * MAP_PIXEL_METRES - east, (WORLD_HEIGHT - 0.5 - y) * MAP_PIXEL_METRES - north);
