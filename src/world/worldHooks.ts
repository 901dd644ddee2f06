/**
 * What features add to the world: each sets the members that it answers for. Until one does, the world says what it
 * can by itself.
 */

import type { LocationRecord } from '../assets/records';
import type { Fighter } from '../combat/battlefield';
import { Emitter } from '../core/emitter';
import type { MapPixel, Vec3 } from '../core/units';
import type { Swing } from '../rules/combat/blow';
import type { Entity, SpellRecord } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';
import type { QuestPlace } from '../rules/talk/keySubjectHints';
import type { Foe } from '../scenes/foes/foe';
import type { ItemPile } from '../scenes/foes/itemPiles';
import type { Creature } from '../scenes/people/creatures';
import type { StandingPerson } from '../scenes/people/standingPeople';
import type { BuildingSite } from '../scenes/scene';
import type { Aim, Thing } from '../scenes/things';
import { worldText } from '../systems/data/worldTexts';
import { t } from '../text/textManager';
import type { CompassMark } from '../ui/hud/compass';
import type { MapPlace } from '../ui/map/mapPlaces';
import { hudText } from '../ui/notify';
import type { TalkTopic } from '../ui/talk/enhancedTalk';
import type { CheckpointGate } from './character/deathCheckpoint';

const OFFLINE: CheckpointGate = {
  rarezi: false,
  spawned: true,
  seatOut: false,
  duel: false,
  walkWaiting: false,
};
const NO_MARKS: readonly CompassMark[] = [];

export class WorldHooks {
  talkTo: (person: StandingPerson) => void = (person) => hudText(this.personName(person));
  /** More that this person can be asked about: work, quests, family. */
  readonly talkTopics: ((person: StandingPerson) => readonly TalkTopic[])[] = [];
  /** How somebody greets the player who did them a service, or did not; null for the usual words. */
  greeting: (person: StandingPerson) => string | null = () => null;
  /** News of the region that is more than idle talk; null when there is none. */
  rumour: () => string | null = () => null;
  /** What hangs on the boards of the town at hand. */
  readNotices: () => void = () => {};
  /** A game with those who sit near a card table. */
  playCards: (table: Vec3) => void = () => {};
  personName: (person: StandingPerson) => string = () => t('world.look.person');
  buildingName: (site: BuildingSite) => string = ({ building }) =>
    t(`world.building.${building.data.buildingType}`);
  /** Null lets the player in; else a line that says why not. */
  closedDoor: (site: BuildingSite) => string | null = () => null;
  /** What the player was told of a house that a quest sends them to; null for any other house. */
  questPlace: (site: BuildingSite) => QuestPlace | null = () => null;
  /** Why the player can open no pack just now; null for whoever has hands. */
  noHands: () => string | null = () => null;
  /** Whether the player sleeps here as in their own bed. */
  ownsHouse: (site: BuildingSite) => boolean = () => false;
  /** Whether what lies about in a scene stays there whatever happens, as in one's own house. */
  keptForGood: (sceneKey: string) => boolean = () => false;
  /** The player has broken a law, here or in another region. */
  crime: (crime: string, region?: number) => void = () => {};
  /** Whether the player opens a lock, by key, spell or skill. */
  tryLock: (lock: number, position: Vec3) => boolean = () => false;
  harmPlayer: (points: number, cause: string) => void = () => {};
  showText: (id: number) => void = (id) => {
    void worldText(id).then((text) => text !== null && hudText(text));
  };
  /** Null lets the player out of where he is; else a line that says why not. */
  mayLeave: () => string | null = () => null;
  /** A court sends the player to fight for so many days; false where there is no arena. */
  sendToPit: (days: number) => Promise<boolean> = async () => false;
  /** At the last moment: whether somebody keeps the player alive, and has seen to what comes of it. */
  savedFromDeath: () => boolean = () => false;
  /** A choice before a dungeon is entered; null stays outside. */
  mayEnterDungeon: (location: LocationRecord) => Promise<boolean> = async () => true;

  /** How much faster than on foot one goes, on whatever carries one. */
  pace: () => number = () => 1;
  /** Whether there are pirates on these waters, and the beginning of their raid on the deck that the player is on. */
  raidsAtSea: () => boolean = () => false;
  raidAtSea: () => void = () => {};
  /** The player lets go of a helm; false for whoever holds none. */
  leaveHelm: () => boolean = () => false;
  /** An hour's work with a tool; answers what came of it, or null for what is no tool. */
  work: (item: ItemRecord) => string | null = () => null;
  /** Takes the player to a place at once, before its southern gate. */
  standBefore: (place: MapPixel) => Promise<void> = async () => {};
  /** A ship is on its way; true when the player has been kept from arriving. */
  atSea: (to: MapPixel) => Promise<boolean> = async () => false;
  /** Whoever has a ship pays for no passage. */
  ownsShip: () => boolean = () => false;
  /** The player's hand on a thing. */
  touch: (thing: Thing) => void = (thing) => thing.use();
  /** The player opens remains, a heap or a chest; `changed` is called after something was taken or put in. */
  openPile: (pile: ItemPile, changed: () => void) => void = () => {};
  /** Whether somebody is after the player. */
  inBattle: () => boolean = () => false;
  /** The player's blow lands on somebody who does not fight. */
  strikePerson: (creature: Creature, weapon: ItemRecord | null) => void = () => {};
  /** A blow of the player's that meets no foe: true when it was for another player. */
  strikeOther: (weapon: ItemRecord | null, swing: Swing, reach: number) => boolean = () => false;
  /** The player has hit somebody. */
  readonly foeStruck = new Emitter<[foe: Fighter]>();
  /** A foe has died, by the player's hand or another's. */
  readonly foeDied = new Emitter<[foe: Foe, byPlayer: boolean, killer: Foe | null]>();
  /** A spell of the player's has reached somebody, or nobody: for effects that only the world can carry out. */
  readonly spellCast = new Emitter<[spell: SpellRecord, target: Entity | null]>();

  /** What the online world says about keeping a character where it falls. */
  checkpointGate: () => CheckpointGate = () => OFFLINE;

  /** The player uses a thing of a quest; true when that was all there is to it: a letter that was read. */
  useQuestItem: (ref: NonNullable<ItemRecord['quest']>) => boolean = () => false;

  /** Begins the tale of work with a tool, which counts the hours and the sweat; false when there is none. */
  tellWork: (tool: string) => boolean = () => false;

  /** Places that the player has been told of, by their map number: they stand on the map of the land. */
  readonly knownPlaces = new Set<number>();

  /** What else the map of the land shows today. */
  readonly mapMarks: (() => readonly MapPlace[])[] = [];

  /** What shows on the compass, in metres of the scene. */
  compassMarks: () => readonly CompassMark[] = () => NO_MARKS;

  /** Told every frame, for the name on the HUD; null for nothing in view. */
  readonly aimed = new Emitter<[aim: Aim | null, inReach: boolean]>();
}
