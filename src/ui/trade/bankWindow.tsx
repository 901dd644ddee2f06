/** At the bank's counter: what one has there, and what can be done about it. */

import { useSignal } from '@preact/signals';
import { askAmount } from '../inventory/askAmount';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/** One thing that the bank does. */
export interface Deal {
  readonly label: string;
  readonly note?: string;
  readonly value?: string;
  /** The most that it can be done with; left out for a deal that has no amount. */
  readonly most?: number;
  /** Does it, and answers what is to be told. */
  deal(amount: number): string;
}

const PAGES = ['account', 'property'] as const;
export type BankPage = (typeof PAGES)[number];

export interface BankHost {
  readonly title: string;
  /** Names and sums. */
  figures(): readonly (readonly [name: string, sum: string])[];
  deals(page: BankPage): readonly Deal[];
}

function Bank({ host, close }: { readonly host: BankHost; readonly close: () => void }) {
  const page = useSignal<BankPage>('account');
  const notice = useSignal('');
  const redraw = useSignal(0);
  void redraw.value;
  const strike = ({ deal }: Deal, amount: number) => {
    notice.value = deal(amount);
    redraw.value++;
  };
  const deals = host.deals(page.value);
  return (
    <Window
      title={host.title}
      onClose={close}
      footer={<span aria-live="polite">{notice.value}</span>}
      tabs={{
        list: PAGES.map((id) => ({ id, label: t(`bank.page.${id}`) })),
        active: page.value,
        onSelect: (id) => {
          page.value = id;
          notice.value = '';
        },
      }}
    >
      <dl class="figures bank">
        {host.figures().map(([name, sum]) => (
          <>
            <dt>{name}</dt>
            <dd>{sum}</dd>
          </>
        ))}
      </dl>
      {deals.length === 0 && <p class="message">{t('bank.nothing')}</p>}
      {deals.map((deal) => (
        <ActionRow
          key={deal.label}
          label={deal.label}
          note={deal.note}
          value={deal.value}
          disabled={deal.most !== undefined && deal.most <= 0}
          onPress={() =>
            deal.most === undefined
              ? strike(deal, 0)
              : askAmount(deal.label, deal.most, (amount) => strike(deal, amount))
          }
        />
      ))}
    </Window>
  );
}

export const showBank = (host: BankHost): (() => void) =>
  showWindow((close) => <Bank host={host} close={close} />);
