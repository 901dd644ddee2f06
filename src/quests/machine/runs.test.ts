/** Complete quests in a few lines each: the player's actions and the results. */

import { expect, it } from 'vitest';
import bribe from '../../../data/quests/classic/40C00Y00.txt?raw';
import cards from '../../../data/quests/classic/A0C00Y16.txt?raw';
import nightWatch from '../../../data/quests/classic/A0C01Y01.txt?raw';
import gift from '../../../data/quests/classic/A0C01Y09.txt?raw';
import slander from '../../../data/quests/classic/A0C01Y13.txt?raw';
import finger from '../../../data/quests/classic/A0C41Y18.txt?raw';
import idol from '../../../data/quests/classic/C0B3XY09.txt?raw';
import note from '../../../data/quests/classic/K0C00Y00.txt?raw';
import ransom from '../../../data/quests/classic/K0C00Y07.txt?raw';
import partner from '../../../data/quests/classic/K0C00Y09.txt?raw';
import captive from '../../../data/quests/classic/K0C01Y00.txt?raw';
import debts from '../../../data/quests/classic/K0C30Y03.txt?raw';
import monster from '../../../data/quests/classic/M0B00Y00.txt?raw';
import tiger from '../../../data/quests/classic/M0B00Y17.txt?raw';
import daughter from '../../../data/quests/classic/M0B21Y19.txt?raw';
import sleepless from '../../../data/quests/classic/N0B00Y08.txt?raw';
import daedra from '../../../data/quests/classic/N0B40Y07.txt?raw';
import apology from '../../../data/quests/classic/O0B00Y01.txt?raw';
import ivory from '../../../data/quests/classic/O0B00Y11.txt?raw';
import puppet from '../../../data/quests/classic/P0B00L01.txt?raw';
import escort from '../../../data/quests/classic/P0B10L10.txt?raw';
import trinket from '../../../data/quests/classic/Q0C0XY02.txt?raw';
import heart from '../../../data/quests/classic/Q0C4XY04.txt?raw';
import whistler from '../../../data/quests/classic/Q0C00Y03.txt?raw';
import relic from '../../../data/quests/classic/R0C60Y24.txt?raw';
import hat from '../../../data/quests/demos/__DEMO02.txt?raw';
import factions from '../../../data/quests/roleplay/Quests-Factions.txt?raw';
import places from '../../../data/quests/roleplay/Quests-Places.txt?raw';
import armorer from '../../../data/quests/roleplay/RRMSTARM1.txt?raw';
import bloodPrice from '../../../data/quests/roleplay/RRMSTARM2.txt?raw';
import pirates from '../../../data/quests/ships/VUR_SHIP_ATTACK_PIRATE.txt?raw';
import { nextStep } from '../journal/nextStep';
import { type Play, start } from './testQuest';
import { standsAt } from './whereabouts';

/** Only the logic of a shipped quest; its messages are replaced by their numbers. */
const logicOf = (script: string) => script.slice(script.indexOf('QBN:') + 4);

/** Lists the changes since the last call: messages, questions, items, foes, gold, reputation and outcome. */
function witness({ game, heard }: Play): () => string {
  // Starts empty, not with the pack, so that things which the quest hands out at its very start
  // still appear, as `+_thing` in the first step.
  let had = new Set<string>();
  // Starts with the money that the player already has, so the first step does not report it. Only
  // a fall is ever reported, as `paid 10`. Income moves the mark without a word: after a gain of
  // 100 and a later payment of 30, the second step says `paid 30`.
  let purse = game.purse;
  // Starts at zero, so a change of reputation that happens while the quest starts counts towards
  // the first step.
  let repute = 0;
  return () => {
    // As a set, it ignores how many of one thing the player has. A second copy of something in the
    // pack, or the loss of one of two, leaves no trace in the result.
    const has = new Set(game.pack);
    // Taking the entries out of the list reports each spawn in a single step. The names are
    // counted below, so three entries for `_beast` become `3x_beast`, and kinds appear in the
    // order of their first spawn.
    const foes = game.spawns.splice(0).map(({ foe }) => foe);
    // One sum over all factions: a gain of 10 with one and a loss of 10 with another in the same
    // step cancel out, and nothing is reported.
    const liked = [...game.reputations.values()].reduce((sum, value) => sum + value, 0);
    // The order of these entries is the order of words in the expected strings, whatever happened
    // first within a step: `1020? -_thing` has the question before the loss. Moving an entry
    // breaks the runs that expect both. Questions are read without being removed, so one that
    // stays open is listed again in each following step. An outcome of null or undefined reads
    // `left`, and deeds such as joining a guild come last.
    const noticed = [
      heard(),
      ...game.questions.map(({ lines }) => `${lines.map(({ text }) => text).join('')}?`),
      ...[...has].filter((thing) => !had.has(thing)).map((thing) => `+${thing}`),
      ...[...had].filter((thing) => !has.has(thing)).map((thing) => `-${thing}`),
      ...[...new Set(foes)].map((kind) => `${foes.filter((foe) => foe === kind).length}x${kind}`),
      game.purse < purse ? `paid ${purse - game.purse}` : '',
      liked === repute ? '' : `repute ${liked - repute}`,
      ...game.outcomes.splice(0).map((outcome) => outcome ?? 'left'),
      ...game.deeds.splice(0),
    ];
    // The marks move on after the comparison above, which still needs the old ones. Each call
    // therefore reports differences from the call before, not from the start.
    [had, purse, repute] = [has, game.purse, liked];
    // Parts without news are empty strings. Dropping them avoids double spaces, and makes a step
    // without any news exactly ''.
    return noticed.filter(Boolean).join(' ');
  };
}

