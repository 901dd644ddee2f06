/** Pieces in the pack that can be improved by one step at the anvil or loom. */

import type { Bench } from '../../rules/crafts/making';
import { QUALITIES } from '../../rules/crafts/professions';
import type { StationId } from '../../rules/crafts/stations';
import { type Tempering, temper, temperable } from '../../rules/crafts/temper';
import { templateOf } from '../../rules/items/templates';
import { thingName } from '../../rules/tableNames';
import { listText } from '../../text/textManager';
import { itemId } from '../inventory/itemRow';
import { itemName } from '../inventory/itemWords';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';

/**
 * Lists the pieces that can be tempered at one station and carries out the step when a row is
 * pressed. Each render asks temperable for the list, and the same record then supplies a row's
 * material list, fee and quality as well as the argument to temper. What temper returns picks the
 * message shown through showMessage.
 */
const qualityOf = ({ quality }: Tempering) => t(`prof.quality.${QUALITIES[quality]}`);

export function TemperingRows(props: {
  readonly station: StationId;
  readonly bench: Bench;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { station, bench, showMessage } = props;
  const pieces = temperable(station, bench);
  // With nothing to improve, the section title is left out too, not just the rows.
  if (pieces.length === 0) return null;
  const press = (piece: Tempering) => {
    const refusal = temper(piece, bench);
    const name = itemName(piece.item);
    // Null means success, so it is tested first. A refusal of 'fee' names the price beside the
    // maker's gold, with wording that depends on the station; all other refusals share one line.
    // Both refusals pass true to mark the message as one.
    if (refusal === null) showMessage(t('prof.temper.done', { name, quality: qualityOf(piece) }));
    else if (refusal === 'fee')
      showMessage(
        t(`prof.page.purse.${station === 'loom' ? 'temperLoom' : 'temperAnvil'}`, {
          fee: piece.fee,
          have: bench.maker.gold,
        }),
        true,
      );
    else showMessage(t('prof.page.craft.wants'), true);
  };
  return (
    <div>
      <Section title={t('prof.temper')} />
      {pieces.map((piece) => (
        <ActionRow
          key={itemId(piece.item)}
          label={itemName(piece.item)}
          note={t('prof.temper.takes', {
            stuff: listText(
              piece.needs.map(({ index, count }) =>
                t('prof.page.work.out', { n: count, name: thingName(templateOf(index)?.name ?? '') }),
              ),
            ),
            fee: piece.fee,
          })}
          value={qualityOf(piece)}
          onPress={() => press(piece)}
        />
      ))}
    </div>
  );
}
