/** The characters of the realm. Each is played on one device at a time, and a save that is not built on the last one is refused. */

import { isObject, type Loose, plainText, wholeUpTo } from '../../src/rules/online/read';
import { accountOf, type Call, characterOf, type Handlers, played, Refusal, textOf } from './requests';
import { type Character, newId } from './state';

const MOST = 12;

function create(call: Call, origin: string | null): Character {
  const account = accountOf(call);
  const own = call.state.characters.filter(({ owner }) => owner === account.id);
  if (own.length >= MOST) throw new Refusal('tooManyCharacters');
  if (origin !== null && own.some((one) => one.origin === origin)) throw new Refusal('customsAlready');
  const character: Character = {
    id: newId(),
    owner: account.id,
    name: plainText(call.body['name'], 60).trim() || '?',
    level: wholeUpTo(call.body['level'], 999) ?? 1,
    place: '',
    savedAt: null,
    seq: 0,
    save: null,
    origin,
    lease: null,
    gold: {},
    deals: [],
    minutesPlayed: 0,
  };
  call.state.characters.push(character);
  return character;
}

const entryOf = ({ id, name, level, place, savedAt, origin }: Character): Loose => ({
  id,
  name,
  level,
  place,
  savedAt,
  brought: origin !== null,
});

/** A save names the deals that are in it: they are told no more. */
function forgetDeals(character: Character, save: Loose): void {
  const sections = isObject(save['sections']) ? save['sections'] : {};
  const online = isObject(sections['online']) ? sections['online'] : {};
  const known: readonly unknown[] = Array.isArray(online['deals']) ? online['deals'] : [];
  character.deals = character.deals.filter(({ id }) => !known.includes(id));
}

const stampOf = (save: Loose | null): string => {
  const info = save?.['info'];
  return isObject(info) ? textOf(info['stamp']) : '';
};

export const CHARACTERS: Handlers = {
  characters(call) {
    const account = accountOf(call);
    return { characters: call.state.characters.filter(({ owner }) => owner === account.id).map(entryOf) };
  },

  create: (call) => ({ character: entryOf(create(call, null)) }),

  /** An offline character comes in, once; its save stays as the device has it. */
  bring(call) {
    const origin = textOf(call.body['origin']);
    const { save } = call.body;
    if (origin === '' || !isObject(save)) throw new Refusal('body');
    const character = create(call, origin);
    character.save = save;
    return { character: entryOf(character) };
  },

  /** Takes out one whose first save never arrived. */
  undoBring(call) {
    const character = characterOf(call, call.body['id']);
    if (character.savedAt !== null) throw new Refusal('busy');
    call.state.characters.splice(call.state.characters.indexOf(character), 1);
    return {};
  },

  delete(call) {
    const character = characterOf(call, call.body['id']);
    call.state.characters.splice(call.state.characters.indexOf(character), 1);
    call.state.listings = call.state.listings.filter((listing) => listing.character !== character.id);
    return {};
  },

  /** From now on this device plays it, and no other. */
  play(call) {
    const character = characterOf(call, call.body['id']);
    character.lease = call.device;
    return {
      character: entryOf(character),
      seq: character.seq,
      save: character.save,
      deals: character.deals,
    };
  },

  save(call) {
    const character = played(call, call.body['id']);
    const { save, seq } = call.body;
    if (!isObject(save)) throw new Refusal('body');
    if (seq !== character.seq)
      throw new Refusal('seq', { seq: character.seq, stamp: stampOf(character.save) });
    const info = isObject(save['info']) ? save['info'] : {};
    character.save = save;
    character.seq++;
    character.level = wholeUpTo(info['level'], 999) ?? character.level;
    character.place = plainText(info['place'], 200);
    if (character.savedAt !== null && call.now - character.savedAt < 15 * 60_000)
      character.minutesPlayed += Math.round((call.now - character.savedAt) / 60_000);
    character.savedAt = call.now;
    forgetDeals(character, save);
    return { seq: character.seq };
  },

  /** A copy for the player's own saves; the character stays. */
  copy(call) {
    const { save } = characterOf(call, call.body['id']);
    if (!save) throw new Refusal('noData');
    return { save };
  },
};
