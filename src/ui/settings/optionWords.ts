/** Text keys of options: `options.<section>.<key>`, except for those in the table below. */

import type { Json } from '../../core/saveSection';
import { MAP_COLOURS, TOUCH_ACTIONS } from '../../systems/settings/options';
import { hasText } from '../../text/textManager';

/**
 * The text keys for one option that does not follow the usual pattern. The strings are keys to
 * look up, not text to show, and the functions below hand them on untranslated.
 */
interface Words {
  /**
   * Required, because an entry replaces the usual label and note together. An entry without a note
   * therefore has no note at all: `options.<section>.<key>.note` is not tried for it.
   */
  readonly label: string;
  /** One note for all values, or one per value. */
  readonly note?: string | Readonly<Record<string, string>>;
  /**
   * Keys by value, for choiceWords. The record may be partial: a value that is missing here falls
   * back to `options.<section>.<key>.<value>`. `off` can be left out, since choiceWords answers it
   * before it looks here.
   */
  readonly values?: Readonly<Record<string, string>>;
}

/**
 * Gives each name in TOUCH_ACTIONS the key `keys.action.<name>`. The three touch buttons share
 * this record, so a name added to the list reaches all of them, but its text must exist under that
 * key.
 */
const touchActions = Object.fromEntries(TOUCH_ACTIONS.map((name) => [name, `keys.action.${name}`]));
/**
 * One set of colour names for the six kinds of place on the map. Without it, choiceWords would
 * fall back to a separate key for each place, such as `options.map.tavern.<name>` instead of
 * `options.map.colour.<name>`.
 */
const mapColours = Object.fromEntries(MAP_COLOURS.map((name) => [name, `options.map.colour.${name}`]));

/**
 * Looked up by the result of nameOf, so both halves of a name must begin with a small letter; an
 * entry under `World.HorseCare` would not be found. Where a note is a record, its keys are the
 * values written as text, which is why switches such as `prefs.hudLocked` use `true` and `false`.
 * Several values may share a note, as `boons` and `hard` do for `world.horseCare`.
 */
