/** The last creation screens: the name, and a summary before the game starts. */

import { className } from '../../rules/character/classes';
import { raceName } from '../../rules/character/races';
import { ATTRIBUTES, type LevelingSystem } from '../../rules/entity';
import { isActive } from '../../systems/settings/modSettings';
import { sentences } from '../../text/compose';
import { bodyLayer, Face } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { Picture } from '../parts/picture';
import { t } from '../words';
import { attributeName, skillNames } from './characterWords';
import type { StageProps } from './stageProps';

/**
 * The field keeps no text of its own: each input event is sent as `setName`, and the value shown
 * comes back through `creation.name`. A drawn name arrives by the same path, so it replaces
 * whatever was typed. The face is left out while no race is chosen.
 */
export function NameStage({ creation, send }: StageProps) {
  return (
    <form
      class="naming"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, losing the
        // creation in progress.
        event.preventDefault();
        send({ next: true });
      }}
    >
      {creation.race && <Face race={creation.race.key} gender={creation.gender} face={creation.face} />}
      <input
        class="choosable field"
        data-first=""
        type="text"
        maxLength={31}
        value={creation.name}
        aria-label={t('chargen.stage.name')}
        onInput={(event) => send({ setName: event.currentTarget.value })}
      />
      <Button onPress={() => send({ drawName: true })}>{t('chargen.drawName')}</Button>
    </form>
  );
}

/**
 * The order here is the order of the choices. Each entry needs two texts, its label and a second
 * one whose key ends in `Note`, so a new system must bring both.
 */
const SYSTEMS: readonly LevelingSystem[] = ['classic', 'ulmenreach'];

/**
 * Reads everything from `creation`; the one thing that can be changed here is the levelling
 * system, and that choice appears just when its setting is active. The level is written as a fixed
 * 1, since the character has not played yet.
 */
export function SummaryStage({ creation, send }: StageProps) {
  const { race, career, gender, stats } = creation;
  // Race, career and stats are unset until their stages are done. The check also narrows their
  // types, so the code below can use them without further tests.
  if (!race || !career || !stats) return null;
  return (
    <div class="summary">
      <div class="person">
        <Face race={race.key} gender={gender} face={creation.face} />
        <Picture class="doll" layers={[bodyLayer(race.key, gender, creation.face)]} />
      </div>
      <div class="story">
        <h3>{creation.name}</h3>
        <p class="from">
          {t('pause.stats.kindCareer', {
            race: raceName(race, gender),
            career: className(career, gender),
            level: 1,
          })}
        </p>
        <p>{sentences(...creation.backStory)}</p>
        <p>
          <b>{t('sheet.tier.primary')}</b> {skillNames(career.primarySkills)}
        </p>
        <ul class="traits">
          {ATTRIBUTES.map((attribute) => (
            <li key={attribute}>
              {attributeName(attribute)} <b>{stats[attribute]}</b>
            </li>
          ))}
        </ul>
        {isActive('ulmenreachRemasterLeveling') && (
          <ChoiceRow
            label={t('chargen.levelling')}
            note={t(`chargen.levelling.${creation.levelingSystem}Note`)}
            value={creation.levelingSystem}
            choices={SYSTEMS.map((value) => ({ value, label: t(`chargen.levelling.${value}`) }))}
            onChange={(value) => send({ setLeveling: value })}
          />
        )}
      </div>
    </div>
  );
}
