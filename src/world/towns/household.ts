/** Courting, a wedding and a house full of children: what comes of talking to the same person again and again. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Json, SaveSection } from '../../core/saveSection';
import { rollChild } from '../../life/family/children';
import { type Ask, answerAsk, courtshipLine, type Reply, tasteOf } from '../../life/family/courtship';
import {
  type Bond,
  childrenOf,
  type Family,
  type FamilyMember,
  memberOf,
  PLAYER_ID,
} from '../../life/family/family';
import { familyTalk, memberName } from '../../life/family/familyTalk';
import { readBond, readMember } from '../../life/family/readFamily';
import type { Resident } from '../../life/towns/residents';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/characterSheet';
import { hudText } from '../../ui/notify';
import { type TalkTopic, TONES } from '../../ui/talk/useTalk';
import type { WorldRuntime } from '../worldRuntime';

/** Days on which two have spoken before one of them may ask for more. */
const ACQUAINTED = 2;
/** Whoever has been courted so well can be asked for their hand. */
const ASKABLE = 3;

type Loose = Readonly<Record<string, unknown>>;
const recordOf = (raw: unknown): Loose =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw) ? (raw as Loose) : {};

export class Household {
  #family: Family;
  #day = 0;
  readonly #leave: () => void;

  constructor(private readonly world: WorldRuntime) {
    this.#family = { members: [this.#player()], bond: null };
    const { hooks, living } = world;
    const { greeting } = hooks;
    hooks.greeting = (person) => this.#talk(person)?.word ?? greeting(person);
    hooks.talkTopics.push((person) => this.#topics(person));
    living.newcomers = (town) => childrenOf(this.#family).flatMap((child) => residentOf(child, town));
    this.#leave = world.played.on(() => this.#passDays());
  }

  get #today(): number {
    return Math.floor(this.world.clock.minutes / MINUTES_PER_DAY);
  }

  #player(): FamilyMember {
    const { name, gender } = this.world.player;
    const [given = name, ...rest] = name.split(' ');
    return {
      id: PLAYER_ID,
      kind: 'player',
      given,
      surname: rest.join(' '),
      gender,
      look: gender === 'female' ? 'northWomanA' : 'northManA',
      coat: 0,
      born: 0,
      home: null,
    };
  }

  #passDays(): void {
    const day = this.#today;
    if (day === this.#day) return;
    this.#day = day;
    const family = this.#family;
    const spouse = family.bond?.stage === 'wed' ? memberOf(family, family.bond.with) : null;
    if (!spouse) return;
    const settings = { race: 'breton' };
    const child = rollChild(family, spouse, { day, rng: Math.random, at: spouse.home, settings });
    if (!child) return;
    hudText(t(`family.born.${child.gender === 'male' ? 'son' : 'daughter'}`, { name: child.given }));
    for (const one of child.home ? residentOf(child, child.home.town) : []) {
      this.world.living.join(child.home?.town ?? 0, one);
    }
  }

  // --- What is said

  #keyOf({ who, scene }: StandingPerson): string | null {
    if (!who || !scene.location) return null;
    return who.id.startsWith('child') ? who.id : `${scene.location.mapTableData.mapId}/${who.id}`;
  }

  #talk(person: StandingPerson) {
    const key = this.#keyOf(person);
    return key === null ? null : familyTalk(this.#family, key, this.#today);
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const { who, scene } = person;
    const kin = this.#talk(person);
    if (kin) {
      return [
        { label: courtshipLine('family'), answer: () => kin.lines.join(' ') },
        { label: t('family.come'), answer: () => kin.refusal },
      ];
    }
    const key = this.#keyOf(person);
    if (!who || !scene.location || key === null || who.job === 'child' || who.job === 'elder') return [];
    const { bond } = this.#family;
    if (bond && bond.with !== key && bond.stage !== 'courting') return [];
    if (this.world.living.daysSpoken(scene.location, who) < ACQUAINTED) return [];
    const ours = bond?.with === key ? bond : null;
    if (ours?.stage === 'betrothed') return [this.#ask('wedding', ours, who, key)];
    const courted: Bond = ours ?? {
      with: key,
      name: who.name,
      stage: 'courting',
      favour: 0,
      asked: 0,
      wedding: null,
    };
    return [
      this.#ask('court', courted, who, key),
      ...(courted.favour >= ASKABLE ? [this.#ask('propose', courted, who, key)] : []),
    ];
  }

  #ask(ask: Exclude<Ask, 'family'>, bond: Bond, who: Resident, key: string): TalkTopic {
    return {
      label: t(`family.topic.${ask}`),
      asks: (tone) => courtshipLine(ask, TONES.indexOf(tone)),
      answer: (tone) => {
        this.#family.bond = bond;
        const reply = answerAsk(bond, ask, TONES.indexOf(tone), tasteOf(who), this.#today);
        if (reply.kind === 'wed') this.#wed(who, key);
        return wordsOf(reply, who.name);
      },
    };
  }

  #wed({ name, gender, look, coat, home }: Resident, key: string): void {
    const [given = name, ...rest] = name.split(' ');
    const town = Number(key.split('/')[0]);
    this.#family.members.push({
      id: key,
      kind: 'resident',
      given,
      surname: rest.join(' '),
      gender,
      look,
      coat,
      born: 0,
      home: home === undefined ? null : { town, door: home },
    });
  }

  /** For the character sheet. */
  lines(): readonly Holding[] {
    const { bond, members } = this.#family;
    return [
      ...(bond?.stage === 'betrothed' ? [{ label: bond.name, note: t('family.is.promised') }] : []),
      ...(bond?.stage === 'courting' ? [{ label: t('family.courts', { name: bond.name }) }] : []),
      ...members.flatMap((member) => {
        const talk = familyTalk(this.#family, member.id, this.#today);
        return talk ? [{ label: memberName(member), note: talk.is }] : [];
      }),
    ];
  }

  // --- Saves

  get section(): SaveSection {
    return {
      key: 'family',
      write: (): Json => JSON.parse(JSON.stringify({ ...this.#family, day: this.#day })) as Json,
      load: (raw) => {
        const { members, bond, day } = recordOf(raw);
        const known = (Array.isArray(members) ? members : []).map(readMember).filter((one) => one !== null);
        const own = known.find(({ id }) => id === PLAYER_ID) ?? this.#player();
        this.#family = {
          members: [own, ...known.filter(({ id }) => id !== PLAYER_ID)],
          bond: readBond(bond),
        };
        this.#day = typeof day === 'number' ? day : 0;
      },
    };
  }

  end(): void {
    this.#leave();
  }
}

function wordsOf(reply: Reply, name: string): string {
  if (reply.kind === 'cooled') return t('legacy.court.cooled', { name });
  return reply.kind === 'wait' ? t('family.reply.wait', { n: reply.days }) : t(`family.reply.${reply.kind}`);
}

/** A child lives with its family, and is met like everybody else there. */
function residentOf({ id, home, gender, look, coat, ...name }: FamilyMember, town: number): Resident[] {
  if (home?.town !== town) return [];
  const seed = Number(id.replace(/\D/g, '')) + 1;
  return [
    { id, seed, job: 'child', name: memberName(name), race: 'breton', gender, look, coat, home: home.door },
  ];
}
