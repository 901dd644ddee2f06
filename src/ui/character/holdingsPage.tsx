import { ActionRow } from '../parts/rows';
import { t } from '../words';
import type { SheetPageProps } from './characterSheet';

/** What belongs to one in the land: gold at banks, a house, a ship, a horse. */
export function HoldingsPage({ host, close }: SheetPageProps) {
  const holdings = host.holdings();
  return (
    <div>
      {holdings.length === 0 && <p class="message">{t('holdings.none')}</p>}
      {holdings.map(({ label, note, value, act }) => (
        <ActionRow
          key={label}
          label={label}
          note={note}
          value={value}
          disabled={!act}
          onPress={() => {
            close();
            act?.();
          }}
        />
      ))}
    </div>
  );
}
