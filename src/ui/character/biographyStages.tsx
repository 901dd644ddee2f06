/** Gender and background: the questions, and the reputation that follows from the answers. */

import { bodyLayer } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow } from '../parts/rows';
import { t } from '../words';
import type { StageProps } from './stageProps';

const GENDERS = ['male', 'female'] as const;

/**
 * The picture waits until a race is chosen, because the body layer depends on race and gender
 * together. The current gender is marked twice: `aria-pressed` for its state and `data-first` for
 * the card that is to come first for the focus.
 */
export function GenderStage({ creation, send }: StageProps) {
  return (
    <div class="genders">
      {GENDERS.map((gender) => (
        <button
          key={gender}
          type="button"
          class="choosable card"
          aria-pressed={creation.gender === gender}
          data-first={creation.gender === gender ? '' : undefined}
          onClick={() => send({ setGender: gender })}
        >
          {creation.race && <Picture class="doll" layers={[bodyLayer(creation.race.key, gender)]} />}
          <h3>{t(`chargen.gender.${gender}`)}</h3>
        </button>
      ))}
    </div>
  );
}

/**
 * Both rows answer through the same field: false leaves the past to chance, true leads to telling
 * it by hand.
 */
export function PastStage({ send }: StageProps) {
  return (
    <div class="reading">
      <p class="message">{t('chargen.past.about')}</p>
      <ActionRow
        label={t('chargen.past.chance')}
        note={t('chargen.past.chanceNote')}
        onPress={() => send({ pastByHand: false })}
      />
      <ActionRow
        label={t('chargen.past.tell')}
        note={t('chargen.past.tellNote')}
        onPress={() => send({ pastByHand: true })}
      />
    </div>
  );
}

/**
 * The answer is sent as its position in `asked.answers`, so the list must be shown unfiltered and
 * in its own order. The question index counts from 0 and is shown from 1: index 2 reads as
 * question 3.
 */
export function BiographyStage({ creation, send }: StageProps) {
  const asked = creation.biogQuestion();
  // Without a current question the stage draws nothing.
  if (!asked) return null;
  return (
    <div class="reading">
      <p class="from">
        {t('chargen.question', {
          n: creation.biogQuestionIndex + 1,
          of: creation.questionnaire()?.questions.length ?? 0,
        })}
      </p>
      <p class="question">{asked.question}</p>
      {asked.answers.map(({ text }, index) => (
        <ActionRow key={text} label={text} onPress={() => send({ answer: index })} />
      ))}
    </div>
  );
}

export function ReputationBox({ creation, send }: StageProps) {
  // Rows come as plain strings or as objects with a `text`, and both are reduced to strings here.
  // A missing box becomes an empty list, which leaves just the button. Blank rows are dropped
  // below, since an empty paragraph would take up space.
  const rows = (creation.biogRepBox ?? []).map((row) => (typeof row === 'string' ? row : row.text));
  return (
    <div class="reading">
      {rows
        .filter((row) => row.trim() !== '')
        .map((row) => (
          <p key={row} class="message">
            {row}
          </p>
        ))}
      <div class="buttons">
        <Button main first onPress={() => send({ customBox: true })}>
          {t('chargen.goOn')}
        </Button>
      </div>
    </div>
  );
}
