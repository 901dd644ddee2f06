/** The Work page of a town's board: what guilds, townspeople and the afraid ask for this week, and what one has done of it. */

import { useSignal } from '@preact/signals';
import type { WorkRecord } from '../../rules/crafts/workRecord';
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
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { nameOf, thingName } from '../../rules/tableNames';
import { itemName } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { CommissionDesk } from './commissionDesk';
import { Commissions, choosePiece } from './commissions';
import { leftText, paidText, pieceText, purseText } from './stationWords';
import './work.css';

export interface WorkBoardHost {
  readonly region: string;
  readonly work: WorkRecord;
  readonly player: Entity;
  readonly posted: readonly PostedWork[];
  /** Until the week's work is taken down. */
  readonly hoursLeft: number;
  readonly commissions: CommissionDesk;
  /** Goods are carried about; else all of them lie in the Stores. */
  readonly carrying: boolean;
}

const silver = (n: number): string => t('prof.silver', { n });
const guildName = (name: string): string => nameOf('guild', name);
const material = (index: number): string => thingName(templateOf(index)?.name ?? '');

function Board({ host, close }: { readonly host: WorkBoardHost; readonly close: () => void }) {
  const { work, player, posted, region, hoursLeft, commissions } = host;
  const notice = useSignal('');
  const redraw = useSignal(0);
  void redraw.value;
  const tell = (line: string) => {
    notice.value = line;
    redraw.value++;
  };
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
          <span aria-live="polite">{notice.value}</span>
        </>
      }
    >
      <p class="plain">
        {t('prof.work.posted', { region })} {leftText(hoursLeft)}.
      </p>
      {posted.filter(isOpen).map((row) => {
        if (row.kind === 'writ')
          return <WritCard key={row.id} writ={row} work={work} carrying={host.carrying} tell={tell} />;
        if (row.kind === 'comm')
          return <CommissionCard key={row.id} commission={row} work={work} player={player} tell={tell} />;
        return <ContractCard key={row.id} contract={row} work={work} region={region} />;
      })}
      <Commissions desk={commissions} player={player} region={region} tell={tell} />
      {done.map((row) => (
        <p key={row.id} class="note">
          {t('prof.work.yours.where', { where: titleOf(row, region), said: t('prof.work.said.filled') })}
        </p>
      ))}
      <div class="buttons">
        <Button
          disabled={work.goods.silver === 0}
          onPress={() => {
            const { silver: paid } = work.goods;
            player.gold += paid;
            work.goods.silver = 0;
            tell(t('prof.changed', { n: paid }));
          }}
        >
          {t('prof.change')}
        </Button>
      </div>
    </Window>
  );
}

function titleOf(row: PostedWork, region: string): string {
  if (row.kind === 'writ')
    return t('prof.work.writ.need', {
      guild: guildName(row.guild),
      n: row.units,
      material: material(row.index),
    });
  if (row.kind === 'comm') return pieceText(row);
  return t('prof.work.contract.need', { guild: guildName(row.guild), region });
}

interface CardProps {
  readonly work: WorkRecord;
  tell(line: string): void;
}

function WritCard(props: CardProps & { readonly writ: Writ; readonly carrying: boolean }) {
  const { writ, work, carrying, tell } = props;
  const done = doneOf(work, writ);
  const held = ownHeld(work, writ.index);
  const name = material(writ.index);
  const units = Math.min(held, writ.units - done);
  const hand = () => {
    const paid = deliver(work, writ);
    tell(
      t('prof.work.writ.delivered', {
        n: paid.units,
        material: name,
        paid: t('prof.work.paid', { pay: silver(paid.silver) }),
      }),
    );
  };
  return (
    <ActionRow
      label={t('prof.work.writ.need', { guild: guildName(writ.guild), n: writ.units - done, material: name })}
      note={`${t('prof.work.writ.kind')}. ${t('prof.work.writ.pay', { pay: silver(writ.pay), done, units: writ.units })}. ${
        held > 0
          ? t(carrying ? 'prof.work.writ.heldCarried' : 'prof.work.writ.held', { n: held })
          : t(carrying ? 'prof.work.writ.noneCarried' : 'prof.work.writ.noneHeld')
      }`}
      value={units > 0 ? t('prof.work.writ.deliver', { n: units }) : ''}
      disabled={units === 0}
      onPress={hand}
    />
  );
}

function CommissionCard(props: CardProps & { readonly commission: Commission; readonly player: Entity }) {
  const { commission, work, player, tell } = props;
  const pieces = madeFor(commission, player.items, player.name);
  const lacks =
    madeFor(commission, player.items, player.name, true).length > 0
      ? 'prof.work.fill.blocked'
      : 'prof.work.fill.none';
  const hand = (piece: ItemRecord) => {
    const paid = fill(work, commission, player.items, piece);
    const { poster } = commission;
    if (paid) tell(t('prof.work.fill.filled', { piece: itemName(piece), poster, paid: paidText(paid) }));
  };
  return (
    <ActionRow
      label={pieceText(commission)}
      note={`${t('prof.work.comm.kind')}. ${t('prof.work.comm.payFrom', {
        pay: silver(commission.pay),
        poster: commission.poster,
      })}. ${pieces.length === 0 ? t(lacks) : ''}`}
      value={pieces.length > 0 ? t('prof.work.fill') : ''}
      disabled={pieces.length === 0}
      onPress={() => choosePiece(commission.poster, pieces, hand)}
    />
  );
}

function ContractCard(props: {
  readonly contract: Contract;
  readonly work: WorkRecord;
  readonly region: string;
}) {
  const { contract, work, region } = props;
  const { pay, deeds, guild } = contract;
  return (
    <ActionRow
      label={t('prof.work.contract.need', { guild: guildName(guild), region })}
      note={`${t('prof.work.contract.kind')}. ${t('prof.work.contract.pay', {
        pay: silver(pay),
        n: deeds - doneOf(work, contract),
        deeds,
      })}. ${t('prof.work.contract.how', { tax: t('prof.percent', { n: WORK_TAX * 100 }) })}`}
      disabled
      onPress={() => {}}
    />
  );
}

export const showWorkBoard = (host: WorkBoardHost): (() => void) =>
  showWindow((close) => <Board host={host} close={close} />);
