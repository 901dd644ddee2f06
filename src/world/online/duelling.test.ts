import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Fighter } from '../../combat/battlefield';
import { Emitter } from '../../core/emitter';
import type { UnknownRecord } from '../../core/loose';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { totalOf } from '../../rules/character/attributes';
import type { SpellRecord } from '../../rules/entity';
import { powerType } from '../../rules/items/artifacts';
import { equipItem } from '../../rules/items/equip';
import { makeByName } from '../../rules/items/makeItem';
import { addEffect } from '../../rules/magic/activeEffects';
import { applySpell } from '../../rules/magic/cast';
import { spellOf } from '../../rules/magic/spells';
import { reapplyHeldEnchantments } from '../../rules/magic/wornEffects';
import { sheetOf } from '../../rules/online/duel';
import type { Body, MessageKind } from '../../rules/online/messages';
import { testCharacter } from '../../rules/testCharacter';
import type { SceneMode } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import type { Countdown } from '../../ui/online/countdown';
import type { Offer, Offers, StatusLine } from '../../ui/online/offers';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Duelling } from './duelling';

/** A duel partner beside the player, and a record of what the player's game sends. */
function meetBo(stage: unknown = null, self = 'ann') {
  // Bo stands one metre from the player. Tests move him by replacing feet on this same object,
  // which the client's peers map also holds.
  const bo = { id: 'bo', name: 'Bo', feet: [1, 0, 0], height: 1.8, look: null } as unknown as PeerRecord;
  const player = testCharacter();
  const controller = {
    mode: 'exterior' as SceneMode,
    scene: { location: null, site: null },
    changing: false,
    inner: null,
  };
  const arena = {
    isHere: true,
    // Bo loses his position on the way in, as a player does who has entered the room but is not
    // yet visible there.
    stepOntoSand: async () => {
      controller.mode = 'dungeon';
      bo.feet = null;
      return true;
    },
  };
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0], eye: [0, 1.6, 0] },
    control: {
      camera: { pitch: 0, yaw: Math.PI / 2 },
      // May name faced before its declaration, because it runs only after meetBo has passed that
      // line.
      face: (yaw: number) => {
        faced = yaw;
      },
    },
    controller,
    location: () => null,
    playAt: () => {},
  });
  let faced: number | null = null;
  const told: unknown[] = [];
  const spoils: string[] = [];
  // Holds one handler for each message kind. A second registration of the same kind would replace
  // the first.
  const heard = new Map<MessageKind, (from: string, body: never) => void>();
  // A kind without a handler is dropped silently, so a misspelt or unregistered message shows up
  // only in a later expectation.
  const says = <Kind extends MessageKind>(kind: Kind, body: Body<Kind>) =>
    heard.get(kind)?.('bo', body as never);
  const client = {
    id: self,
    status: 'open',
    room: 'dungeon.0',
    peers: new Map([['bo', bo]]),
    on: (kind: MessageKind, take: (from: string, body: never) => void) => {
      heard.set(kind, take);
      return () => {};
    },
    notice: new Emitter<[string, UnknownRecord]>(),
    peerLeft: new Emitter<[PeerRecord]>(),
    // Keeps the bodies but not their kinds. Tests therefore look for values such as 'declined' or
    // 'lost' in told.
    send: (_kind: MessageKind, body: unknown) => {
      told.push(body);
      return true;
    },
  };
  // Only the latest card and status line are kept, and undefined means that none is showing.
  let offered: Offer | undefined;
  let status: StatusLine | undefined;
  const offers = {
    make: (offer: Offer) => {
      offered = offer;
    },
    withdraw: () => {
      offered = undefined;
    },
    showStatus: (line: StatusLine) => {
      status = line;
    },
    setStatus: () => {},
    hideStatus: () => {
      status = undefined;
    },
  };
  // Follows the player's health, so a test can bring the player down just by setting it to zero.
  world.combat.isPlayerDown.answer('fights', () => player.health <= 0);
  world.combat.alone.answer('arena', () => controller.mode === 'dungeon');
  // The stage goes in as part of the fights. It stays null in tests that never let a blow or a
  // wound reach it.
  const duelling = new Duelling(
    world,
    { stage, player: { entity: player, feet: [0, 0, 0] } } as unknown as Fights,
    arena,
    client as unknown as RareziSessionClient,
    offers as unknown as Offers,
    { show: () => {} } as unknown as Countdown,
    () => {},
    () => {},
    { lost: (to) => spoils.push(`to ${to}`), won: async ({ id }) => void spoils.push(`from ${id}`) },
  );
  // Bo challenges, and the player accepts on the card that this has just made. The sand and gear
  // flags are the terms of the duel.
  const agrees = (sand: boolean, gear = false) => {
    says('duelAsked', { sheet: sheetOf(testCharacter()), sand, gear });
    offered?.answer(true);
  };
  /** Passes the count before the duel. */
  const count = () => {
    // The three seconds lie between two updates, as they would in a running game.
    duelling.update();
    vi.advanceTimersByTime(3000);
    duelling.update();
  };
  // The last three entries are functions because their variables are reassigned later. Plain
  // values would stay as they were when meetBo returned.
  return {
    ...{ duelling, player, bo, says, told, agrees, count, spoils },
    faced: () => faced,
    offered: () => offered,
    status: () => status,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a bout on the sand begins before the other player is visible there, and ends if they run away', async () => {
  const { duelling, bo, says, agrees, count } = meetBo();
  agrees(true);
  // The step onto the sand is asynchronous, so it gets a turn to finish before Bo reports that he
  // is there too.
  await Promise.resolve();
  says('onSand', {});
  // Bo still has no feet here. A missing position must not hold up the start or count as running
  // away.
  count();
  expect(duelling.live).toBe(true);
  bo.feet = [100, 0, 0];
  duelling.update();
  expect(duelling.live).toBe(false);
});

