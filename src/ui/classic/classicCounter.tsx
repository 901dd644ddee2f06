/** A bank's counter in the classic skin: the services at the left, the details at the right. */

import { useSignal } from '@preact/signals';
import { useEffect, useMemo } from 'preact/hooks';
import { labelled } from '../../text/compose';
import { PieceView } from '../home/pieceView';
import { Figures } from '../parts/pieces';
import { type CounterHost, cannot, type Deal, useCounter } from '../trade/useCounter';
import { t } from '../words';
import { ArtButton, ArtWindow, Place, ScrolledPlace } from './artWindow';
import { BANK_ART } from './bankArt';
import { bankArt } from './folderArt';

const ART = BANK_ART;
/** Fraction of the visible list that an arrow scrolls. */
const SCROLL_FRACTION = 0.5;

/**
 * `useCounter` supplies the page, its deals and the notice; this component adds only the index of
 * the focused deal. Focus or the pointer moves that index, and the view, the price line and the
 * deal button all follow it. A click on a deal in the list presses that deal directly.
 */
export function ClassicCounter<Page extends string>(props: {
  readonly host: CounterHost<Page>;
  readonly close: () => void;
}) {
  const { host, close } = props;
  // Null until the images arrive, and also if they are missing. In both cases `ListArrow` gets no
  // picture and the arrow painted in the background shows.
  const arrows = useSignal<Awaited<ReturnType<typeof bankArt>>['arrows']>(null);
  useEffect(() => {
    // No catch is needed for missing images: `loadBankWindowArt` logs a failed read and leaves the
    // field null.
    void bankArt().then((art) => (arrows.value = art.arrows));
  }, []);
  const { page, notice, deals, turn, press } = useCounter(host);
  const focused = useSignal(0);
  // The index can outlive the list it was set for. With index 3 and only three deals left,
  // `deals[3]` is undefined and the first deal is shown. With no deals at all `shown` is
  // undefined, the message comes from `host.nothing` and the deal button is disabled.
  const shown: Deal | undefined = deals[focused.value] ?? deals[0];
  return (
    <ArtWindow art={ART} title={host.title} onClose={close}>
      <Place art={ART} part="title" class="paper line">
        {host.title}
      </Place>
      <ScrolledPlace art={ART} part="list" class="topic-list">
        {host.pages.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            class="choosable"
            aria-pressed={id === page}
            onClick={() => {
              turn(id);
              // Without this, index 2 of the old page would select the third deal of the new one.
              focused.value = 0;
            }}
          >
            {label}
          </button>
        ))}
        {deals.map((deal, index) => (
          <button
            key={`${page} ${deal.label}`}
            type="button"
            class="choosable deal"
            aria-pressed={deal === shown}
            disabled={cannot(deal)}
            onFocus={() => (focused.value = index)}
            onPointerEnter={() => (focused.value = index)}
            onClick={() => press(deal)}
          >
            {deal.label}
          </button>
        ))}
      </ScrolledPlace>
      <ListArrow part="listUp" way={-1} picture={arrows.value?.green} />
      <ListArrow part="listDown" way={1} picture={arrows.value?.red} />
      <Place art={ART} part="view" class="player-view">
        <div class="body">
          <Figures rows={host.figures(page)} />
          {shown?.view && <PieceView mesh={shown.view} />}
          <p class="message">{shown ? shown.note : host.nothing(page)}</p>
        </div>
      </Place>
      <Place art={ART} part="price" class="paper footer">
        {notice.text || (shown && (shown.value ? labelled(shown.label, shown.value) : shown.label))}
      </Place>
      <ArtButton
        art={ART}
        part="buy"
        label={t('trade.deal')}
        disabled={!shown || cannot(shown)}
        onPress={() => shown && press(shown)}
      />
      <ArtButton art={ART} part="exit" label={t('menu.rail.exit')} onPress={close} />
    </ArtWindow>
  );
}

/** A scroll arrow. If its own image is missing, the one in the background is visible. */
function ListArrow(props: {
  readonly part: 'listUp' | 'listDown';
  /**
   * The sign is the scroll direction: -1 moves towards the top of the list, 1 towards its end. It
   * also selects the label.
   */
  readonly way: 1 | -1;
  readonly picture: HTMLCanvasElement | undefined;
}) {
  const { part, way, picture } = props;
  // `toDataURL` encodes the whole canvas, so the result is kept until another picture arrives.
  const image = useMemo(() => picture?.toDataURL(), [picture]);
  return (
    <ArtButton
      art={ART}
      part={part}
      isDrawn
      {...(image ? { image } : {})}
      label={t(`map.${way < 0 ? 'higher' : 'lower'}`)}
      onPress={() => {
        // The list is inside a sibling `ScrolledPlace`, which hands out no ref, so it is found by
        // its class. Leaving out inert layers avoids scrolling the list of a window that is
        // covered. A list 300 pixels high moves by 150 per press.
        const list = document.querySelector('.layer:not([inert]) .art-window .topic-list');
        list?.scrollBy({ top: way * list.clientHeight * SCROLL_FRACTION });
      }}
    />
  );
}
