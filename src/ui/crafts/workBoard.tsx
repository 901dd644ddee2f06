/**
 * The Work page of a town's board: this week's writs, commissions and contracts, with the player's progress.
 */

import { useSignal } from '@preact/signals';
import { isOfficerOf } from '../../rules/crafts/guildOffice';
import { changeSilver, reachable } from '../../rules/crafts/stores';
import {
  type Commission,
  type Contract,
  deliver,
  doneOf,
  fill,
  madeFor,
  ownHeld,
  type PostedWork,
  WORK_TAX,
  type Writ,
} from '../../rules/crafts/writs';
import type { ItemRecord } from '../../rules/items/item';
import { isTogether } from '../../systems/settings/sharedRules';
import { sentences } from '../../text/compose';
import { askAmount } from '../inventory/askAmount';
import { itemName } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { CommissionDesk } from './commissionDesk';
import { Commissions, choosePiece } from './commissions';
import { GuildOffices, type OfficesHost } from './guildOffices';
import {
  goalText,
  guildName,
  leftText,
  materialName,
  paidText,
  pieceText,
  purseText,
  silverText,
  writKind,
} from './stationWords';
import { showWorkSheet } from './workSheet';
import './work.css';

/**
 * Shows posted work as cards that deliver goods, hand over a piece or open the full description.
 * Board splits the posted rows into open and finished ones by the progress in the work record, and
 * gives each open row the card for its kind. The cards change that record through deliver and
 * fill, then report through showMessage, which also redraws the board so that progress is counted
 * again.
 */
export interface WorkBoardHost extends OfficesHost {
  readonly posted: readonly PostedWork[];
  /** Hours until this week's work is removed. */
  readonly hoursLeft: number;
  readonly commissions: CommissionDesk;
  /** If true, materials are carried in the pack; otherwise all of them are in the Stores. */
  readonly carrying: boolean;
}

function Board({ host, close }: { readonly host: WorkBoardHost; readonly close: () => void }) {
  const { work, player, posted, here, hoursLeft, commissions } = host;
  const region = here.name;
  const open = (row: PostedWork) => showWorkSheet({ row, region, seat: here.seat });
  const notice = useNotice();
  const redraw = useSignal(0);
  // Reading the signal while rendering subscribes the board to it. Without this read, the
  // increment in showMessage would not cause a redraw by itself.
  void redraw.value;
  const showMessage = (line: string, refuses = false) => {
    notice.say(line, refuses);
    redraw.value++;
  };
  // The target depends on the kind: units for a writ, deeds for a contract, and a single piece for
  // a commission. A writ for 20 units is open at 19 done and finished at 20.
  const isOpen = (row: PostedWork) =>
    doneOf(work, row) < (row.kind === 'writ' ? row.units : row.kind === 'contract' ? row.deeds : 1);
  const done = posted.filter((row) => !isOpen(row));
  return (
    <Window
      title={t('prof.board', { region })}
      size="large"
      onClose={close}
      footer={
        <>
          <b>{purseText(work, player)}</b>
          <NoticeLine of={notice} />
        </>
      }
    >
      <p class="plain">{sentences(t('prof.work.posted', { region }), leftText(hoursLeft))}</p>
      {posted.filter(isOpen).map((row) => {
        // Checking the kind narrows the type of the row, so each card receives its own kind. After
        // the writ and commission checks only a contract is left, so a new kind needs its own
        // check before the last return.
        if (row.kind === 'writ')
          return <WritCard key={row.id} writ={row} host={host} open={open} showMessage={showMessage} />;
        if (row.kind === 'comm')
          return (
            <CommissionCard key={row.id} commission={row} host={host} open={open} showMessage={showMessage} />
          );
        return <ContractCard key={row.id} contract={row} host={host} open={open} showMessage={showMessage} />;
      })}
      <Commissions desk={commissions} player={player} region={region} showMessage={showMessage} />
      <GuildOffices host={host} showMessage={showMessage} />
      {done.map((row) => (
        <p key={row.id} class="note">
          {t('prof.work.yours.where', { where: titleOf(row, host), said: t('prof.work.said.filled') })}
        </p>
      ))}
      {isTogether() && (
        <>
          <p class="note">{t('prof.silverFrom')}</p>
          <div class="buttons">
            <Button
              disabled={work.goods.silver === 0}
              onPress={() => showMessage(t('prof.changed', { n: changeSilver(work.goods, player) }))}
            >
              {t('prof.change')}
            </Button>
          </div>
        </>
      )}
    </Window>
  );
}

