/** Nimbrel Hand: a deck and somebody to play against, then the holdings round the table. */

import { useEffect, useState } from 'preact/hooks';
import { PERSON_LOOKS } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { DECKS } from '../../rules/cards/nimbrel/cardSet';
import {
  beginReveal,
  dealNimbrel,
  type NimbrelGame,
  revealNext,
  TURNS,
} from '../../rules/cards/nimbrel/game';
import { regularLays } from '../../rules/cards/nimbrel/regular';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, ChoiceRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { FOE, NimbrelBoard, SHOWN } from './nimbrelBoard';
import type { Opponent } from './opponent';

export const showNimbrel = (you: string, company: readonly Opponent[]): void => {
  showWindow((close) => <Nimbrel you={you} company={company} close={close} />);
};

function Nimbrel(props: { readonly you: string; readonly company: readonly Opponent[]; close(): void }) {
  const { you, company, close } = props;
  const [deck, setDeck] = useState(DECKS[0]!.id);
  const [played, setPlayed] = useState<{ readonly game: NimbrelGame; readonly foe: Opponent } | null>(null);
  const [, draw] = useState({});
  useEffect(() => {
    if (!played?.game.revealing) return;
    const timer = setTimeout(() => {
      playUiSound('PageTurn');
      revealNext(played.game);
      draw({});
    }, SHOWN);
    return () => clearTimeout(timer);
  });
  const own = DECKS.find(({ id }) => id === deck)!.cards;
  const deal = (foe: Opponent) => setPlayed({ foe, game: dealNimbrel([own, foe.deck], Math.random) });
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
          end={() => {
            regularLays(played.game, FOE, played.foe.slips, Math.random);
            beginReveal(played.game);
            draw({});
          }}
          after={
            <Button main first onPress={() => deal(played.foe)}>
              {t('cards.nimbrel.press.again')}
            </Button>
          }
        />
      ) : (
        <>
          <p class="message">{t('cards.nimbrel.help', { turns: TURNS })}</p>
          <ChoiceRow
            label={t('cards.nimbrel.setup.deck')}
            value={deck}
            choices={DECKS.map(({ id }) => ({ value: id, label: t(`cards.nimbrel.deck.${id}`) }))}
            onChange={(id: string) => setDeck(id)}
          />
          <Section title={t('cards.nimbrel.setup.against')} />
          {company.map((foe) => (
            <ActionRow
              key={foe.name}
              label={foe.name}
              note={t(`cards.kingsGambit.tier.${foe.tier}.name`)}
              onPress={() => deal(foe)}
            />
          ))}
        </>
      )}
    </Window>
  );
}
