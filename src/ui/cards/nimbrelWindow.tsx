/** Nimbrel Hand against a computer opponent: the choice of deck and opponent, then the board. */

import { useEffect, useRef, useState } from 'preact/hooks';
import { PERSON_LOOKS } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { cardName } from '../../rules/cards/nimbrel/cardSet';
import { type CardCollection, isDeck } from '../../rules/cards/nimbrel/collection';
import {
  beginReveal,
  dealNimbrel,
  type NimbrelGame,
  revealNext,
  TURNS,
} from '../../rules/cards/nimbrel/game';
import { layNpcCards } from '../../rules/cards/nimbrel/regular';
import { say } from '../notify';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { cardsOf, DeckPicker, OWN_DECK } from './deckPicker';
import { FOE, NimbrelBoard, REVEAL_MS, YOU } from './nimbrelBoard';
import type { Opponent } from './opponent';

interface Played {
  readonly game: NimbrelGame;
  readonly foe: Opponent;
  /** The loser still has to pay a card. False once it is paid, and in games for fun. */
  keeps: boolean;
}

/** Pays the loser's card. A player who leaves an unfinished game has lost it. */
function payCard(played: Played | null, collection: CardCollection): string | null {
  if (!played?.keeps) return null;
  played.keeps = false;
  const { game, foe } = played;
  const { result } = game;
  if (result && result.winner === null) return null;
  if (result?.winner !== YOU)
    return t('cards.nimbrel.lostCard', { card: cardName(collection.lose(Math.random)), name: foe.name });
  foe.payCard();
  return t('cards.nimbrel.wonCard', {
    card: cardName(collection.win(foe.deck, Math.random)),
    name: foe.name,
  });
}

export const showNimbrel = (you: string, company: readonly Opponent[], collection: CardCollection): void => {
  let last: Played | null = null;
  showWindow(
    (close) => (
      <Nimbrel
        you={you}
        company={company}
        collection={collection}
        plays={(played) => (last = played)}
        close={close}
      />
    ),
    () => {
      const paid = payCard(last, collection);
      if (paid) say(paid);
    },
  );
};

function Nimbrel(props: {
  readonly you: string;
  readonly company: readonly Opponent[];
  readonly collection: CardCollection;
  plays(played: Played): void;
  close(): void;
}) {
  const { you, company, collection, plays, close } = props;
  const [deck, setDeck] = useState(OWN_DECK);
  const [keeps, setKeeps] = useState(false);
  const [played, setPlayed] = useState<Played | null>(null);
  const paid = useRef<string | null>(null);
  const [, draw] = useState({});
  useEffect(() => {
    if (!played?.game.revealing) return;
    const timer = setTimeout(() => {
      playUiSound('PageTurn');
      revealNext(played.game);
      if (played.game.result) paid.current = payCard(played, collection);
      draw({});
    }, REVEAL_MS);
    return () => clearTimeout(timer);
  });
  const own = cardsOf(deck, collection);
  const forCard = keeps && deck === OWN_DECK;
  const deal = (foe: Opponent, card: boolean) => {
    const next = { foe, keeps: card, game: dealNimbrel([own, foe.deck], Math.random) };
    paid.current = null;
    plays(next);
    setPlayed(next);
  };
  return (
    <Window title={t('cards.nimbrel.title')} size="large" onClose={close}>
      {played ? (
        <NimbrelBoard
          game={played.game}
          you={you}
          foe={played.foe.name}
          face={
            <Picture
              class="face"
              layers={[
                {
                  archive: PORTRAITS_ARCHIVE,
                  record: PERSON_LOOKS.indexOf(played.foe.look),
                  coat: played.foe.coat,
                },
              ]}
            />
          }
          waits={played.game.revealing}
          committed={played.game.revealing}
          end={() => {
            layNpcCards(played.game, FOE, played.foe.slips, Math.random);
            beginReveal(played.game);
            draw({});
          }}
          after={
            <>
              {paid.current !== null && <p role="status">{paid.current}</p>}
              <Button main first onPress={() => setPlayed(null)}>
                {t('cards.nimbrel.press.again')}
              </Button>
            </>
          }
        />
      ) : (
        <>
          <p class="message">{t('cards.nimbrel.help', { turns: TURNS })}</p>
          <DeckPicker collection={collection} deck={deck} change={setDeck} />
          {deck === OWN_DECK && (
            <SwitchRow
              label={t('cards.nimbrel.setup.keeps')}
              note={t('cards.nimbrel.setup.keepsWhy')}
              on={keeps}
              onChange={setKeeps}
            />
          )}
          <Section title={t('cards.nimbrel.setup.against')} />
          {company.map((foe) => {
            const hasPaid = forCard && foe.hasPaidCard();
            const tier = t(`cards.kingsGambit.tier.${foe.tier}.name`);
            return (
              <ActionRow
                key={foe.name}
                label={foe.name}
                note={hasPaid ? `${tier} - ${t('cards.nimbrel.setup.paid')}` : tier}
                disabled={!isDeck(own)}
                onPress={() => deal(foe, forCard && !hasPaid)}
              />
            );
          })}
        </>
      )}
    </Window>
  );
}