const OWN_WORDS: Readonly<Record<string, Words>> = {
  'world.horseCare': {
    label: 'features.horseCare.title',
    note: {
      off: 'features.horseCare.effect',
      boons: 'features.horseCare.note',
      hard: 'features.horseCare.note',
    },
    values: { boons: 'features.horseCare.boons', hard: 'features.horseCare.hard' },
  },
  'world.saddlePanel': {
    label: 'features.horseCare.saddlePanel',
    values: {
      saddleAlways: 'features.horseCare.saddleAlways',
      saddleAuto: 'features.horseCare.saddleAuto',
    },
  },
  'world.wagonUpkeep': {
    label: 'features.wagonUpkeep.title',
    note: {
      off: 'features.wagonUpkeep.effect',
      boons: 'features.wagonUpkeep.note',
      hard: 'features.wagonUpkeep.note',
    },
    values: { boons: 'features.wagonUpkeep.boons', hard: 'features.wagonUpkeep.hard' },
  },
  'world.dungeonWallStyle': {
    label: 'features.dungeonWallStyle.title',
    note: 'features.dungeonWallStyle.note',
    values: {
      classic: 'features.dungeonWallStyle.classic',
      climate: 'features.dungeonWallStyle.climate',
      random: 'features.dungeonWallStyle.random',
      climateOnly: 'features.dungeonWallStyle.climateOnly',
      randomOnly: 'features.dungeonWallStyle.randomOnly',
    },
  },
  'naval.handling': {
    label: 'features.navalCombat.handling',
    values: {
      classic: 'features.navalCombat.handling.classic',
      responsive: 'features.navalCombat.handling.responsive',
    },
  },
  'naval.ships': {
    label: 'features.navalCombat.ships',
    values: {
      few: 'features.navalCombat.ships.few',
      some: 'features.navalCombat.ships.some',
      many: 'features.navalCombat.ships.many',
    },
  },
  'naval.aimCamera': { label: 'features.navalCombat.aimCamera' },
  'naval.autoRepair': { label: 'features.navalCombat.autoRepair' },
  'naval.boarders': { label: 'features.navalCombat.boarders' },
  'naval.raidPrize': { label: 'features.navalCombat.raidPrize' },
  'touch.analog': { label: 'menu.touch.analog', note: 'menu.touch.analogNote' },
  'touch.look': { label: 'menu.touch.look', note: 'menu.touch.lookNote' },
  'touch.stick': {
    label: 'menu.touch.stick',
    note: { fixed: 'menu.touch.stickFixedNote', float: 'menu.touch.stickFloatNote' },
    values: { fixed: 'menu.touch.stickFixed', float: 'menu.touch.stickFloat' },
  },
  'touch.haptics': { label: 'menu.touch.haptics', note: 'menu.touch.hapticsNote' },
  'touch.gyro': { label: 'menu.touch.gyro', note: 'menu.touch.gyroNote' },
  'touch.gyroSensitivity': {
    label: 'menu.touch.gyroSensitivity',
    note: 'menu.touch.gyroSensitivityNote',
  },
  'touch.cornerButton': { label: 'menu.touch.slot1', note: 'menu.touch.slotNote', values: touchActions },
  'touch.secondButton': { label: 'menu.touch.slot2', values: touchActions },
  'touch.thirdButton': { label: 'menu.touch.slot3', values: touchActions },
  'map.tavern': { label: 'map.legend.tavern', values: mapColours },
  'map.temple': { label: 'map.legend.temple', values: mapColours },
  'map.guild': { label: 'map.legend.guild', values: mapColours },
  'map.palace': { label: 'map.legend.palace', values: mapColours },
  'map.shop': { label: 'map.legend.shop', values: mapColours },
  'map.house': { label: 'map.legend.house', values: mapColours },
  'pad.stickRun': {
    label: 'menu.pad.stickRun',
    values: { auto: 'menu.pad.auto', hold: 'menu.pad.hold', toggle: 'menu.pad.toggle' },
  },
  'pad.crossbar': { label: 'menu.pad.crossbar', note: 'menu.pad.crossbarNote' },
  'peers.range': {
    label: 'menu.peers.range',
    note: 'menu.peers.rangeNote',
    values: {
      everyone: 'menu.peers.everyone',
      nearest50: 'menu.peers.nearest50',
      nearest20: 'menu.peers.nearest20',
      metres150: 'menu.peers.metres150',
    },
  },
  'peers.yards': {
    label: 'menu.peers.yards',
    note: 'menu.peers.yardsNote',
    values: { metres60: 'menu.peers.yards60', town: 'menu.peers.yardsTown' },
  },
  'peers.names': { label: 'menu.peers.names', note: 'menu.peers.namesNote' },
  'peers.sprite': { label: 'menu.peers.sprite', note: 'menu.peers.spriteNote' },
  'peers.show': { label: 'menu.peers.show', note: 'menu.peers.showNote' },
  'chat.colours': { label: 'menu.chat.colours', note: 'menu.chat.coloursNote' },
  'chat.trade': { label: 'menu.chat.trade', note: 'menu.chat.tradeNote' },
  'chat.lfg': { label: 'menu.chat.lfg', note: 'menu.chat.lfgNote' },
  'chat.language': { label: 'menu.chat.lang', note: 'menu.chat.langNote' },
  'chat.ping': { label: 'menu.chat.ping', note: 'menu.chat.pingNote' },
  'peers.footsteps': { label: 'menu.peers.footsteps', note: 'menu.peers.footstepsNote' },
  'peers.attack': { label: 'menu.peers.attack', note: 'menu.peers.attackNote' },
  'peers.spells': { label: 'menu.peers.spells', note: 'menu.peers.spellsNote' },
  'peers.rest': { label: 'menu.peers.rest', note: 'menu.peers.restNote' },
  'video.groundSharpness': {
    label: 'features.groundSharpness.title',
    note: 'features.groundSharpness.note',
    values: { default: 'features.groundSharpness.default', max: 'features.groundSharpness.max' },
  },
  'video.firstPersonLighting': {
    label: 'features.firstPersonLighting.title',
    note: 'features.firstPersonLighting.note',
  },
  'video.bloodAmount': { label: 'features.blood.amount' },
  'video.bloodMarks': { label: 'features.blood.marks' },
  'video.bloodOverkill': { label: 'features.blood.overkill' },
  'video.bloodOnLens': { label: 'features.blood.screen' },
  'touch.fullscreen': { label: 'menu.touch.fullscreen', note: 'menu.touch.fullscreenNote' },
  'video.grass': {
    label: 'features.grass.title',
    note: 'options.video.grass.note',
    values: { quarter: 'features.grass.quarter', half: 'features.grass.half', full: 'features.grass.full' },
  },
  'video.grassStyle': {
    label: 'features.grass.style',
    values: {
      meadow: 'features.grass.style.meadow',
      pixel: 'features.grass.style.pixel',
      smooth: 'features.grass.style.smooth',
    },
  },
  'prefs.fpsCounter': { label: 'menu.hud.fps', note: 'menu.hud.fpsNote' },
  'prefs.hudScale': { label: 'menu.hud.scale', note: 'menu.hud.scaleNote' },
  'prefs.foeBar': {
    label: 'menu.hud.foeBar',
    note: { bar: 'menu.hud.foeBarBarNote', blade: 'menu.hud.foeBarBladeNote' },
    values: { bar: 'menu.hud.foeBarBar', blade: 'menu.hud.foeBarBlade' },
  },
  'prefs.effectIcons': {
    label: 'menu.hud.effectIcons',
    note: 'menu.hud.effectIconsNote',
    values: {
      lamp: 'menu.hud.effectIconsLamp',
      sky: 'menu.hud.effectIconsSky',
      chalk: 'menu.hud.effectIconsChalk',
    },
  },
  'prefs.hudLocked': {
    label: 'menu.hud.lock',
    note: { true: 'menu.hud.lockOn', false: 'menu.hud.lockOff' },
  },
  'prefs.splitBars': {
    label: 'menu.hud.splitBars',
    note: { true: 'menu.hud.splitBarsOn', false: 'menu.hud.splitBarsOff' },
  },
  'prefs.quickSlots': {
    label: 'features.quickSlots.title',
    note: 'features.quickSlots.note',
    values: { hotbar: 'features.quickSlots.hotbar', diamond: 'features.quickSlots.diamond' },
  },
  'prefs.itemHover': { label: 'menu.ovh.itemHover' },
  'prefs.uiColour': { label: 'menu.ovh.uiColour' },
  'prefs.cursor': {
    label: 'menu.ovh.cursor',
    values: { system: 'menu.ovh.cursorSystem', gauntlet: 'menu.ovh.cursorGauntlet' },
  },
  'prefs.skipStartVideo': { label: 'menu.skipVideo.name', note: 'menu.skipVideo.note' },
  'prefs.nightCrickets': { label: 'menu.night.crickets', note: 'menu.night.cricketsNote' },
  'prefs.distantHowl': { label: 'menu.night.howl', note: 'menu.night.howlNote' },
};

