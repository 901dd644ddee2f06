/** The logic of counters, shared by both skins: pages of figures and actions. */

import { useSignal } from '@preact/signals';
import type { CpuMesh } from '../../assets/records';
import { askAmount } from '../inventory/askAmount';
import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import { useNotice } from '../parts/notice';
import type { Tab } from '../parts/tabs';
import { closeAllWindows } from '../parts/windowStack';
import { t } from '../words';

/** One action at a counter. */
export interface Deal {
  readonly label: string;
  readonly note?: string | undefined;
  readonly value?: string;
  /** A model of what is for sale. */
  readonly view?: CpuMesh | undefined;
  /** A heading above the first of several related deals. */
  readonly section?: string;
  readonly disabled?: boolean;
  /** Closes the windows first, because the player goes elsewhere. */
  readonly leaves?: boolean;
  /** A question before an expensive or risky deal; null for none. */
  sure?(amount: number): string | null;
  /** The maximum amount; omitted if the deal has no amount. */
  readonly most?: number;
  /** Carries it out. Returns a message. */
  deal(amount: number): string;
}

export interface CounterHost<Page extends string> {
  readonly title: string;
  readonly pages: readonly Tab<Page>[];
  /** The page shown at first. */
  readonly first: Page;
  /** Shown on a page without rows. */
  nothing(page: Page): string;
  /** Labels and amounts. */
  figures(page: Page): readonly (readonly [name: string, sum: string])[];
  deals(page: Page): readonly Deal[];
}

export const cannot = ({ disabled, most }: Deal): boolean =>
  disabled === true || (most !== undefined && most <= 0);

export function useCounter<Page extends string>(host: CounterHost<Page>) {
  const page = useSignal<Page>(host.first);
  const notice = useNotice();
  const redraw = useSignal(0);
  void redraw.value;
  const strike = ({ deal, leaves }: Deal, amount: number) => {
    if (leaves) closeAllWindows();
    notice.say(deal(amount));
    redraw.value++;
  };
  const ask = async (deal: Deal, amount: number) => {
    const question = deal.sure?.(amount) ?? null;
    if (question === null || (await messageBox(question, { buttons: yesNo() })) === 0) strike(deal, amount);
  };
  return {
    page: page.value,
    notice,
    deals: host.deals(page.value),
    turn: (id: Page) => {
      page.value = id;
      notice.say();
    },
    press: (deal: Deal) => {
      if (deal.most === undefined) void ask(deal, 0);
      else {
        const question = t('gear.howMuch');
        askAmount(deal.label, deal.most, (amount) => void ask(deal, amount), { deed: deal.label, question });
      }
    },
  };
}
