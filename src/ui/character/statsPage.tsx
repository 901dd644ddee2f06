/*
 * Shows the character's condition: level progress, pools, burden and attributes on the left,
 * active effects and lasting traits on the right. Values are worked out from the entity at each
 * render, and ending an effect raises `redraw` so that they are read again. Effects without a time
 * limit that share a source and a name are merged into one row, while timed ones keep a row each.
 * Levelling up leaves the sheet, but ending an effect keeps it open.
 */
import { useSignal } from '@preact/signals';
import { attributeOf } from '../../rules/character/attributes';
import { className } from '../../rules/character/classes';
import { hasPointsToSpend, levelProgressOf } from '../../rules/character/levelling';
import { raceName, raceOf } from '../../rules/character/races';
import { wholePoints } from '../../rules/character/vitals';
import { entityMaxEncumbrance } from '../../rules/combat/characterValues';
import { type ActiveEffect, ATTRIBUTES, type Entity, TOLERATED } from '../../rules/entity';
import { carriedWeight } from '../../rules/items/weight';
import { endsAtWill } from '../../rules/magic/activeEffects';
import { diseaseOf, isFelt } from '../../rules/magic/diseases';
import { liveVampirism } from '../../rules/magic/vampirism';
import { activeEffectName, nameOf } from '../../rules/tableNames';
import { sentences } from '../../text/compose';
import { percentText } from '../../text/textManager';
import { leftText } from '../crafts/stationWords';
import { kilograms } from '../inventory/itemWords';
import { Face } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Bar } from '../parts/pieces';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import { attributeName, careerTraits } from './characterWords';
import type { SheetPageProps } from './sheetHost';
import { lastingText } from './spellWords';

/**
 * One row for a pool. The entity says `magicka` where the word keys and the bar say `magic`, so
 * the name is translated for those two and kept for reading the value.
 */
function Vital(props: { readonly entity: Entity; readonly pool: 'health' | 'fatigue' | 'magicka' }) {
  const { entity, pool } = props;
  const most = { health: entity.maxHealth, fatigue: entity.maxFatigue, magicka: entity.maxMagicka }[pool];
  const label = t(`hud.${pool === 'magicka' ? 'magic' : pool}`);
  return (
    <div class="vital">
      <span>{label}</span>
      <Bar kind={pool === 'magicka' ? 'magic' : pool} value={entity[pool]} max={most} label={label} />
      <b>
        {wholePoints(pool, entity[pool])} / {Math.round(most)}
      </b>
    </div>
  );
}

/**
 * An unknown race is shown by its raw key instead of a name. A career with an empty name gives the
 * shorter line with race and level alone.
 */
export function kindLine({ race, gender, career, level }: Entity): string {
  const people = raceOf({ race });
  const name = people ? raceName(people, gender) : race;
  return career.name
    ? t('pause.stats.kindCareer', { race: name, career: className(career, gender), level })
    : t('pause.stats.kind', { race: name, level });
}

/** From this many game minutes on, the time left is shown in hours or days of the game. */
const LONG_MINUTES = 180;

/**
 * A null time means that the effect has no set end, so the prefix of its source picks the words:
 * `worn:` for as long as the item is held, `needs:` for now, and anything else as lasting.
 */
function timeLeft({ minutesLeft, source }: ActiveEffect): string {
  if (minutesLeft === null) {
    if (source.startsWith('worn:')) return t('pause.effects.whileHeld');
    return t(source.startsWith('needs:') ? 'sheet.forNow' : 'sheet.lasts');
  }
  // Short times are given on the player's own clock, long ones in game time. 179 minutes still go
  // to `lastingText`; 180 are divided by 60 and reach `leftText` as 3 hours.
  return minutesLeft < LONG_MINUTES
    ? t('pause.effects.left', { time: lastingText(minutesLeft) })
    : leftText(minutesLeft / 60);
}

/** The symptoms of a disease, and who cures it. */
function illnessNote(effect: ActiveEffect): string | undefined {
  // An infection gets its own words before the disease lookup is tried. An effect that is neither
  // returns undefined, so its row has no note.
  if (effect.kind === 'infection') return t('life.infected');
  const disease = diseaseOf(effect);
  return disease && sentences(nameOf('illness', disease.words), t('sheet.cures'));
}

