/**
 * The player's own places: buildings and objects that the player sets up in the wilderness. They are stored
 * on this computer, apart from saved games, and other players do not see them.
 */

import type { MapPixel, Vec3 } from '../../core/units';
import { nameOfRegion } from '../../land/places/placeNames';
import {
  MAX_LIGHTS,
  MAX_PARTS,
  POI_NAME_LENGTH,
  POI_RADIUS,
  type Poi,
  type PoiEdit,
  type PoiEntry,
  type PoiLight,
  type PoiPart,
  partKeyFrom,
} from '../../rules/property/poi';
import type { GizmoName } from '../../scenes/editor/gizmos';
import { PoiEditor } from '../../scenes/editor/poiEditor';
import { RING } from '../../scenes/editor/portals';
import { PoiBook } from '../../systems/data/poiBook';
import { input } from '../../systems/input/input';
import { readSetting, watchSetting } from '../../systems/settings/settings';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText, messageBox } from '../../ui/notify';
import { type PlacesHost, type PoiExtra, showPlaces } from '../../ui/places/placesWindow';
import { offersOf } from '../home/offers';
import type { WorldRuntime } from '../worldRuntime';
import { NearPlaces } from './nearPlaces';
import { type Placeable, PlaceBuilding, type Site } from './placeBuilding';
import { awayFrom, fromScene, inScene } from './poiLand';
import { PortalRings } from './portalRings';

const METRES_A_KILOMETRE = 1000;
/** Greatest distance in metres at which an object is selected by looking at it. */
const SELECT_DISTANCE = 8;
/**
 * Height above the stored point at which an object is looked at. Lights need none, as they are
 * stored already raised; a piece of size 2 is aimed at 0.8 above its base.
 */
const middleOver = (what: PoiPart | PoiLight): number =>
  !('kind' in what) ? 0 : what.kind === 'portal' ? RING / 2 : 0.4 * what.size;

/**
 * The editor holds the list of places, and changes to them come back through its edited event,
 * which rebuilds the scene and writes the book. PlaceBuilding handles the object in hand and calls
 * back through Site; the setDown function given with each object decides what is stored.
 */
