/** Companions from quests, and what happens if they or the giver of a quest die. */

import type { Climate } from '../../core/codes/places';
import { runInSlices } from '../../core/steps';
import type { Resident } from '../../life/towns/residents';
import { nextStep } from '../../quests/journal/nextStep';
import { onlyReportIsLeft } from '../../quests/journal/taskAnalysis';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import type { QuestResource } from '../../quests/machine/resources';
import { standsAt } from '../../quests/machine/whereabouts';
import { isStory } from '../../quests/script/definition';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { type Fellow, smallTalk } from '../company/companion';
import type { Company } from '../company/company';
import type { Uses } from '../uses';
import { personOf, seedOf } from './questPeople';
import { readTownId } from './waitingGivers';

/** Reputation lost with the faction of a companion who was lost. */
const REPUTATION_LOSS = 10;

/**
 * Lets a quest go on without a companion who would soon have left: a clock of the script says goodbye for them. Returns
 * false if the quest needs them.
 */
function goesOnWithout(quest: Quest, symbol: string): boolean {
  const person = quest.getPerson(symbol);
  const parting = [...quest.tasks.values()].find(
    (task) =>
      quest.getClock(task.symbol) &&
      task.work.some(({ typeName, fields }) => typeName === 'DropFace' && fields['person'] === symbol) &&
      !task.work.some(({ typeName }) => typeName === 'EndQuest'),
  );
  const clock = parting && quest.getClock(parting.symbol);
  if (!person || !clock) return false;
  person.companion = false;
  person.destroyed = true;
  clock.endsAt = null;
  return true;
}

/**
 * Whether a companion was brought to the right place, and stays there. At a deadline they go their own way, and some
 * people are shown at another place after the quest.
 */
const hasArrived = (quest: Quest, one: QuestResource): boolean =>
  quest.questComplete &&
  quest.won &&
  !(
    one.kind === 'Person' &&
    (one.destroyed || one.isIndividualNPC || one.isQuestor || standsAt(quest, one) !== null)
  );

export class QuestCompany {
  constructor(
    private readonly world: Uses<'clock' | 'data' | 'living'>,
    private readonly engine: QuestEngine,
    private readonly company: Company,
  ) {
    company.lost.on(({ id }) => this.#lost(id));
  }

  /** Call after any change in a quest. */
  update(): void {
    const fellows = [...this.engine.quests.values()].flatMap((quest) =>
      [...quest.resources.values()].flatMap((resource) => this.#fellow(quest, resource) ?? []),
    );
    this.company.keep('quest', fellows);
  }

  #fellow(quest: Quest, resource: QuestResource): Fellow | null {
    const { uid, definition } = quest;
    if ((resource.kind !== 'Person' && resource.kind !== 'Foe') || !resource.companion) return null;
    const id = `${uid}:${resource.symbol}`;
    const npc = resource.kind === 'Person' ? (resource.likeness ?? resource.npc) : id;
    return {
      ...personOf({ ...resource, npc }, this.engine.here.climate as Climate),
      id,
      seed: seedOf(npc),
      ...(resource.kind === 'Foe' ? { fights: resource.type } : {}),
      // Named characters live on in the world.
      isEssential: isStory(definition.key) || (resource.kind === 'Person' && resource.isIndividualNPC),
      // Known individuals who really come along have left their place.
      isVision: resource.kind === 'Person' && resource.isIndividualNPC && !resource.hidden,
      // A rescued child does not vanish beside the mother.
      staysBehind: () => hasArrived(quest, resource),
      speak: () => {
        const word = smallTalk(this.world.clock.ownMinutes);
        hudText(t('company.says', { name: resource.name, word }));
      },
    };
  }

  /** The quest ends without a reward, unless it does not need them. */
  #lost(id: string): void {
    const [uid, symbol = ''] = id.split(':');
    const quest = this.engine.getQuest(Number(uid));
    if (!quest) return;
    const foe = quest.getFoe(symbol);
    if (foe && quest.waitsForFoe(symbol, 'KilledFoe')) {
      // The giver may pay for a dead one, too.
      foe.companion = false;
      this.engine.handle({ kind: 'killed', uid: quest.uid, symbol });
      return;
    }
    const person = quest.getPerson(symbol);
    if (person && person.faction > 0) this.engine.host.changeReputation(person.faction, -REPUTATION_LOSS);
    if (goesOnWithout(quest, symbol)) return;
    if (person) person.destroyed = true;
    this.engine.tearDown(quest);
  }

  /** The player has killed a resident of this town. Quests that cannot be won without them are lost. */
  slain({ seed }: Pick<Resident, 'seed'>): void {
    const { mapId } = this.engine.host.whereabouts();
    for (const quest of [...this.engine.quests.values()]) {
      const victim = [...quest.resources.values()].find((one) => {
        const id = one.kind === 'Person' ? readTownId(one.npc) : null;
        return id?.town === mapId && id.seed === seed;
      });
      if (victim?.kind !== 'Person') continue;
      const hadGoal = nextStep(quest) !== null;
      victim.destroyed = true;
      if (hadGoal && nextStep(quest) === null) this.engine.tearDown(quest);
    }
  }

  /**
   * Call at the end of a quest. Stores the outcome for the giver and their neighbours, and removes a dead giver from their
   * town.
   */
  async rememberGiver(quest: Quest, outcome: 'won' | 'lost'): Promise<void> {
    const { data, living } = this.world;
    const { questor, giver } = quest;
    const id = readTownId(questor);
    if (!id || !giver) return;
    const { town, seed } = id;
    if (!giver.destroyed) {
      const deed = outcome === 'won' ? 'done' : 'failed';
      // Without a journal entry, the player had not promised anything yet.
      const isNews = outcome === 'won' || (quest.log.size > 0 && !onlyReportIsLeft(quest));
      if (isNews) living.noteDeed(town, deed, { seed, name: giver.name });
      return;
    }
    const at = data.maps.atMapId(town);
    const location = at && data.maps.getLocation(at.region, at.location);
    if (!location) return;
    const resident = (await runInSlices(living.loadTown(location))).withSeed(seed);
    if (resident) living.recordDeath(town, resident.id);
  }
}
