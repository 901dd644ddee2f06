/** Moving the HUD's parts. While the interface is unlocked, the pointer is free and drags them. */

import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { input } from '../../systems/input/input';
import { getPref, resetPrefs, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { Button } from '../parts/button';
import { focusFirst, useWindowKeys } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { HudPlaces } from './hudPlaces';

function Placing({ places, close }: { readonly places: HudPlaces; close(): void }) {
  const bar = useRef<HTMLDivElement>(null);
  const [held, setHeld] = useState<{ x: number; y: number; move: ReturnType<HudPlaces['grab']> }>();
  useWindowKeys(bar, close, undefined);
  useLayoutEffect(() => focusFirst(bar.current), []);
  const take = (event: MouseEvent): boolean => {
    const piece = places.at(event.clientX, event.clientY);
    if (!piece || (event.target as Element).closest('button')) return false;
    setHeld({ x: event.clientX, y: event.clientY, move: places.grab(piece) });
    return true;
  };
  const follow = (event: MouseEvent, drop: boolean) => {
    held?.move(event.clientX - held.x, event.clientY - held.y, drop);
    if (drop) setHeld(undefined);
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the press is a pad's; pieces lie where a pointer is
    <div
      class="hud-placing"
      role="application"
      aria-label={t('menu.hud.lock')}
      onPointerDown={(event) => {
        if (take(event)) event.currentTarget.setPointerCapture(event.pointerId);
      }}
      onPointerMove={(event) => follow(event, false)}
      onPointerUp={(event) => follow(event, true)}
      onPointerCancel={(event) => follow(event, true)}
      // A pad's pointer only clicks: the first click picks a part up, the second drops it.
      onClick={(event) => {
        if (event.isTrusted) return;
        if (held) follow(event, true);
        else take(event);
      }}
      onDblClick={(event) => {
        const piece = places.at(event.clientX, event.clientY);
        if (piece) places.putBack(piece);
      }}
    >
      <div class="hud-placing-bar" ref={bar}>
        <p>{t('menu.hud.lockOff')}</p>
        <Button onPress={close}>{t('menu.hud.resetDone')}</Button>
        <Button onPress={() => resetPrefs(['hudPlaces'])}>{t('menu.hud.resetGo')}</Button>
      </div>
    </div>
  );
}

/**
 * Lets the player move the parts while the interface is unlocked and no window is open. Returns the
 * unsubscribe function.
 */
export function watchHudLock(hud: HTMLElement, places: HudPlaces): () => void {
  let close: (() => void) | undefined;
  const update = () => {
    if (getPref('hudLocked')) close?.();
    else if (!close && input.playing) {
      hud.classList.add('placing');
      places.preview(true);
      close = showWindow(
        (done) => <Placing places={places} close={done} />,
        () => {
          close = undefined;
          hud.classList.remove('placing');
          places.preview(false);
          setPref('hudLocked', true);
        },
      );
    }
  };
  const stop = new AbortController();
  const turn = (event: KeyboardEvent) => {
    if (!event.altKey || event.code !== 'KeyU' || event.repeat || !(input.playing || close)) return;
    input.markHandled(event);
    setPref('hudLocked', !getPref('hudLocked'));
  };
  // Before the world's own listener, for which this key has another meaning.
  window.addEventListener('keydown', turn, { capture: true, signal: stop.signal });
  const stops = [watchPref('hudLocked', update), input.windowsChanged.on(update)];
  return () => {
    stop.abort();
    for (const end of stops) end();
    close?.();
  };
}