/**
 * A step without an action. It collects what the start of the quest itself has caused, which would
 * otherwise be mixed into the result of the first real action.
 */
const begin = () => {};
/**
 * Like most helpers below, it takes its arguments now and the play later. Steps can thus be
 * written as plain data, before there is a quest to act on.
 */
const click = (symbol: string) => (play: Play) => play.click(symbol);
/**
 * Without a symbol, the choice of the foe is left to `play.kill`. The short scripts that use it
 * this way name a single foe, `_beast_`.
 */
const kill = (symbol?: string) => (play: Play) => play.kill(symbol);
const hurt = (play: Play) => play.hurt();
const use = (symbol: string) => (play: Play) => play.use(symbol);
/**
 * A symbol takes the player to that place, null takes them out of it. Several runs need the null
 * step, as their scripts react to leaving or to a second arrival.
 */
const go = (place: string | null) => (play: Play) => play.go(place);
/**
 * Tells the engine directly that a spell was cast. The id comes from the tables of the running
 * quest, so the name must be spelled as it is there: the `!` hides a failed lookup from the type
 * checker, and the event would then carry no id.
 */
const cast =
  (spell: string) =>
  ({ engine, quest }: Play) =>
    engine.handle({ kind: 'cast', spell: quest.tables.id('spells', spell)! });
/**
 * Hours may be fractions: `live(1 / 6)` is ten minutes, in which a spawner that works every 2
 * minutes sends 10 / 2 = 5 foes. Not interchangeable with `rest`: several runs rest first and meet
 * the foes once they live on.
 */
const live = (hours: number) => (play: Play) => play.live(hours);
/**
 * Passes time through `play.wait`, in one go for the player. Events that fall due meanwhile still
 * come in their order: with clocks of 1, 6 and 12 hours, `rest(24)` gives `1031 1032 1033`.
 */
const rest = (hours: number) => (play: Play) => play.wait(hours);
/**
 * Answers are chosen by position: 0 is the `yes` of a prompt, 1 its `no`. A question must be open
 * when the step runs.
 */
const yes = (play: Play) => play.answer(0);
const no = (play: Play) => play.answer(1);

/**
 * What the player does, and everything that must come of it in the words of `witness`. An empty
 * string is a claim too: the action must have no visible result at all.
 */
type Step = readonly [does: (play: Play) => void, comes: string];
interface Run {
  /**
   * The part of a quest script without its messages, written out in place or cut from a shipped
   * quest by `logicOf`. Texts therefore show up as bare numbers.
   */
  readonly logic: string;
  /**
   * Whatever `start` accepts besides the script, such as the hour or the place where the player
   * begins. Borrowing its parameter type keeps both in step.
   */
  readonly circumstances?: Parameters<typeof start>[1];
  /**
   * They run in order on the same play, so each one builds on the state that the earlier ones have
   * left.
   */
  readonly steps: readonly Step[];
}

/**
 * A quest with a good and a bad end, for the runs about joining a guild. Clicking the friend while
 * carrying the item wins. After ten hours the clock ends it without a reward, which is why those
 * runs rest for 11. The task of the clock must stay in front: one run replaces the first `end
 * quest` to add a loss of reputation, and a string pattern replaces just the first match.
 */
const DELIVERY = `Clock _limit_ 10:00

get item _thing_
start timer _limit_

_limit_ task:
end quest

_given_ task:
toting _thing_ and _friend_ clicked
give pc nothing
end quest
`;
/** From the gate of the fort to the armorer's own words. */
const ARMORERS_STORY: readonly Step[] = [
  [go('_fort'), '1026 1020'],
  [click('_captain'), '1040'],
  [click('_lord'), '1031 1032'],
  [click('_armorer'), '1052 1053 1054'],
];
/**
 * The line of a quest list that the guild runs hand to `start`. The faction named in it returns in
 * the result as `joined GeneralPopulace` after a success, and is absent after a failure.
 */
const BY_LETTER = { row: 'T, GeneralPopulace, P, 0, 0,' };

