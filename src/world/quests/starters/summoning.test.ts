import { expect, onTestFinished, test } from 'vitest';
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
import { registerPresenter } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import { Summoning } from './summoning';

const REZOR = 16;

test('a prince whose quest was given up does not sell a second one', () => {
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { 'T0C00Y00.txt': script } });
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  putAside(engine, engine.startQuest('T0C00Y00')!);
  const said: string[] = [];
  onTestFinished(registerPresenter(({ rows }) => said.push(...rows) > 0));
  const world = testWorld({ player: testCharacter({ gold: 20_000 }) });
  const witch = { factionId: FACTION.GlenmorilWitches, scene: {} } as StandingPerson;
  const prince = factionOf(REZOR)!.name;
  const [call] = new Summoning(world, engine).topics(witch);
  call
    ?.topics?.()
    .find(({ label }) => label === prince)
    ?.answer?.('normal');
  expect(said).toEqual([t('summon.running', { prince })]);
});
