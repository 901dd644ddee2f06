/**
 * What features add to the world. Several may answer a question (`Answers`) or add to a list; a plain function belongs
 * to the one feature that sets it. Until then the world says what it can by itself.
 */

import type { LocationRecord } from '../assets/records';
import { Answers, answeredOnce } from '../core/answers';
import type { Loose } from '../core/loose';
import type { MapPixel, Vec3 } from '../core/units';
import type { SoftBody } from '../player/playerMotor';
import type { Crown } from '../rules/cards/gambit/army';
import type { Battle } from '../rules/cards/gambit/battle';
import type { TableGame } from '../rules/cards/online/game';
import type { SpellRecord } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';
import type { QuestPlace } from '../rules/talk/keySubjectHints';
import type { BuildingSite } from '../scenes/scene';
import type { Heir } from '../systems/worldStart';
import type { HallCard } from '../ui/arena/arenaWindow';
import type { CommissionDesk } from '../ui/crafts/commissionDesk';
import type { CompassMark } from '../ui/hud/compass';
import type { PartyMember } from '../ui/hud/partyPanel';
import type { MapPlace } from '../ui/map/mapPlaces';
import type { CheckpointGate } from './character/deathCheckpoint';

const OFFLINE: CheckpointGate = {
  rarezi: false,
  spawned: true,
  seatOut: false,
  duel: false,
  walkWaiting: false,
};

/** What cannot wait for any quest: a cargo aboard, a term to be served. */
export interface Duty {
  readonly name: string;
  readonly task: string;
  /** Game minutes until it is too late; null when nothing presses. */
  readonly timeLeft: number | null;
  /** The town that it leads to; null for what is done on the spot. */
  readonly to: LocationRecord | null;
}

export class WorldHooks {
  constructor() {
    answeredOnce(this);
  }

  /** A story calls for a song, which plays until another place or hour has one of its own. */
  playSong: (name: string) => void = () => {};
  /** Where the ways lead that meet on a map pixel. */
  readSignpost: (pixel: MapPixel) => string = () => '';
  /** The player kneels before a shrine in the open. */
  pray: () => void = () => {};
  /** Where players of a region ask each other for pieces; null where one plays alone. */
  playersCommissions: (region: number) => CommissionDesk | null = () => null;
  /** Sits down with other players at a card table; null where one plays alone. */
  playWithOthers: ((table: Vec3, game: TableGame) => void) | null = null;
  /** Names of those who sit at a card table for a game with each other. */
  playersAt: (table: Vec3, game: TableGame) => readonly string[] = () => [];
  /** Lays out on a card table what others play there. */
  layBattle: (table: Vec3, battle: Battle, crowns: readonly [Crown, Crown]) => void = () => {};
  /** What the player was told of a house that a quest sends them to; null for any other house. */
  questPlace: (site: BuildingSite) => QuestPlace | null = () => null;
  /** The highest rank to which a guild's own review raises a member. */
  highestReview: () => number = () => Infinity;
  /** Why nobody can rest now, wherever there is a bed. */
  readonly keptUp = new Answers<[], string>();
  /** Minutes until the player is woken, by a call or a bell; 0 for whoever cannot lie down at all. */
  readonly wakesIn = new Answers<[], number>();
  /** A court sends the player to fight for so many days; false where there is no arena. */
  sendToPit: (days: number) => Promise<boolean> = async () => false;
  /** Who takes up the tale of a player who has died. */
  nextOfKin: () => Heir | null = () => null;
  /** A choice before a dungeon is entered; null stays outside. */
  mayEnterDungeon: (location: LocationRecord) => Promise<boolean> = async () => true;

  /** What tells the party of a quest, and answers what the player reads of it; null for whoever goes alone. */
  shareQuest: (key: string, name: string) => (() => string) | null = () => null;
  /** What takes on a quest that somebody else has; null when it is nothing for the player. */
  joinQuest: (key: string) => (() => void) | null = () => null;
  /** Share of the breath that a diver has left; null with the head above water. */
  breathLeft: () => number | null = () => null;
  /** Degrees that the air feels like; null for whoever does not want to read it. */
  degrees: () => number | null = () => null;
  /** Whether one can reach into one's wagon from here. */
  wagonAtHand: () => boolean = () => false;
  /** Where those stand who board the player's boat, the nearest to their own first; null ashore. */
  raidSpots: () => readonly Vec3[] | null = () => null;
  /** What the player is about just now, whatever their quests are. */
  readonly duty = new Answers<[], Duty>();
  /** An hour's work with a tool, and what came of it. */
  readonly work = new Answers<[item: ItemRecord], string>();
  /** The player is ready to set out on a journey: true once it is time, false when they stay after all. */
  setsOut: (to: MapPlace) => Promise<boolean> = async () => true;
  /** What the player knows of bare ground that they point at on the map. */
  knownGround: (pixel: MapPixel) => string = () => '';
  /** Percent that whoever knows enchanting pays less for it. */
  enchantersDiscount: () => number = () => 0;
  /** Fires that burn in the open, where one can cook. */
  readonly fires: (() => Iterable<Vec3>)[] = [];
  /** More that one bumps into, beside people and the trees of the ground: adds what is near the player. */
  readonly inTheWay: ((to: SoftBody[]) => void)[] = [];
  /** A newcomer says whether they want things explained. */
  explain: (wanted: boolean) => void = () => {};
  /** A spell for others, when no foe is there for it; `pays` answers whether it came about. True when somebody got it. */
  castOnOther: (spell: SpellRecord, pays: () => boolean) => boolean = () => false;
  /** How many more of the watch stand by the player when the town at hand is raided. */
  moreGuards: () => number = () => 0;
  /** Whether a camp of riders keeps the robbers of this land at home. */
  ridersOut: () => boolean = () => false;
  /** Whether there is an arena under the town that one is in. */
  hasArena: () => boolean = () => false;
  /** Takes the player onto its sand, to one side or the other; false where there is no way. */
  stepOntoSand: (side: 0 | 1) => Promise<boolean> = async () => false;
  /** Others who have beaten its champions; null where nobody could say, and nobody where one plays alone. */
  arenaHall: () => Promise<readonly Loose[] | null> = async () => [];
  /** What the arena's window tells of others. */
  arenaBoards: () => Promise<readonly HallCard[]> = async () => [];

  /** What the online world says about keeping a character where it falls. */
  checkpointGate: () => CheckpointGate = () => OFFLINE;

  /** The player uses a thing of a quest; true when that was all there is to it: a letter that was read. */
  readonly useQuestItem = new Answers<[ref: NonNullable<ItemRecord['quest']>], true>();

  /** Begins the tale of work with a tool, which counts the hours and the sweat; false when there is none. */
  tellWork: (tool: string) => boolean = () => false;

  /** Places that the player has been told of, by their map number: they stand on the map of the land. */
  readonly knownPlaces = new Set<number>();

  /** What else the map of the land shows today. */
  readonly mapMarks: (() => readonly MapPlace[])[] = [];

  /** What shows on the compass, in metres of the scene. */
  readonly compassMarks: (() => readonly CompassMark[])[] = [];

  /** Whether nobody comes along to where the player is, as onto the sand of an arena. */
  alone: () => boolean = () => false;
  /** Who goes with the player, asked every frame. */
  readonly party: (() => readonly PartyMember[])[] = [];
}