/**
 * By default n is the whole amount of a writ, which suits the finished rows; WritCard passes what
 * remains instead, so 20 units with 5 done are titled with 15. The commission case comes first
 * because it needs only the piece, and a writ with a town names that town instead of a guild.
 */
function titleOf(row: PostedWork, { here }: WorkBoardHost, n = row.kind === 'writ' ? row.units : 0): string {
  if (row.kind === 'comm') return pieceText(row);
  if (row.kind === 'writ' && row.town !== undefined)
    return t('prof.request', { town: row.town, n, material: materialName(row.index) });
  const guild = guildName(row.guild);
  if (row.kind === 'contract') return t('prof.work.contract.need', { guild, region: here.name });
  const asked = { guild, n, material: materialName(row.index) };
  return row.goal === 'stores'
    ? t('prof.work.writ.need', asked)
    : t('prof.work.writ.needFor', { ...asked, place: goalText(row.goal, here.seat, false) });
}

/** Why the player cannot deliver a material: they have none, or only what was not gathered. */
function noneText({ work: { goods }, player, carrying }: WorkBoardHost, index: number): string {
  // The pack counts only when materials are carried; otherwise an empty list stands in for it. The
  // Stores are counted as near in both cases.
  const all = reachable({ goods, pack: carrying ? player.items : [], nearStores: true }, index);
  if (all === 0) return t(carrying ? 'prof.work.writ.noneCarried' : 'prof.work.writ.noneHeld');
  // Bought goods are added up over the Stores and the bag, and a material absent from either
  // counts as 0: 3 in the Stores and 2 in the bag make 5. With a sum of 0, the sentence about
  // bought goods is not made.
  const bought = (goods.stores.get(index)?.bought ?? 0) + (goods.bag.get(index)?.bought ?? 0);
  return sentences(
    bought > 0 && t('prof.page.stores.bought', { n: bought }),
    t('prof.page.stores.looseGoods'),
  );
}

interface CardProps {
  readonly host: WorkBoardHost;
  /** Shows the full description, and how to get the goods. */
  open(row: PostedWork): void;
  /**
   * Call this after changing the work record, as the board redraws with the message. A true second
   * argument marks the line as a refusal.
   */
  showMessage(line: string, refuses?: boolean): void;
}

