/*
 * Runs short quest scripts through `nextStep` and checks the hint that the player would read. A
 * case starts a script, then moves the game on by going, clicking, killing or waiting, or by
 * writing to the state directly, and reads the hint again. Expectations within a case depend on
 * their order, because the same quest carries on from one to the next. Two cases compare the
 * step's symbol or site instead of its wording. The last block needs no quest and checks only the
 * article in a text.
 */
import { describe, expect, it } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { t } from '../../text/textManager';
import { townOf } from '../machine/testGame';
import { HUNT, PEOPLE, type Play, start } from '../machine/testQuest';
import { nextStep } from './nextStep';
import { stepText } from './steps';

/**
 * Searches afresh on every call, so it reflects the state of the moment. A null step stays null,
 * which is how cases expect no hint. The wording also depends on where the player is: at the house
 * a foe is named without the place.
 */
const card = ({ quest, engine }: Play) => {
  const step = nextStep(quest);
  return step && stepText(step, engine.here);
};

/**
 * Ends a quest with the giver. A click before `_done_` is forgotten, because `_early_` clears
 * `_back_`, so the search must put the goal first. A script that includes this has to define
 * `_done_` itself.
 */
const RETURN = `_back_ task:
clicked npc _giver_

_early_ task:
when _back_ and not _done_
clear _back_ _early_

_paid_ task:
when _back_ and _done_
give pc _gold_
end quest
`;

/** Answers questions about the hidden cave. */
const RUMOUR = 'There is something in ___cave_.';

