/** The form for a commission: piece, quality, crafter and pay. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { COMMISSIONED, fairPay } from '../../rules/crafts/commissions';
import { QUALITIES } from '../../rules/crafts/professions';
import { FAMILIES, type Family, type Recipe } from '../../rules/crafts/recipes';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, NumberRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { CommissionDesk } from './commissionDesk';
import { recipeName } from './stationWords';

/**
 * Leaves out families without a single commissioned recipe, since choosing one would open an empty
 * list of pieces.
 */
const KINDS = FAMILIES.filter((family) => COMMISSIONED.some((recipe) => recipe.family === family));
/** Characters may have any name, with a number behind it if there are several. */
const NAME = /[\p{L}\p{N}]/u;
const MAX_NAME_LENGTH = 60;

interface FormProps {
  readonly desk: CommissionDesk;
  readonly region: string;
  onPosted(line: string): void;
  close(): void;
}

/**
 * Pay and name are worked out anew at each render from the signals, and refusal and post use those
 * results, so what is sent matches what is displayed. The desk is asked only after the form's own
 * checks have passed.
 */
function CommissionForm({ desk, region, onPosted, close }: FormProps) {
  const family = useSignal<Family>('weapons');
  const recipe = useSignal<Recipe | null>(null);
  // An index into QUALITIES. It stays as it is when the family or the piece changes.
  const quality = useSignal(0);
  const crafter = useSignal('');
  // Kept apart from the typed name, so that switching to anybody and back doesn't lose what was
  // typed.
  const isNamed = useSignal(false);
  /** Null for the suggested pay. */
  const wished = useSignal<number | null>(null);
  const notice = useNotice();
  // True while the desk is working on a post. It disables the button, and post checks it as well,
  // so one commission isn't sent twice.
  const isBusy = useSignal(false);
  // The refusal may not apply to the new choice.
  useEffect(() => notice.say(), [recipe.value, quality.value, isNamed.value, crafter.value, wished.value]);
  // Zero while no piece is chosen. That can't be posted, as refusal asks for the piece first.
  const fair = recipe.value ? fairPay(recipe.value, quality.value) : 0;
  // A typed pay wins over the suggested one, even a typed 0, which is why this tests for null.
  // With a suggestion of 120 and nothing typed, the pay is 120 and follows the piece and quality;
  // once 200 is typed, it stays 200 through later choices.
  const pay = wished.value ?? fair;

  // Empty means anyone, as the desk expects. A name typed earlier is ignored while the choice
  // stands at anybody.
  const name = isNamed.value ? crafter.value.trim() : '';
  const choose = () => {
    // The picker answers with an index into this list, so labels and pieces have to come from the
    // same filtered array.
    const pieces = COMMISSIONED.filter((row) => row.family === family.value);
    pickFromList(
      pieces.map((row) => t('prof.page.craft.head', { name: recipeName(row), rank: row.rank })),
      (at) => {
        recipe.value = pieces[at]!;
      },
      t('prof.work.label.piece'),
    );
  };
  // Gives the first reason against posting, or null if there is none: first the piece, then the
  // name, then the balance. These checks need no answer from the desk, which may still refuse in
  // its own reply.
  const refusal = (): string | null => {
    if (!recipe.value) return t('prof.work.comm.noRecipe');
    if (isNamed.value) {
      if (name === '') return t('prof.work.comm.noName');
      if (!NAME.test(name)) return t('prof.work.comm.badName');
      // Compares without regard to case, so a player can't ask for their own work by changing
      // capitals. A null ownName becomes undefined here and equals no name.
      if (name.toLowerCase() === desk.ownName?.toLowerCase()) return t('prof.work.comm.self');
    }
    // A pay equal to the balance passes: with 500 in hand, 500 can be posted and 501 is refused.
    return pay > desk.balance() ? t('prof.work.comm.short', { balance: desk.money(desk.balance()) }) : null;
  };
  const post = async () => {
    const why = refusal();
    // A missing piece is already covered by refusal; testing it again tells the type checker that
    // the recipe below isn't null.
    if (why !== null || !recipe.value || isBusy.value) {
      notice.refuse(why ?? '');
      return;
    }
    isBusy.value = true;
    notice.say(t('prof.work.busy'));
    // The busy mark is lifted whether the promise succeeds or fails, otherwise a failed call would
    // leave the button disabled for good. After a rejection, nothing below runs.
    const posted = await desk
      .post({ recipe: recipe.value, quality: quality.value, pay, crafter: name })
      .finally(() => (isBusy.value = false));
    // On success the form closes before the message goes to the host, which has to show it, as the
    // form's own notice line is gone by then. On refusal the form stays open with all entries
    // kept.
    if (posted.ok) {
      close();
      onPosted(posted.message);
    } else notice.refuse(posted.message);
  };
  return (
    <Window
      title={t('prof.work.comm.title')}
      size="small"
      onClose={close}
      footer={<NoticeLine of={notice} />}
    >
      <ChoiceRow
        label={t('prof.work.comm.familyLabel')}
        value={family.value}
        choices={KINDS.map((value) => ({ value, label: t(`prof.page.family.${value}`) }))}
        onChange={(value) => {
          family.value = value;
          // The chosen piece belongs to the former family. Without this, the form could post a
          // piece that doesn't match the family shown.
          recipe.value = null;
        }}
      />
      <ActionRow
        label={t('prof.work.comm.recipeLabel')}
        value={recipe.value ? recipeName(recipe.value) : t('prof.work.comm.noRecipe')}
        onPress={choose}
      />
      <ChoiceRow
        label={t('prof.work.comm.qualityLabel')}
        value={quality.value}
        choices={QUALITIES.map((word, value) => ({
          value,
          label:
            value < QUALITIES.length - 1
              ? t('prof.work.comm.orBetter', { quality: t(`prof.quality.${word}`) })
              : t(`prof.quality.${word}`),
        }))}
        onChange={(value) => (quality.value = value)}
      />
      {desk.ownName !== null && (
        <ChoiceRow
          label={t('prof.work.label.crafter')}
          value={Number(isNamed.value)}
          choices={[
            { value: 0, label: t('prof.anybody') },
            { value: 1, label: t('prof.oneCrafter') },
          ]}
          onChange={(named) => (isNamed.value = named === 1)}
        />
      )}
      {isNamed.value && (
        <label class="choosable row">
          <span class="label">{t('prof.work.comm.crafterLabel')}</span>
          <input
            type="text"
            class="field"
            maxLength={MAX_NAME_LENGTH}
            placeholder={t('prof.work.comm.crafterHint')}
            value={crafter.value}
            onInput={(event) => (crafter.value = event.currentTarget.value)}
          />
        </label>
      )}
      <NumberRow
        label={t('prof.work.comm.payLabel')}
        value={pay}
        digits={7}
        onChange={(silver) => (wished.value = silver)}
      />
      <p class="note">
        {t('prof.work.comm.said', {
          pay: desk.money(pay),
          tax: t('prof.percent', { n: desk.tax }),
          n: desk.most,
        })}{' '}
        {t('prof.work.posted', { region })}
      </p>
      <div class="buttons">
        <Button disabled={isBusy.value} onPress={() => void post()}>
          {t('prof.work.comm.go')}
        </Button>
      </div>
    </Window>
  );
}

/**
 * The host gives everything but close, which comes from the window stack. The returned function is
 * the one showWindow hands back.
 */
export const showCommissionForm = (host: Omit<FormProps, 'close'>): (() => void) =>
  showWindow((close) => <CommissionForm {...host} close={close} />);