test('a duel begins after a count, with the players face to face', () => {
  const { duelling, bo, agrees, count, faced } = meetBo();
  agrees(false);
  duelling.update();
  // During the count the opponent is already fixed, but rivalIn gives nothing, so no blow can land
  // early.
  expect([duelling.live, duelling.isAgainst('bo'), duelling.blows.rivalIn(bo)]).toEqual([
    false,
    true,
    undefined,
  ]);
  // Bo stands along the x axis, a quarter turn from yaw zero. Since faced starts as null, this
  // also proves that the player was turned.
  expect(faced()).toBeCloseTo(Math.PI / 2);
  count();
  expect(duelling.live).toBe(true);
});

test.each(['ann', 'cid'])('a duel begins if %s and Bo challenge each other at the same moment', (self) => {
  const { duelling, bo, says, told } = meetBo(null, self);
  const asked = { sheet: sheetOf(testCharacter()), sand: false, gear: false };
  // The player's challenge goes out first, and Bo's crosses it with the same terms.
  duelling.rows(bo)[0]!.act();
  says('duelAsked', asked);
  // Neither side may turn the other down, or the two challenges would cancel each other.
  expect(told).not.toContain('declined');
  // Only one of the two accepts.
  expect(duelling.isAgainst('bo')).toBe(self === 'ann');
  // Seen from ann, the crossing challenge settles the duel at once. Seen from cid, it takes Bo's
  // acceptance.
  if (self === 'cid') says('duelAccepted', asked.sheet);
  expect(duelling.isAgainst('bo')).toBe(true);
});

test('a challenge to somebody who has just sent the same one accepts theirs', () => {
  const { duelling, bo, says } = meetBo();
  // The row is fetched before Bo's challenge arrives, so it must check for one when it is used,
  // not when it is built.
  const [ask] = duelling.rows(bo);
  says('duelAsked', { sheet: sheetOf(testCharacter()), sand: false, gear: false });
  ask!.act();
  expect(duelling.isAgainst('bo')).toBe(true);
});