/**
 * Changes the first character only, so `HorseCare` becomes `horseCare` and keeps its inner
 * capital. An empty name stays empty.
 */
const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);
/**
 * Joins section and option into the name used both in the table and in the usual keys: `Video` and
 * `GrassStyle` give `video.grassStyle`. Names that already begin with a small letter pass
 * unchanged. Labels, notes and values must all go through here, or their keys would no longer
 * agree.
 */
const nameOf = (section: string, option: string) => `${lowerFirst(section)}.${lowerFirst(option)}`;

/** The text keys of an option's label and note. Some notes depend on the value. */
export function optionWords(
  section: string,
  option: string,
  value?: Json,
): { readonly label: string; readonly note: string | undefined } {
  const name = nameOf(section, option);
  // The name contains a dot, so it cannot hit a property that plain objects inherit, such as
  // `constructor`.
  const own = OWN_WORDS[name];
  // The value is turned into text to find its note: for `prefs.hudLocked`, `true` finds
  // `menu.hud.lockOn`. If the caller gives no value, or one without an entry, a note that depends
  // on the value comes out undefined. A plain string is returned whatever the value is.
  if (own) return { label: own.label, note: typeof own.note === 'object' ? own.note[`${value}`] : own.note };
  const note = `options.${name}.note`;
  // A note is optional for options outside the table, so its key is returned only if a text exists
  // for it. The label is not checked, and neither are the keys in the table: each of those needs
  // its text.
  return { label: `options.${name}.name`, note: hasText(note) ? note : undefined };
}

/** The label of an option's value. */
export function choiceWords(section: string, option: string, value: string): string {
  // Off has the same wording for every option, so it is answered before the table is read, and an
  // `off` entry under `values` would have no effect. Notes differ: optionWords does look up `off`
  // in them.
  if (value === 'off') return 'menu.toggle.off';
  const name = nameOf(section, option);
  // The usual key is used in three cases: the option has no entry, its entry has no `values`, or
  // the value is not listed. `Video`, `GrassStyle` and `pixel` give `features.grass.style.pixel`,
  // while a value `x` of `prefs.itemHover`, which lists none, gives `options.prefs.itemHover.x`.
  return OWN_WORDS[name]?.values?.[value] ?? `options.${name}.${value}`;
}

/** The text key of a value of a mod's setting. */
export const modChoiceKey = (mod: string, value: string): string =>
  [`mods.${mod}.option.${value}`, `mods.${mod}.skin.${value}`].find(hasText) ?? `mods.${mod}.option.${value}`;