/**
 * The key of an entry becomes the title of its test, so adding an entry adds a test. Clock times
 * and intervals in the scripts explain the numbers of foes. For the hunters, for example,
 * `live(4)` is 240 minutes: the clock takes the first 60, and the remaining 180 have room for two
 * intervals of 79 minutes, hence `2x_beast`. For the avengers, play begins at 20:00 and the clock
 * runs out at 21:00, so both come before the nine hours end at 05:00. The day clears their task,
 * and the next night brings two again.
 */
const RUNS: Readonly<Record<string, Run>> = {
  'speaks in its first update': { logic: logicOf(hat), steps: [[begin, '1010']] },

  'gives a map before the reward, and nothing for an early click': {
    logic: `setvar _map_

variable _map_

_dead_ task:
killed 1 _beast_ saying 1011

_click_ task:
clicked npc _giver_

_early_ task:
when _click_ and not _dead_
clear _click_ _early_

_bonus_ task:
when _map_ and _click_
say 1080

_pay_ task:
when _bonus_
give pc nothing
end quest
`,
    circumstances: { without: 1003 },
    steps: [
      [click('_giver'), ''],
      [kill(), '1011'],
      [click('_giver'), '1080 1004 repute 5 won'],
    ],
  },

  'gives a map after the reward, although the quest is ending': {
    logic: logicOf(monster).replace(/( _nomap_)+/, ''),
    circumstances: { people: '' },
    steps: [
      [kill('_werewolf'), '1020'],
      [click('_questgiver'), '1004 1080 repute 5 won'],
    ],
  },

  'answers each ring of a bell that does not help yet': {
    logic: logicOf(tiger),
    circumstances: { people: '' },
    steps: [
      [begin, '+_I.00'],
      [use('_I.00'), '1040'],
      [use('_I.00'), '1040'],
      [(play) => play.hurt('_tiger'), ''],
      [use('_I.00'), '1041'],
    ],
  },

  'a giver who has confessed does not deny everything again': {
    logic: logicOf(slander),
    circumstances: { people: '' },
    steps: [
      [click('_giver'), '1020'],
      [({ engine, quest }) => engine.pickUp(quest.ref('_letter')), '+_letter'],
      [click('_giver'), '1021 -_letter'],
      [click('_giver'), ''],
    ],
  },

  'sends vampires by night only, even after a journey of a whole day': {
    logic: logicOf(relic),
    circumstances: { people: '' },
    steps: [
      [begin, '+_item'],
      [rest(24), ''],
      [live(3), ''],
      [rest(5), '1x_vampleader'],
    ],
  },

  'sends one cursed visitor each night, also to a player who sleeps at midnight': {
    logic: logicOf(finger),
    circumstances: { people: '', hour: 22 },
    steps: [
      [begin, '1004 +_letter +_finger'],
      [rest(8), '1x_F.00'],
      [live(2), ''],
      [rest(9), ''],
      [live(12), '1x_F.00'],
      [rest(36), ''],
      [live(1), ''],
    ],
  },

  'sends pirates who withdrew to players who wake up a day later': {
    logic: logicOf(pirates).replace(/( _noBuff_)+(?= _gotYou_)/, ''),
    circumstances: { people: '' },
    steps: [
      [begin, '1013 5x_warrior 5x_ally'],
      [(play) => Array.from({ length: 5 }, () => play.kill('_warrior')), '1016 5x_warrior 1x_healer'],
      [live(1), ''],
      // The archers who answer fliers are gone with their ship.
      [cast('Levitate'), ''],
      [rest(30), '2x_warrior'],
      [rest(24), 'lost'],
    ],
  },

  'sends no more robbers after a bargain, unless the player breaks it': {
    logic: `create foe _beast_ every 5 minutes 9 times with 100% success

_bargain_ task:
injured _beast_
restrain foe _beast_
`,
    steps: [
      [live(0.1), '1x_beast'],
      [(play) => play.hurt(), ''],
      [live(1), ''],
      [(play) => play.hurt(), '1x_beast'],
    ],
  },

  'is lost if the player kills the woman who was to be put to sleep': {
    logic: logicOf(sleepless),
    circumstances: { people: '' },
    steps: [
      [go('_castle'), ''],
      [kill('_F.00'), '1012 lost'],
    ],
  },

  'ends without the words of a person whom the player has not met': {
    logic: logicOf(daughter),
    circumstances: { people: '' },
    steps: [
      [click('_darkb'), '1050 1x_F.01'],
      [kill('_F.01'), 'repute -5'],
      [rest(24 * 5), '1070 +_letter 1x_enemy'],
      [rest(24 * 90), '-_letter lost'],
    ],
  },

  'a giver who was asked twice says nothing when the stolen goods are handed over elsewhere': {
    logic: logicOf(ivory),
    circumstances: { people: '' },
    steps: [
      [(play) => play.hurt('_guard'), '1060'],
      [({ engine, quest }) => engine.pickUp(quest.ref('_heist')), '1040 +_heist'],
      [click('_questgiver'), '1050'],
      [click('_questgiver'), ''],
      [(play) => play.hurt('_posse'), '1062?'],
      [yes, '1052 -_heist'],
    ],
  },

  'robbers do not ask for a weapon that the player has delivered': {
    logic: logicOf(apology),
    circumstances: { people: '' },
    steps: [
      [click('_contact'), '1010 +_gems'],
      [(play) => play.hurt('_F.02'), ''],
    ],
  },

  'hired guards do not come once the player has left the house that they guard': {
    logic: logicOf(ivory),
    circumstances: { people: '', hour: 22 },
    steps: [
      [go('_target'), ''],
      [go(null), ''],
      [rest(9), ''],
      [live(1), ''],
      [go('_target'), ''],
      [live(1), '3x_guard'],
    ],
  },

  'a night watch is lost once the whole evening has passed without the player': {
    logic: logicOf(nightWatch),
    circumstances: { people: '', hour: 14 },
    steps: [
      [rest(9), ''],
      [rest(1.5), 'lost'],
    ],
  },

  'a player who was hired in the evening can keep watch on the next one': {
    logic: logicOf(nightWatch),
    circumstances: { people: '', hour: 19 },
    steps: [
      [rest(26.5), ''],
      [go('_qgiverhome'), '1013'],
      [live(0.25), '1x_villains'],
    ],
  },

  'a lord who was spoken to in the fight does not take the contract from afar': {
    logic: logicOf(armorer),
    circumstances: { people: '', tables: { factions, places } },
    steps: [
      ...ARMORERS_STORY,
      [(play) => play.hurt('_guard1'), '1023'],
      [click('_lord'), ''],
      [go(null), ''],
      [({ engine, quest }) => engine.pickUp(quest.ref('_dbContract')), '+_dbContract'],
    ],
  },

  'a rescued armorer does not send the player back to the lord when a fight begins': {
    logic: logicOf(armorer),
    circumstances: { people: '', tables: { factions, places } },
    steps: [
      ...ARMORERS_STORY,
      [({ engine, quest }) => engine.pickUp(quest.ref('_dbContract')), '+_dbContract'],
      [click('_lord'), '1036 -_dbContract'],
      [click('_armorer'), '1059 repute 80'],
      [(play) => play.hurt('_guard1'), '1023'],
    ],
  },

  'after the surrender of the fort, nobody there receives the player as a guest': {
    logic: logicOf(armorer),
    circumstances: { people: '', tables: { factions, places } },
    steps: [
      [go('_fort'), '1026 1020'],
      [(play) => play.hurt('_guard1'), '1023'],
      [click('_lord'), ''],
      [live(1), '3x_soldiers'],
      [
        (play) => {
          // All sixty calls belong to one step, so their results are collected once, after the
          // last of them: message 1022 a single time, and one more soldier beside the three of the
          // step before.
          for (let soldier = 0; soldier < 60; soldier++) play.kill('_soldiers');
        },
        '1022 1x_soldiers',
      ],
      [click('_captain'), '1043'],
      [click('_lord'), '1037'],
      [click('_armorer'), '1059 repute 80'],
    ],
  },

  'a person whose time has run out stays until the player has left them': {
    logic: `Clock _time_ 01:00

start timer _time_
place npc _friend_ at _house_

_time_ task:
hide npc _friend_
say 1011
`,
    steps: [
      [go('_house'), ''],
      [rest(2), ''],
      [go(null), '1011'],
    ],
  },

  'shows the message about an empty grave before the end': {
    logic: `start task _dig_

_nothing_ task:
when _nogoods_ and _nofind_
say 1013

_dig_ task:
setvar _nogoods_
setvar _nofind_

variable _nogoods_

_nofind_ task:
end quest
`,
    steps: [[begin, '1013 over']],
  },

  'a click that delivers an item does not count as too early': {
    logic: `get item _thing_

_paid_ task:
toting _thing_ and _giver_ clicked
give pc nothing
end quest

_click_ task:
clicked npc _giver_

_early_ task:
when _click_ and not _dead_
say 1003
clear _click_ _early_

variable _dead_
`,
    steps: [
      [begin, '+_thing'],
      [click('_giver'), '1004 -_thing repute 5 won'],
    ],
  },

  'takes three items one by one, and gives three gems with one message': {
    logic: `Item _two_ mineral
Item _three_ organs
Item _a_ malachite
Item _b_ turquoise
Item _c_ jade

get item _thing_
get item _two_
get item _three_

_has1_ task:
toting _thing_ and _giver_ clicked
say 1024

_has2_ task:
toting _two_ and _giver_ clicked
say 1025

_has3_ task:
toting _three_ and _giver_ clicked
say 1026

_pay_ task:
when _has1_ and _has2_ and _has3_
give pc _a_
give pc _b_
give pc _c_
end quest
`,
    steps: [
      [begin, '+_thing +_two +_three'],
      [click('_giver'), '1024 -_thing'],
      [click('_giver'), '1025 -_two'],
      [click('_giver'), '1026 1004 +_a +_b +_c -_three repute 5 won'],
    ],
  },

  'runs a block until the player was at a place once, even if they are already there': {
    logic: `pc at _cave_ set _inside_

until _inside_ performed:
start quest NEXT

variable _inside_
`,
    circumstances: { inside: '_cave' },
    steps: [
      [begin, 'won'],
      [go(null), ''],
      [go('_cave'), ''],
      [go(null), ''],
    ],
  },

  'stops sending hunters for good after a cure': {
    logic: `Clock _hunt_ 01:00

start timer _hunt_

_hunters_ task:
when _hunt_
create foe _beast_ every 79 minutes 30 times with 100% success

_cured_ task:
clicked npc _friend_
say 1022

_stop_ task:
when _cured_
clear _hunters_
`,
    steps: [
      [live(4), '2x_beast'],
      [click('_friend'), '1022'],
      [live(12), ''],
    ],
  },

  'sends no foes that were removed during a rest': {
    logic: `Clock _over_ 00:20

start timer _over_
create foe _beast_ every 15 minutes 2 times with 100% success

_over_ task:
remove foe _beast_
`,
    steps: [
      [rest(1), ''],
      [live(1), ''],
    ],
  },

  'sends avengers at night, and as many again in the next night': {
    logic: `Clock _late_ 01:00

start timer _late_

_day_ task:
daily from 06:00 to 18:00
clear _avengers_

_avengers_ task:
when _late_ and not _day_ and not _given_
create foe _beast_ every 60 minutes 2 times with 100% success

variable _given_
`,
    circumstances: { hour: 20 },
    steps: [
      [live(9), '2x_beast'],
      [live(12), ''],
      [live(12), '2x_beast'],
    ],
  },

  'loses a duel that the player slept through, with each event at its time': {
    logic: `Clock _end_ 12:00
Clock _gone_ 01:00
Clock _duel_ 06:00

start timer _end_
start timer _gone_
start timer _duel_
prompt 1025 yes _yes_ no _no_

_yes_ task:
say 1018

_no_ task:
end quest

_gone_ task:
hide npc _giver_
say 1031

_duel_ task:
place foe _beast_ at _house_
say 1032

_end_ task:
end quest saying 1033
`,
    steps: [
      [begin, '1025?'],
      [yes, '1018'],
      [rest(24), '1031 1032 1033 lost'],
    ],
  },

  'spawns vermin while the player is in the house, until enough are dead': {
    logic: `pc at _house_ set _in_

_in_ task:
say 1012
start task _draw_

_draw_ task:
say 1040
setvar _rats_

variable _rats_

_spawn_ task:
when _in_ and _rats_ and not _done_
create foe _beast_ every 2 minutes indefinitely with 100% success

_done_ task:
killed 3 _beast_
say 1011
`,
    steps: [
      [go('_house'), '1012 1040'],
      [live(1 / 6), '5x_beast'],
      [go(null), ''],
      [live(1), ''],
      [go('_house'), '1x_beast'],
      [live(1 / 6), '5x_beast'],
      [kill(), ''],
      [kill(), ''],
      [kill(), '1011'],
      [live(1), ''],
    ],
  },

  'spawns night creatures every night': {
    logic: `_day_ task:
daily from 06:40 to 17:20

until _day_ performed:
create foe _beast_ every 19 minutes 3 times with 100% success
`,
    steps: [
      [live(5), ''],
      [live(2), '3x_beast'],
      [live(22), ''],
      [live(2), '3x_beast'],
    ],
  },

  'shows a message for every click on a sage and every wound of a mummy': {
    logic: `get item _thing_

_hurt_ task:
injured _beast_ saying 1016
unset _hurt_

_sage_ task:
clicked npc _friend_
have _thing_ set _shown_

variable _shown_

_reading_ task:
when _sage_ and _shown_
say 1025
clear _reading_ _empty_ _sage_ _shown_

_empty_ task:
when _sage_ and not _shown_
say 1026
`,
    steps: [
      [begin, '+_thing'],
      [click('_friend'), '1025'],
      [click('_friend'), '1025'],
      [hurt, '1016'],
      [hurt, '1016'],
    ],
  },

  'adds the player to a guild after a passed test': {
    logic: DELIVERY,
    circumstances: BY_LETTER,
    steps: [
      [begin, '+_thing'],
      [click('_friend'), '1004 -_thing repute 5 won joined GeneralPopulace'],
    ],
  },

  'does not after a forgotten test': {
    logic: DELIVERY,
    circumstances: BY_LETTER,
    steps: [
      [begin, '+_thing'],
      [rest(11), '-_thing repute -2 lost'],
    ],
  },

  'costs only the reputation that its script takes': {
    logic: DELIVERY.replace('end quest', 'change repute with _giver_ by -5\nend quest'),
    circumstances: BY_LETTER,
    steps: [
      [begin, '+_thing'],
      [rest(11), '-_thing repute -5 lost'],
    ],
  },

  'waits for the last answer before it ends': {
    logic: `get item _thing_

_given_ task:
toting _thing_ and _friend_ clicked
prompt 1020 yes _yes_ no _no_
end quest

_yes_ task:
say 1022
change repute with _friend_ by 10

variable _no_
`,
    steps: [
      [begin, '+_thing'],
      [click('_friend'), '1020? -_thing'],
      [yes, '1022 repute 10 over'],
    ],
  },

  'pays a debt with one message': {
    logic: `_collector_ task:
clicked npc _friend_
prompt 1080 yes _money_ no _no_

_money_ task:
pay 500 money do _paid_ otherwise do _no_

_paid_ task:
say 1082
enemies clear
give pc nothing
end quest saying 1004

_no_ task:
say 1083
`,
    steps: [
      [click('_friend'), '1080?'],
      [yes, '1082 1004 paid 500 repute 5 won'],
    ],
  },

  'pays trackers once, even if their contact is clicked again': {
    logic: `pc at _house_ set _fort_
setvar _agreed_

variable _fort_
variable _agreed_

_click_ task:
clicked npc _friend_

_pay_ task:
when _click_ and _agreed_
pay 300 gold do _hired_ otherwise do _poor_

_hired_ task:
say 1064
unset _poor_ _pay_

_poor_ task:
clear _click_ _poor_ _pay_

_forget_ task:
when _fort_
clear _click_
`,
    steps: [
      [click('_friend'), '1064 paid 300'],
      [go('_house'), ''],
      [go(null), ''],
      [click('_friend'), ''],
    ],
  },

  'a player who has taken the heart keeps it in later fights': {
    logic: logicOf(heart),
    circumstances: { people: '' },
    steps: [
      [kill('_seducer'), ''],
      [({ engine, quest }) => engine.pickUp({ uid: quest.uid, symbol: '_heart' }), '1040 +_heart'],
      [kill('_F.03'), ''],
    ],
  },

  'a player who let the mage go has time to fetch what he promised, also after the reward': {
    logic: logicOf(bribe).replace('pick one of _S.08_ _S.09_ _S.33_', 'setvar _S.33_'),
    circumstances: { people: '' },
    steps: [
      [({ hurt }) => hurt('_monster'), '1032?'],
      [yes, '1042 repute -20'],
      [kill('_monster1'), '1035'],
      [click('_qgfriend'), '1004 +_artifact'],
      [rest(12), ''],
      [({ engine, quest }) => engine.pickUp(quest.ref('_staff')), '+_staff'],
      [rest(2), 'won'],
    ],
  },

  'the servants of a seducer fight in her dungeon, and do not follow the player home': {
    logic: logicOf(idol),
    circumstances: { people: '', inside: '_dungeon' },
    steps: [
      [({ engine, quest }) => engine.pickUp(quest.ref('_evilfocus')), '1011?'],
      [no, '1012'],
      [go(null), ''],
      [live(1), ''],
      [go('_dungeon'), '1x_F.02 1x_spiders 1x_lesserdaedra 1x_F.03'],
    ],
  },

  'a daedra is banished only where it is': {
    logic: logicOf(daedra),
    circumstances: { people: '' },
    steps: [
      [begin, '+_spellScroll'],
      [go('_mondung'), ''],
      [({ hurt }) => hurt('_daedra'), ''],
      [use('_spellScroll'), '1030'],
      [go(null), ''],
      [cast('Banish_Daedra'), ''],
      [go('_mondung'), ''],
      [cast('Banish_Daedra'), '1060'],
    ],
  },

  'a rival whose offer was refused makes it again': {
    logic: logicOf(note),
    circumstances: { people: '' },
    steps: [
      [({ engine, quest }) => engine.pickUp(quest.ref('_mitem')), '+_letter +_mitem'],
      [click('_competitor'), '1014? -_mitem'],
      [no, '1016 +_mitem'],
      [click('_competitor'), '1014? -_mitem'],
      [yes, '1015 +_gem -_letter lost'],
    ],
  },

  'somebody who was refused her fee still talks when it is paid later': {
    logic: logicOf(debts),
    circumstances: { people: '' },
    steps: [
      [go('_house1'), ''],
      [click('_hooker'), '1011? paid 10'],
      [no, ''],
      [click('_hooker'), '1012 paid 10 repute 5'],
      [click('_hooker'), ''],
    ],
  },

  'a merchant names the price each time to a player who cannot pay': {
    logic: logicOf(gift),
    circumstances: { people: '' },
    steps: [
      [({ game }) => void game.pay(990), 'paid 990'],
      [go('_store'), ''],
      [click('_merchant'), '1041'],
      [click('_merchant'), '1041'],
    ],
  },

  'a clan does not forgive those who never answered its letter': {
    logic: logicOf(escort),
    circumstances: { people: '' },
    steps: [
      [begin, '1017 +_letter'],
      [rest(30 * 24), '-_letter repute -10 lost'],
    ],
  },
};

