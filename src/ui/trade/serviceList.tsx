/** Services for gold, one per row: repairs, training, spells, identifying items. */

import { useSignal } from '@preact/signals';
import type { ItemRecord } from '../../rules/items/item';
import { ItemRow, itemId } from '../inventory/itemRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { closeAllWindows, showWindow } from '../parts/windowStack';
import { t } from '../words';
import '../inventory/inventory.css';

export interface Service {
  readonly label: string;
  /** Shown with its picture, in the colour of its rarity. */
  readonly item?: ItemRecord;
  readonly note?: string;
  readonly price: number;
  readonly disabled?: boolean;
  /** Closes the window afterwards, because the player goes elsewhere. */
  readonly leaves?: boolean;
  /** Carries it out. Returns a message, or null. */
  buy(): string | null;
}

export interface ServiceListHost {
  readonly title: string;
  /** Shown if there are no services. May be empty. */
  readonly nothing: string;
  /** Shown above the list. */
  readonly about?: string;
  gold(): number;
  services(): readonly Service[];
}

function ServiceList({ host, close }: { readonly host: ServiceListHost; readonly close: () => void }) {
  const redraw = useSignal(0);
  const notice = useNotice();
  void redraw.value;
  const services = host.services();
  return (
    <Window
      title={host.title}
      onClose={close}
      footer={
        <>
          <b>{t('gear.gold', { gold: host.gold() })}</b>
          <NoticeLine of={notice} />
        </>
      }
    >
      {host.about && <p class="message">{host.about}</p>}
      {services.length === 0 && host.nothing && <p class="message">{host.nothing}</p>}
      {services.map(({ label, item, note, price, disabled, leaves, buy }, index) => {
        const value = t('trade.price', { gold: price });
        const press = () => {
          const canPay = price <= host.gold();
          if (canPay && leaves) closeAllWindows();
          if (canPay) notice.say(buy() ?? '');
          else notice.refuse(t('trade.refuse.tooPoor'));
          redraw.value++;
        };
        // A double press must not buy the next row.
        if (item)
          return <ItemRow key={itemId(item)} item={item} value={value} ignoresDoublePress onPress={press} />;
        return (
          <ActionRow
            key={`${index} ${label}`}
            label={label}
            note={note}
            value={value}
            disabled={disabled === true}
            ignoresDoublePress
            onPress={press}
          />
        );
      })}
    </Window>
  );
}

export const showServices = (host: ServiceListHost): (() => void) =>
  showWindow((close) => <ServiceList host={host} close={close} />);
