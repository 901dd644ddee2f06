/** Windows in which players meet, without a service behind them. */

import { Emitter } from '../../core/emitter';
import { CardCollection } from '../../rules/cards/nimbrel/collection';
import { showNimbrel } from '../../ui/cards/nimbrelWindow';
import { showLetters } from '../../ui/online/lettersWindow';
import { showPartyWindow } from '../../ui/online/partyWindow';

const HOUR = 3_600_000;
const LETTERS = [
  'The rats are back',
  'Corvelline, on the third: bring a lamp, a rope and somebody taller',
  '',
].map((subject, place) => ({
  id: String(place),
  name: 'Ysolde of Ravenfield',
  subject,
  body: 'Come quickly.',
  at: Date.now() - place * 40 * HOUR,
  read: place > 0,
}));
const nothing = async (): Promise<null> => null;

export const TOGETHER_WINDOWS: Readonly<Record<string, () => void>> = {
  letters: () =>
    void showLetters({ character: 'me', service: { ask: async () => ({ ok: true, letters: LETTERS }) } }),
  social: () =>
    void showPartyWindow({
      changed: new Emitter(),
      state: {
        id: 'party',
        leader: 'me',
        code: 'code',
        members: ['me', 'friend'].map((id) => ({ id, name: 'Ysolde of Ravenfield', level: 12 })),
      },
      self: 'me',
      placeOf: () => 'The Laughing Herring, Corvelline',
      link: async () => '',
      invite: nothing,
      join: nothing,
      travelTo: nothing,
      handOver: nothing,
      sendAway: nothing,
      leave: nothing,
      letters: () => {},
    }),
  nimbrel: () => showNimbrel('Ysolde', [], new CardCollection()),
};