// Each entry is a pair of title and run. The title fills `%s`, and the callback skips it. Every
// run gets a play of its own, so none depends on another.
it.each(Object.entries(RUNS))('%s', (_, { logic, circumstances, steps }) => {
  // The quest is already running when this returns. What it did meanwhile waits in the lists of
  // the game until the first step is evaluated.
  const play = start(logic, circumstances);
  // One witness serves the whole run, because it remembers the pack, purse and reputation between
  // steps. A new one for each step would report the whole pack as gained every time.
  const noticed = witness(play);
  // All results are gathered before anything is compared. A failure then shows the whole course of
  // the quest, including the steps after the one that went wrong.
  const story = steps.map(([does]) => {
    // The action must be finished before the witness looks, or its results would slip into the
    // next step.
    does(play);
    return noticed();
  });
  // Compares the exact strings, so an additional message or a different order of words fails as
  // well as a missing one.
  expect(story).toEqual(steps.map(([, comes]) => comes));
});

// Two daily tasks move the same foe between two places. Placing a foe again must not bring back
// one that the player has killed.
it('a thief who moves every hour stays dead after being killed', () => {
  const play = start(`Place _inn_ local tavern

_noon_ task:
daily from 08:01 to 16:01
place foe _beast_ at _house_

_evening_ task:
daily from 16:02 to 23:59
place foe _beast_ at _inn_
`);
  // The record of the running quest itself. It is read again at the end, and shows what has
  // changed since.
  const thief = play.quest.getFoe('_beast');
  // Makes sure that the noon task has placed the foe, alive, before it is killed. Otherwise a
  // count of 0 at the end would prove nothing. A missing foe fails here too, as both values would
  // be undefined.
  expect([thief?.at, thief?.waiting]).toEqual(['_house', 1]);
  play.kill();
  // Play begins within the hours of the first task. Five hours later those of the second have
  // come, and it places the foe at the inn.
  play.wait(5);
  // `waiting` counts the living members of the group. A second placement that filled the group up
  // again would make it 1.
  expect(thief?.waiting).toBe(0);
});

