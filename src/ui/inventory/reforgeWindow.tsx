/**
 * The reforging bench for rare items: pieces at the left, the actions for the selected one at the right.
 * Smiths and mages' guilds offer different pages. The rules are in `rules/loot/reforge`.
 */

import { useSignal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { affixRow } from '../../rules/loot/affixes';
import { isSettable } from '../../rules/loot/gems';
import { setName, setOf } from '../../rules/loot/itemSets';
import {
  everyMagic,
  forgeOf,
  hasLines,
  hone,
  imprint,
  liftLine,
  MAX_HONED,
  PRICES,
  type Price,
  patternsFor,
  type ReforgeRefusal,
  type ReforgeWork,
  reforgeLine,
  reforgeRefusal,
  salvage,
  salvageWorth,
  scry,
  setGem,
  takeGem,
} from '../../rules/loot/reforge';
import { nameOf } from '../../rules/tableNames';
import { capitalised } from '../../text/textManager';
import { messageBox } from '../notify';
import { KeyButton } from '../parts/keyPrompt';
import { yesNo } from '../parts/messageBox';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { Codex } from './codex';
import { Comparison } from './comparison';
import { itemId } from './itemRow';
import { sorted } from './itemTabs';
import { itemLines, itemName, rarityShown } from './itemWords';
import { PieceTile } from './pieceTile';
import { gemWords, lineWords } from './setGem';
import './inventory.css';
import './reforge.css';

/**
 * Lists the pieces that fit the current page and offers the actions for the selected one. ACTIONS
 * turns an entity and a piece into actions that carry a price, a refusal and a deferred act. Bench
 * shows them as rows and sends a press through begin, which stops at a refusal, asks if needed,
 * acts and reports the result. The rules change the entity and its items in place, which no signal
 * notices, so each message also triggers a redraw.
 */
const REFORGE_PAGES = ['reforge', 'gems', 'hone', 'imprint', 'lift', 'salvage', 'scry', 'codex'] as const;
export type ReforgePage = (typeof REFORGE_PAGES)[number];
export const REFORGE_GUILD_PAGES: readonly ReforgePage[] = ['reforge', 'imprint', 'lift', 'scry', 'codex'];
export const REFORGE_SMITH_PAGES: readonly ReforgePage[] = ['reforge', 'gems', 'hone', 'salvage', 'codex'];

/** An action that a piece allows. */
interface ReforgeAction {
  readonly label: string;
  /**
   * Shown under the label, unless there is a refusal, whose text then takes its place.
   */
  readonly note?: string;
  /**
   * Only for display: it is not handed to act.
   */
  readonly price: Price;
  /**
   * Worked out when the row is built. It stops a press early, but act can still return a refusal
   * of its own.
   */
  readonly refusal: ReforgeRefusal | null;
  /** A question for actions that cannot be undone. */
  readonly ask?: string;
  /** Does it. Returns the refusal, or the message for the player. */
  act(): ReforgeRefusal | { readonly message: string };
}

/**
 * Worn pieces are marked, as most pages list them too. Slot 0 counts as worn.
 */
export const reforgeLabel = (item: ItemRecord): string =>
  typeof item.equipSlot === 'number' ? t('reforge.worn', { name: itemName(item) }) : itemName(item);

/**
 * Gold of 50 with no essence uses the short gold text. No gold with 3 essence uses the text with
 * both numbers, and only zero for both reads as free.
 */
export const reforgePriceText = ({ gold, essence }: Price): string => {
  if (gold === 0 && essence === 0) return t('reforge.free');
  return essence === 0 ? t('trade.price', { gold }) : t('reforge.price', { gold, essence });
};

export const reforgePurseText = (entity: Entity): string =>
  t('reforge.purse', { gold: entity.gold, essence: forgeOf(entity).essence });

/**
 * The rule runs first, as the argument `refusal`, so `line` describes the piece after the change.
 * It is not called after a refusal.
 */
const resultOf = (refusal: ReforgeRefusal | null, line: () => string) => refusal ?? { message: line() };

/** The actions of each page for a piece. */
const ACTIONS: Partial<Record<ReforgePage, (entity: Entity, item: ItemRecord) => readonly ReforgeAction[]>> =
  {
    reforge: (entity, item) =>
      linesOf(entity, 'reforge', item, (line) => ({
        note: t('reforge.reforge.note'),
        // The message names the new property, because lineWords reads the line after reforgeLine
        // has changed it.
        act: () =>
          resultOf(reforgeLine(entity, item, line, Math.random), () =>
            t('reforge.reforged', { power: lineWords(item, line) }),
          ),
      })),
    // A property with a gem gives two actions, and one without gives an action for each settable
    // gem in the pack. With three properties, one of them filled, and two loose gems, that makes 2
    // + 2 + 2 = 6 rows.
    gems: (entity, item) =>
      (item.affixes ?? []).flatMap((at, line): ReforgeAction[] => {
        // Price and refusal are looked up under the same work name, so a row cannot show the price
        // of one deed and the refusal of another.
        const deed = (
          work: ReforgeWork,
          label: string,
          act: ReforgeAction['act'],
          ask?: string,
        ): ReforgeAction => ({
          label,
          note: lineWords(item, line),
          price: PRICES[work](item),
          refusal: reforgeRefusal(entity, work, item, line),
          act,
          ...(ask ? { ask } : {}),
        });
        // A gem is stored as a number, so a truth test would take 0 for an empty place.
        if (typeof at.gem === 'number') {
          // Returns a function, so nothing is taken before the press. `way` selects the rule and
          // also the text of the message.
          const out = (way: 'liftGem' | 'breakGem') => () =>
            resultOf(takeGem(entity, item, line, way), () => t(`reforge.${way}.done`));
          return [
            deed('liftGem', t('reforge.liftGem'), out('liftGem'), t('reforge.liftGem.ask')),
            deed('breakGem', t('reforge.breakGem'), out('breakGem'), t('reforge.breakGem.ask')),
          ];
        }
        // The note after the spread replaces the one from `deed`: it tells what this gem would add
        // instead of what the property does now.
        return entity.items.filter(isSettable).map((gem) => ({
          ...deed('setGem', t('reforge.setGem', { gem: itemName(gem) }), () =>
            resultOf(setGem(entity, item, line, gem), () =>
              t('reforge.gemSet', { power: lineWords(item, line) }),
            ),
          ),
          note: gemWords(gem, item, line),
        }));
      }),
    // Honing concerns the whole piece, so the refusal is asked for without a line. A missing
    // `honed` counts as 0.
    hone: (entity, item) => [
      {
        label: t('reforge.hone', { n: item.honed ?? 0, most: MAX_HONED }),
        note: t('reforge.hone.note'),
        price: PRICES.hone(item),
        refusal: reforgeRefusal(entity, 'hone', item),
        act: () => resultOf(hone(entity, item), () => t('reforge.honed', { name: itemName(item) })),
      },
    ],
    // The note previews a pattern on a copy of the piece that has it as an extra last property;
    // the piece itself stays unchanged. With two properties the new one gets index 2, the old
    // length, which is why that length is passed as the line.
    imprint: (entity, item) =>
      patternsFor(entity, item).map((id) => ({
        label: patternName(id),
        note: lineWords({ ...item, affixes: [...(item.affixes ?? []), { id }] }, item.affixes?.length ?? 0),
        price: PRICES.imprint(item),
        refusal: reforgeRefusal(entity, 'imprint', item),
        ask: t('reforge.imprint.ask'),
        act: () =>
          resultOf(imprint(entity, item, id), () => t('reforge.imprinted', { name: itemName(item) })),
      })),
    // Gives no note, so the pattern's name from linesOf stays in the row.
    lift: (entity, item) =>
      linesOf(entity, 'lift', item, (line) => ({
        ask: t('reforge.lift.ask', { name: itemName(item) }),
        act: () => resultOf(liftLine(entity, item, line), () => t('reforge.lifted')),
      })),
    // Needs no price or refusal here, since piecesFor lists only unworn pieces that are worth some
    // essence.
    salvage: (entity, item) => [
      {
        label: t('reforge.salvage'),
        note: t('reforge.salvage.note', { essence: salvageWorth(item) }),
        price: { gold: 0, essence: 0 },
        refusal: null,
        ask: t('reforge.salvage.ask', { name: itemName(item) }),
        // salvage takes a list and returns the essence for all of it, so the same call serves one
        // piece here and many in salvageEvery.
        act: () => ({ message: t('reforge.salvaged', { essence: salvage(entity, [item]) }) }),
      },
    ],
    scry: (entity, item) => [
      {
        label: t('reforge.scry'),
        note: t('reforge.scry.note'),
        price: PRICES.scry(),
        refusal: reforgeRefusal(entity, 'scry', item),
        act: () =>
          resultOf(scry(entity, item), () => {
            // piecesFor lets only pieces of a set onto this page, so the empty name is just a
            // fallback for the types.
            const set = setOf(item);
            return t('reforge.scried', { name: set ? setName(set) : '' });
          }),
      },
    ],
  };

/**
 * An id without a row in the affix table stands in for its own word. ACTIONS can use this and
 * linesOf although they are defined below it, because its functions run only after the module has
 * loaded.
 */
const patternName = (id: string): string => capitalised(nameOf('affix', affixRow(id)?.word ?? id));

/** One action for each property of a piece. */
const linesOf = (
  entity: Entity,
  work: ReforgeWork,
  item: ItemRecord,
  deed: (line: number) => Pick<ReforgeAction, 'act' | 'ask'> & Partial<Pick<ReforgeAction, 'note'>>,
): readonly ReforgeAction[] =>
  (item.affixes ?? []).map(({ id }, line) => ({
    label: lineWords(item, line),
    note: patternName(id),
    price: PRICES[work](item),
    refusal: reforgeRefusal(entity, work, item, line),
    ...deed(line),
  }));

/** Pieces that can be used on a page. */
function piecesFor(entity: Entity, page: ReforgePage): readonly ItemRecord[] {
  const fits = (item: ItemRecord) => {
    // Worn pieces are left out, so they must be taken off before they can be salvaged.
    if (page === 'salvage') return salvageWorth(item) > 0 && typeof item.equipSlot !== 'number';
    // An unidentified piece of a set is left out. The other pages may list such a piece, but Bench
    // then offers no action for it.
    if (page === 'scry') return setOf(item) !== undefined && !item.unidentified;
    return page === 'hone' ? item.rarity !== undefined : hasLines(item);
  };
  return sorted(entity.items.filter(fits));
}

/** Why a page offers no action for a piece. */
function whyNothing(entity: Entity, page: ReforgePage, piece: ItemRecord): string {
  // Comes first, because Bench hides the actions of an unidentified piece whatever the page would
  // offer.
  if (piece.unidentified) return t('reforge.refuse.unidentified');
  // Imprinting alone can name a reason that lies in the piece itself. Any other refusal falls back
  // to the general text of the page.
  const refusal = page === 'imprint' ? reforgeRefusal(entity, page, piece) : null;
  const isItsOwn = refusal === 'once' || refusal === 'fixed';
  return t(isItsOwn ? `reforge.refuse.${refusal}` : `reforge.nothing.${page}`);
}

function Bench(props: {
  readonly entity: Entity;
  readonly pages: readonly ReforgePage[];
  readonly isNeeded: (item: ItemRecord) => boolean;
  readonly close: () => void;
}) {
  const { entity, pages, isNeeded, close } = props;
  // `pages` must not be empty: the mark only quiets the type checker.
  const page = useSignal<ReforgePage>(pages[0]!);
  // Holds the item object itself, not its place, so sorting the list again does not change the
  // selection.
  const chosen = useSignal<ItemRecord | null>(null);
  const notice = useNotice();
  const redraw = useSignal(0);
  // Reading the value subscribes the component. Without this line, raising `redraw` would not
  // render the bench again.
  void redraw.value;
  const showMessage = (line: string, refuses = false) => {
    notice.say(line, refuses);
    redraw.value++;
  };
  const pieces = piecesFor(entity, page.value);
  // The chosen piece may be gone after salvaging or may not fit the new page. Then the first of
  // the list is selected, or none if the list is empty.
  const piece = pieces.find((item) => item === chosen.value) ?? pieces[0] ?? null;
  // No question means consent. Otherwise only button 0 counts as yes.
  const isSure = async (question: string | undefined) =>
    question === undefined ||
    (await messageBox(question, { title: t('reforge.title'), buttons: yesNo(), destroys: true })) === 0;
  // The refusal is checked before the question, so the player is not asked to confirm something
  // that cannot be done.
  const begin = async ({ refusal, ask, act }: ReforgeAction) => {
    if (refusal || !(await isSure(ask))) {
      if (refusal) showMessage(t(`reforge.refuse.${refusal}`), true);
      return;
    }
    const done = act();
    // A string is a refusal and an object carries the message of a success.
    if (typeof done === 'string') showMessage(t(`reforge.refuse.${done}`), true);
    else showMessage(done.message);
  };
  // Found anew at each render, so the number on the button follows what is in the pack.
  const every = everyMagic(entity).filter((item) => !isNeeded(item));
  const salvageEvery = async () => {
    // The question's number and the salvage use the same list, the one from the render in which
    // the button was pressed.
    if (await isSure(t('reforge.everyMagic.ask', { n: every.length })))
      showMessage(t('reforge.salvaged', { essence: salvage(entity, every) }));
  };
  // Its lines are unknown. Taking it apart needs no knowledge.
  const isSecret = piece?.unidentified && page.value !== 'salvage';
  // Empty without a piece, for an unidentified one, and on a page that has no entry in ACTIONS,
  // such as the codex.
  const deeds = (piece && !isSecret && ACTIONS[page.value]?.(entity, piece)) || [];
  return (
    <Window
      title={t('reforge.title')}
      size="large"
      onClose={close}
      tabs={{
        list: pages.map((id) => ({
          id,
          label: t(`reforge.page.${id}`),
        })),
        active: page.value,
        // `chosen` is kept, so a piece that also fits the new page stays selected.
        onSelect: (id) => {
          page.value = id;
          notice.say();
        },
      }}
      footer={
        <>
          <b>{reforgePurseText(entity)}</b>
          {page.value === 'salvage' && (
            <KeyButton
              does="agree"
              label={t('reforge.everyMagic', { n: every.length })}
              disabled={every.length === 0}
              onPress={() => void salvageEvery()}
            />
          )}
          <NoticeLine of={notice} />
        </>
      }
    >
      {page.value === 'codex' ? (
        <Codex />
      ) : (
        <div class="bench">
          <div class="rows">
            {pieces.map((item) => (
              <button
                key={itemId(item)}
                type="button"
                class={`choosable item${item === piece ? ' staged' : ''}`}
                data-first={item === piece ? '' : undefined}
                data-rarity={rarityShown(item)}
                onClick={() => (chosen.value = item)}
              >
                <PieceTile item={item} />
                <span class="name">{reforgeLabel(item)}</span>
              </button>
            ))}
            {pieces.length === 0 && <p class="nothing">{t(`reforge.none.${page.value}`)}</p>}
          </div>
          <div class="rows">
            {piece && <p class="plain">{itemLines(piece, entity).join(' · ')}</p>}
            {piece && <Comparison wearer={entity} item={piece} />}
            {deeds.map((deed, place) => (
              <ActionRow
                key={place}
                label={deed.label}
                note={deed.refusal ? t(`reforge.refuse.${deed.refusal}`) : deed.note}
                value={reforgePriceText(deed.price)}
                onPress={() => void begin(deed)}
              />
            ))}
            {piece && deeds.length === 0 && <p class="nothing">{whyNothing(entity, page.value, piece)}</p>}
          </div>
        </div>
      )}
    </Window>
  );
}

/** `isNeeded` names the items that are left out when all magic ones are salvaged. */
export const mountReforgeWindow = (
  entity: Entity,
  pages: readonly ReforgePage[],
  isNeeded: (item: ItemRecord) => boolean,
): (() => void) =>
  showWindow((close) => <Bench entity={entity} pages={pages} isNeeded={isNeeded} close={close} />);
