/** The editor window for a place that the player has built outdoors: its first page, and one for each kind of part. */

import type { PoiEntry } from '../../rules/property/poi';
import { PoiEditor } from '../../scenes/editor/poiEditor';
import { type PlacesHost, showPlaces } from '../../ui/places/placesWindow';

const PLACE = { turn: 45, size: 1.25 } as const;

function camp(): PoiEntry['poi'] {
  return {
    id: 'camp',
    name: 'The camp under the oak',
    pixel: { x: 200, y: 200 },
    middle: [400, 400],
    parts: [
      { ...PLACE, key: 'bench', kind: 'piece', piece: 'bench', at: [1.25, 0, -2] },
      { ...PLACE, key: 'note', kind: 'note', text: 'Mind the step.', at: [2, 0, -2] },
      { ...PLACE, key: 'portal', kind: 'portal', exit: null, at: [6, 0, 3] },
    ],
    lights: [{ at: [0, 2, 0], reach: 8, hue: 'lamp' }],
  };
}

const placesWith =
  (part: string | null, light: number | null = null, saved = true) =>
  () => {
    const editor = new PoiEditor();
    const { poi } = editor.add(camp(), saved ? 'kept' : 'new');
    editor.select(poi.id, part, light);
    const host: PlacesHost = {
      gold: () => 90,
      offers: () => [],
      take: () => null,
      entries: () => editor.entries,
      selection: () => editor.selection,
      select: (...what) => editor.select(...what),
      notice: () => editor.notice,
      nameOf: (what) => ('kind' in what ? what.key : 'lamp'),
      whereabouts: () => '340 m away.',
      hold: () => null,
      change: (...edit) => editor.edit(...edit),
      takeUp: () => () => {},
      placeExit: () => {},
      remove: () => editor.deleteSelection(),
      keep: () => {},
      retire: async () => false,
      shared: false,
    };
    showPlaces(host);
  };

export const PLACE_WINDOWS = {
  places: placesWith(null),
  placePiece: placesWith('bench'),
  placeNote: placesWith('note'),
  placePortal: placesWith('portal', null, false),
  placeLight: placesWith(null, 0),
} as const;