// The first visit to the hideout comes before the player has any business there. It must not use
// up the meeting in the tavern that the story needs later.
it("the brotherhood's man waits in the tavern, even for a player who has shopped at the hideout", () => {
  const { quest, click, go } = start(logicOf(armorer), { people: '', tables: { factions, places } });
  // A function, because the answer changes as the story goes on: `standsAt` is asked anew each
  // time, and gives null while the man is nowhere to be met.
  const waits = () => standsAt(quest, quest.getPerson('_dbContact')!) !== null;
  // The early visit. The same place is entered again at the end, and there it is expected to make
  // a difference.
  go('_dbHideout');
  // Plays the shared opening for its effects and ignores the expected messages. The cast is sound
  // as long as these steps use nothing but `click` and `go`; a step that needs another member of
  // the play would fail when it runs.
  for (const [does] of ARMORERS_STORY) does({ click, go } as Play);
  go('_guild');
  click('_contact');
  // The man must be there despite the early visit. This also gives the last check its meaning, as
  // it shows that he was in the world before.
  expect(waits()).toBe(true);
  go('_dbTavern');
  click('_dbContact');
  // The second visit, now after the talk in the tavern. From here on the man is expected to be
  // gone.
  go('_dbHideout');
  expect(waits()).toBe(false);
});