test('arrows and harmful spells only reach the opponent', () => {
  const { duelling, bo, told, agrees, count } = meetBo();
  expect(duelling.blows.rivalIn(bo)).toBeUndefined();
  agrees(false);
  count();
  const reach = duelling.blows.rivalIn(bo)!;
  // Empties the array in place, because the client's send goes on pushing to this same one.
  told.length = 0;
  // Only the first of these two spells, Fireball, may appear in told. The other must send nothing.
  for (const spell of [spellOf(14)!, spellOf(64)!]) reach(spell, 1);
  const bow = { ...makeByName('Short Bow'), poison: 1 };
  reach(bow, 0.5);
  // As against foes, a poison works once.
  expect(bow.poison).toBeUndefined();
  // The array must match in length too, so an extra message for the second spell would fail here.
  expect(told).toMatchObject([
    { spell: { name: 'Fireball' } },
    { weapon: { name: expect.stringContaining('Bow') }, draw: 0.5 },
  ]);
});

test("the other game calculates a blow with the attacker's enchantments", () => {
  const hit = vi.fn();
  const { duelling, player, says, told, agrees, count } = meetBo({ hit, prepare: async () => {} });
  agrees(false);
  count();
  const blade = { ...makeByName('Longsword'), enchantments: [{ type: powerType('Sharp'), param: 5 }] };
  player.items.push(blade);
  equipItem(player, blade);
  duelling.blows.strike(blade, 'side', 2.5);
  // Sends the player's own blow back as if Bo had struck it. The attacker is then rebuilt from the
  // message, so the 5 points of Sharp must have travelled with it.
  says('duelBlow', told.at(-1) as Body<'duelBlow'>);
  // The first argument of hit is the attacker.
  const { entity } = hit.mock.lastCall![0] as Fighter;
  expect(totalOf(entity, 'Sharp')).toBe(5);
});

test.each([
  { up: 0, isHit: true },
  { up: 6, isHit: false },
  { up: -6, isHit: false },
])('a sword reaches an opponent who is $up metres higher: $isHit', ({ up, isHit }) => {
  const { duelling, bo, agrees, count } = meetBo();
  agrees(false);
  count();
  // Bo is moved only once the duel is live. He stays one metre away on the ground plane, so a
  // check that ignored height would let all three blows hit.
  bo.feet = [1, up, 0];
  // A miss is reported as null, not as false.
  expect(duelling.blows.strike(null, 'side', 2.5)).toBe(isHit || null);
});

test('an invisible player is visible again after the first blow', () => {
  const { duelling, player, agrees, count } = meetBo();
  // The effect is there before the duel begins, so the blow has to remove it, not the start of the
  // duel.
  addEffect(player, {
    kind: 'invisibility',
    source: 'spell:Invisible',
    name: '',
    magnitude: 0,
    minutesLeft: 9,
  });
  agrees(false);
  count();
  duelling.blows.strike(null, 'side', 2);
  expect(player.activeEffects).toEqual([]);
});

test.each(['won', 'broken off'])('spells end with a duel that is %s, worn powers do not', (ending) => {
  const stage = {
    prepare: async () => {},
    strikeBySpell: ({ entity }: Fighter, target: Fighter, spell: SpellRecord) => {
      // Uses the real spell rules with a fixed roll, so the outcome does not depend on chance.
      applySpell(entity, target.entity, spell, () => 0.99);
      // As when a piece of armour breaks.
      reapplyHeldEnchantments(target.entity);
    },
  };
  const { duelling, player, says, agrees, count } = meetBo(stage);
  const ring = { ...makeByName('Ring'), enchantments: [{ type: powerType('Focus'), param: 5 }] };
  player.items.push(ring);
  equipItem(player, ring);
  // Cast before the duel, so it must outlast both endings.
  addEffect(player, { kind: 'light', source: 'spell:Light', name: '', magnitude: 1, minutesLeft: 9 });
  agrees(false);
  count();
  says('duelBlow', { spell: spellOf(56)! });
  const effects = () => player.activeEffects.map(({ kind }) => kind);
  // Reapplying puts the worn power behind the duel's spell. The end of the duel therefore cannot
  // simply cut off whatever was added last.
  expect(effects()).toEqual(['light', 'continuousDamage', 'Focus']);
  // The player breaks off in one case. In the other, Bo reports his own defeat, which makes the
  // player the winner.
  if (ending === 'broken off') duelling.breakOff();
  else says('duelOver', 'lost');
  expect(effects()).toEqual(['light', 'Focus']);
});

