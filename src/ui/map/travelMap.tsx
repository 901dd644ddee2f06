/** The map of the land: where one is, where one could go, how long it takes and what it costs. */

import { useSignal } from '@preact/signals';
import { useMemo } from 'preact/hooks';
import { RoadDirectionBits } from '../../core/codes/roads';
import type { MapPixel } from '../../core/units';
import type { JourneyPlan, TravelOptions } from '../../rules/travel/journey';
import { Button } from '../parts/button';
import { ActionRow, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { MapCanvas } from './mapCanvas';
import './map.css';

export interface MapPlace {
  readonly name: string;
  readonly region: string;
  readonly kind: 'dungeons' | 'temples' | 'homes' | 'towns';
  readonly pixel: MapPixel;
}

export interface TravelMapHost {
  readonly here: MapPixel;
  readonly places: readonly MapPlace[];
  /** The whole land, a pixel a map pixel. */
  readonly land: ImageData;
  /** Directions in which roads leave a map pixel. */
  roadsAt(x: number, y: number): number;
  readonly gold: number;
  options: TravelOptions;
  plan(to: MapPixel, options: TravelOptions): JourneyPlan;
  travel(to: MapPlace, plan: JourneyPlan): void;
}

/** Places that the list shows at once; whoever looks for another one writes its name. */
const LISTED = 40;
const LEAST_ACROSS = 64;
const KIND_COLOURS = { dungeons: '#a3302a', temples: '#3d68b4', homes: '#8d7659', towns: '#2a1c14' } as const;

const apart = (a: MapPixel, b: MapPixel) => Math.hypot(a.x - b.x, a.y - b.y);

function TravelMapWindow({ host, close }: { readonly host: TravelMapHost; readonly close: () => void }) {
  const { here, places } = host;
  const search = useSignal('');
  const chosen = useSignal<MapPlace | null>(null);
  const lit = useSignal<MapPlace | null>(null);
  const options = useSignal(host.options);
  const land = useMemo(() => {
    const canvas = document.createElement('canvas');
    canvas.width = host.land.width;
    canvas.height = host.land.height;
    canvas.getContext('2d')?.putImageData(host.land, 0, 0);
    return canvas;
  }, [host.land]);
  const near = useMemo(
    () => [...places].sort((a, b) => apart(a.pixel, here) - apart(b.pixel, here)),
    [places, here],
  );
  const wanted = search.value.trim().toLocaleLowerCase();
  const listed = near.filter(({ name }) => name.toLocaleLowerCase().includes(wanted)).slice(0, LISTED);
  const target = chosen.value ?? lit.value;

  // The map shows the whole way, and some land around it.
  const view = (aspect: number) => {
    const to = target?.pixel ?? here;
    const across = Math.max(
      LEAST_ACROSS,
      Math.abs(to.x - here.x) * 1.5,
      Math.abs(to.y - here.y) * 1.5 * aspect,
    );
    return { across, up: across / aspect, x: (to.x + here.x) / 2 + 0.5, y: (to.y + here.y) / 2 + 0.5 };
  };
  const draw = (context: CanvasRenderingContext2D, w: number, h: number) => {
    const { across, up, x, y } = view(w / h);
    const scale = w / across;
    const at = (pixel: MapPixel) =>
      [(pixel.x + 0.5 - x + across / 2) * scale, (pixel.y + 0.5 - y + up / 2) * scale] as const;
    context.clearRect(0, 0, w, h);
    context.drawImage(land, x - across / 2, y - up / 2, across, up, 0, 0, w, h);
    context.beginPath();
    for (let py = Math.floor(y - up / 2); py < y + up / 2; py++) {
      for (let px = Math.floor(x - across / 2); px < x + across / 2; px++) {
        const mask = host.roadsAt(px, py);
        if (mask === 0) continue;
        for (const { bit, dx, dy } of RoadDirectionBits) {
          // Each way is drawn from one of its ends.
          if (!(mask & bit) || dy < 0 || (dy === 0 && dx < 0)) continue;
          context.moveTo(...at({ x: px, y: py }));
          context.lineTo(...at({ x: px + dx, y: py + dy }));
        }
      }
    }
    context.lineWidth = Math.max(1.5, Math.min(4, scale * 0.22));
    context.strokeStyle = 'rgb(110 62 34 / 0.8)';
    context.stroke();
    const dot = (pixel: MapPixel, size: number, colour: string) => {
      const [px, py] = at(pixel);
      context.fillStyle = colour;
      context.fillRect(px - size / 2, py - size / 2, size, size);
    };
    for (const { pixel, kind } of places)
      dot(pixel, Math.min(9, Math.max(3, scale * 0.5)), KIND_COLOURS[kind]);
    if (target) {
      context.setLineDash([8, 6]);
      context.lineWidth = 2.5;
      context.strokeStyle = '#8f2a1c';
      context.beginPath();
      context.moveTo(...at(here));
      context.lineTo(...at(target.pixel));
      context.stroke();
      context.setLineDash([]);
      const [px, py] = at(target.pixel);
      context.font = `700 ${Math.max(15, w / 34)}px Cormorant, Georgia, serif`;
      context.textAlign = px > w / 2 ? 'right' : 'left';
      context.lineWidth = 5;
      context.strokeStyle = '#f0e2c0';
      context.strokeText(target.name, px + (px > w / 2 ? -12 : 12), py - 8);
      context.fillStyle = '#8f2a1c';
      context.fillText(target.name, px + (px > w / 2 ? -12 : 12), py - 8);
    }
    const [hx, hy] = at(here);
    context.beginPath();
    context.arc(hx, hy, 7, 0, Math.PI * 2);
    context.lineWidth = 3;
    context.strokeStyle = '#8f2a1c';
    context.stroke();
  };
  const pick = (px: number, py: number) => {
    const box = document.querySelector('canvas.map')?.getBoundingClientRect();
    const { across, up, x, y } = view(box ? box.width / box.height : 1);
    const spot = { x: x - across / 2 + px * across - 0.5, y: y - up / 2 + py * up - 0.5 };
    const best = [...places].sort((a, b) => apart(a.pixel, spot) - apart(b.pixel, spot))[0];
    if (best && apart(best.pixel, spot) < across / 20) chosen.value = best;
  };
  const set = (by: Partial<TravelOptions>) => {
    options.value = { ...options.value, ...by };
    host.options = options.value;
  };
  const plan = chosen.value && host.plan(chosen.value.pixel, options.value);
  const back = () => {
    if (chosen.value) chosen.value = null;
    else close();
  };
  return (
    <Window
      key={chosen.value ? 'plan' : 'places'}
      title={chosen.value?.name ?? t('keys.action.travelMap')}
      size="large"
      action="travelMap"
      onClose={back}
      closeLabel={chosen.value ? t('chargen.back') : t('menu.sheet.close')}
    >
      <div class="with-map">
        <MapCanvas draw={draw} label={t('keys.action.travelMap')} onPick={pick} />
        {chosen.value && plan ? (
          <div class="journey">
            <p class="from">{chosen.value.region}</p>
            <SwitchRow
              label={t('travel.cautious')}
              note={t('travel.cautiousNote')}
              on={options.value.speedCautious}
              onChange={(speedCautious) => set({ speedCautious })}
            />
            <SwitchRow
              label={t('travel.inns')}
              note={t('travel.innsNote')}
              on={options.value.sleepModeInn}
              onChange={(sleepModeInn) => set({ sleepModeInn })}
            />
            {plan.bySea > 0 && (
              <SwitchRow
                label={t('travel.ship')}
                on={options.value.travelShip}
                onChange={(travelShip) => set({ travelShip })}
              />
            )}
            <p class="sum">{t('travel.sum', { days: plan.days, gold: plan.gold })}</p>
            <Button
              main
              first
              disabled={plan.gold > host.gold}
              onPress={() => {
                close();
                host.travel(chosen.value!, plan);
              }}
            >
              {t('travel.go')}
            </Button>
            {plan.gold > host.gold && <p class="trouble">{t('trade.refuse.tooPoor')}</p>}
          </div>
        ) : (
          <div class="journey">
            <input
              class="choosable field"
              type="search"
              placeholder={t('travel.search')}
              aria-label={t('travel.search')}
              value={search.value}
              onInput={(event) => (search.value = event.currentTarget.value)}
            />
            <div class="places">
              {listed.map((place, index) => (
                <div key={`${place.pixel.x},${place.pixel.y}`} onFocusIn={() => (lit.value = place)}>
                  <button
                    type="button"
                    class="choosable row"
                    data-first={index === 0 ? '' : undefined}
                    onClick={() => (chosen.value = place)}
                  >
                    <span class="label">{place.name}</span>
                    <span class="note">{place.region}</span>
                  </button>
                </div>
              ))}
              {listed.length === 0 && (
                <ActionRow label={t('travel.nobodyKnows')} disabled onPress={() => {}} />
              )}
            </div>
          </div>
        )}
      </div>
    </Window>
  );
}

export const showTravelMap = (host: TravelMapHost): (() => void) =>
  showWindow((close) => <TravelMapWindow host={host} close={close} />);