it('after the armorer refuses, the hint for a stealthy player is the captain, not a fight', () => {
  const play = start(logicOf(armorer), { people: '', tables: { factions, places } });
  const { game, quest, click, go } = play;
  // Set before the player goes anywhere, so that the quest sees the high values from the first
  // step on. The hint at the end depends on the kind of player.
  game.attributes = 90;
  go('_guild');
  click('_contact');
  // Declines what the contact has just asked. The helper needs the whole play, which is why it is
  // kept beside its parts.
  no(play);
  go('_fort');
  click('_armorer');
  // The texts that name it are not part of the test.
  quest.known.add('_fort');
  // Compares the two properties that matter here, the deed and whom it concerns. Whatever else the
  // hint contains may change freely.
  expect(nextStep(quest)).toMatchObject({ deed: 'speak', symbol: '_captain' });
});

it("assassins who are after the player stop once the brotherhood's last price is paid", () => {
  const { game, quest, wait } = start(logicOf(bloodPrice), { people: '' });
  // Pauses after 3, 29 and 39 days, as the waits add up. The quest is left alone meanwhile, until
  // its assassins are out.
  for (const days of [3, 26, 10]) wait(days * 24);
  const assassins = quest.getFoe('_dbEnforcers')!;
  // The state before the payment: six assassins have been created and nothing holds them back.
  // Without this, the restraint at the end could have been there from the beginning.
  expect(assassins).toMatchObject({ spawned: 6, restrained: false });
  // Exactly the price, so the purse must end at 0. A smaller or larger demand would show in the
  // last check.
  game.purse = 300_000;
  // Another thirty days, in which the demand is met from the purse without any action of the
  // player.
  wait(30 * 24);
  // The three belong together: the money is gone, the quest counts as won, and the same assassins
  // are now restrained.
  expect([game.purse, quest.won, assassins.restrained]).toEqual([0, true, true]);
});