describe('the next step', () => {
  it('leads to the goal, then back to the person who asked for it', () => {
    const play = start(`place foe _beast_ at _house_

_done_ task:
killed _beast_

${RETURN}`);
    // The quest has not mentioned a beast yet.
    expect(card(play)).toMatch(/^Go to House \d$/);
    // At the house the waiting foe turns into a fight, which names it even though no text has done
    // so.
    play.go('_house');
    expect(card(play)).toBe('Defeat the giant rat');
    play.go(null);
    // Symbols have no trailing underscore outside the script: `_beast_` there is `_beast` here.
    // Once the foe is known, the hint may name it from afar instead of giving only the house.
    play.quest.known.add('_beast');
    expect(card(play)).toMatch(/^Defeat the giant rat: House \d$/);
    play.kill();
    expect(card(play)).toBe('Go back to Orla Fenn');
  });

  it('names everything to do in this town before it names another town', () => {
    // The task gets the same symbol as the item, so `when _thing_ and _ring_` below asks whether
    // both were handed over, not where they lie.
    const brought = (item: string) => `${item} task:\ntoting ${item} and _giver_ clicked\nget item _gold_\n`;
    const play = start(
      `place item _thing_ at _cave_
place item _ring_ at _house_

${brought('_thing_')}
${brought('_ring_')}
_all_ task:
when _thing_ and _ring_
give pc nothing
end quest
`,
      { people: `${PEOPLE}Item _ring_ ring\n` },
    );
    // `_thing_` stands first in the condition, yet the house wins: both parts are equally long,
    // and the tie goes to the one on the player's map.
    expect(card(play)).toMatch(/House \d$/);
    play.go('_cave');
    expect(nextStep(play.quest)?.symbol).toBe('_thing');
  });

  it('names an item that nobody has mentioned only where it lies', () => {
    const play = start(`dialog link for item _thing_
place item _thing_ at _house_

_back_ task:
toting _thing_ and _giver_ clicked
give pc _gold_
end quest
`);
    // The link hides the item, so the step is only to go to the house. Fetching it is suggested
    // once the player stands there.
    expect(card(play)).toMatch(/^Go to House \d$/);
    play.go('_house');
    expect(card(play)).toMatch(/^Find /);
  });

  it.each([
    ['that the player expects', '', /^Be at House \d/],
    ['that comes as a surprise', 'dialog link for item _thing_', null],
  ])('waits at a place for an item %s', (_, link, hint) => {
    const play = start(
      `${link}
start timer _soon_

_soon_ task:
place item _thing_ at _house_

_back_ task:
toting _thing_ and _giver_ clicked
give pc _gold_
end quest
`,
      { people: `Clock _soon_ 1.00:00\n${PEOPLE}` },
    );
    // `#meeting` suggests a place only if the player knows it. Without this line both rows would
    // end in a plain wait, and the first one would fail. In the second row the item is hidden, so
    // its place is withheld although the house is known.
    play.quest.known.add('_house');
    if (hint) expect(card(play)).toMatch(hint);
    else expect(card(play)).toBeNull();
  });

  it('leads to the body that has the item, not to where the foe would be now', () => {
    const play = start(`place foe _beast_ at _house_
give item _thing_ to _beast_
pc at _cave_ set _later_

_later_ task:
place foe _beast_ at _cave_

_back_ task:
toting _thing_ and _giver_ clicked
give pc _gold_
end quest
`);
    // The foe dies at the house with the item on it. Entering the cave then sets `_later_`, whose
    // line names the same foe at another place. The step must still carry the site of the body, so
    // the site itself is compared.
    play.go('_house');
    play.kill();
    play.go('_cave');
    expect(nextStep(play.quest)?.site).toEqual(play.quest.getPlace('_house')?.siteDetails);
  });

  it('leads to who promises an item if the foe that has it never comes', () => {
    // No line brings `_beast_` into the world, so the search for the item's carrier finds nothing
    // and falls back to the line that gives `_thing_` to the player. That runs by a timer which a
    // talk with `_friend_` starts. The rats are a rival goal, made dear by their number: `killed
    // 60` adds 59 to its cost.
    const play = start(
      `give item _thing_ to _beast_
place foe _rat_ at _cave_

_promise_ task:
clicked npc _friend_
start timer _soon_

_soon_ task:
give pc _thing_ notify 1011

_back_ task:
toting _thing_ and _giver_ clicked
give pc _gold_
end quest

_slain_ task:
killed 60 _rat_
give pc _gold_
`,
      { people: `Clock _soon_ 6.00:00\nFoe _rat_ is Giant_rat\n${PEOPLE}` },
    );
    expect(card(play)).toMatch(/^Speak to /);
  });

  it('leads to a creditor only with enough gold, as to agree without it counts as a refusal', () => {
    const play = start(`log 1010 step 0

_ask_ task:
clicked npc _friend_
prompt 1011 yes _pay_ no _refused_

_pay_ task:
pay 5000 money do _paid_ otherwise do _refused_

_paid_ task:
give pc nothing
end quest

_refused_ task:
log 1012 step 1
change repute with _friend_ by -20
`);
    // Two paths have to stay shut. The search drops the payment as too dear, and `personToAsk`,
    // which runs because the log has an entry, skips `_friend_` because a yes would lead to that
    // same payment.
    expect(card(play)).toBeNull();
    // Exactly the price is enough, as only a sum above the purse counts as too dear.
    play.game.purse = 5000;
    expect(card(play)).toMatch(/^Speak to /);
  });

  it('leads to the person who marks a place on the map, and then to the place', () => {
    const play = start(`place foe _beast_ at _cave_

_word_ task:
clicked npc _friend_
reveal _cave_

_done_ task:
killed _beast_

${RETURN}`);
    expect(card(play)).toMatch(/^Speak to /);
    // The click runs `reveal _cave_`, and from then on the place can be named.
    play.click('_friend');
    expect(card(play)).toMatch(/^Go to /);
  });

  it('goes on to what the player keeps after the thanks', () => {
    // The thanks are given in the opening lines and are therefore over at once. With no reward
    // left to reach, the search turns to tasks that make an item permanent.
    const play = start(`place item _thing_ at _house_
give pc nothing

_found_ task:
clicked item _thing_
make _thing_ permanent
`);
    expect(card(play)).toMatch(/^Find /);
  });

  it('is empty after the thanks if the player could keep only what they have handed over', () => {
    const play = start(
      `get item _thing_
create npc _friend_

_done_ task:
toting _thing_ and _friend_ clicked
give pc nothing
start timer _soon_

_soon_ task:
make _thing_ permanent
end quest
`,
      { people: `Clock _soon_ 00:30\n${PEOPLE}` },
    );
    // The click hands `_thing_` over. An item that is with a person no longer counts as something
    // to keep, so `_soon_` is not a goal although it would make the item permanent.
    play.click('_friend');
    expect(card(play)).toBeNull();
  });

  it('calls a foe by its own name if the texts do', () => {
    const hunt = `place foe _beast_ at _house_

_done_ task:
killed _beast_

${RETURN}`;
    const play = start(hunt, { says: '=beast_ has stolen the spoons.' });
    play.quest.known.add('_beast');
    // The name is read from the quest, not written out, so the case does not depend on which name
    // the foe was given.
    expect(card(play)).toContain(`Defeat ${play.quest.getFoe('_beast')?.name}: House`);
  });

  it('uses the name that the script gives a foe, even if no text mentions it', () => {
    const people = PEOPLE.replace('Giant_rat', 'Giant_rat named Old_Whiskers');
    // Zero minutes and 100 percent bring the foe at once. It then stands near the player without a
    // fixed place, so the hint has no house after the name.
    const come = 'create foe _beast_ every 0 minutes 1 times with 100% success';
    const play = start(`${come}\n\n_done_ task:\nkilled _beast_\n\n${RETURN}`, { people });
    expect(card(play)).toBe('Defeat Old Whiskers');
  });

  it.each([
    ['killed', 'Defeat the giant rat'],
    ['injured', 'Wound the giant rat'],
  ])('names the foe of a journal entry, who is to be %s before the time is up', (deed, hint) => {
    // `_done_` has no lines, so a search from the reward would find only `_end_`, which comes with
    // the timer. The foe is reached through `towards` in the journal entry. With `injured` the
    // fight becomes a wounding, as the foe may have to live.
    const play = start(
      `log 1010 step 0 towards _beast_
create foe _beast_ every 0 minutes 1 times with 100% success
start timer _end_

_done_ task:
${deed} _beast_

_end_ task:
give pc nothing
`,
      { people: `Clock _end_ 100:00\n${PEOPLE}` },
    );
    expect(card(play)).toBe(hint);
  });

  it('leads back to a fight that the player has left', () => {
    const play = start(`${HUNT}_done_ task:
killed 6 _beast_

${RETURN}`);
    // The hint is kept because leaving the cave has to bring back exactly the same one, not just
    // another way to some place.
    const way = card(play);
    expect(way).toMatch(/^Go to Place/);
    play.go('_cave');
    expect(card(play)).toBe('Be on your guard');
    play.go(null);
    expect(card(play)).toBe(way);
  });

  it('remembers foes who stay where the player has left them, if no others will come', () => {
    const play = start(`create foe _beast_ every 0 minutes 1 times with 100% success

_done_ task:
killed _beast_

${RETURN}`);
    // The spawner's single time is used up, so no line will bring the foe again. Only the count of
    // foes left behind still leads to the fight.
    play.engine.leaveFoes();
    expect(card(play)).toBe('Defeat the giant rat');
    play.kill();
    expect(card(play)).toBe('Go back to Orla Fenn');
  });

  it('finds an item before it is delivered, and does not reveal what must be asked about', () => {
    const people = `${PEOPLE}Item _book_ trinket named The_Hundred_Wells\n`;
    const play = start(
      `rumor mill 1099
dialog link for location _cave_
place item _book_ at _cave_
create npc _friend_

_done_ task:
toting _book_ and _friend_ clicked
give pc nothing
end quest
`,
      { people, says: RUMOUR },
    );
    expect(card(play)).toBe('Ask people about it');
    // Stands for an answer from the people asked: the cave is now known and the item in it can be
    // fetched.
    play.quest.known.add('_cave');
    expect(card(play)).toMatch(/^Find the Hundred Wells: Place \d of kind -1$/);
    // With the item in the pack nothing is left to find, and only now does `#delivery` let the
    // step to `_friend_` through.
    play.engine.pickUp(play.quest.ref('_book'));
    expect(card(play)).toMatch(/^Take the Hundred Wells to \w+ \w+, House \d$/);
  });

  it.each([
    ['is there', 'place foe _beast_ at _house_', '', /^Be at House \d when the time comes$/],
    ['comes when the player is there', 'pc at _house_ set _come_', '_come_', /^Go to House \d$/],
  ])('leads to the known house where a foe %s in the evening, not to people', (_, evening, come, hint) => {
    // `come` is empty in the first row and switches two pieces of the script. In that row the foe
    // itself is placed by the hour; in the second, the player's arrival sets a task that places
    // it. By day the foe belongs to the cave, which stays hidden, so the hint has to look ahead to
    // the house in the evening.
    const play = start(
      `rumor mill 1099
dialog link for location _house_
dialog link for location _cave_

_day_ task:
daily from 06:00 to 18:00
${come ? 'pc at _cave_ set _surprise_' : 'place foe _beast_ at _cave_'}

_evening_ task:
daily from 18:01 to 23:00
${evening}

_surprise_ task:
place foe _beast_ at _cave_

${come ? '_come_ task:\nplace foe _beast_ at _house_\n' : ''}
_done_ task:
killed 1 _beast_

${RETURN}`,
      { says: RUMOUR },
    );
    expect(card(play)).toBe('Ask people about it');
    play.quest.known.add('_house');
    expect(card(play)).toMatch(hint);
    // The place is right but the hour is not. The step to go there is done, so the wait before it
    // is shown, with the start of `_evening_` at 18:01.
    play.go('_house');
    expect(card(play)).toBe('Wait until 18:01');
  });

  it('leads to the town of a hidden house whose name the player has read, and only there to its people', () => {
    // The text names the den twice. The form with two leading underscores is the one that
    // `#toTownOf` looks for in the pages already read, and the log line makes the player read it
    // at the start.
    const play = start(
      `rumor mill 1099
dialog link for location _den_
log 1099 step 0
place foe _beast_ at _den_

_done_ task:
killed 1 _beast_

${RETURN}`,
      { people: `${PEOPLE}Place _den_ remote house2\n`, says: 'There is something in _den_, in __den_.' },
    );
    expect(card(play)).toMatch(/^Go to Place \d of kind \d+$/);
    // Puts the player in the town but not in the house. As the place is set by hand, `handle` is
    // called before the next hint is read.
    play.game.place = townOf(play.quest.getPlace('_den')!.siteDetails.mapId);
    play.engine.handle();
    expect(card(play)).toBe('Ask people about it');
  });

  it.each([
    ['leads on', 'will probably not come', 15, 12, /^Find the \w+.*: House \d$/],
    ['leads on', 'will probably not come', 15, 20, /^Find the \w+.*: House \d$/],
    ['is to wait', 'is certain to come', 100, 12, /^Wait until 18:00$/],
    ['is to wait', 'is certain to come', 100, 20, /^Be on your guard$/],
  ])('%s if a foe %s (chance %i %%, at %i:00)', (_, __, percent, hour, hint) => {
    // One attempt at 15 percent fails with a chance of 0.85. That is above 0.5, so the spawner
    // costs 15 more and the way through the item at the house is cheaper. At 100 percent the
    // chance to fail is 0 and the spawner wins: at noon the hint waits for the end of `_day_` at
    // 18:00, and at 20:00 the foe is due within 15 minutes.
    const play = start(
      `place item _thing_ at _house_

_day_ task:
daily from 06:00 to 18:00

_night_ task:
when not _day_
create foe _beast_ every 15 minutes 1 times with ${percent}% success

_found_ task:
clicked item _thing_
place foe _beast_ at _cave_

_done_ task:
killed 1 _beast_

${RETURN}`,
      { hour },
    );
    expect(card(play)).toMatch(hint);
  });

  it('finds the way to a hidden person who is also named in a conversation with them', () => {
    // Naming `_friend_` in `_told_` needs `_click_`, which needs `_friend_` to be found first: a
    // circle. `_guess_` comes early in the file so that the search enters this circle before it
    // reaches `_found_`. The dead end seen from inside must not be remembered, or the real way
    // through the item would be lost.
    const play = start(
      `dialog link for person _friend_
create npc _friend_
place item _thing_ at _house_

_guess_ task:
when _never_ and _click_
place foe _beast_ at _cave_

_told_ task:
when _click_ and _found_
say 1099
place foe _beast_ at _cave_

_click_ task:
clicked npc _friend_

_found_ task:
clicked item _thing_
add dialog for person _friend_

variable _never_

_paid_ task:
killed 1 _beast_
give pc _gold_
end quest
`,
      { says: 'That was _friend_.' },
    );
    expect(card(play)).toMatch(/^Find the .*: House \d$/);
  });

  it('does not send players to ask for a house in which they have met the foe', () => {
    const play = start(
      `rumor mill 1099
dialog link for location _house_
place foe _beast_ at _house_

_done_ task:
killed 1 _beast_

${RETURN}`,
      { says: 'There is something in _house_.' },
    );
    expect(card(play)).toBe('Ask people about it');
    // Going there makes the house known to the quest. Leaving without a kill must not bring back
    // the advice to ask.
    play.go('_house');
    play.go(null);
    expect(card(play)).toMatch(/^Go to House \d$/);
  });

  it.each([
    [
      'suggests a person who may know more before asking people at random',
      'say 1003',
      /^Speak to \w+ \w+, House \d$/,
    ],
    [
      'but not a person with whom talking does harm',
      'change repute with _friend_ by -5',
      /^Ask people about it$/,
    ],
  ])('%s', (_, comesOfIt, told) => {
    const play = start(
      `rumor mill 1099
dialog link for location _cave_
place item _thing_ at _cave_
create npc _friend_

_met_ task:
clicked npc _friend_
${comesOfIt}

_done_ task:
toting _thing_ and _giver_ clicked
give pc nothing
end quest
`,
      { says: RUMOUR },
    );
    // An entry without text is enough: `personToAsk` runs only when the log is not empty. The rows
    // differ in what the talk brings, and lost repute rules the person out.
    play.quest.log.set(0, { lines: [] });
    expect(card(play)).toMatch(told);
  });

  it.each([
    [
      'a person who names a hidden place',
      'create npc _friend_',
      'clicked npc _friend_ say 1099',
      /^Speak to /,
    ],
    [
      'a letter that names a hidden place',
      'place item _letter_ at _house_',
      'killed _beast_',
      /^Find the Letter/,
    ],
  ])('leads to %s', (_, begins, told, way) => {
    const play = start(
      `dialog link for location _cave_
place item _thing_ at _cave_
${begins}

_told_ task:
${told}

_done_ task:
toting _thing_ and _giver_ clicked
give pc nothing
end quest
`,
      { says: 'It lies in ___cave_.', people: `Item _letter_ letter used 1099\n${PEOPLE}` },
    );
    expect(card(play)).toMatch(way);
    // Lets the quest word the message directly, in place of the talk or the letter. This reveals
    // the cave, and both rows continue with the same hint.
    play.quest.wording(1099);
    expect(card(play)).toMatch(/^Find the .*: Place \d of kind -1$/);
  });

  it('leads to the end of a quest without a reward', () => {
    // No task gives a reward, so `end quest` itself becomes the goal. It counts because `_done_`
    // is not a clock's task.
    const play = start(`log 1010 step 0
place foe _beast_ at _house_

_done_ task:
killed _beast_
end quest
`);
    expect(card(play)).toMatch(/^Go to House/);
  });

  it.each([
    { limit: '10:00', end: 'end quest', shared: null, hint: 'Wait until 21:00' },
    { limit: '08:00', end: 'end quest', shared: null, hint: null },
    { limit: '08:00', end: 'end quest', shared: 20 * 60, hint: 'Wait until 21:00' },
    { limit: '08:00', end: 'place npc _friend_ at _house_', shared: null, hint: 'Wait until 21:00' },
  ])('shows until when to wait, unless the deadline comes first: $limit, $end, $shared', (row) => {
    const { limit, end, shared, hint } = row;
    // The day starts at noon, so 21:00 is 540 minutes away. A limit of 10:00 leaves 600 and the
    // wait fits; 08:00 leaves 480 and it does not. The limit is ignored in a shared world, where
    // the hour is not the player's own, and when its task does not end the quest.
    const logic = `start timer _limit_
log 1099 step 0

_limit_ task:
${end}

_night_ task:
daily from 21:00 to 23:59

_come_ task:
when _night_
create foe _beast_ every 10 minutes 1 times with 100% success

_done_ task:
killed _beast_

${RETURN}`;
    const people = `${PEOPLE}Clock _limit_ ${limit}\n`;
    const play = start(logic, { people, says: 'In =limit_ days.' });
    // Null means that the world is not shared. The value has to be set before the hint is read, as
    // the search asks for it then.
    play.engine.host.sharedMinutes = () => shared;
    expect(card(play)).toBe(hint);
  });

  it('says to wait if it takes hours or a clock is about to run out', () => {
    // At 1:00 `_night_` is already set, so `not _night_` has to wait for its last hour, 3:00.
    const hours = start(
      `_night_ task:
daily from 00:00 to 03:00

_click_ task:
clicked npc _giver_

_paid_ task:
when _click_ and not _night_
give pc _gold_
end quest
`,
      { hour: 1 },
    );
    expect(card(hours)).toBe('Wait until 3:00');
    // Three hours from noon are 180 minutes. This is below the limit of 720, so the clock's end is
    // given as an hour.
    const watch = start(
      `start timer _watch_

_watch_ task:
give pc nothing
end quest
`,
      { people: 'Clock _watch_ 03:00\n' },
    );
    expect(card(watch)).toBe('Wait until 15:00');
  });

  it('continues after a first conversation has explained the choices', () => {
    const play = start(
      `_click_ task:
clicked npc _host_

_told_ task:
when _click_ and not _met_ and not _done_
place foe _beast_ at _cave_
clear _click_

_met_ task:
clicked npc _friend_

_done_ task:
killed _beast_

_thanked_ task:
when _click_ and _met_
give pc nothing
end quest

_paid_ task:
when _click_ and _done_
give pc _gold_
end quest
`,
      { people: `Person _host_ group Innkeeper local\n${PEOPLE}` },
    );
    const host = play.quest.getPerson('_host')?.name;
    expect(card(play)).toContain(`Speak to ${host}`);
    // `_told_` clears the click again, as neither `_met_` nor `_done_` is set. Only after this
    // first talk does the search ask for one of the two before sending the player back to the
    // host.
    play.click('_host');
    expect(card(play)).toContain(`Speak to ${play.quest.getPerson('_friend')?.name}`);
    play.click('_friend');
    expect(card(play)).toContain(`Speak to ${host}`);
  });

  it('names the spell once there is a target for it', () => {
    const play = start(`create npc _friend_

_met_ task:
clicked npc _friend_
cast Open spell do _done_

variable _done_

${RETURN}`);
    expect(card(play)).toMatch(/^Speak to /);
    // The click runs the casting line's task, so its target is there. Before that, the talk is
    // shown and not the spell.
    play.click('_friend');
    // Without the spell, learning it comes before all else; with it, the cast itself is next.
    play.game.isMage = false;
    expect(card(play)).toMatch(/^Learn Open/);
    play.game.isMage = true;
    expect(card(play)).toBe('Cast Open');
    play.engine.handle({ kind: 'cast', spell: play.quest.tables.id('spells', 'Open')! });
    expect(card(play)).toBe('Go back to Orla Fenn');
  });

  it('never sends to a muted person, and sends out again if an event happens on the road', () => {
    const play = start(`until _deed_ performed:
mute npc _friend_

_deed_ task:
killed _beast_

_in_ task:
clicked npc _friend_
pc at _house_ set _inside_

variable _inside_

_done_ task:
when _in_ and not _inside_
give pc nothing
end quest

_start_ task:
when not _deed_
place foe _beast_ at _cave_
create npc _friend_
`);
    expect(card(play)).toMatch(/^Go to Place/);
    // The kill sets `_deed_`, which ends the `until` task that mutes `_friend_`. Before it, the
    // search has to lead to the foe instead.
    play.kill();
    expect(card(play)).toMatch(/^Speak to /);
    // Merges the house into the present place, so the click happens inside and `_inside_` gets
    // set. `not _inside_` can then be met only by leaving.
    play.game.place = { ...play.game.place, ...play.quest.getPlace('_house')!.siteDetails };
    play.click('_friend');
    expect(card(play)).toMatch(/^Go out again: House/);
  });

  it('leads to the goal first if an earlier conversation would have no effect', () => {
    // Unlike `RETURN`, the paying task asks only for `_click_`. That the foe must come first
    // follows solely from `_early_`, which would clear a premature click.
    const play = start(`place foe _beast_ at _cave_

_click_ task:
clicked npc _giver_

_done_ task:
killed _beast_

_early_ task:
when _click_ and not _done_
clear _click_ _early_

_paid_ task:
when _click_
give pc _gold_
end quest
`);
    expect(card(play)).toMatch(/^Go to Place/);
    play.kill();
    expect(card(play)).toBe('Go back to Orla Fenn');
  });

  it('reminds players of an appointment while they can still get there', () => {
    const play = start(
      `start timer _later_

_later_ task:
place npc _friend_ at _house_

_met_ task:
clicked npc _friend_
give pc nothing
`,
      { people: `Clock _later_ 6.00:00\n${PEOPLE}` },
    );
    play.quest.known.add('_house');
    expect(card(play)).toBeNull();
    play.game.place = townOf(2000);
    // A wait of six days costs at least 7. With no journey the reminder starts at 3, so there is
    // none; a journey of six days raises the limit to 9.
    play.game.journey = 6;
    expect(card(play)).toMatch(/^Be at House \d.* when the time comes$/);
  });

  it('says to stay where a person or more foes are expected', () => {
    const play = start(
      `start timer _soon_

_soon_ task:
place npc _friend_ at _house_

_met_ task:
clicked npc _friend_
create foe _beast_ every 5 minutes 4 times with 100% success

_done_ task:
killed 2 _beast_

${RETURN}`,
      {
        people: `Clock _soon_ 1.00:00
Item _gold_ gold
Person _giver_ group Questor
Person _friend_ faction The_Merchants remote
Place _house_ local house2
Foe _beast_ is Giant_rat
`,
      },
    );
    // Takes the person out of the world, so that the timed line is what brings them to the house.
    play.quest.getPerson('_friend')!.at = null;
    expect(card(play)).toBeNull();
    play.quest.known.add('_house');
    expect(card(play)).toMatch(/^Be at House \d when the time comes$/);
    // Waits past the clock's one day, after which `_friend_` is at the house.
    play.wait(25);
    play.go('_house');
    play.click('_friend');
    expect(card(play)).toBe('Be on your guard');
    // A tenth of an hour is six minutes, just over the spawner's five, so one foe comes. The
    // number left is shown from two upwards and disappears after the first kill.
    play.wait(0.1);
    expect(card(play)).toBe('Defeat the giant rat (2 left)');
    play.kill();
    expect(card(play)).toBe('Defeat the giant rat');
    play.wait(0.1);
    play.kill();
    expect(card(play)).toBe('Go back to Orla Fenn');
  });

  it('leads a companion home after the reward', () => {
    const play = start(`add _friend_ face
pc at _house_ set _home_

_paid_ task:
clicked npc _giver_
give pc _gold_

_home_ task:
drop _friend_ face
end quest
`);
    expect(card(play)).toBe('Go back to Orla Fenn');
    // The reward has been given, so no goal is left. The search then looks for the task in which
    // the companion leaves, and that one needs the house.
    play.click('_giver');
    expect(card(play)).toMatch(/^Go to House \d$/);
  });

  it('is no old letter if its journal entry would come too late', () => {
    const play = start(
      `get item _letter_
_letter_ used do _read_

_read_ task:
log 1010 step 0

_told_ task:
clicked npc _guide_
log 1011 step 1

_dared_ task:
clicked npc _rival_
prompt 1012 yes _yields_ no _fights_

_yields_ task:
say 1013

_fights_ task:
create foe _beast_ every 1 minutes 1 times with 100% success

_won_ task:
killed _beast_
give pc nothing
`,
      {
        people: `Item _letter_ letter used 1020
Person _guide_ group Resident1 local
Person _rival_ group Resident2 local
Foe _beast_ is Giant_rat
`,
      },
    );
    expect(card(play)).toMatch(/^Read the Letter/);
    // The guide adds the entry of step 1. The entry that the letter would add has step 0 and is
    // now behind it, so the hint has to move on to the rival.
    play.click('_guide');
    expect(card(play)).toContain(`Speak to ${play.quest.getPerson('_rival')?.name}`);
  });

  it('is empty if the player can only wait', () => {
    // A full day is over the 720 minutes for which an hour is suggested, so the wait has no hour
    // to show and the result is null.
    const play = start(
      `start timer _soon_

_soon_ task:
give pc nothing
end quest
`,
      { people: 'Clock _soon_ 1.00:00\n' },
    );
    expect(card(play)).toBeNull();
  });
});

// A building type without a name is put into the hint as it is. The article must come from the
// texts, and once only, even for a type that covers two buildings.
it.each([
  [BUILDING.Palace, 'Go to the Palace'],
  [BUILDING.Town4, 'Go to the Town Hall and Arena'],
])('a building of type %i without a name has an article in a hint', (type, hint) => {
  expect(t('quest.step.go', { where: t(`world.building.${type}`) })).toBe(hint);
});