export function StatsPage({ host, close }: SheetPageProps) {
  const { entity } = host;
  const age = host.age();
  // Reading this counter subscribes the page to it. Without that, an effect ended below would stay
  // on the screen until something else drew the page again.
  const redraw = useSignal(0);
  void redraw.value;
  const race = raceOf(entity);
  const curse = entity.racialOverride;
  // Needs and curses have several effects under one name: show each name once.
  const effects = entity.activeEffects
    .filter(isFelt)
    .filter(
      ({ ended, minutesLeft, source, name }, place, all) =>
        !ended &&
        (minutesLeft !== null ||
          all.findIndex((other) => other.source === source && other.name === name) === place),
    );
  const traits = careerTraits(entity.career);
  // The order follows TOLERATED, not the race's own list. Disease and Paralysis are worded as
  // immunity and the others as resistance, though all of them come from the same `immune` list. An
  // unknown race gives no lines.
  const immunities = TOLERATED.filter((what) => race?.immune.includes(what)).map((what) =>
    t(what === 'Disease' || what === 'Paralysis' ? 'sheet.tolerance.Immune' : 'sheet.tolerance.Resistant', {
      what: t(`sheet.against.${what}`),
    }),
  );
  // Pairs of a heading's word key and its lines, in the order shown. A pair with no lines is
  // skipped together with its heading.
  const special = [
    ['pause.specials.race', immunities],
    ['pause.specials.class', traits.pools],
    ['pause.stats.advantages', traits.gifts],
    ['pause.specials.disadvantages', traits.burdens],
  ] as const;
  const hasNone = immunities.length + traits.gifts.length + traits.burdens.length === 0;
  /** Points of the last level. They are spent before the next one comes. */
  const pointsLeft = hasPointsToSpend(entity) ? (entity.levelRollUp ?? 0) : 0;
  // The progress text is rounded down to a whole percent: 0.996 becomes 0.99, so it cannot read
  // 100% before the level is really full. The button below serves two cases, and points left to
  // spend decide its label even if a new level is ready.
  return (
    <div class="halves stats-page">
      <div>
        <div class="person-line">
          <Face
            race={entity.race}
            gender={entity.gender}
            face={entity.face ?? 0}
            isPale={liveVampirism(entity) !== null}
          />
          <div>
            <p class="from">
              {kindLine(entity)}
              {age !== null && ` · ${t('sheet.age', { n: age })}`}
            </p>
            <div class="vital">
              <span>{t('sheet.toNext')}</span>
              <Bar value={levelProgressOf(entity)} max={1} label={t('sheet.toNext')} />
              <b>{percentText(Math.floor(levelProgressOf(entity) * 100) / 100)}</b>
            </div>
            {(pointsLeft > 0 || entity.readyToLevelUp === true) && (
              <Button
                main
                first
                onPress={() => {
                  // The sheet closes before the host opens levelling, the same order as for
                  // casting a spell.
                  close();
                  host.levelUp();
                }}
              >
                {pointsLeft > 0
                  ? `${pointsLeft} ${t('chargen.pointsLeft', { n: pointsLeft })}`
                  : t('sheet.levelUp')}
              </Button>
            )}
          </div>
        </div>
        <Vital entity={entity} pool="health" />
        <Vital entity={entity} pool="magicka" />
        <Vital entity={entity} pool="fatigue" />
        <div class="vital">
          <span>{t('pause.stats.burden')}</span>
          <Bar
            value={carriedWeight(entity)}
            max={entityMaxEncumbrance(entity)}
            label={t('pause.stats.encumbrance')}
          />
          <b>
            {kilograms(carriedWeight(entity))} / {entityMaxEncumbrance(entity)}
          </b>
        </div>
        <dl class="figures attributes">
          {ATTRIBUTES.map((attribute) => {
            // `now` is the value in effect and `own` the stored one. With 50 stored, 55 is marked
            // as more and 45 as less; the number shown is `now`.
            const now = attributeOf(entity, attribute);
            const own = entity.attributes[attribute];
            return (
              <>
                <dt title={t(`sheet.does.${attribute}`)}>{attributeName(attribute)}</dt>
                <dd class={now > own ? 'more' : now < own ? 'less' : ''}>{now}</dd>
              </>
            );
          })}
        </dl>
      </div>
      <div>
        <Section title={t('pause.effects.title')} />
        {host.felt() && <p class="plain">{host.felt()}</p>}
        {effects.length === 0 && <p class="plain">{t('pause.effects.none')}</p>}
        {effects.map((effect) => {
          // The key needs stat and target as well, because effects of one kind, source and name
          // can differ in just those. Equal keys would let rows be mixed up when the list changes.
          const { name, kind, source } = effect;
          const left = timeLeft(effect);
          // Decides the whole row: an effect that can be ended at will gets a tip, an extra word
          // and a working press. The others are disabled and show the time alone.
          const own = endsAtWill(effect);
          return (
            <ActionRow
              title={own ? t('pause.effects.endTip') : undefined}
              key={`${kind}${source}${name}${effect.stat ?? ''}${effect.target ?? ''}`}
              label={activeEffectName(effect)}
              note={illnessNote(effect)}
              value={own ? `${left} · ${t('pause.effects.end')}` : left}
              disabled={!own}
              onPress={() => {
                // The effect must be ended before the counter rises, so that the new render finds
                // it changed.
                host.endEffect(effect);
                redraw.value++;
              }}
            />
          );
        })}
        {curse && !curse.ended && (
          <section>
            <Section title={t('life.changed')} />
            <p class="plain">{t(`life.lives.${curse.kind}`)}</p>
          </section>
        )}
        {special.map(
          ([heading, lines]) =>
            lines.length > 0 && (
              <section key={heading}>
                <Section title={t(heading)} />
                <ul class="plain lines">
                  {lines.map((line) => (
                    <li key={line}>{line}</li>
                  ))}
                </ul>
              </section>
            ),
        )}
        {hasNone && <p class="plain">{t('pause.specials.none')}</p>}
      </div>
    </div>
  );
}
