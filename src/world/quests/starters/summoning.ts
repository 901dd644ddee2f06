/** Summoning of Daedra princes: for a price, each offers a quest. */

import { SOUND } from '../../../core/codes/sounds';
import { individualOf } from '../../../quests/individuals';
import type { QuestEngine } from '../../../quests/machine/engine';
import type { Quest } from '../../../quests/machine/quest';
import { answerOffer } from '../../../quests/talk/offers';
import { paragraphsOf } from '../../../quests/talk/paragraphs';
import { termsOf } from '../../../quests/talk/terms';
import { factionOf } from '../../../rules/guilds/factions';
import { GUILDS, mayUse } from '../../../rules/guilds/guilds';
import { pay } from '../../../rules/shops/services';
import type { StandingPerson } from '../../../scenes/scene';
import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { showCutscene } from '../../../ui/journal/cutscene';
import { messageBox } from '../../../ui/notify';
import type { TalkTopic } from '../../../ui/talk/enhancedTalk';
import { speaksForHouse } from '../../towns/houseStaff';
import type { Uses } from '../../uses';
import { isWitch } from '../questGivers';
import { lookOf } from '../questPeople';

const PRICE = 10_000;
/** Quest of each prince, by faction number. */
const WISHES: readonly (readonly [prince: number, quest: string])[] = [
  [1, 'V0C00Y00'],
  [2, 'Y0C00Y00'],
  [3, '20C00Y00'],
  [4, 'X0C00Y00'],
  [5, '70C00Y00'],
  [6, '50C00Y00'],
  [7, '80C0XY00'],
  [8, 'W0C00Y00'],
  [9, '60C00Y00'],
  [10, 'U0C00Y00'],
  [11, '30C00Y00'],
  [12, '10C00Y00'],
  [13, '90C00Y00'],
  [14, '40C00Y00'],
  [15, 'Z0C00Y00'],
  [16, 'T0C00Y00'],
];
/** One in this many summons is answered by the mad prince instead. */
const MIX_UPS = 20;
const MAD_PRINCE = '60C00Y00';
/** Not for players who have turned adult quests off. */
const ADULT = '80C0XY00';

export class Summoning {
  constructor(
    private readonly world: Uses<'body' | 'playAt' | 'player'>,
    private readonly engine: QuestEngine,
  ) {}

  topics(person: StandingPerson): readonly TalkTopic[] {
    if (!this.#canCall(person)) return [];
    const label = t('summon.ask', { gold: PRICE });
    if (this.world.player.gold < PRICE) return [{ label, answer: () => t('summon.poor') }];
    return [
      {
        label,
        topics: () =>
          WISHES.filter(([, quest]) => quest !== ADULT || readSetting('World', 'AdultQuests')).map(
            ([prince, quest]): TalkTopic => {
              const name = factionOf(prince)?.name ?? '';
              const note = t(`summon.prince.${prince}`);
              return { label: name, note, answer: () => this.#call(name, quest), ends: true };
            },
          ),
      },
    ];
  }

  /** Witches summon for everybody, people of guilds and temples for members of sufficient rank. */
  #canCall(person: StandingPerson): boolean {
    const { site } = person.scene;
    if (!site) return isWitch(person);
    if (!speaksForHouse(person)) return false;
    const hall = GUILDS.find(({ faction }) => faction === site.building.data.factionId);
    return hall !== undefined && mayUse(this.world.player, hall, 'DaedraSummoning');
  }

  #call(prince: string, wish: string): null {
    const { engine } = this;
    const isMixedUp = engine.host.random() * MIX_UPS < 1;
    const quest = (isMixedUp ? this.#questFor(MAD_PRINCE) : null) ?? this.#questFor(wish);
    if (!quest) void messageBox(t(this.#refusal(wish) ?? 'summon.noQuest', { prince }), { title: prince });
    else void this.#appear(quest);
    return null;
  }

  async #appear(quest: Quest): Promise<void> {
    const { engine, world } = this;
    const [faction = 0] = WISHES.find(([, key]) => key === quest.definition.key) ?? [];
    const offer = quest.wording(1000);
    world.playAt(SOUND.Thunder1, world.body.eye);
    const choice = await showCutscene({
      title: factionOf(faction)?.name ?? '',
      rows: offer ? paragraphsOf(offer).filter((row) => row !== '') : [],
      note: termsOf(quest, world.player.level),
      picture: lookOf({ faction, sex: individualOf(faction)?.sex ?? 'male' }),
      choices: [t('quest.answer.yes'), t('quest.answer.no')],
      // The call costs the same for a no, so a stray key must not send the prince away.
      mustChoose: true,
    });
    // The player has died or was taken elsewhere: the prince has no answer.
    if (choice < 0) return;
    // Not before: a save made meanwhile has no offer.
    if (pay(world.player, PRICE)) answerOffer(engine, quest, offer, choice === 0);
  }

  /** Why a prince has no second quest: each artifact exists only once. Null before the first. */
  #refusal(wish: string): 'summon.running' | 'summon.done' | null {
    const { engine } = this;
    const givenUp = [...engine.shelved.values()].find(({ key }) => key === wish);
    const isPaid =
      givenUp?.isPaid || engine.ended.some(({ key, outcome }) => outcome === 'won' && key === wish);
    if (isPaid) return 'summon.done';
    // The journal still offers one that was given up, without a new price.
    return givenUp || engine.running(wish) ? 'summon.running' : null;
  }

  #questFor(wish: string): Quest | null {
    return this.#refusal(wish) ? null : this.engine.setUp(wish);
  }
}
