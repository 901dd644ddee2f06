/**
 * Camps of bands in the wilderness: rumours about them, their marks on map and compass, and what happens when
 * one is cleared.
 */

import * as v from 'valibot';
import type { LocationRecord } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import type { RandomSource } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, list, moment, text } from '../../core/schema';
import { pickDungeonSites } from '../../land/places/dungeonSites';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import type { WildSite } from '../../land/wilderness/sites';
import { wayTo } from '../../life/roads/bounties';
import {
  type Band,
  bandKeyAt,
  bandOf,
  bandSighting,
  captivesOf,
  diveOf,
  lastBandSighting,
  noteBand,
  noteSighting,
  orcSighting,
  ridersAt,
  type Sighting,
} from '../../life/roads/hideouts';
import type { Trip } from '../../life/roads/wayfarers';
import { encounterPlaceOf } from '../../rules/foes/encounters';
import { changeSocialReputation } from '../../rules/guilds/factions';
import { WILD_KEY, type WildStage } from '../../scenes/exterior/wildStage';
import type { Foe } from '../../scenes/foes/foe';
import { sentences } from '../../text/compose';
import { capitalised, t, tAny } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Supplies } from '../crafts/boards';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import type { WorldRuntime } from '../worldRuntime';
import { BandFolk, captiveNames, clanOf, isThrall } from './bandFolk';
import type { LandSites } from './landSites';
import { CAMP_SMOKE, type OpenFires } from './openFires';

/** Map pixels around the player in which people know the bands. */
const RUMOUR_RADIUS = 8;
/** Chance that a rumour is about a band. */
const RUMOUR_CHANCE = 0.6;
/** Real seconds between checks. */
const CHECK_INTERVAL_S = 1;
/** Metres at which the player notices a camp: far enough to walk around it. */
const SIGHT_DISTANCE = 160;
const AGO = ['today', 'yesterday'] as const;
/** Hour of the day from which robbers are on the roads. */
const ROBBERY_HOUR = 16;
/** Reputation with commoners for clearing a camp. */
const CLEARED_REPUTATION = 2;

type Site = Pick<WildSite, 'layoutName' | 'px' | 'py'>;

/**
 * The band that holds a site in the wilderness, or held it `ago` minutes before. Null if no band lives there.
 */
export function bandAt(
  world: Uses<'clock' | 'data' | 'wildsAreHeld'>,
  { layoutName, px, py }: Site,
  ago = 0,
): Band | null {
  if (!world.wildsAreHeld) return null;
  const { data, clock } = world;
  const region = data.maps.getRegionIndex(px, py) ?? -1;
  return bandOf(layoutName, { px, py, region }, data.maps.getClimateIndex(px, py), clock.worldMinutes - ago);
}

/** The same for a loaded site. */
export function bandOfCamp(
  world: WorldRuntime,
  { key, site }: Pick<WildStage, 'key' | 'site'>,
  ago = 0,
): Band | null {
  const [px = 0, py = 0] = key.slice(WILD_KEY.length).split(',').map(Number);
  return bandAt(world, { layoutName: site.layoutName, px, py }, ago);
}

const BANDS = list(text(60), 1000);
/** The time alone, if the band was at its camp. */
const SEEN = v.union([moment('minutes'), v.object({ t: moment('minutes'), to: text(80) })]);
const SAVED = savedForm('bands', {
  heard: BANDS,
  looted: BANDS,
  seen: book(SEEN, 1000),
  /** World time of the save. Bands have other keys after a save has moved to the clock of another world. */
  at: v.optional(moment('worldMinutes')),
});

