/** At a counter, on a quay, over a ship's books: pages of figures, and of what can be done about them. */

import { useSignal } from '@preact/signals';
import { Fragment } from 'preact';
import type { CpuMesh } from '../../assets/records';
import { PieceView } from '../home/pieceView';
import { askAmount } from '../inventory/askAmount';
import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import { ActionRow, Section } from '../parts/rows';
import type { Tab } from '../parts/tabs';
import { Window } from '../parts/window';
import { closeAllWindows, showWindow } from '../parts/windowStack';
import { t } from '../words';
import './trade.css';

/** One thing that is done there. */
export interface Deal {
  readonly label: string;
  readonly note?: string | undefined;
  readonly value?: string;
  /** What one would buy, as it looks from the street or the quay. */
  readonly view?: CpuMesh | undefined;
  /** Stands over the first of several that belong together. */
  readonly section?: string;
  readonly disabled?: boolean;
  /** One is called away to see to it: the windows close first. */
  readonly leaves?: boolean;
  /** What is asked before it is done, where it is dear or unwise; null for nothing. */
  sure?(amount: number): string | null;
  /** The most that it can be done with; left out for a deal that has no amount. */
  readonly most?: number;
  /** Does it, and answers what is to be told. */
  deal(amount: number): string;
}

export interface CounterHost<Page extends string> {
  readonly title: string;
  readonly pages: readonly Tab<Page>[];
  /** The page that is open at first. */
  readonly first: Page;
  readonly nothing: string;
  /** Names and sums. */
  figures(page: Page): readonly (readonly [name: string, sum: string])[];
  deals(page: Page): readonly Deal[];
}

function Counter<Page extends string>(props: {
  readonly host: CounterHost<Page>;
  readonly close: () => void;
}) {
  const { host, close } = props;
  const page = useSignal<Page>(host.first);
  const notice = useSignal('');
  const redraw = useSignal(0);
  void redraw.value;
  const strike = ({ deal, leaves }: Deal, amount: number) => {
    if (leaves) closeAllWindows();
    notice.value = deal(amount);
    redraw.value++;
  };
  const ask = async (deal: Deal, amount: number) => {
    const question = deal.sure?.(amount) ?? null;
    if (question === null || (await messageBox(question, { buttons: yesNo() })) === 0) strike(deal, amount);
  };
  const press = (deal: Deal) => {
    if (deal.most === undefined) void ask(deal, 0);
    else {
      const question = t('gear.howMuch');
      askAmount(deal.label, deal.most, (amount) => void ask(deal, amount), { question });
    }
  };
  const deals = host.deals(page.value);
  return (
    <Window
      title={host.title}
      onClose={close}
      footer={<span aria-live="polite">{notice.value}</span>}
      tabs={{
        list: host.pages,
        active: page.value,
        onSelect: (id) => {
          page.value = id;
          notice.value = '';
        },
      }}
    >
      <dl class="figures bank">
        {host.figures(page.value).map(([name, sum]) => (
          <>
            <dt>{name}</dt>
            <dd>{sum}</dd>
          </>
        ))}
      </dl>
      {deals.length === 0 && <p class="message">{host.nothing}</p>}
      {deals.map((deal, index) => (
        <Fragment key={`${deal.section} ${deal.label}`}>
          {deal.section && deal.section !== deals[index - 1]?.section && <Section title={deal.section} />}
          <ActionRow
            label={deal.label}
            note={deal.note}
            value={
              deal.view ? (
                <>
                  <PieceView mesh={deal.view} /> {deal.value}
                </>
              ) : (
                deal.value
              )
            }
            disabled={deal.disabled === true || (deal.most !== undefined && deal.most <= 0)}
            onPress={() => press(deal)}
          />
        </Fragment>
      ))}
    </Window>
  );
}

export const showCounter = <Page extends string>(host: CounterHost<Page>): (() => void) =>
  showWindow((close) => <Counter host={host} close={close} />);
