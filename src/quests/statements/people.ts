/** Statements for people: where they are, whether they are visible, and companions. */

import type { PersonResource } from '../machine/resources';
import { type StatementType, statement } from './statement';

/**
 * Changes where a quest's people are, whether they are hidden, muted or destroyed, and who is a
 * companion or questor. Bodies find the person by symbol and set fields on that shared record;
 * those that change presence then have the host mount the current site, so the change has to come
 * before that call. Companion changes are reported to the journal instead. Placing and creating
 * both go through `appear`, which also ends hiding but does nothing for the destroyed.
 */
function appear(person: PersonResource, at: string, marker = -1): void {
  if (person.destroyed) return;
  person.at = at;
  person.marker = marker;
  person.hidden = false;
}

export const PEOPLE: readonly StatementType[] = [
  statement(
    'PlaceNpc',
    [
      'place npc {person} at {place}[ (marker|questmarker) {marker}]',
      'place npc {person} at {place} anymarker',
    ],
    {
      role: 'action',
      run({ person, place, marker }, quest) {
        const somebody = quest.getPerson(person);
        // Returning nothing counts as finished, so an unknown person or place is not tried again.
        if (!somebody || !quest.getPlace(place)) return;
        appear(somebody, place, marker);
        quest.host.mountCurrentSite();
      },
    },
  ),
  statement('CreateNpc', ['create npc {person}'], {
    role: 'action',
    run({ person }, quest) {
      const somebody = quest.getPerson(person);
      if (!somebody) return;
      // `home` stands where `place npc` stores a place symbol, and the marker goes back to -1.
      appear(somebody, 'home');
      quest.host.mountCurrentSite();
    },
  }),
  // Only marks the place as used; it creates nobody.
  statement('CreateNpcAt', ['create npc at {place}'], { role: 'action' }),
  statement('HideNpc', ['hide npc {person}'], {
    role: 'action',
    run({ person }, quest) {
      const somebody = quest.getPerson(person);
      if (somebody) somebody.hidden = true;
      quest.host.mountCurrentSite();
    },
  }),
  statement('RestoreNpc', ['restore {person}'], {
    role: 'action',
    run({ person }, quest) {
      const somebody = quest.getPerson(person);
      // Covers an unknown person and one who is already visible; neither needs a new mount. Unlike
      // `appear`, restoring keeps the place and marker.
      if (!somebody?.hidden) return;
      somebody.hidden = false;
      quest.host.mountCurrentSite();
    },
  }),
  statement('DestroyNpc', ['destroy {person}'], {
    role: 'action',
    run({ person }, quest) {
      const somebody = quest.getPerson(person);
      // No statement in this list takes this back: a later `place npc` or `create npc` leaves the
      // person unchanged.
      if (somebody) somebody.destroyed = true;
      quest.host.mountCurrentSite();
    },
  }),
  statement('MuteNpc', ['mute npc {person}'], {
    role: 'action',
    run({ person }, quest) {
      const somebody = quest.getPerson(person);
      if (somebody) somebody.muted = true;
    },
    // In an `until` block the person is muted while the block lasts, elsewhere until the quest ends.
    rest({ person }, quest, action) {
      const somebody = quest.getPerson(person);
      if (somebody && quest.taskOf(action)?.head === 'until') somebody.muted = false;
    },
  }),
  statement('AddFace', ['add foe {foe} face', 'add {person} face[ saying {message}]'], {
    role: 'action',
    run({ foe, person, message }, quest) {
      // Only one of the two symbols comes from the line, depending on its form, so `foe` decides
      // where to look.
      const companion = foe ? quest.getFoe(foe) : quest.getPerson(person);
      if (!companion) return;
      companion.companion = true;
      quest.say(message);
      quest.commons.journalChanged(quest.uid);
    },
  }),
  statement('DropFace', ['drop foe {foe} face', 'drop {person} face'], {
    role: 'action',
    run({ foe, person }, quest) {
      const companion = foe ? quest.getFoe(foe) : quest.getPerson(person);
      if (companion) companion.companion = false;
      quest.commons.journalChanged(quest.uid);
    },
  }),
  statement('AddAsQuestor', ['add {person} as questor'], {
    role: 'action',
    // The result of `addQuestor` becomes the result of the line, where true would mean that it is
    // not finished.
    run: ({ person }, quest) => quest.addQuestor(person),
  }),
  statement('DropAsQuestor', ['drop {person} as questor'], {
    role: 'action',
    run: ({ person }, quest) => quest.dropQuestor(person),
  }),
];
