/** The editor for custom places: parts to set down, the current place, and the list of all places. */

import { useSignal } from '@preact/signals';
import {
  NOTE_LENGTH,
  POI_HUES,
  POI_NAME_LENGTH,
  POI_RADIUS,
  POI_REACH,
  POI_SIZE,
  type Poi,
  type PoiEdit,
  type PoiEntry,
  type PoiLight,
  type PoiPart,
  type PoiPoint,
  type PoiSelection,
} from '../../rules/property/poi';
import { Catalogue, type CatalogueHost } from '../home/catalogue';
import { ChoiceRow } from '../parts/choiceRow';
import { MeasureRow } from '../parts/numberInput';
import { ActionRow, Section, SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './places.css';

/** Parts that are not furniture. */
export const POI_EXTRAS = ['portal', 'light', 'note'] as const;
export type PoiExtra = (typeof POI_EXTRAS)[number];

export interface PlacesHost extends CatalogueHost {
  /** Nearest first. */
  entries(): readonly PoiEntry[];
  selection(): PoiSelection | null;
  select(id: string, part?: string | null, light?: number | null): void;
  /** The last message, and whether it was a refusal. */
  notice(): { readonly text: string; readonly tone: 'good' | 'bad' } | null;
  nameOf(what: PoiPart | PoiLight): string;
  whereabouts(entry: PoiEntry): string;
  /** Starts to place a part. Returns why that is not possible here, or null. */
  hold(what: PoiExtra): string | null;
  change(id: string, edit: PoiEdit, change: (poi: Poi) => void): void;
  /** Returns the function that picks up the selected part; null if the player is too far away. */
  takeUp(): (() => void) | null;
  /** Picks up the other end of a portal, from any distance. */
  placeExit(): void;
  remove(): void;
  keep(): void;
  /** Resolves to true if the place was deleted. */
  retire(): Promise<boolean>;
  /** The player is in the shared world, where others cannot see these places. */
  readonly shared: boolean;
}

interface PageProps {
  readonly host: PlacesHost;
  close(): void;
  redraw(): void;
  turnTo(page: Page): void;
}

const PAGES = ['pieces', 'place', 'all'] as const;
type Page = (typeof PAGES)[number];

function Pieces({ host, close, redraw }: PageProps) {
  const said = useSignal<string | null>(null);
  const after = (refusal: string | null) => {
    said.value = refusal;
    if (refusal === null) close();
    else redraw();
  };
  return (
    <>
      {said.value && <p class="message bad">{said.value}</p>}
      {POI_EXTRAS.map((what, index) => (
        <ActionRow
          key={what}
          first={index === 0}
          label={t(`poi.extra.${what}`)}
          note={t(`poi.extra.${what}Note`)}
          onPress={() => after(host.hold(what))}
        />
      ))}
      <Section title={t('decor.page.pieces')} />
      <p class="note">{t('poi.free')}</p>
      <Catalogue host={host} after={after} />
    </>
  );
}

const ACROSS = { min: -POI_RADIUS, max: POI_RADIUS } as const;
const UP = { min: -5, max: 60 } as const;

function PointRows(props: { readonly at: PoiPoint; onChange(at: PoiPoint): void }) {
  const { at, onChange } = props;
  const [x, y, z] = at;
  return (
    <>
      <MeasureRow {...ACROSS} label={t('poi.east')} value={x} onChange={(value) => onChange([value, y, z])} />
      <MeasureRow
        {...ACROSS}
        label={t('poi.north')}
        value={z}
        onChange={(value) => onChange([x, y, value])}
      />
      <MeasureRow {...UP} label={t('poi.above')} value={y} onChange={(value) => onChange([x, value, z])} />
    </>
  );
}

function PartPanel({
  host,
  part,
  id,
  close,
  redraw,
}: PageProps & { readonly part: PoiPart; readonly id: string }) {
  const change = (to: (part: PoiPart) => void, edit: PoiEdit = 'part') => {
    host.change(id, edit, () => to(part));
    redraw();
  };
  return (
    <>
      {part.kind === 'note' && (
        <textarea
          class="choosable field"
          rows={3}
          maxLength={NOTE_LENGTH}
          aria-label={t('poi.noteText')}
          placeholder={t('poi.noteText')}
          value={part.text}
          onInput={(event) => {
            const text = event.currentTarget.value;
            change((note) => {
              if (note.kind === 'note') note.text = text;
            }, 'words');
          }}
        />
      )}
      {part.kind === 'portal' && (
        <ActionRow
          label={t(part.exit ? 'poi.moveExit' : 'poi.placeExit')}
          note={t('poi.placeExitNote')}
          onPress={() => {
            close();
            host.placeExit();
          }}
        />
      )}
      <PointRows at={part.at} onChange={(at) => change((one) => (one.at = at))} />
      <MeasureRow
        label={t('poi.turn')}
        step={5}
        value={part.turn}
        onChange={(turn) => change((one) => (one.turn = ((turn % 360) + 360) % 360))}
      />
      {part.kind !== 'portal' && (
        <MeasureRow
          label={t('poi.size')}
          {...POI_SIZE}
          value={part.size}
          onChange={(size) => change((one) => (one.size = size))}
        />
      )}
    </>
  );
}

function LightPanel({
  host,
  light,
  id,
  redraw,
}: PageProps & { readonly light: PoiLight; readonly id: string }) {
  const change = (to: Partial<PoiLight>) => {
    host.change(id, 'light', () => Object.assign(light, to));
    redraw();
  };
  return (
    <>
      <ChoiceRow
        label={t('poi.hue')}
        value={light.hue}
        choices={POI_HUES.map((value) => ({ value, label: t(`poi.hue.${value}`) }))}
        onChange={(hue) => change({ hue })}
      />
      <SliderRow
        label={t('poi.reach')}
        {...POI_REACH}
        step={1}
        value={light.reach}
        text={t('poi.metres', { n: light.reach })}
        onChange={(reach) => change({ reach })}
      />
      <PointRows at={light.at} onChange={(at) => change({ at })} />
    </>
  );
}

/** The selected part, with its settings and actions. */
function Chosen(props: PageProps & { readonly poi: Poi; readonly what: PoiPart | PoiLight }) {
  const { host, poi, what, close, redraw } = props;
  const takeUp = host.takeUp();
  return (
    <>
      <ActionRow
        first
        label={t('poi.whole', { name: poi.name })}
        onPress={() => {
          host.select(poi.id);
          redraw();
        }}
      />
      <Section title={host.nameOf(what)} />
      {takeUp && (
        <ActionRow
          label={t('poi.takeUp')}
          onPress={() => {
            close();
            takeUp();
          }}
        />
      )}
      {'kind' in what ? (
        <PartPanel {...props} id={poi.id} part={what} />
      ) : (
        <LightPanel {...props} id={poi.id} light={what} />
      )}
      <ActionRow
        label={t('poi.remove')}
        onPress={() => {
          host.remove();
          redraw();
        }}
      />
    </>
  );
}

function Whole(props: PageProps & { readonly entry: PoiEntry }) {
  const { host, redraw, entry, turnTo } = props;
  const { poi, saved } = entry;
  const acting = (act: () => unknown) => async () => {
    await act();
    redraw();
  };
  return (
    <>
      <input
        class="choosable field"
        maxLength={POI_NAME_LENGTH}
        aria-label={t('poi.name')}
        value={poi.name}
        onInput={(event) => {
          const name = event.currentTarget.value;
          host.change(poi.id, 'words', () => (poi.name = name));
          redraw();
        }}
      />
      <p class="note">{host.whereabouts(entry)}</p>
      {!saved && (
        <ActionRow first label={t('poi.keep')} note={t('poi.keepNote')} onPress={acting(host.keep)} />
      )}
      <Section title={t('poi.parts', { n: poi.parts.length + poi.lights.length })} />
      {poi.parts.map((part, index) => (
        <ActionRow
          key={part.key}
          first={saved && index === 0}
          label={host.nameOf(part)}
          note={part.kind === 'portal' && !part.exit ? t('poi.noExit') : undefined}
          onPress={acting(() => host.select(poi.id, part.key))}
        />
      ))}
      {poi.lights.map((light, index) => (
        <ActionRow
          key={`light ${index}`}
          label={host.nameOf(light)}
          onPress={acting(() => host.select(poi.id, null, index))}
        />
      ))}
      <Section title={t('poi.leave')} />
      {saved && (
        <ActionRow
          label={t('poi.retire')}
          note={t('poi.retireNote')}
          onPress={acting(async () => (await host.retire()) && turnTo('all'))}
        />
      )}
      <ActionRow label={t('poi.delete')} onPress={acting(host.remove)} />
    </>
  );
}

function Place(props: PageProps) {
  const { host } = props;
  const selection = host.selection();
  const entry = host.entries().find(({ poi }) => poi.id === selection?.id);
  if (!selection || !entry) return <p class="message">{t('poi.nothingHere')}</p>;
  const { poi } = entry;
  const what =
    poi.parts.find(({ key }) => key === selection.part) ??
    (selection.light === null ? undefined : poi.lights[selection.light]);
  return what ? <Chosen {...props} poi={poi} what={what} /> : <Whole {...props} entry={entry} />;
}

function All({ host, turnTo }: PageProps) {
  const entries = host.entries();
  if (entries.length === 0) return <p class="message">{t('poi.none')}</p>;
  return (
    <>
      {entries.map((entry) => (
        <ActionRow
          key={entry.poi.id}
          label={entry.poi.name || t('poi.unnamed')}
          note={host.whereabouts(entry)}
          onPress={() => {
            host.select(entry.poi.id);
            turnTo('place');
          }}
        />
      ))}
    </>
  );
}

const BODIES = { pieces: Pieces, place: Place, all: All } as const;

function Panel({ host, close }: { readonly host: PlacesHost; readonly close: () => void }) {
  const page = useSignal<Page>(
    host.selection()?.part || host.selection()?.light != null ? 'place' : 'pieces',
  );
  const drawn = useSignal(0);
  void drawn.value;
  const Body = BODIES[page.value];
  const notice = host.notice();
  return (
    <Window
      title={t('poi.title')}
      size="large"
      action="ownPlaces"
      onClose={close}
      footer={
        <span aria-live="polite" class={notice?.tone === 'bad' ? 'bad' : ''}>
          {notice?.text ?? (host.shared ? t('poi.unseen') : t('poi.about'))}
        </span>
      }
      tabs={{
        list: PAGES.map((id) => ({ id, label: t(`poi.page.${id}`) })),
        active: page.value,
        onSelect: (id) => (page.value = id),
      }}
    >
      <Body host={host} close={close} redraw={() => drawn.value++} turnTo={(id) => (page.value = id)} />
    </Window>
  );
}

export const showPlaces = (host: PlacesHost): (() => void) =>
  showWindow((close) => <Panel host={host} close={close} />);
