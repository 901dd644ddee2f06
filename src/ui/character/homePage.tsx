/*
 * Shows holdings and family side by side, reading both lists from `host` on every drawing. `Lines`
 * turns an entry with an `act` into a row that can be pressed and any other into plain text.
 */
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import type { Holding, SheetPageProps } from './sheetHost';

/** A holding that cannot be used from here. */
const Known = ({ label, note, value }: Holding) => (
  <div class="row">
    <span class="label">{label}</span>
    {note && <span class="note">{note}</span>}
    {value && <span class="value">{value}</span>}
  </div>
);

/** The player's property, such as gold in banks, houses, ships and horses, and their family. */
export const HomePage = ({ host, close }: SheetPageProps) => (
  <div class="halves">
    <div>
      <Section title={t('pause.tab.holdings')} />
      <Lines lines={host.holdings()} none={t('holdings.none')} close={close} />
    </div>
    <div>
      <Section title={t('pause.tab.family')} />
      <Lines lines={host.family()} none={t('family.none')} close={close} />
    </div>
  </div>
);

function Lines(props: {
  readonly lines: readonly Holding[];
  readonly none: string;
  readonly close: () => void;
}) {
  const { lines, none, close } = props;
  return (
    <>
      {lines.length === 0 && <p class="message">{none}</p>}
      {lines.map((line) => {
        // `act` is split off so that spreading the rest does not hand it to the row as a property.
        const { act, ...known } = line;
        if (!act) return <Known key={line.label} {...known} />;
        return (
          <ActionRow
            key={line.label}
            {...known}
            onPress={() => {
              // Closing first keeps the sheet from lying over, or closing, what the action brings
              // up.
              close();
              act();
            }}
          />
        );
      })}
    </>
  );
}
