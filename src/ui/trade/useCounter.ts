/** What one does at a counter, whatever it looks like: pages of figures, and of what can be done about them. */

import { useSignal } from '@preact/signals';
import type { CpuMesh } from '../../assets/records';
import { askAmount } from '../inventory/askAmount';
import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import type { Tab } from '../parts/tabs';
import { closeAllWindows } from '../parts/windowStack';
import { t } from '../words';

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

export const cannot = ({ disabled, most }: Deal): boolean =>
  disabled === true || (most !== undefined && most <= 0);

export function useCounter<Page extends string>(host: CounterHost<Page>) {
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
  return {
    page: page.value,
    notice: notice.value,
    deals: host.deals(page.value),
    turn: (id: Page) => {
      page.value = id;
      notice.value = '';
    },
    press: (deal: Deal) => {
      if (deal.most === undefined) void ask(deal, 0);
      else {
        const question = t('gear.howMuch');
        askAmount(deal.label, deal.most, (amount) => void ask(deal, amount), { question });
      }
    },
  };
}