function WritCard({ writ, host, open, showMessage }: CardProps & { readonly writ: Writ }) {
  const { work, carrying, player } = host;
  const done = doneOf(work, writ);
  // This count decides whether the note says how much is held or asks noneText for the reason
  // there is nothing to deliver.
  const held = ownHeld(work, player.items, writ.index);
  const isOwn = isOfficerOf(player, writ.guild);
  // The offer is limited by both the goods held and what the writ still lacks: 12 held against 20
  // units with 15 done gives 5. An officer of the writ's guild gets 0, so pressing the row opens
  // the description instead of delivering.
  const units = isOwn ? 0 : Math.min(held, writ.units - done);
  // The message uses the units and silver that deliver returns, not the amount wished for.
  const hand = (wished: number) => {
    const paid = deliver(work, player.items, writ, wished);
    showMessage(
      t('prof.work.writ.delivered', {
        n: paid.units,
        material: materialName(writ.index),
        paid: t('prof.work.paid', { pay: silverText(paid.silver) }),
      }),
    );
  };
  const choose = () => {
    // A single unit leaves no amount to choose, so it is delivered without asking. The row calls
    // this only when units is above 0.
    if (units === 1) {
      hand(1);
      return;
    }
    askAmount(t('prof.work.writ.unitsLabel', { guild: writ.town ?? guildName(writ.guild) }), units, hand, {
      deed: t('prof.work.fill'),
      all: true,
    });
  };
  const notes = [
    writKind(writ),
    t('prof.work.writ.pay', { pay: silverText(writ.pay), done, units: writ.units }),
    writ.goal !== 'stores' && t(`prof.seat.${writ.goal}`),
    isOwn
      ? t('prof.work.writ.ownGuild')
      : held > 0
        ? t(carrying ? 'prof.work.writ.heldCarried' : 'prof.work.writ.held', { n: held })
        : noneText(host, writ.index),
  ];
  return (
    <ActionRow
      label={titleOf(writ, host, writ.units - done)}
      note={sentences(...notes)}
      value={units > 0 ? t('prof.work.writ.deliver', { n: units }) : t('prof.more')}
      onPress={() => (units > 0 ? choose() : open(writ))}
    />
  );
}

function CommissionCard({
  commission,
  host,
  open,
  showMessage,
}: CardProps & { readonly commission: Commission }) {
  const { work, player } = host;
  const pieces = madeFor(commission, player.items, player.name);
  // This matters only when pieces is empty. Asking again with the last argument true tells a
  // player whose matching pieces are all held back from one who has none.
  const lacks =
    madeFor(commission, player.items, player.name, true).length > 0
      ? 'prof.work.fill.blocked'
      : 'prof.work.fill.none';
  // choosePiece receives this as its callback, so nothing is handed over until a piece is chosen.
  // The message appears only if fill returns a payment.
  const hand = (piece: ItemRecord) => {
    const paid = fill(work, commission, player.items, piece);
    const { poster } = commission;
    if (paid)
      showMessage(t('prof.work.fill.filled', { piece: itemName(piece), poster, paid: paidText(paid) }));
  };
  return (
    <ActionRow
      label={t('prof.asksFor', { poster: commission.poster, piece: pieceText(commission) })}
      note={sentences(
        t('prof.work.comm.kind'),
        t('prof.work.comm.pay', { pay: silverText(commission.pay) }),
        pieces.length === 0 && t(lacks),
      )}
      value={t(pieces.length > 0 ? 'prof.work.fill' : 'prof.more')}
      onPress={() => (pieces.length > 0 ? choosePiece(commission.poster, pieces, hand) : open(commission))}
    />
  );
}

/**
 * A contract takes no goods from the player here, so pressing its row only opens the description.
 * The note counts down the deeds left: 10 deeds with 4 done show 6. WORK_TAX is a fraction, hence
 * the factor of 100 for the percentage.
 */
function ContractCard({ contract, host, open }: CardProps & { readonly contract: Contract }) {
  const { pay, deeds, guild } = contract;
  const notes = [
    t('prof.work.contract.kind'),
    t('prof.work.contract.pay', {
      pay: silverText(pay),
      n: deeds - doneOf(host.work, contract),
      deeds,
    }),
    isOfficerOf(host.player, guild)
      ? t('prof.work.contract.ownGuild')
      : t('prof.work.contract.how', { tax: t('prof.percent', { n: WORK_TAX * 100 }) }),
  ];
  return (
    <ActionRow
      label={titleOf(contract, host)}
      note={sentences(...notes)}
      value={t('prof.more')}
      onPress={() => open(contract)}
    />
  );
}

/**
 * The close function that showWindow supplies goes to Board, which uses it as the window's
 * onClose.
 */
export const showWorkBoard = (host: WorkBoardHost): (() => void) =>
  showWindow((close) => <Board host={host} close={close} />);
