/**
 * The player's professions: ranks, materials and gathering. Stations, notice boards and the profession pages
 * use the same record.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { isTown } from '../../core/codes/places';
import { numberOf } from '../../core/loose';
import { savedForm, section } from '../../core/saveSection';
import { amount, list, moment, part, text } from '../../core/schema';
import type { MapPixel, Vec3 } from '../../core/units';
import { restoreFatigue } from '../../rules/character/vitals';
import { foodAround } from '../../rules/crafts/catches';
import { craftResultText } from '../../rules/crafts/craftXp';
import { makerDiscount } from '../../rules/crafts/disenchant';
import type { Hand, Yield } from '../../rules/crafts/finds';
import { type HoldRecord, readHoldRecord } from '../../rules/crafts/holdRecord';
import { Chop } from '../../rules/crafts/minigames/chop';
import { GentleClicks, GentleHold } from '../../rules/crafts/minigames/gentle';
import type { MiniGame, MiniGameResult } from '../../rules/crafts/minigames/minigame';
import { Net } from '../../rules/crafts/minigames/net';
import { Steady } from '../../rules/crafts/minigames/steady';
import { Strike } from '../../rules/crafts/minigames/strike';
import {
  gatherXp,
  hasTool,
  isPrecious,
  type NodeSite,
  nodeRefusal,
  veinsOn,
  yieldOf,
} from '../../rules/crafts/nodes';
import { passPathDays } from '../../rules/crafts/paths';
import { learn, PROFESSION_IDS, type Profession, rankIn } from '../../rules/crafts/professions';
import {
  BAG_CAPACITY,
  changeSilver,
  draw,
  heldOn,
  piecesOn,
  sendToStores,
  stow,
  writeGoods,
} from '../../rules/crafts/stores';
import { TOOLS } from '../../rules/crafts/tools';
import {
  countGathered,
  newWork,
  readWork,
  SAVED_WORK,
  type WorkRecord,
  writeWork,
} from '../../rules/crafts/workRecord';
import type { ItemRecord } from '../../rules/items/item';
import { makeItem } from '../../rules/items/makeItem';
import { thingName } from '../../rules/tableNames';
import { USE_REACH } from '../../scenes/things';
import { input } from '../../systems/input/input';
import { isActive } from '../../systems/settings/modSettings';
import { readSetting } from '../../systems/settings/settings';
import { isTogether } from '../../systems/settings/sharedRules';
import { sentences } from '../../text/compose';
import { listText, t } from '../../text/textManager';
import { showWorkPages } from '../../ui/crafts/professionsWindow';
import { newRanksText } from '../../ui/crafts/stationWords';
import { itemLabel } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { anyWindowOpen } from '../../ui/parts/windowStack';
import type { WorldRuntime } from '../worldRuntime';
import { apothecarySteps } from './apothecary';
import { DeepVeins } from './deepVeins';
import { Gathering } from './gathering';
import { GoodsToSell } from './goodsToSell';
import { NodeBook } from './nodeBook';
import { WildNodes } from './wildNodes';

const FATIGUE = 3;
const BASKET_FINDS = 2;
/** Metres above the ground where the player looks while working. */
const LOOK_HEIGHT_M = { chop: 1.3, strike: 0.6, steady: 0.3, net: 0.3 } as const;

/** Whether goods must be carried to a town, instead of going to the Stores at once. */
export const carriesGoods = (): boolean => readSetting('Gameplay', 'CarryGoods');

const SAVED = savedForm('work', {
  ...SAVED_WORK,
  /** Nodes that were used up today. */
  spent: part({ day: v.optional(moment('worldDays'), 0), keys: list(text(60), 500) }),
  hold: v.nullable(v.object({ seconds: amount(1000), label: v.nullable(text(60)) })),
});

export class Work {
  record: WorkRecord = newWork();
  readonly gathering: Gathering;
  readonly #book: NodeBook;
  /** The work that was interrupted last. */
  #interruptedWork: HoldRecord | null = null;
  readonly #nodes: readonly { end(): void }[];
  /** Uses of tools away from nodes. They return null if there is nothing to do here. */
  readonly #uses = new Map<Profession, () => string | null>();
  readonly #stop: () => void;