it('the cursed man is not hostile, so companions of the player do not attack him', () => {
  const { quest, click } = start(logicOf(trinket), { people: '', inside: '_tavern' });
  click('_man');
  // The man can take one of four shapes, each a foe of its own in the script. A symbol that the
  // quest does not know yields an empty list, which `flatMap` drops.
  const shapes = ['_giant', '_harpy', '_daedroth', '_zombie'].flatMap((symbol) => quest.getFoe(symbol) ?? []);
  // Foes that were not placed have null here and dead groups 0, so the filter keeps shapes that
  // are really present. The list `[true]` then says two things: exactly one shape waits, and it is
  // restrained.
  expect(shapes.filter(({ waiting }) => waiting).map(({ restrained }) => restrained)).toEqual([true]);
});

it('a friend who called killers stays in the room until the player leaves', () => {
  const { quest, go, kill } = start(logicOf(cards), { people: '' });
  go('_friend4home');
  kill('_F.00');
  // The record is kept, not a copy of its state, so both checks below look at the same person
  // before and after the player leaves.
  const friend = quest.getPerson('_friend4')!;
  // The killer is dead and the player still in the room: the friend must not vanish before their
  // eyes.
  expect(friend.hidden).toBe(false);
  go(null);
  expect(friend.hidden).toBe(true);
});

