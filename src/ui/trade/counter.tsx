/** A window with pages of figures and actions, used for banks, quays and ships' books. */

import { Fragment } from 'preact';
import { SkinWindow } from '../classic/artWindow';
import { BANK_ART } from '../classic/bankArt';
import { ClassicCounter } from '../classic/classicCounter';
import { PieceView } from '../home/pieceView';
import { NoticeLine } from '../parts/notice';
import { Figures } from '../parts/pieces';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { type CounterHost, cannot, useCounter } from './useCounter';
import './trade.css';

export type { Deal } from './useCounter';

/**
 * `Page` ties the host's page ids to its figures and messages, so a wrong id fails to compile.
 */
function Counter<Page extends string>(props: {
  readonly host: CounterHost<Page>;
  readonly close: () => void;
}) {
  const { host, close } = props;
  // The state lives in `useCounter`: `turn` changes the page and `press` carries out a deal, while
  // this part only draws the result.
  const { page, notice, deals, turn, press } = useCounter(host);
  // A section's title is drawn where it differs from the deal before, so deals of one section must
  // be adjacent: sections A, A, B, A give the titles A, B, A. The first deal has none before it
  // and so gets its title. Section and label together form the key and should be unique on a page.
  return (
    <Window
      title={host.title}
      onClose={close}
      footer={<NoticeLine of={notice} />}
      tabs={{ list: host.pages, active: page, onSelect: turn }}
    >
      <Figures rows={host.figures(page)} />
      {deals.length === 0 && <p class="message">{host.nothing(page)}</p>}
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
            disabled={cannot(deal)}
            onPress={() => press(deal)}
          />
        </Fragment>
      ))}
    </Window>
  );
}

/**
 * In a .tsx file a bare `<Page>` before the arrow function would be read as a tag; `extends
 * string` prevents that as well as limiting the ids.
 */
export const showCounter = <Page extends string>(host: CounterHost<Page>): (() => void) =>
  showWindow((close) => (
    <SkinWindow
      window="trade"
      art={BANK_ART}
      classic={<ClassicCounter host={host} close={close} />}
      enhanced={<Counter host={host} close={close} />}
    />
  ));