export class OwnPlaces implements Site {
  readonly #book = new PoiBook();
  readonly #editor = new PoiEditor();
  readonly #rings: PortalRings;
  readonly #near: NearPlaces;
  /**
   * A function, not a list, so that NearPlaces builds the list only when its check is due and then
   * sees the current entries.
   */
  readonly #places = () => this.#editor.entries.map(({ poi }) => poi);
  readonly #building: PlaceBuilding;
  /**
   * The one reading of the book. It is kept when the feature is turned off, so turning it on again
   * does not add the stored places twice.
   */
  #read: Promise<void> | null = null;
  /** Functions that unsubscribe what runs while the feature is on. */
  #running: (() => void)[] = [];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    hud: HTMLElement,
  ) {
    // NearPlaces and PlaceBuilding share these rings, so they must exist before both.
    this.#rings = new PortalRings(world);
    this.#near = new NearPlaces(world, this.#rings);
    this.#building = new PlaceBuilding(world, this, this.#rings, hud);
    world.hud.mapMarks.answer('ownPlaces', () =>
      this.#isOn ? this.#editor.entries.map((entry) => this.#markOf(entry)) : [],
    );
    const leave = () => this.#building.stop();
    const keep = () => this.finish();
    // Places made since the last finish() exist only in memory, so leaving the page has to store
    // them as well.
    globalThis.addEventListener('pagehide', keep);
    this.#undo = [
      input.onPressed(
        'ownPlaces',
        () => this.open(),
        () => this.#isOn && world.controller.mode === 'exterior',
      ),
      this.#editor.edited.on((entry, edit) => this.#edited(entry, edit)),
      world.controller.left.on(leave),
      () => globalThis.removeEventListener('pagehide', keep),
      watchSetting('World', 'OwnPlaces', (on) => (on ? this.#enable() : this.#disable())),
    ];
  }

  get #isOn(): boolean {
    return readSetting('World', 'OwnPlaces');
  }

  #enable(): void {
    // A filled list means that the feature is already on. Subscribing again would run each step
    // twice.
    if (this.#running.length > 0) return;
    const { world } = this;
    this.#read ??= this.#book.read().then((places) => {
      for (const poi of places) this.#editor.add(poi, 'kept');
    });
    this.#running = [
      world.departing.on(() => {
        // Building stops first, because stop() still refreshes the places in the scene and stores
        // new ones through finish().
        this.#building.stop();
        this.#near.clear();
      }),
      world.played.on((seconds) => {
        this.#building.step(seconds);
        this.#near.step(seconds, this.#places);
      }),
      world.drawing.on(() => {
        if (world.controller.mode !== 'exterior') return;
        this.#near.draw();
        this.#building.draw();
      }),
    ];
  }

  #disable(): void {
    this.#building.stop();
    // splice empties the list as well, which lets #enable subscribe again later.
    for (const end of this.#running.splice(0)) end();
    this.#near.clear();
  }

  // --- Storage

  #edited({ poi, saved }: PoiEntry, edit: PoiEdit): void {
    // A change of words alone leaves the scene as it is. For other edits, remove() also makes the
    // next check due at once, so the place returns without waiting out the interval.
    if (edit !== 'words') {
      // Rebuilds the place, because the change may need textures that are not loaded yet.
      this.#near.remove(poi.id);
      if (this.#building.on) this.#building.refresh();
    }
    // New places are not written on each edit. They wait for finish() or for the player to keep
    // them.
    if (saved) void this.#write();
  }

  async #write(): Promise<void> {
    // The book gets the whole list of saved places each time, not just the changed one.
    const kept = this.#editor.entries.filter(({ saved }) => saved).map(({ poi }) => poi);
    if (!(await this.#book.write(kept))) void messageBox(t('poi.notKept'), { title: t('poi.title') });
  }

  #keep(entry: PoiEntry): void {
    // Must be set before #write, which leaves out entries that are not saved.
    entry.saved = true;
    void this.#write();
    this.#editor.notice = { text: t('poi.kept', { name: entry.poi.name }), tone: 'good' };
    hudText(t('poi.kept', { name: entry.poi.name }));
  }

  /** Stores all new places, and drops those that are empty. */
  finish(): void {
    for (const entry of this.#editor.entries) {
      const { poi, saved } = entry;
      if (saved) continue;
      if (poi.parts.length + poi.lights.length > 0) this.#keep(entry);
      else this.#editor.take(poi.id);
    }
  }

  // --- The current place

  get #at(): PoiEntry | null {
    const { streamer, body } = this.world;
    const away = ({ poi }: PoiEntry) => awayFrom(streamer, poi, body.pos);
    const [nearest] = this.#nearestFirst();
    // Checking the nearest is enough: if it is out of range, so are the others. At exactly
    // POI_RADIUS the player is already outside, as in PlaceBuilding.
    return nearest && away(nearest) < POI_RADIUS ? nearest : null;
  }

  /** The place being edited. An object in hand belongs to the selected place, however far it is carried. */
  get poi(): Poi | null {
    // With nothing selected, as after #chooseHere in open land, this falls back to the place
    // around the player, or to null.
    return (this.#building.on && this.#chosen?.poi) || (this.#at?.poi ?? null);
  }

  get #chosen(): PoiEntry | null {
    return this.#editor.entryOf(this.#editor.selection?.id ?? '');
  }

  #nearestFirst(): PoiEntry[] {
    const { streamer, body } = this.world;
    const away = ({ poi }: PoiEntry) => awayFrom(streamer, poi, body.pos);
    // Sorts a copy, so the editor's own order stays unchanged.
    return [...this.#editor.entries].sort((a, b) => away(a) - away(b));
  }

  /** The place around the player; creates one if there is none. */
  #placeHere(): Poi {
    const known = this.#at;
    if (known) return known.poi;
    const { world } = this;
    const { streamer, body } = world;
    const pixel: MapPixel = streamer.pixelAt(body.pos[0], body.pos[2]);
    const corner = streamer.pixelTranslation(pixel.x, pixel.y);
    let count = 1;
    // Takes the lowest free number: with place-1 and place-3 present, the new one is place-2.
    while (this.#editor.entryOf(`place-${count}`)) count++;
    const name = t('poi.newName', { place: world.placeName() }).slice(0, POI_NAME_LENGTH);
    // Stored relative to the corner of its map pixel, not in scene coordinates. A player at x 5000
    // with the corner at 4500 gives 500.
    const middle = [body.pos[0] - corner[0], body.pos[2] - corner[2]] as const;
    const poi: Poi = { id: `place-${count}`, name, pixel, middle, parts: [], lights: [] };
    return this.#editor.add(poi, 'new').poi;
  }

  /**
   * PlaceBuilding calls this whenever the hand or the mode changes, so that a lifted object is
   * hidden in its old place and shown again afterwards.
   */
  refresh(): void {
    this.#near.show(this.#building.lifted, this.#building.on);
  }

  nameOf(what: PoiPart | PoiLight): string {
    if (!('kind' in what)) return t('poi.extra.light');
    if (what.kind !== 'piece') return t(`poi.extra.${what.kind}`);
    const { art } = this.world.controller.scene.stage;
    const isKnown = offersOf(art, ({ key }) => key === what.piece, FREE).length > 0;
    return isKnown ? t(`decor.piece.${what.piece}`) : t('poi.unknownPiece', { key: what.piece });
  }

  // --- Objects in hand

  #hold(load: Omit<Placeable, 'goesFar' | 'from' | 'turn'> & Partial<Placeable>): void {
    // The given values come last, so they replace the defaults.
    void this.#building.hold({ goesFar: false, from: null, turn: 0, ...load });
  }

  #addPart(poi: Poi, wished: string, make: (key: string) => PoiPart): void {
    // The key is made from the wished name and the place's existing parts, so it has to be worked
    // out before the new part is pushed.
    const part = make(partKeyFrom(poi, wished));
    this.#editor.edit(poi.id, 'part', () => poi.parts.push(part));
    this.#editor.select(poi.id, part.key);
  }

  /**
   * Selects the place around the player, whichever was selected in the window. New objects are added there.
   */
  #chooseHere(): void {
    // Clearing the selection matters in open land: a place selected earlier would otherwise count
    // as the one being built, and the new object would be too far from it.
    const here = this.#at;
    if (here) this.#editor.select(here.poi.id);
    else this.#editor.selection = null;
  }

  #newPiece(piece: string): void {
    this.#chooseHere();
    const name = t(`decor.piece.${piece}`);
    const setDown = (at: Vec3, turn: number) => {
      // The place is looked up or created only when the object is set down. Cancelling before that
      // leaves no empty place behind.
      const poi = this.#placeHere();
      const place = { at: fromScene(this.world.streamer, poi, at), turn, size: 1 };
      this.#addPart(poi, name, (key) => ({ ...place, key, kind: 'piece', piece }));
    };
    // New pieces face the player.
    const turn = Math.round((this.world.control.camera.yaw * 180) / Math.PI) + 180;
    // The turn may exceed 360 here: a camera yaw of 200 degrees gives 380. PlaceBuilding brings
    // the final angle into 0 to 359 when the piece is set down.
    this.#hold({ name, piece, mark: null, turn, setDown });
  }

  #newExtra(what: PoiExtra): void {
    this.#chooseHere();
    const { streamer } = this.world;
    const name = t(`poi.extra.${what}`);
    const setDown = (at: Vec3, turn: number) => {
      const poi = this.#placeHere();
      const point = fromScene(streamer, poi, at);
      const place = { at: point, turn, size: 1 };
      if (what === 'light') {
        const raised: Vec3 = [point[0], point[1] + LIGHT_RAISED, point[2]];
        this.#editor.edit(poi.id, 'light', () => poi.lights.push({ at: raised, reach: 8, hue: 'lamp' }));
        // Lights have no key and are selected by index. The new one is last, so with three lights
        // it is index 2.
        this.#editor.select(poi.id, null, poi.lights.length - 1);
      } else if (what === 'note') {
        this.#addPart(poi, name, (key) => ({ ...place, key, kind: 'note', text: '' }));
        // Opens the window, where the text is entered.
        this.#show();
      } else {
        this.#addPart(poi, name, (key) => ({ ...place, key, kind: 'portal', exit: null }));
        // Relies on #addPart having just selected the portal. The hand was emptied before setDown
        // was called, so the exit can follow at once. If the player cancels it, the portal stays
        // with exit null.
        this.#holdExit();
        hudText(t('poi.carryExit'));
      }
    };
    this.#hold({ name, piece: '', mark: markOf(what), setDown });
  }

  /** Lets the player place the exit of the selected portal anywhere outdoors. */
  #holdExit(): void {
    const [entry, part] = [this.#chosen, this.#editor.selectedPart];
    if (!entry || part?.kind !== 'portal') return;
    const { poi } = entry;
    const setDown = (at: Vec3) =>
      this.#editor.edit(poi.id, 'part', () => {
        // The exit is stored relative to the portal's own place, even if it lies far outside it.
        part.exit = fromScene(this.world.streamer, poi, at);
      });
    this.#hold({
      name: t('poi.otherEnd'),
      piece: '',
      mark: 'cylinderPortalExit',
      goesFar: true,
      turn: 0,
      setDown,
    });
  }

  /**
   * Takes the current place before changing the selection, since the poi getter depends on that
   * selection. setDown keeps this place and edits the same object, so its key and other values
   * remain.
   */
  takeUp(what: PoiPart | PoiLight): void {
    const { poi } = this;
    if (!poi) return;
    const isPart = 'kind' in what;
    this.#select(poi, what);
    const isPiece = isPart && what.kind === 'piece';
    const setDown = (at: Vec3, turn: number) =>
      this.#editor.edit(poi.id, isPart ? 'part' : 'light', () => {
        what.at = fromScene(this.world.streamer, poi, at);
        // Only parts have a turn. A light is set down by its foot and raised again, so a ground
        // height of 10 stores 11.8.
        if (isPart) what.turn = turn;
        else what.at = [what.at[0], what.at[1] + LIGHT_RAISED, what.at[2]];
      });
    // Objects shown by a marker start at turn 0, because PlaceBuilding adds the camera's yaw to
    // them while aiming.
    this.#hold({
      name: this.nameOf(what),
      piece: isPiece ? what.piece : '',
      mark: isPiece ? null : markOf(isPart ? what.kind : 'light'),
      turn: isPiece ? what.turn : 0,
      from: what,
      setDown,
    });
  }

  // --- The window

  open(): void {
    if (!this.#isOn) return;
    const { controller, hands } = this.world;
    if (controller.mode !== 'exterior') hudText(t('poi.onlyOutside'));
    else if (hands.full && !this.#building.on) hudText(t('poi.handsFull'));
    else {
      // Waits for the book, so that the window does not open before the stored places are in the
      // list.
      void this.#read?.then(() => {
        this.#chooseSeen();
        this.#show();
      });
    }
  }

  /** Selects the object that the player looks at, or the whole place around them. */
  #chooseSeen(): void {
    const poi = this.#at?.poi;
    if (!poi) return;
    const { control, streamer } = this.world;
    const [ex, ey, ez] = control.camera.position;
    const [lx, ly, lz] = control.look;
    // Distance of an object from the line of sight, divided by its half width; below 1 the player
    // is looking at it. At 4 m away and 3.96 m along the line it is about 0.56 m aside, and 0.56 /
    // 0.7 = 0.8 selects it.
    const aside = (what: PoiPart | PoiLight): number => {
      const point = inScene(streamer, poi, what.at);
      if (!point) return Infinity;
      const way: Vec3 = [point[0] - ex, point[1] + middleOver(what) - ey, point[2] - ez];
      const along = way[0] * lx + way[1] * ly + way[2] * lz;
      const away = Math.hypot(...way);
      // A negative value along the line means that the object is behind the player.
      if (along < 0 || away > SELECT_DISTANCE) return Infinity;
      // Portals are wide: looking through the ring also selects it.
      const wide = 'kind' in what && what.kind === 'portal' ? RING / 2 : 0.7;
      // Rounding can make the difference slightly negative when the object is straight ahead.
      // Without the lower limit the root would be NaN, and the object could not be selected.
      return Math.sqrt(Math.max(0, away * away - along * along)) / wide;
    };
    // Starts from a limit of 1, so null remains if nothing is looked at. On a tie the earlier
    // object wins, and parts come before lights.
    const nearest = [...poi.parts, ...poi.lights].reduce<PoiPart | PoiLight | null>(
      (best, what) => (aside(what) < (best ? aside(best) : 1) ? what : best),
      null,
    );
    // Selects the whole place first; this stands if no single object is found.
    this.#editor.select(poi.id);
    if (nearest) this.#select(poi, nearest);
  }

  #select(poi: Poi, what: PoiPart | PoiLight): void {
    // The index is found by identity, so this needs the light object from the place itself, not a
    // copy.
    if ('kind' in what) this.#editor.select(poi.id, what.key);
    else this.#editor.select(poi.id, null, poi.lights.indexOf(what));
  }

  #show(): void {
    showPlaces(this.#host());
  }

  #host(): PlacesHost {
    const { world } = this;
    const editor = this.#editor;
    // Gives the text of the refusal, or null while there is room. The callers pass it on to the
    // window and put something in hand only on null.
    const full = (count: number, most: number) => (count >= most ? t('poi.full') : null);
    return {
      gold: () => world.player.gold,
      offers: () =>
        offersOf(
          world.controller.scene.stage.art,
          ({ stands }) => stands === 'floor' || stands === 'top',
          FREE,
        ),
      take: ({ piece }) => {
        const why = full(this.#at?.poi.parts.length ?? 0, MAX_PARTS);
        if (why === null) this.#newPiece(piece.key);
        return why;
      },
      entries: () => this.#nearestFirst(),
      selection: () => editor.selection,
      select: (id, part, light) => editor.select(id, part, light),
      notice: () => editor.notice,
      nameOf: (what) => this.nameOf(what),
      whereabouts: (entry) => this.#whereabouts(entry),
      hold: (what) => {
        // Without a place here both lists are empty, so the first object is never refused.
        const { lights = [], parts = [] } = this.#at?.poi ?? {};
        const why = what === 'light' ? full(lights.length, MAX_LIGHTS) : full(parts.length, MAX_PARTS);
        if (why === null) this.#newExtra(what);
        return why;
      },
      change: (...edit) => editor.edit(...edit),
      takeUp: () => {
        const entry = this.#chosen;
        // No selected light gives index -1, which finds nothing.
        const what = editor.selectedPart ?? entry?.poi.lights[editor.selection?.light ?? -1];
        // Gives a function only if the selected object belongs to the place around the player.
        // Otherwise null, as objects of a distant place cannot be picked up from here.
        return what && entry === this.#at ? () => this.takeUp(what) : null;
      },
      placeExit: () => this.#holdExit(),
      remove: () => editor.deleteSelection(),
      keep: () => this.#chosen && this.#keep(this.#chosen),
      retire: () => this.#retire(),
      shared: world.sharesLand,
    };
  }

  async #retire(): Promise<boolean> {
    const entry = this.#chosen;
    if (!entry) return false;
    // Read before the question is asked, so that the answer applies to this place even if the
    // selection changes meanwhile.
    const { id, name } = entry.poi;
    const buttons = [t('poi.retire'), t('poi.stays')];
    const answer = await messageBox(t('poi.retireAsk', { name }), { buttons, destroys: true });
    // Answer 0 is the first button. Any other result keeps the place.
    if (answer !== 0) return false;
    this.#editor.take(id);
    this.#editor.notice = { text: t('poi.retired', { name }), tone: 'good' };
    return true;
  }

  #whereabouts({ poi, saved }: PoiEntry): string {
    const { streamer, body } = this.world;
    const metres = awayFrom(streamer, poi, body.pos);
    // Rounds to tens of metres below a kilometre and to whole kilometres above: 347 m is shown as
    // 350 and 1480 m as 1 km.
    const where =
      metres < POI_RADIUS
        ? t('poi.here')
        : metres < METRES_A_KILOMETRE
          ? t('poi.metresAway', { n: Math.round(metres / 10) * 10 })
          : t('poi.kilometresAway', { n: Math.round(metres / METRES_A_KILOMETRE) });
    return sentences(where, !saved && t('poi.unkept'));
  }

  #markOf({ poi }: PoiEntry): MapPlace {
    const { maps } = this.world.data;
    const region = nameOfRegion(maps.getRegion(maps.getRegionIndex(poi.pixel.x, poi.pixel.y) ?? -1));
    return { name: poi.name, region, kind: 'spots', rank: 1, pixel: poi.pixel };
  }

  /**
   * Stops and stores first, while the editor's listeners are still in place; the subscriptions
   * from the constructor go last. finish() is called here too, because stop() does it only if
   * building mode was on.
   */
  end(): void {
    this.#disable();
    this.finish();
    this.#building.end();
    this.#rings.end();
    for (const undo of this.#undo) undo();
  }
}

/**
 * The last case also covers the kind 'piece', but takeUp does not ask for a marker for those.
 */
const markOf = (what: PoiPart['kind'] | PoiExtra): GizmoName => {
  if (what === 'portal') return 'cylinderPortalEntrance';
  return what === 'light' ? 'cylinderPivot' : 'diamondNote';
};

/** Metres above the ground at which lights are placed. */
const LIGHT_RAISED = 1.8;
/** Pieces are free here. Only lights work; chests and workbenches are decoration. */
const FREE = ({ gives }: { readonly gives: { readonly kind: string } | null }) =>
  ({ price: 0, kept: 0, use: gives?.kind === 'light' ? 'light' : null }) as const;
