/** The world map: places, and the time and cost of travelling there. */

import { useComputed, useSignal } from '@preact/signals';
import { MAP_PIXEL_METRES, type MapPixel } from '../../core/units';
import { PROVINCE_SHEET } from '../../land/places/mapSheets';
import { type JourneyChoices, type JourneyPlan, journeyText } from '../../rules/travel/journey';
import type { MapFilter } from '../../rules/travel/mapFilters';
import { sentences } from '../../text/compose';
import { useWindowImage } from '../classic/artWindow';
import { hasClassicMap, PlayerWindow } from '../classic/playerWindow';
import { Button } from '../parts/button';
import { useAnnounced } from '../parts/notice';
import { ActionRow, SwitchRow } from '../parts/rows';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { Atlas } from './atlas';
import { LandCanvas } from './landCanvas';
import { MapKeys, MapLegend, PlaceSearch } from './mapParts';
import { findPlaces, type MapPlace, type PlaceKind, withoutErrandTowns } from './mapPlaces';
import { PROVINCE_VIEW, SheetMap } from './sheetMap';
import './map.css';

export interface TravelMapHost {
  readonly here: MapPixel;
  readonly atlas: Atlas;
  /** All known places; the filters hide some of them. */
  readonly places: readonly MapPlace[];
  readonly gold: number;
  /** Why no journey can begin here; null if one can. */
  readonly hindrance: string | null;
  options: JourneyChoices;
  /** What the player's settings show: roads, rivers, and symbols by town size. */
  readonly shows: Readonly<Record<'ways' | 'rivers' | 'streams' | 'sized', boolean>> &
    Readonly<Record<'names' | 'marked', string>>;
  filters: Readonly<Record<MapFilter, boolean>>;
  /** The place that the player has marked. */
  readonly marked: MapPlace | null;
  mark(at: MapPixel | null): void;
  /** Null for places that cannot be reached, such as the open sea. */
  spotAt(pixel: MapPixel): MapPlace | null;
  plan(to: MapPixel, options: JourneyChoices): JourneyPlan;
  /** A sentence with the time of arrival. */
  arrival(to: MapPlace, plan: JourneyPlan): string;
  /** What comes along and what stays, in a sentence. Empty if the player has nothing with them. */
  luggage(to: MapPixel): string;
  travel(to: MapPlace, plan: JourneyPlan): void;
  /** Whether the journey is by ship. */
  sails(to: MapPixel): boolean;
  /** Travels along the roads in real time; null if that setting is off. */
  readonly walk: ((to: MapPlace) => void) | null;
  /** Where the way over land leads: to the place, or to a harbour. Null if there is no way. */
  walkGoal(to: MapPlace): MapPlace | null;
  /** A teleport spell that replaces the journey: the player chooses only the place. */
  readonly teleport?: ((to: MapPlace) => void) | undefined;
}

/** Filters for the map, with the colour of each symbol. */
const SIGNS = {
  towns: '#a3402c',
  temples: '#4d6388',
  dungeons: '#2a1c14',
  homes: '#8d7659',
  roads: '#7e4a28',
  tracks: 'repeating-linear-gradient(90deg, #7e4a28 0 2px, transparent 2px 4px)',
  rivers: '#4d7f9c',
  streams: 'repeating-linear-gradient(90deg, #4d7f9c 0 2px, transparent 2px 4px)',
} as const satisfies Record<MapFilter, string>;
/** Filters that are available only if a setting shows such lines. */
const LINE_SETTINGS: Readonly<Partial<Record<MapFilter, 'ways' | 'rivers' | 'streams'>>> = {
  roads: 'ways',
  tracks: 'ways',
  rivers: 'rivers',
  streams: 'streams',
};
/** Places listed at first. Others are found by searching. */
const MAX_LISTED = 40;

/** Kinds that the filters do not hide. */
const ALWAYS_SHOWN: readonly PlaceKind[] = ['spots', 'mates'];
const isShown = ({ kind }: MapPlace, hidden: Readonly<Record<string, boolean>>) =>
  ALWAYS_SHOWN.includes(kind) || !hidden[kind];