test('only the held key gives up a duel, as it is no request that could be refused', () => {
  const { duelling, told, agrees, count, offered, status } = meetBo();
  agrees(false);
  count();
  // A live duel shows no card. Giving up is offered on the status line instead.
  expect([duelling.live, offered()]).toEqual([true, undefined]);
  status()!.holds!.act();
  // Giving up tells Bo 'lost' and removes the status line in the same step.
  expect([duelling.live, told.at(-1), status()]).toEqual([false, 'lost', undefined]);
  // Late clicks of a fighter must not open the other player's card.
  expect(duelling.keepsHandsFree).toBe(true);
  // The hands stay free for up to three seconds after the end.
  vi.advanceTimersByTime(3000);
  expect(duelling.keepsHandsFree).toBe(false);
});

test('gear changes hands only after a duel for which both have agreed to that', () => {
  const { agrees, count, says, spoils } = meetBo();
  // Both duels run in the same world. The first, without the gear term, must leave no spoils, so
  // one entry remains after two wins.
  for (const gear of [false, true]) {
    agrees(false, gear);
    count();
    says('duelOver', 'lost');
  }
  expect(spoils).toEqual(['from bo']);
});

test('the HUD shows the health that the other player reports', () => {
  const hit = vi.fn();
  const { says, agrees, count } = meetBo({ hit, prepare: async () => {} });
  agrees(false);
  count();
  // Health travels as a percentage: 40 becomes 0.4 of the maximum, whatever that maximum is.
  says('duelHealth', 40);
  // Bo's blow makes his fighter visible to the test, as hit receives it as the attacker.
  says('duelBlow', { weapon: null, swing: 'side' });
  const { entity } = hit.mock.lastCall![0] as Fighter;
  expect(entity.health / entity.maxHealth).toBeCloseTo(0.4);
});

test('a wound is heard if it comes from a blow of the player', () => {
  const shown = vi.fn();
  const stage = { bursts: { show: shown }, prepare: async () => {} };
  const { duelling, says, agrees, count } = meetBo(stage);
  agrees(false);
  count();
  // Bo's health falls here before the player has struck, so the wound has another cause and shows
  // nothing.
  says('duelHealth', 90);
  expect(shown).not.toHaveBeenCalled();
  duelling.blows.strike(null, 'side', 2.5);
  // The same number after a blow means that it did no harm.
  says('duelHealth', 90);
  expect(shown).not.toHaveBeenCalled();
  // The drop from 90 to 70 after the blow gives the first burst, and Bo's defeat gives the second.
  says('duelHealth', 70);
  says('duelOver', 'lost');
  expect(shown).toHaveBeenCalledTimes(2);
});

test('a challenger learns that nobody answered in time', () => {
  const { duelling, bo } = meetBo();
  const lines: string[] = [];
  // Removes the listener even if an expectation fails, so that later tests do not write to this
  // list.
  onTestFinished(onHudText((line) => lines.push(line)));
  duelling.rows(bo)[0]?.act();
  // After 59 seconds the challenge still stands, and after 61 it has lapsed. The second update
  // then checks that the line is not repeated.
  vi.advanceTimersByTime(59_000);
  duelling.update();
  const late = t('online.trade.lost', { name: bo.name });
  expect(lines).not.toContain(late);
  vi.advanceTimersByTime(2000);
  duelling.update();
  duelling.update();
  expect(lines.filter((line) => line === late)).toHaveLength(1);
});

test('a challenger who has died meanwhile does not begin a duel on the ground', () => {
  const { duelling, player, bo, told, says } = meetBo();
  duelling.rows(bo)[0]?.act();
  // The player goes down between the challenge and Bo's acceptance. Bo believes the duel is on, so
  // he must be told 'drawn' rather than be left waiting.
  player.health = 0;
  says('duelAccepted', sheetOf(testCharacter()));
  expect([duelling.isAgainst('bo'), told.at(-1)]).toEqual([false, 'drawn']);
});
