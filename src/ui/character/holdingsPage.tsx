/*
 * Lists a character's holdings or family as rows, with a message if there are none. A row with an
 * `act` can be pressed; one without is disabled.
 */
import { ActionRow } from '../parts/rows';
import { t } from '../words';
import type { Holding, SheetPageProps } from './characterSheet';

/** What belongs to one in the land: gold at banks, a house, a ship, a horse. */
export const HoldingsPage = ({ host, close }: SheetPageProps) => (
  <Lines lines={host.holdings()} none={t('holdings.none')} close={close} />
);

export const FamilyPage = ({ host, close }: SheetPageProps) => (
  <Lines lines={host.family()} none={t('family.none')} close={close} />
);

function Lines(props: {
  readonly lines: readonly Holding[];
  readonly none: string;
  readonly close: () => void;
}) {
  const { lines, none, close } = props;
  return (
    <div>
      {lines.length === 0 && <p class="message">{none}</p>}
      {lines.map(({ label, note, value, act }) => (
        <ActionRow
          key={label}
          label={label}
          note={note}
          value={value}
          disabled={!act}
          onPress={() => {
            // The sheet closes before `act` runs, so anything the action opens comes after the
            // sheet is gone.
            close();
            act?.();
          }}
        />
      ))}
    </div>
  );
}
