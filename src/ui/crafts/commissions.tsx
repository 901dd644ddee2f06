/** The player's commissions, and those of other players. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { madeFor } from '../../rules/crafts/writs';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { sentences } from '../../text/compose';
import { itemName } from '../inventory/itemWords';
import { useMounted } from '../online/useMounted';
import { Button } from '../parts/button';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import type { CommissionDesk, Commissioned } from './commissionDesk';
import { showCommissionForm } from './commissionForm';
import { coinName, leftText, pieceText, qualityText } from './stationWords';

interface Props {
  readonly desk: CommissionDesk;
  readonly player: Entity;
  readonly region: string;
  showMessage(line: string, refuses?: boolean): void;
}

/** Asks which of the player's own pieces to deliver. */
export function choosePiece(
  poster: string,
  pieces: readonly ItemRecord[],
  hand: (piece: ItemRecord) => void,
): void {
  // The word needs to know whether the name ends in a small s, so that it can form the possessive.
  // An empty poster takes a title without a name.
  const title = poster
    ? t('prof.work.fill.pieceLabel', { name: poster, endsInS: poster.endsWith('s') ? 'yes' : 'no' })
    : t('prof.work.fill.pieceLabelNone');
  // One label for each piece, in the same order, because the picker answers with an index that is
  // looked up in pieces. A piece without a maker's record counts as quality 0.
  const labels = pieces.map((piece) =>
    t('prof.work.fill.pieceQuality', {
      name: itemName(piece),
      quality: qualityText(piece.made?.quality ?? 0),
    }),
  );
  pickFromList(labels, (at) => hand(pieces[at]!), title);
}

/**
 * Every deed runs through act, which shows the desk's answer and then loads the rows again. The
 * rows are never edited here, so the list shows what the desk last reported.
 */
export function Commissions({ desk, player, region, showMessage }: Props) {
  const rows = useSignal<readonly Commissioned[]>([]);
  // The id of the commission whose decline was pressed once; empty if none. An id still matches
  // after a reload has replaced the rows.
  const armed = useSignal('');
  const alive = useMounted();
  const reload = async () => {
    const found = await desk.look();
    // The answer may come after the player has left the page, and is then dropped.
    if (alive.current) rows.value = found;
  };
  useEffect(() => void reload(), []);
  // Takes a promise that is already running, so the deed itself goes on even if the page closes.
  // Only the message and the reload are skipped then. The reload waits for the deed, as an earlier
  // one could bring back the old state.
  const act = async (deed: Promise<string>) => {
    const line = await deed;
    if (!alive.current) return;
    showMessage(line);
    await reload();
  };
  const press = (row: Commissioned) => {
    // Filled has to be tested before isMine: the player's own filled commission is collected, and
    // only an unfilled one is withdrawn.
    if (row.state === 'filled') void act(desk.collect(row));
    else if (row.isMine) void act(desk.withdraw(row));
    else {
      // Looks for pieces that can be delivered now. If there are none, the second call with true
      // decides between two refusals: 'blocked' if it finds something, 'none' if it doesn't.
      const pieces = madeFor(row, player.items, player.name);
      if (pieces.length > 0) choosePiece(row.other, pieces, (piece) => void act(desk.fill(row, piece)));
      else
        showMessage(
          t(
            madeFor(row, player.items, player.name, true).length > 0
              ? 'prof.work.fill.blocked'
              : 'prof.work.fill.none',
          ),
          true,
        );
    }
  };
  const decline = (row: Commissioned) => {
    // The first press arms, the second declines. Only one row is armed at a time: pressing decline
    // on A and then on B arms B, and A needs two presses again.
    if (armed.value === row.id) void act(desk.decline(row));
    else armed.value = row.id;
  };
  // Commissions of others posted in this region, which can be filled here. One that asks for the
  // player by name is also in the list below, where its note points up to this one; if posted
  // elsewhere, it is only below.
  const asked = rows.value.filter(({ isMine, where }) => !isMine && where === '');
  const yours = rows.value.filter(({ isMine, isForMe }) => isMine || isForMe);
  return (
    <>
      {asked.map((row) => (
        <div key={row.id}>
          <ActionRow
            label={askedText(row, player.name)}
            note={sentences(
              t('prof.work.comm.kind'),
              t('prof.work.comm.payFrom', { pay: desk.money(row.pay, row.currency), poster: row.other }),
              leftText(row.hoursLeft),
            )}
            value={t('prof.work.fill')}
            onPress={() => press(row)}
          />
          {row.isForMe && (
            <ActionRow
              label={t(armed.value === row.id ? 'prof.work.declineArmed' : 'prof.work.decline')}
              ignoresDoublePress={armed.value === row.id}
              onPress={() => decline(row)}
            />
          )}
        </div>
      ))}
      {yours.length > 0 && <Section title={t('prof.work.yours')} />}
      {yours.map((row) => {
        const isHere = row.where === '';
        // Only the player's own open commissions show the word for withdrawing. A row can be
        // pressed if it is one of these, or if it is the player's own, filled, and posted in this
        // region; a filled one elsewhere has to be collected there.
        const isOpen = row.isMine && row.state === 'open';
        return (
          <ActionRow
            key={row.id}
            label={ownText(desk, row)}
            note={ownNote(row)}
            value={isOpen ? t('prof.work.withdraw') : ''}
            disabled={!isOpen && !(row.isMine && isHere && row.state === 'filled')}
            onPress={() => press(row)}
          />
        );
      })}
      <div class="buttons">
        <Button
          onPress={() =>
            showCommissionForm({
              desk,
              region,
              // The form has already posted and has only a text left. Wrapped in a finished
              // promise, it can pass through act, so the new commission appears in the list.
              onPosted: (line) => void act(Promise.resolve(line)),
            })
          }
        >
          {t('prof.work.open.commission')}
        </Button>
      </div>
    </>
  );
}