export class HideoutCamps {
  /** Fires when the last member in a camp has died or was spared. */
  readonly cleared = new Emitter<[Band]>();
  /** Sets of band keys. */
  readonly bandKeys = { heard: new Set<string>(), looted: new Set<string>() };
  readonly #sightings = new Map<string, Sighting>();
  readonly #marks: CompassMark[] = [];
  /** Ends the smoke above each loaded camp, by the band's key. */
  readonly #smoke = new Map<string, () => void>();
  #lastSeen = '';
  #left = 0;
  /** Whether a band hunts the player. Set by the feature for vengeance. */
  hunters: ((band: Band) => boolean) | null = null;
  /** Names and ranks of the members. */
  readonly folk: BandFolk;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly sites: LandSites,
    private readonly supplies: Supplies,
    private readonly fires: OpenFires,
  ) {
    const { hud, talk, combat, events } = world;
    talk.rumour.answer('bands', (random) => (random() < RUMOUR_CHANCE ? this.#rumour(random) : null));
    this.folk = new BandFolk(
      fights,
      (site) => this.bandOfSite(site),
      (band) => this.nameOf(band),
    );
    combat.foeCall.answer('bands', (foe) => this.folk.call(foe));
    hud.compassMarks.answer('bands', () => this.#marks);
    hud.mapMarks.answer('bands', () => this.marks());
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      events.foeDied.on((foe) => this.#onFoeBeaten(foe)),
      events.foeSpared.on((foe) => this.#onFoeBeaten(foe)),
    ];
  }

  nameOf(band: Band): string {
    const { name, orcs, giants, hideout } = band;
    if (orcs) return t('band.orcs');
    if (!giants) return name === null ? t('band.clan', { name: clanOf(band) }) : t(`band.name.${name}`);
    return t('lw.giants.lair', { place: nameOfRegion(this.world.data.maps.getRegion(hideout.region)) });
  }

  /** The band that holds a loaded site. */
  bandOfSite(site: string): Band | null {
    for (const { wild } of this.world.streamer.loaded.values())
      if (wild?.key === site) return bandOfCamp(this.world, wild);
    return null;
  }

  /** The band with this key, if it still holds its camp. Null if it was cleared or has moved on. */
  bandByKey(key: string): Band | null {
    const [px = 0, py = 0] = key.split(':')[0]!.split(',').map(Number);
    const site = this.sites.siteOn(px, py);
    const band = site && bandAt(this.world, site);
    return band?.key === key && !this.bandKeys.looted.has(key) ? band : null;
  }

  // --- Rumours

  near(): Band[] {
    const { x, y } = this.world.streamer.current;
    const bands: Band[] = [];
    for (let py = y - RUMOUR_RADIUS; py <= y + RUMOUR_RADIUS; py++) {
      for (let px = x - RUMOUR_RADIUS; px <= x + RUMOUR_RADIUS; px++) {
        const site = this.sites.siteOn(px, py);
        const band = site && bandAt(this.world, site);
        if (band && !this.bandKeys.looted.has(band.key)) bands.push(band);
      }
    }
    return bands;
  }

  /** A rumour about a random band near by, which also marks its camp on the map. Null if there is none. */
  #rumour(random: RandomSource): string | null {
    const bands = this.near();
    const band = bands[Math.floor(random() * bands.length)];
    if (!band) return null;
    noteBand(this.bandKeys.heard, band);
    const { x, y } = this.world.streamer.current;
    const { px, py } = band.hideout;
    const told = this.#rumourAbout(band, wayTo(px - x, y - py), random);
    const now = this.world.clock.ownMinutes;
    const seen = lastBandSighting(band, this.#sightings, now);
    if (!seen) return told;
    const days = Math.floor((now - seen.t) / MINUTES_PER_DAY);
    return sentences(told, t(seen.to ? 'band.seen' : 'band.seenCamp', { days, to: seen.to }));
  }

  #rumourAbout(band: Band, way: ReturnType<typeof wayTo>, random: RandomSource): string {
    const minutes = this.world.clock.worldMinutes;
    const name = this.nameOf(band);
    const caged = captivesOf(band, minutes);
    if (caged?.alive) {
      const when = t(`lw.wind.when.${AGO[caged.days] ?? 'days'}`, { n: caged.days });
      return t('lw.wind.caged', { who: captiveNames(caged)[0] ?? '', when, band: capitalised(name), ...way });
    }
    const place = nameOfPlace(this.dungeonBeside(band));
    const news = this.#newsOf(band);
    if (news) return capitalised(t(news, { band: name, place, ...way }));
    const dives = place !== '' && diveOf(band, minutes) !== null;
    if (place !== '' && !dives) return t('band.rumourBeside', { name, where: way.dir, place });
    const told = capitalised(
      tAny(`lw.rumor.${band.orcs ? 'orcs' : band.giants ? 'giants' : 'outlaws'}`, random, { name, ...way }),
    );
    return sentences(told, dives && t('lw.rumor.diving', { place }));
  }

  /** Text key of today's news about a band; null for the usual rumour. */
  #newsOf(band: Band): string | null {
    const { clock } = this.world;
    const isHuman = !band.orcs && !band.giants;
    if (isHuman && this.hunters?.(band)) return 'lw.wind.hunted';
    if (Math.random() < 0.5) return null;
    const dive = this.dungeonBeside(band) && diveOf(band, clock.worldMinutes);
    if (dive) return dive === 'home' ? 'lw.wind.short' : 'lw.wind.diving';
    if (ridersAt(band, clock.worldMinutes)) return 'lw.wind.riders';
    const robs = isHuman && clock.hour >= ROBBERY_HOUR;
    return robs ? 'lw.wind.raiding' : null;
  }

  /**
   * A dungeon beside the camp. The dungeon where new characters start is left out: only its own foes live
   * there.
   */
  dungeonBeside({ hideout: { px, py } }: Band): LocationRecord | null {
    const { maps } = this.world.data;
    const around = Array.from({ length: 9 }, (_, step) =>
      maps.locationAt(px - 1 + (step % 3), py - 1 + Math.floor(step / 3)),
    ).flatMap((at) => (at && maps.getLocation(at.region, at.location)) ?? []);
    const quiet = around.filter((place) => encounterPlaceOf(place) !== 'start');
    return pickDungeonSites(quiet)[0] ?? null;
  }

  /** The nearest band of outlaws, whose members rob travellers. Null if there is none. */
  get #robbers(): Band | null {
    const { x, y } = this.world.streamer.current;
    const away = ({ hideout }: Band) => Math.hypot(hideout.px - x, hideout.py - y);
    const [band] = this.near()
      .filter(({ orcs, giants }) => !orcs && !giants)
      .sort((a, b) => away(a) - away(b));
    return band ?? null;
  }

  /** Whether the robbers stay in their camp today because riders of the court are out. */
  get robbersStayIn(): boolean {
    if (this.supplies.ridersOut()) return true;
    const band = this.#robbers;
    return band !== null && ridersAt(band, this.world.clock.worldMinutes);
  }

  bandOfRobbers({ key, road: { to } }: Trip): string | null {
    const band = this.#robbers;
    if (!band) return null;
    noteSighting(this.#sightings, bandSighting(band, key), { t: this.world.clock.ownMinutes, to });
    return this.nameOf(band);
  }

  // --- Marks on map and compass

  /** Map marks of the camps that the player has heard of. */
  marks(): readonly MapPlace[] {
    const { maps } = this.world.data;
    return [...this.bandKeys.heard].flatMap((key): MapPlace[] => {
      const band = this.bandByKey(key);
      if (!band) return [];
      const name = t(band.orcs || band.giants ? 'lw.lair.rumoured' : 'band.hideout', {
        name: this.nameOf(band),
      });
      const region = nameOfRegion(maps.getRegion(band.hideout.region));
      const { px: x, py: y } = band.hideout;
      return [{ name, region, kind: 'spots', rank: 0, pixel: { x, y } }];
    });
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    this.#marks.length = 0;
    const { controller, streamer, body } = this.world;
    if (controller.mode !== 'exterior') return;
    const held = new Set<string>();
    for (const { wild } of streamer.loaded.values()) {
      const band = wild?.isWhole ? bandOfCamp(this.world, wild) : null;
      if (!wild || !band || this.bandKeys.looted.has(band.key)) continue;
      const middle = wild.toScene(wild.fires[0] ?? wild.posts[0]?.position ?? [0, 0, 0]);
      const [x, , z] = middle;
      held.add(band.key);
      if (!this.#smoke.has(band.key)) this.#smoke.set(band.key, this.fires.light(CAMP_SMOKE, [middle]));
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      if (this.bandKeys.heard.has(band.key)) this.#marks.push({ xz: [x, z], mark: 'fire', a: 1 });
      if (away > SIGHT_DISTANCE || this.#lastSeen === band.key) continue;
      this.#lastSeen = band.key;
      noteBand(this.bandKeys.heard, band);
      const sighting = band.orcs ? orcSighting(band.hideout.region, band.key) : bandSighting(band, 'camp');
      noteSighting(this.#sightings, sighting, { t: this.world.clock.ownMinutes, to: '' });
      const name = this.nameOf(band);
      hudText(t('band.found', { name }));
      this.world.events.campNoticed.emit(x, z);
      const dungeon = this.dungeonBeside(band);
      const dive = dungeon && diveOf(band, this.world.clock.worldMinutes);
      if (dive)
        hudText(t(dive === 'home' ? 'lw.dive.home' : 'lw.dive.out', { name, place: nameOfPlace(dungeon) }));
    }
    for (const [key, end] of this.#smoke) {
      if (held.has(key)) continue;
      end();
      this.#smoke.delete(key);
    }
  }

  #onFoeBeaten({ owner, site }: Foe): void {
    const band = owner === 'camp' ? this.bandOfSite(site) : null;
    if (!band || this.bandKeys.looted.has(band.key)) return;
    const left = this.folk.at(site).filter(({ dead, stance }) => !dead && stance !== 'leaves');
    if (left.some((foe) => !isThrall(foe, band))) return;
    for (const foe of left) {
      foe.leaveOwner();
      foe.leaveForGood(this.fights.player);
    }
    if (left.length > 0) hudText(t('lw.giants.thralls'));
    noteBand(this.bandKeys.looted, band);
    const { player } = this.world;
    changeSocialReputation(player, 'commoners', CLEARED_REPUTATION);
    hudText(t('band.cleared', { name: capitalised(this.nameOf(band)) }));
    this.cleared.emit(band);
  }

  readonly section = section(SAVED, {
    write: () => {
      const at = this.world.clock.worldMinutes;
      // Without bands that have moved on.
      const present = (keys: ReadonlySet<string>) => [...keys].filter((key) => key === bandKeyAt(key, at));
      return {
        heard: present(this.bandKeys.heard),
        looted: present(this.bandKeys.looted),
        seen: Object.fromEntries([...this.#sightings].map(([key, seen]) => [key, seen.to ? seen : seen.t])),
        at,
      };
    },
    load: ({ heard, looted, seen, at }) => {
      const today = (keys: readonly string[]) =>
        new Set(at === undefined ? keys : keys.map((key) => bandKeyAt(key, at)));
      this.bandKeys.heard = today(heard);
      this.bandKeys.looted = today(looted);
      refill(
        this.#sightings,
        Object.entries(seen).map(([key, one]) => [key, typeof one === 'number' ? { t: one, to: '' } : one]),
      );
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
    for (const end of this.#smoke.values()) end();
  }
}
