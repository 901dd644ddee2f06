/** Names and ranks of the people in a band's camp. */

import { FOE } from '../../core/codes/foes';
import { textSeed } from '../../core/maths/seed';
import { seededRandom } from '../../core/random';
import type { Band, Captives } from '../../life/roads/hideouts';
import { drawName, drawSurname } from '../../rules/character/names';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { FoeCall } from '../subjects/combat';

/** Text keys of members and leaders, by the people that hold the camp. */
const RANKS = {
  people: ['lw.raider.outlaw', 'lw.raider.outlawLead'],
  orcs: ['lw.raider.orc', 'lw.raider.orcLead'],
  giants: ['lw.giants.giant', 'lw.giants.chief'],
} as const;
const PEOPLES = { people: 'breton', orcs: 'orc', giants: 'giant' } as const;

const peopleOf = ({ orcs, giants }: Band) => (giants ? 'giants' : orcs ? 'orcs' : 'people');

/** Whether this is an orc who serves giants. */
export const isThrall = ({ entity }: Foe, { giants }: Band): boolean =>
  giants && entity.careerIndex !== FOE.Giant;

/** Family name of the leader of a human band. */
export const clanOf = ({ key }: Pick<Band, 'key'>): string =>
  drawSurname(PEOPLES.people, seededRandom(textSeed(key)));

export function captiveNames({ count, seed }: Captives): readonly string[] {
  const random = seededRandom(textSeed(seed));
  return Array.from({ length: count }, () => drawName('breton', random() < 0.5 ? 'male' : 'female', random));
}

/** The same for all players: other games have the id of its player before the key. */
const sharedKey = ({ key }: Foe): string => key.slice(key.lastIndexOf('/') + 1);

export class BandFolk {
  readonly #calls = new WeakMap<Foe, FoeCall>();

  constructor(
    private readonly fights: Fights,
    private readonly bandOf: (site: string) => Band | null,
    private readonly bandName: (band: Band) => string,
  ) {}

  /** Members at a site, dead or alive, the leader first. */
  at(site: string): readonly Foe[] {
    const all = this.fights.stage?.foes.filter((foe) => foe.owner === 'camp' && foe.site === site) ?? [];
    const isGiant = ({ entity }: Foe) => entity.careerIndex === FOE.Giant;
    return all.toSorted(
      (a, b) => Number(isGiant(b)) - Number(isGiant(a)) || (sharedKey(a) < sharedKey(b) ? -1 : 1),
    );
  }

  call(foe: Foe): FoeCall | null {
    const known = this.#calls.get(foe);
    if (known || foe.owner !== 'camp') return known ?? null;
    const band = this.bandOf(foe.site);
    return band && this.nameMember(foe, band);
  }

  /** Names a member of a band, also outside its camp. */
  nameMember(foe: Foe, band: Band): FoeCall {
    const folk = isThrall(foe, band) ? 'orcs' : peopleOf(band);
    const isLeader = this.at(foe.site)[0] === foe;
    const kind = isThrall(foe, band)
      ? t(foe.owner === 'camp' ? 'lw.giants.thrall' : 'lw.raider.thrall')
      : t(RANKS[folk][isLeader ? 1 : 0]);
    const random = seededRandom(textSeed(`${band.key}${sharedKey(foe)}`));
    const name = drawName(PEOPLES[folk], foe.entity.gender, random);
    const call = {
      name: isLeader && folk === 'people' ? `${name.split(' ')[0]} ${clanOf(band)}` : name,
      about: t('lw.raider.sub', { kind, faction: this.bandName(band) }),
    };
    this.#calls.set(foe, call);
    return call;
  }
}