  constructor(
    private readonly world: WorldRuntime,
    stage: HTMLElement,
  ) {
    this.gathering = new Gathering(world, stage);
    world.crafts.enchantersDiscount.answer('work', () =>
      makerDiscount(rankIn(this.record.practice, 'enchanting')),
    );
    world.crafts.bag.answer('work', () => this.record.goods.bag);
    world.crafts.gathered.answer('work', () => this.record.goods[carriesGoods() ? 'bag' : 'stores']);
    const goods = new GoodsToSell(world);
    world.hud.promised.answer('work', () => goods.entry(this.record.goods.bag));
    world.crafts.useTool.answer('work', (item) => this.#useTool(item));
    const stops = [
      input.onPressed('professions', () => this.openPages()),
      // Silver is a currency of the shared world only.
      world.played.on(() => !isTogether() && changeSilver(this.record.goods, world.player)),
    ];
    this.#stop = () => {
      for (const stop of stops) stop();
    };
    this.#book = new NodeBook(world, {
      name: (site) => this.#nameOf(site),
      begin: (site, at) => this.#begin(site, at),
    });
    this.#nodes = [new WildNodes(world, this.#book), new DeepVeins(world, this.#book)];
  }

  /** Day of the player's own clock, for the time between two paths. */
  get today(): number {
    return Math.floor(this.world.clock.ownMinutes / MINUTES_PER_DAY);
  }

  /** Day of the world's clock, for daily limits: the shared world counts them for all characters of an account. */
  get worldDay(): number {
    return this.#book.today;
  }

  /** Whether the Stores can be used here. */
  get inTown(): boolean {
    const { controller } = this.world;
    return controller.mode !== 'dungeon' && isTown(this.world.location()?.mapTableData.locationType);
  }

  openPages(): void {
    passPathDays(this.record, this.today);
    showWorkPages({
      work: this.record,
      player: this.world.player,
      today: this.today,
      worldDay: this.worldDay,
      inTown: this.inTown,
      carrying: carriesGoods(),
      apothecary: apothecarySteps(this.world),
    });
  }

  /** Ores of a map pixel, for players with a pickaxe. */
  veinsOn(pixel: MapPixel): string {
    const { data, others, player } = this.world;
    if (!hasTool(player, 'Pick-Axe')) return '';
    const { x, y } = pixel;
    const all = veinsOn(x, y, data.maps.getClimateIndex(x, y));
    const open = others.isProven(pixel) ? all : all.filter((kind) => !isPrecious(kind));
    const ores = listText(open.map(({ node }) => t(`prof.node.${node}`))) || t('prof.noVeins');
    const text = t('prof.veins', { ores });
    return sentences(text, open.length < all.length && t('prof.unproven'));
  }

  /** Takes over how often all characters of the account have gathered today. */
  countToday(counts: Readonly<Record<string, unknown>>): void {
    const gathered = PROFESSION_IDS.map((id) => [id, numberOf(counts[id])] as const);
    this.record.today = {
      day: this.worldDay,
      gathered: Object.fromEntries(gathered),
      great: numberOf(counts['great']),
    };
  }

  // --- Gathering

  #nameOf({ kind }: NodeSite): string {
    const name = t(`prof.node.${kind.node}`);
    const refusal = nodeRefusal(kind, this.world.player, this.record);
    if (refusal === 'tool') return t('prof.node.needsTool', { name, tool: thingName(kind.tool ?? '') });
    if (refusal !== 'rank') return name;
    return t('prof.node.needsRank', { name, profession: t(`prof.name.${kind.profession}`), rank: kind.rank });
  }

  #begin(site: NodeSite, at: Vec3): void {
    const { kind } = site;
    const refusal = nodeRefusal(kind, this.world.player, this.record);
    if (refusal || this.world.combat.inBattle()) {
      hudText(
        refusal === 'tired'
          ? t('forage.refuse.tired')
          : refusal
            ? this.#nameOf(site)
            : t('forage.refuse.foes'),
      );
      return;
    }
    // A half-felled tree keeps its progress.
    const worked = this.#interruptedWork?.label === site.key ? this.#interruptedWork.seconds : 0;
    const hand = this.#handFor(kind.skill, kind.rank, worked);
    this.gathering.begin({
      hand,
      at,
      up: LOOK_HEIGHT_M[kind.skill],
      done: (end) => this.#finish(site, at, end),
      interrupted: () => {
        this.#interruptedWork = readHoldRecord({ seconds: hand.worked, label: site.key });
      },
    });
  }

  #handFor(skill: NodeSite['kind']['skill'], rank: number, worked: number): MiniGame {
    const { struck } = this.gathering;
    const strokes = 3 + Math.floor(rank / 2);
    if (readSetting('Gameplay', 'GentleHands')) {
      if (skill === 'steady') return new GentleHold({ first: 'hold.hold', meanwhile: 'hold.kneeling' });
      if (skill === 'net') return new GentleHold({ first: 'hold.hold', meanwhile: 'fish.waitSchool' });
      return new GentleClicks(skill === 'chop' ? 'chop.chop' : 'mine.strike', struck);
    }
    if (skill === 'chop') return new Chop(strokes, struck, worked);
    if (skill === 'net') return new Net(Math.random, true, this.gathering.splash);
    return skill === 'strike' ? new Strike(strokes, Math.random, struck, 'mine', worked) : new Steady();
  }

  /** Marks the node as used up before its yield is added. */
  #finish(site: NodeSite, at: Vec3, end: MiniGameResult): void {
    // Progress is for this tree only, not for the one that grows here later.
    if (this.#interruptedWork?.label === site.key) this.#interruptedWork = null;
    if (end === 'spoilt') hudText(t('prof.netEmpty'));
    if (end === 'spoilt' || this.#book.isSpent(site)) return;
    const isClean = end === 'clean';
    this.#book.spend(site);
    if (site.kind.skill === 'steady' && hasTool(this.world.player, 'Basket')) this.#fillBasket(at);
    const { profession, rank } = site.kind;
    const found = yieldOf(site.kind, this.handOf(profession, rank, isClean), Math.random);
    this.gain(profession, found, gatherXp(rank, isClean));
  }

  /** The player's hand at work that needs a rank of a profession. */
  handOf(profession: Profession, needed: number, isClean: boolean): Hand {
    return { isClean, ranksAbove: Math.max(0, rankIn(this.record.practice, profession) - needed) };
  }

  /** With a basket, the player can search for food around the herbs. */
  #fillBasket(at: Vec3): void {
    this.gathering.begin({
      hand: readSetting('Gameplay', 'GentleHands')
        ? new GentleHold({ first: 'hold.hold', meanwhile: 'basket.searching' })
        : new Strike(BASKET_FINDS, Math.random, () => {}, 'basket'),
      at,
      up: LOOK_HEIGHT_M.steady,
      done: (end) => {
        const found = foodAround(this.handOf('herbalism', 1, end === 'clean'), Math.random);
        this.gain('herbalism', found, gatherXp(0, false));
      },
    });
  }

  /** Registers a use of a tool away from nodes. `use` returns the message, or null. */
  registerToolUse(profession: Profession, use: () => string | null): void {
    this.#uses.set(profession, use);
  }

  /** From the quick keys, the tool is used on the target. From the inventory it only says where it works. */
  #useTool({ templateIndex }: ItemRecord): string | null {
    const profession = TOOLS.get(templateIndex);
    if (!profession) return null;
    // Pressed again during the work, its key would start from the beginning.
    if (this.world.hands.atWork() && !anyWindowOpen()) return '';
    return (
      (anyWindowOpen() ? null : this.#putToWork(profession)) ??
      (isActive('foraging') ? null : t(`prof.page.how.${profession}`))
    );
  }

  #putToWork(profession: Profession): string | null {
    const aim = this.world.lookedAt();
    const node = aim && aim.distance <= USE_REACH ? this.#book.nodeOf(aim.thing) : null;
    if (!aim || node?.kind.profession !== profession) return this.#uses.get(profession)?.() ?? null;
    aim.thing.use();
    return this.#nameOf(node);
  }

  /** Stores the goods, adds experience and shows both. */
  gain(profession: Profession, found: readonly Yield[], xp: number, { isGreat = false } = {}): void {
    const { player } = this.world;
    const { record } = this;
    const practice = { ...record.practice };
    const putAway = carriesGoods() ? stow : sendToStores;
    for (const { index, count, fine } of found) putAway(record.goods, player.items, index, count, fine);
    restoreFatigue(player, -FATIGUE);
    countGathered(record, profession, this.worldDay, isGreat);
    const learnt = learn(record.practice, profession, xp);
    const things = found.map(({ index, count }) => itemLabel(makeItem(index, count)));
    const lesson = craftResultText(null, { xp: learnt }, t(`prof.name.${profession}`));
    hudText(sentences(t('combat.taken', { things }), lesson));
    if (carriesGoods() && piecesOn(record.goods.bag) >= BAG_CAPACITY) hudText(t('prof.bagFull'));
    const risen = newRanksText(practice, record.practice);
    if (risen) hudText(risen);
    this.world.events.gathered.emit({ profession, isGreat });
  }

  /** Takes a piece of gathered wood for a fire. */
  burnGathered(fuel: readonly number[]): boolean {
    const gathered = this.world.crafts.gathered();
    const wood = fuel.find((index) => heldOn(gathered, index) > 0);
    if (wood !== undefined) draw(gathered, wood, 1);
    return wood !== undefined;
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => ({
      ...writeWork(this.record),
      goods: writeGoods({
        ...this.record.goods,
        silver: this.record.goods.silver + this.world.others.pledged().silver,
      }),
      spent: this.#book.write(),
      hold: this.#interruptedWork && {
        seconds: this.#interruptedWork.seconds,
        label: this.#interruptedWork.label,
      },
    }),
    load: ({ spent, hold, ...work }) => {
      this.gathering.stop();
      this.record = readWork(work);
      this.#interruptedWork = readHoldRecord(hold);
      this.#book.load(spent.day, spent.keys);
    },
  });

  end(): void {
    this.#stop();
    this.gathering.end();
    for (const nodes of this.#nodes) nodes.end();
  }
}