it('a daughter who was brought to safety lives in the house where the player left her', () => {
  // The first three actions are those of the run about the person whom the player has not met.
  // After five days the letter has come there, and here the player follows it up.
  const { engine, quest, click, kill, wait, go } = start(logicOf(daughter), { people: '' });
  click('_darkb');
  kill('_F.01');
  wait(24 * 5);
  go('_daughterhouse');
  click('_daughter');
  // Leaves the first house before entering the second, with the daughter already spoken to and
  // thus on her way with the player.
  go(null);
  go('_safehouse');
  // These two numbers together identify a house in the world. They are read from the quest, so the
  // expectation holds wherever the safe house was placed.
  const { mapId, buildingKey } = quest.getPlace('_safehouse')!.siteDetails;
  // The quest has ended, and its entry in `ended` outlives it. The partial match ignores other
  // properties, but the list of settlers must have exactly this one member.
  expect(engine.ended[0]).toMatchObject({
    outcome: 'won',
    settlers: [{ name: quest.getPerson('_daughter')?.name, house: [mapId, buildingKey] }],
  });
});

// Each row has the deeds that settle somebody's fate, and the message with which people greet the
// player afterwards. The deeds use the same helpers as the runs above, and `who` completes the
// title. The partner's fate is told by message 1009, the others' by 1008.
it.each([
  { who: 'a lover who was ransomed', script: ransom, greeting: 1008, deeds: [click('_kidnapper'), yes] },
  { who: 'a child who was brought home', script: whistler, greeting: 1008, deeds: [go('_home'), go(null)] },
  {
    who: 'a captive who never came home',
    script: captive,
    greeting: 1008,
    deeds: [go('_mondung'), click('_victim')],
  },
  {
    who: 'somebody who got his letter',
    script: puppet,
    greeting: 1008,
    deeds: [click('_vampire'), click('_pawn')],
  },
  {
    who: 'a partner who slipped away',
    script: partner,
    greeting: 1009,
    deeds: [(play: Play) => play.hurt('_enemy')],
  },
])('if the player reports too late, people know what became of $who', ({ script, greeting, deeds }) => {
  const play = start(logicOf(script), { people: '' });
  // The order counts, as with the steps of a run: the child, for instance, is brought home first,
  // and then the player leaves. No witness is kept, since the messages on the way do not matter
  // here.
  for (const does of deeds) does(play);
  // Thirty days without a report to the giver, long enough for each of these quests to run out of
  // time.
  play.wait(24 * 30);
  // Although the quest is lost, its greeting must tell what the player has really brought about.
  // Only the number of the message is compared, not its text.
  expect(play.engine.ended[0]).toMatchObject({ outcome: 'lost', greeting: { of: { message: greeting } } });
});
