/** Screens that choose one of many entries: race, class, face. */

import { FACES } from '../../rules/character/chargen';
import { CLASSES, classAbout, className, type PlayerClass } from '../../rules/character/classes';
import { RACES, type Race, raceName } from '../../rules/character/races';
import { ATTRIBUTES } from '../../rules/entity';
import { sentences } from '../../text/compose';
import { translate } from '../../text/textManager';
import { bodyLayer, Face } from '../inventory/paperDoll';
import { Picture } from '../parts/picture';
import { Card, CardTitle } from '../parts/pieces';
import { t } from '../words';
import { attributeName, careerTraits, signed, skillName, skillNames } from './characterWords';
import { Chooser } from './chooser';
import type { StageProps } from './stageProps';

/**
 * Also the order of the columns. With groups given, the chooser draws entries through them alone,
 * so a class of a family not listed here would have no card.
 */
const CLASS_FAMILIES = ['warrior', 'thief', 'mage'] as const;
/**
 * Numbers of the text keys that together make up the giant's description, in reading order.
 */
const GIANT_LINES = [1, 2, 3, 4, 5, 6] as const;

/**
 * Giants have their texts under `chargen.giant`; other races use a key built from their own, with
 * the text from the race table passed along.
 */
const raceAbout = ({ key, about }: Race): string =>
  key === 'giant'
    ? sentences(...GIANT_LINES.map((line) => t(`chargen.giant.desc${line}`)))
    : translate(`race.${key}.about`, about);
const homelandOf = ({ key, homeland }: Race): string =>
  key === 'giant'
    ? t('chargen.giant.homeland')
    : t('chargen.from', { homeland: translate(`race.${key}.homeland`, homeland) });

/**
 * The chooser keeps its focused entry in a signal that is set once. Its `key` therefore changes
 * with `otherPeoples`: the switch mounts a new chooser, and the details can't go on showing a race
 * that has left the list.
 */
export function RaceStage({ creation, send }: StageProps) {
  const { otherPeoples } = creation;
  // Comparing two booleans gives one list or the other: true keeps the non-humanoid races, false
  // keeps the rest. If the chosen race is in the other list, `find` yields undefined and the
  // chooser starts at its first entry.
  const races = RACES.filter(({ kind }) => (kind === 'nonHumanoid') === otherPeoples);
  return (
    <Chooser
      key={String(otherPeoples)}
      entries={races}
      keyOf={({ key }) => key}
      chosen={races.find((race) => race === creation.race)}
      onChoose={({ key }) => send({ setRace: key })}
      card={(race) => (
        <>
          <span class="faces">
            <Face race={race.key} gender="female" face={2} />
            <Face race={race.key} gender="male" face={1} />
          </span>
          <h3>{raceName(race)}</h3>
        </>
      )}
      about={(race) => (
        <>
          <h3>{raceName(race)}</h3>
          <p class="from">{homelandOf(race)}</p>
          <p>{raceAbout(race)}</p>
          <ul class="traits">
            {ATTRIBUTES.filter((attribute) => race[attribute] !== 0).map((attribute) => (
              <li key={attribute}>
                {attributeName(attribute)} <b>{signed(race[attribute])}</b>
              </li>
            ))}
            {race.skills.map(({ skill, points }) => (
              <li key={skill}>
                {skillName(skill)} <b>{signed(points)}</b>
              </li>
            ))}
          </ul>
        </>
      )}
    >
      <Card
        title={t(otherPeoples ? 'chargen.nonHumanoid.cancel' : 'chargen.nonHumanoid')}
        onPress={() => send({ otherPeoples: !otherPeoples })}
      />
    </Chooser>
  );
}

/**
 * Classes are compared by identity, so a career that isn't one of the `CLASSES` objects matches no
 * card, and the focus starts at the first. The name serves as the key of a card, but the choice is
 * sent as the class's `index`. The doll behind the details needs a race and is left out without
 * one.
 */
export function ClassStage({ creation, send }: StageProps) {
  const { race, gender } = creation;
  return (
    <Chooser
      entries={CLASSES}
      keyOf={({ name }) => name}
      width={7.5}
      chosen={CLASSES.find((career) => career === creation.career)}
      onChoose={({ index }) => send({ setClass: index })}
      groups={CLASS_FAMILIES.map((family) => ({
        title: t(`chargen.family.${family}`),
        // The chooser filters its entries with this once per column, so the order within a family
        // is that of `CLASSES`.
        has: (career: PlayerClass) => career.family === family,
      }))}
      card={(career) => <CardTitle text={className(career, gender)} />}
      about={(career) => (
        <>
          <h3>{className(career, gender)}</h3>
          <p>{classAbout(career)}</p>
          <dl>
            <dt>{t('sheet.tier.primary')}</dt>
            <dd>{skillNames(career.primarySkills)}</dd>
            <dt>{t('sheet.tier.major')}</dt>
            <dd>{skillNames(career.majorSkills)}</dd>
            <dt>{t('sheet.tier.minor')}</dt>
            <dd>{skillNames(career.minorSkills)}</dd>
          </dl>
          <ul class="lines">
            {Object.values(careerTraits(career))
              .flat()
              .map((line) => (
                <li key={line}>{line}</li>
              ))}
          </ul>
          {race && <Picture class="doll behind" layers={[bodyLayer(race.key, gender)]} />}
        </>
      )}
    >
      <Card title={t('chargen.ownClass')} onPress={() => send({ customClass: true })} />
    </Chooser>
  );
}

/**
 * Here the entries are plain numbers, which serve as key, as value to send and as picture index.
 * The cards hold nothing but a picture, so `label` supplies the spoken name. Choosing a face also
 * passes `next: true`, which the race and class stages do not.
 */
export function FaceStage({ creation, send }: StageProps) {
  const { race, gender } = creation;
  // Faces count from 0 to `FACES - 1`; the label adds 1, so face 0 is read out as number 1.
  const faces = Array.from({ length: FACES }, (_, face) => face);
  const key = race?.key ?? '';
  return (
    <Chooser
      entries={faces}
      keyOf={String}
      width={6.5}
      chosen={creation.face}
      onChoose={(face) => send({ setFace: face }, { next: true })}
      card={(face) => <Face race={key} gender={gender} face={face} />}
      label={(face) => t('chargen.faceNumber', { n: face + 1 })}
      about={(face) => (
        <div class="mirror">
          <Face race={key} gender={gender} face={face} />
        </div>
      )}
    />
  );
}
