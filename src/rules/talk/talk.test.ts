import { describe, expect, it } from 'vitest';
import { FACTIONS } from '../guilds/factions';
import { testCharacter } from '../testCharacter';
import { KeySubjectHints, type QuestPlace } from './keySubjectHints';
import { TalkTopics } from './talkTopics';
import { isWillingToTalk } from './tones';

const house = (buildingKey: number, buildingType: number, factionId = 0) => ({
  buildingKey,
  buildingType,
  factionId,
  name: `house ${buildingKey}`,
});
const labelsOf = (topics: TalkTopics) => {
  const list: { label: string; knows: null }[] = [];
  topics.addRegionalItems(list);
  return list.map(({ label }) => label);
};

describe('topics about places', () => {
  it('offers types of building that the town lacks, and a palace only if the region has one', () => {
    const town = [house(1, 0), house(2, 13), house(3, 11, 40)];
    const nowhere = labelsOf(new TalkTopics({ buildings: () => town }));
    expect(nowhere).toContain('an armourer');
    expect(nowhere).toContain('the Fighters Guild');
    expect(nowhere).not.toContain('an alchemist');
    expect(nowhere).not.toContain('the Mages Guild');
    expect(nowhere).not.toContain('the palace');
    const inRegion = new TalkTopics({ buildings: () => town, currentRegionIndex: () => 3 });
    expect(labelsOf(inRegion).filter((label) => label === 'the palace')).toHaveLength(1);
  });
});

describe('the way to a building', () => {
  const answers = (random: number, inside: boolean, place: QuestPlace | null) => {
    const marked: number[] = [];
    const hints = new KeySubjectHints({
      random: () => random,
      isPlayerInside: () => inside,
      questPlace: () => place,
      buildingCompassDirection: () => 'north',
      markOnMap: (key) => marked.push(key),
    });
    hints.currentKeySubjectBuildingKey = 9;
    return { text: hints.getKeySubjectBuildingHint(), marked };
  };
  it.each([
    ['seldom marked on the map', 0.2, false, false, [9]],
    ['mostly told', 0.5, false, false, []],
    ['always marked for a quest', 0.9, false, true, [9]],
    ['always described indoors', 0.1, true, true, []],
  ] as const)('is %s', (_, random, inside, quest, marked) => {
    const place: QuestPlace | null = quest ? { questPlaceResourceHintTypeReceived: 'None' } : null;
    const answer = answers(random, inside, place);
    expect(answer.marked).toEqual(marked);
    if (marked.length === 0) expect(answer.text).toContain('north');
  });

  it('stays marked once it was marked', () => {
    const place: QuestPlace = { questPlaceResourceHintTypeReceived: 'LocationWasMarkedOnMap' };
    answers(0.1, true, place);
    expect(place.questPlaceResourceHintTypeReceived).toBe('LocationWasMarkedOnMap');
  });
});

it.each([
  ['court', 'polite', true],
  ['court', 'blunt', false],
  ['people', 'polite', false],
  ['people', 'blunt', true],
] as const)('a player whom they dislike is answered at %s in a %s tone: %s', (company, tone, answers) => {
  const { id } = FACTIONS.find(({ kind }) => kind === company)!;
  const player = testCharacter({ factionReputation: { [id]: -30 } });
  player.skills = { ...player.skills, Etiquette: 50, Streetwise: 50 };
  expect(isWillingToTalk(player, id, tone)).toBe(answers);
});