const distance = (a: MapPixel, b: MapPixel) => Math.hypot(a.x - b.x, a.y - b.y);
const isAt = (pixel: MapPixel, place: MapPlace) => distance(place.pixel, pixel) === 0;

function TravelMapWindow({ host, close }: { readonly host: TravelMapHost; readonly close: () => void }) {
  const { here, atlas } = host;
  const search = useSignal('');
  const chosen = useSignal<MapPlace | null>(null);
  const focused = useSignal<MapPlace | null>(null);
  const options = useSignal(host.options);
  const hidden = useSignal(host.filters);
  const marked = useSignal(host.marked);
  const shown = useComputed(() => {
    const seen = host.places.filter((place) => place === chosen.value || isShown(place, hidden.value));
    return marked.value ? [...seen, marked.value] : seen;
  }).value;
  const near = useComputed(() =>
    // The quest's goal first, then the nearest places.
    withoutErrandTowns(host.places).sort(
      (a, b) => Number(!a.isGoal) - Number(!b.isGoal) || distance(a.pixel, here) - distance(b.pixel, here),
    ),
  );
  /** Only other regions are named in the list. */
  const ownRegion = near.value.find(({ isGoal, region }) => !isGoal && region)?.region;
  // The search also finds what the legend hides, and the place where the player is.
  const listed = useComputed(() =>
    search.value.trim()
      ? findPlaces(near.value, search.value, ({ kind }) => t(`travel.kind.${kind}`))
      : near.value.filter((place) => !isAt(here, place) && isShown(place, hidden.value)).slice(0, MAX_LISTED),
  ).value;
  const set = (by: Partial<JourneyChoices>) => {
    options.value = { ...options.value, ...by };
    host.options = options.value;
  };
  const plan = chosen.value && !host.teleport && host.plan(chosen.value.pixel, options.value);
  const refusal = host.hindrance ?? (plan && plan.gold > host.gold ? t('trade.refuse.tooPoor') : null);
  // The price, and why the journey is not possible.
  useAnnounced(plan ? sentences(journeyText(plan), refusal) : '');
  const isMarked =
    chosen.value !== null && marked.value !== null && distance(chosen.value.pixel, marked.value.pixel) === 0;
  const mark = (at: MapPixel | null) => {
    host.mark(at);
    marked.value = host.marked;
  };
  const walkGoal = useComputed(() => chosen.value && host.walk && host.walkGoal(chosen.value)).value;
  const walkNote = walkGoal ? (walkGoal === chosen.value ? 'walk.note' : 'walk.toHarbour') : 'walk.noWay';
  // Null if the data folder lacks the classic map's pictures, or if the player wants the other map.
  const province = useWindowImage(hasClassicMap() ? PROVINCE_SHEET.name : null);
  const view = useSignal(PROVINCE_VIEW);
  const filters = (Object.keys(SIGNS) as MapFilter[]).filter((filter) => {
    const wish = LINE_SETTINGS[filter];
    return !wish || (host.shows[wish] && !province);
  });
  const isSeen = (filter: MapFilter) => filters.includes(filter) && !hidden.value[filter];
  const pick = (place: MapPlace | null, spot: MapPixel) => {
    if (distance(spot, here) > 0) chosen.value = place ?? host.spotAt(spot) ?? chosen.value;
  };
  const back = () => {
    if (chosen.value) chosen.value = null;
    else close();
  };
  return (
    <PlayerWindow
      isMap
      next="logBook"
      list={
        chosen.value && host.teleport ? (
          <div class="journey">
            <p class="from">{chosen.value.region}</p>
            <p class="from">{host.luggage(chosen.value.pixel)}</p>
            <Button
              main
              first
              onPress={() => {
                close();
                host.teleport?.(chosen.value!);
              }}
            >
              {t('travel.teleport')}
            </Button>
          </div>
        ) : chosen.value && plan ? (
          <div class="journey">
            <p class="from">{chosen.value.region}</p>
            {chosen.value.about && <p class="from">{chosen.value.about}</p>}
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
                {...(host.sails(chosen.value.pixel) ? {} : { note: t('travel.noPort'), disabled: true })}
                on={plan.aboard}
                onChange={(travelShip) => set({ travelShip })}
              />
            )}
            <p class="sum">{journeyText(plan)}</p>
            <p class="from">{host.arrival(chosen.value, plan)}</p>
            <p class="from">{host.luggage(chosen.value.pixel)}</p>
            <Button
              main
              first
              disabled={refusal !== null}
              onPress={() => {
                close();
                host.travel(chosen.value!, plan);
              }}
            >
              {t('travel.go')}
            </Button>
            {refusal && <p class="trouble">{refusal}</p>}
            {host.walk && (
              <ActionRow
                label={t('walk.go')}
                note={t(walkNote, { place: walkGoal?.name ?? '' })}
                disabled={!walkGoal || host.hindrance !== null}
                onPress={() => {
                  close();
                  if (walkGoal) host.walk?.(walkGoal);
                }}
              />
            )}
            <ActionRow
              label={t(isMarked ? 'travel.unmark' : 'travel.mark')}
              note={t('travel.markNote')}
              onPress={() => mark(isMarked ? null : chosen.value!.pixel)}
            />
          </div>
        ) : (
          <PlaceSearch search={search}>
            <div class="places">
              {listed.map((place, index) => (
                <div key={`${place.pixel.x},${place.pixel.y}`} onFocusIn={() => (focused.value = place)}>
                  <button
                    type="button"
                    class="choosable row"
                    data-first={index === 0 ? '' : undefined}
                    disabled={isAt(here, place)}
                    onClick={() => (chosen.value = place)}
                  >
                    <span class="label">{place.name}</span>
                    <span class="note">
                      {[
                        t(`travel.kind.${place.kind}`),
                        t('travel.km', {
                          n: Math.round((distance(place.pixel, here) * MAP_PIXEL_METRES) / 1000),
                        }),
                        place.region !== ownRegion && place.region,
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </span>
                  </button>
                </div>
              ))}
              {listed.length === 0 && (
                <ActionRow label={t('travel.nobodyKnows')} disabled onPress={() => {}} />
              )}
            </div>
          </PlaceSearch>
        )
      }
      page={chosen.value ? 'plan' : 'places'}
      title={chosen.value?.name ?? t('keys.action.travelMap')}
      action="travelMap"
      onClose={back}
      closeLabel={chosen.value ? t('chargen.back') : t('menu.sheet.close')}
      footer={<MapKeys isFixed={Boolean(province)} />}
      legend={
        <MapLegend
          signs={SIGNS}
          places={['towns', 'temples', 'dungeons', 'homes']}
          kinds={filters}
          label={(filter) => t(`travel.filter.${filter}`)}
          isHidden={(filter) => hidden.value[filter]}
          onToggle={(filter) => {
            hidden.value = { ...hidden.value, [filter]: !hidden.value[filter] };
            host.filters = hidden.value;
          }}
        />
      }
    >
      {province === undefined ? null : province ? (
        <SheetMap
          atlas={atlas}
          places={shown}
          here={here}
          target={chosen.value ?? focused.value}
          view={view}
          colours={SIGNS}
          label={t('keys.action.travelMap')}
          onPick={pick}
        />
      ) : (
        <LandCanvas
          atlas={atlas}
          places={shown}
          here={here}
          target={chosen.value ?? focused.value}
          rivers={isSeen('rivers')}
          streams={isSeen('streams')}
          roads={isSeen('roads')}
          tracks={isSeen('tracks')}
          sized={host.shows.sized}
          names={host.shows.names}
          marked={host.shows.marked}
          label={t('keys.action.travelMap')}
          onPick={pick}
        />
      )}
    </PlayerWindow>
  );
}

export const showTravelMap = (host: TravelMapHost): (() => void) =>
  showWindow((close) => <TravelMapWindow host={host} close={close} />);
