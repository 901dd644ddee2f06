/** Plays a whole quest: accepts it in a guild hall, completes it in a dungeon, and collects the reward. */

import { FACTION } from '../../core/codes/factions';
import type { Quest } from '../../quests/machine/quest';
import { GUILDS } from '../../rules/guilds/guilds';
import { t } from '../../text/textManager';
import { registerPresenter } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldQuests } from '../quests/worldQuests';
import type { WorldRuntime } from '../worldRuntime';
import { GIVER } from './trialGiver';

const TIMEOUT_MS = 40_000;
/** A quest of the hall that only leads to a foe and back. */
const THERE_AND_BACK = 'M0B00Y00';
const MAX_OFFERS = 80;
const PLAYER_LEVEL = 15;

/** Resolves once a message that was just requested is visible. */
const shown = () => new Promise((done) => setTimeout(done, 250));

function press(label: string): boolean {
  const button = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent?.includes(label),
  );
  button?.click();
  return button !== undefined;
}

/** Returns the figures, or throws an error that says what went wrong. */
export async function questTrial(
  world: WorldRuntime,
  fights: Fights,
  quests: WorldQuests,
): Promise<Readonly<Record<string, number>>> {
  const { engine } = quests;
  const read: string[] = [];
  // Closes every message at once, with the first choice.
  const stop = registerPresenter(({ rows, answer }) => {
    read.push(rows.join(' '));
    setTimeout(() => answer(0));
    return true;
  });
  const until = async (what: string, condition: () => boolean) => {
    const begun = performance.now();
    await world.until(() => condition() || performance.now() - begun > TIMEOUT_MS);
    if (!condition()) throw new Error(`[trial] timed out waiting for ${what}; read: ${read.join(' | ')}`);
  };
  try {
    const guild = GUILDS.find(({ faction }) => faction === FACTION.FightersGuild);
    // The guild gives beginners no such quest.
    world.player.level = PLAYER_LEVEL;
    world.player.guilds = [{ guild: guild?.key ?? '', rank: 0, joinedAt: 0 }];
    const hall = world.townHere()?.sites.find(({ building }) => building.data.factionId === guild?.faction);
    if (!hall) throw new Error('[trial] the town has no hall of the Fighters Guild');
    const site = quests.sites.of(hall);
    /** Talks to people until one of them has something to say about work. */
    const talkToQuester = async () => {
      read.length = 0;
      for (const thing of [...world.controller.scene.stage.things]) {
        if (thing.kind !== 'person') continue;
        thing.use();
        await shown();
        if (press(t('quest.work.ask'))) await shown();
        if (read.length > 0) return;
        press(t('talk.goodbye'));
        await shown();
      }
    };
    await quests.moveTo(site, null);
    let quest: Quest | undefined;
    for (let asked = 0; asked < MAX_OFFERS && quest?.definition.key !== THERE_AND_BACK; asked++) {
      if (quest) engine.tearDown(quest, false);
      await talkToQuester();
      await until('an offer that is accepted', () => engine.quests.size > 0);
      [quest] = engine.quests.values();
    }
    const key = quest?.definition.key ?? '';
    const foe = [...(quest?.resources.values() ?? [])].find(
      (resource) => resource.kind === 'Foe' && (resource.waiting ?? 0) > 0,
    );
    const lair = foe?.kind === 'Foe' && foe.at ? quest?.getPlace(foe.at)?.siteDetails : undefined;
    if (!quest || !lair) throw new Error(`[trial] ${key} has no waiting foe`);
    await quests.moveTo(lair, null);
    await until('the foe to stand in its lair', () => quests.foes.living.length > 0);
    const { stage } = fights;
    for (const foe of quests.foes.living) stage?.kill(foe, stage.player);
    await until(
      'its death to count',
      () => quest.resources.get(foe?.symbol ?? '') === foe && foe?.kind === 'Foe' && foe.killCount > 0,
    );
    const gold = world.player.gold;
    await quests.moveTo(site, null);
    await talkToQuester();
    await until('the quest to end', () => engine.quests.size === 0);
    const isWon = engine.ended.at(-1)?.outcome === 'won';
    if (!isWon || world.player.gold <= gold) throw new Error(`[trial] ${key} was not paid`);
    const questPaid = world.player.gold - gold;
    // Every quest must find its places in this province.
    const homeless = engine.library.keys.filter((wanted) => !engine.setUp(wanted, GIVER));
    return { questPaid, questsRefused: homeless.length };
  } finally {
    stop();
  }
}
