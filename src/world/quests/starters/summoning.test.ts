/*
 * Plays one real quest script through `QuestEngine` and calls `Summoning` as the talk window
 * would: ask for the topics, pick a prince, answer. `setUp` joins engine, world and a witch, and
 * the tests check who may call, what a refusal says and what an offer shows.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import script from '../../../../data/quests/classic/T0C00Y00.txt?raw';
import { FACTION } from '../../../core/codes/factions';
import { QuestEngine } from '../../../quests/machine/engine';
import { putAside } from '../../../quests/machine/questSaves';
import { completeHost, TestGame } from '../../../quests/machine/testGame';
import { QuestLibrary } from '../../../quests/script/library';
import { factionOf } from '../../../rules/guilds/factions';
import { testCharacter } from '../../../rules/testCharacter';
import type { StandingPerson } from '../../../scenes/scene';
import { t } from '../../../text/textManager';
import { showCutscene } from '../../../ui/journal/cutscene';
import { registerPresenter } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import { Summoning } from './summoning';

// The scene answers -1, so `#appear` stops before `pay` and no offer is answered, while the
// arguments of the call stay readable.
vi.mock('../../../ui/journal/cutscene', () => ({ showCutscene: vi.fn(async () => -1) }));

const REZOR = 16;

/**
 * The gold must reach the price of 10,000. With less, the topic has no list of princes and
 * `summon` does nothing.
 */
function setUp() {
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { 'T0C00Y00.txt': script } });
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const world = testWorld({
    player: testCharacter({ gold: 20_000 }),
    playAt: () => {},
    body: { eye: [0, 0, 0] },
  } as never);
  const witch = { factionId: FACTION.GlenmorilWitches, scene: {} } as StandingPerson;
  const prince = factionOf(REZOR)!.name;
  const summon = () => {
    const [call] = new Summoning(world, engine).topics(witch);
    call
      ?.topics?.()
      .find(({ label }) => label === prince)
      ?.answer?.('normal');
  };
  return { engine, prince, summon };
}

test('a prince whose quest was given up does not sell a second one', () => {
  const { engine, prince, summon } = setUp();
  putAside(engine, engine.startQuest('T0C00Y00')!);
  const said: string[] = [];
  onTestFinished(registerPresenter(({ rows }) => said.push(...rows) > 0));
  summon();
  expect(said).toEqual([t('summon.running', { prince })]);
});

test('in a temple, its people call princes for members, and guests do not', () => {
  const player = testCharacter({ guilds: [{ guild: 'Akatosh', rank: 9, since: 0 }] } as never);
  const { engine } = setUp();
  const summoning = new Summoning(testWorld({ player } as never), engine);
  const scene = { site: { key: 1, building: { data: { factionId: FACTION.AkatoshChantry } } } };
  // Players who cannot pay still get one topic, so the length depends only on who may call.
  const asked = (person: object) => summoning.topics({ scene, ...person } as never).length > 0;
  expect(asked({ factionId: FACTION.AkatoshChantry, who: { work: 1 } })).toBe(true);
  expect(asked({ factionId: FACTION.Merchants, isOfStory: true })).toBe(false);
});

test("a prince's offer names its destination and danger, as other offers do", () => {
  // `#appear` runs without a pause up to `showCutscene`, so the mock has its arguments as soon as
  // `summon` returns.
  setUp().summon();
  const [scene] = vi.mocked(showCutscene).mock.lastCall ?? [];
  expect(scene?.note).toContain(t('quest.terms.fair'));
});