const askedText = (row: Commissioned, crafter: string): string =>
  row.isForMe
    ? t('prof.work.comm.for', { crafter, piece: pieceText(row) })
    : t('prof.work.comm.forAny', { piece: pieceText(row) });

/**
 * The order of the cases matters. A commission for the player comes first, because there `other`
 * is the customer and not the crafter. A deleted crafter comes before the cases that would print a
 * name. What remains is open, or has ended without a crafter being named.
 */
function ownText(desk: CommissionDesk, row: Commissioned): string {
  const [piece, pay] = [pieceText(row), desk.money(row.pay, row.currency)];
  if (row.isForMe) return t('prof.work.yours.commFor', { poster: row.other, piece, pay });
  if (row.isCrafterGone) return t('prof.work.yours.commGone', { piece, pay });
  if (row.state === 'filled' || (row.other && row.state !== 'open'))
    return t('prof.work.yours.commBy', { crafter: row.other, piece, pay });
  const whose = row.other
    ? t('prof.work.comm.for', { crafter: row.other, piece })
    : t('prof.work.comm.forAny', { piece });
  return sentences(whose, t('prof.work.comm.pay', { pay }));
}

/**
 * For a commission aimed at the player, the note says where to fill it. For the player's own, it
 * gives the place together with the time left or, once no longer open, the outcome.
 */
function ownNote(row: Commissioned): string {
  const { isForMe, where, state, hoursLeft } = row;
  if (isForMe)
    return where === '' ? t('prof.work.yours.fillAbove') : t('prof.work.yours.fillThere', { where });
  return t('prof.work.yours.where', {
    where: where || t('prof.work.here'),
    said: state === 'open' ? leftText(hoursLeft) : endText(row),
  });
}

/**
 * Called only for commissions that are no longer open. A filled one invites collecting if it is
 * here, and otherwise just names its state. The remaining states speak of the refund, either still
 * to come or already made, in the row's currency or the usual coin.
 */
function endText({ state, where, isReturning, currency }: Commissioned): string {
  const said = t(`prof.work.said.${state}`);
  if (state === 'filled') return where === '' ? t('prof.work.yours.collect') : said;
  return t(isReturning ? 'prof.work.yours.silverToCome' : 'prof.work.yours.silverBack', {
    state: said,
    coin: currency ?? coinName(),
  });
}
