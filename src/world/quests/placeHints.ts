/** What people have said about the way to each building of a running quest. Marked ones stay on the town map. */

import * as v from 'valibot';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import type { QuestPlace } from '../../rules/talk/keySubjectHints';

const HINTS = ['None', 'ReceivedDirectionalHints', 'LocationWasMarkedOnMap'] as const;
/** By map id and building key. */
const SAVED = savedForm('questHints', book(v.picklist(HINTS), 500));

export class PlaceHints {
  readonly #places = new Map<string, QuestPlace>();

  /** `isUsed` tells whether a quest still uses a building. */
  constructor(private readonly isUsed: (mapId: number, buildingKey: number) => boolean) {}

  /** The caller changes the result when somebody describes or marks the way. Null if no quest uses the building. */
  of(mapId: number, buildingKey: number): QuestPlace | null {
    if (!this.isUsed(mapId, buildingKey)) return null;
    const key = `${mapId}/${buildingKey}`;
    const place = this.#places.get(key) ?? { questPlaceResourceHintTypeReceived: 'None' };
    this.#places.set(key, place);
    return place;
  }

  readonly section = section(SAVED, {
    write: () =>
      Object.fromEntries(
        [...this.#places].flatMap(([key, { questPlaceResourceHintTypeReceived: hint }]) => {
          const [mapId = 0, buildingKey = 0] = key.split('/').map(Number);
          return hint !== 'None' && this.isUsed(mapId, buildingKey) ? [[key, hint]] : [];
        }),
      ),
    load: (hints) =>
      refill(
        this.#places,
        Object.entries(hints).map(([key, hint]) => [key, { questPlaceResourceHintTypeReceived: hint }]),
      ),
  });
}
