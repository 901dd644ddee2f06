/** All party features of the shared world. */

import { Emitter } from '../../../core/emitter';
import { textOf } from '../../../core/loose';
import { accountClient, readInvitation } from '../../../net/account/accountClient';
import type { PeerRecord } from '../../../net/relay/peer';
import type { RareziSessionClient, SessionDeps } from '../../../net/relay/sessionClient';
import { lettersNotice, readLetters } from '../../../rules/online/letters';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import { input } from '../../../systems/input/input';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { showLetters } from '../../../ui/online/lettersWindow';
import type { Offers } from '../../../ui/online/offers';
import { type PartyHost, showPartyWindow } from '../../../ui/online/partyWindow';
import type { PeerRow } from '../../../ui/online/peerCard';
import type { Resting } from '../../character/resting';
import type { Fights } from '../../fights/fights';
import type { WorldQuests } from '../../quests/worldQuests';
import type { Others } from '../../subjects/others';
import type { PlayerMaps } from '../../travel/playerMaps';
import type { WorldRuntime } from '../../worldRuntime';
import { playerLook } from '../playerLook';
import type { Strangers } from '../strangers';
import { Falls } from './falls';
import { Instances } from './instances';
import { Journeys } from './journeys';
import { Mates } from './mates';
import { Party } from './party';
import { Presence } from './presence';
import { SharedQuests } from './sharedQuests';
import { Sleepers } from './sleepers';
import { Spoils } from './spoils';

export interface FellowshipDeps {
  readonly seat: SessionDeps['seat'];
  readonly character: string;
  readonly offers: Offers;
  readonly fights: Fights;
  readonly maps: PlayerMaps;
  readonly resting: Resting;
  readonly quests: WorldQuests;
  readonly strangers: Strangers;
  openGuild(): void;
  /** Whether other players find this pile, too. */
  isCommon(pile: ItemPile): boolean;
}

/** Metres within which a friend can soon be at the player's side. */
const HELPER_RANGE_M = 60;

/**
 * Builds the parts of the party play and connects them to the key, the notices and the windows.
 * The parts share one Party and one Mates, so a change in either reaches all that hold it.
 */
export class Fellowship {
  readonly party: Party;
  readonly instances: Instances;
  readonly presence: Presence;
  readonly #mates: Mates;
  readonly #journeys: Journeys;
  readonly #sleepers: Sleepers;
  readonly #falls: Falls;
  readonly #spoils: Spoils;
  readonly #quests: SharedQuests;
  /**
   * Fires when a letter arrives from somebody who is not ignored. The letters window gets it as
   * its `changed` signal.
   */
  readonly #lettersChanged = new Emitter<[news: string]>();
  readonly #undo: (() => void)[];

  constructor(
    world: WorldRuntime,
    client: RareziSessionClient,
    private readonly deps: FellowshipDeps,
  ) {
    const { seat, character, fights, offers, maps, resting, quests, strangers } = deps;
    // The order of these constructions matters, because each part takes earlier ones as arguments.
    // The look is passed as a function, so that it is read when needed and not fixed here.
    this.party = new Party(client, seat, character, () => playerLook(world.player), offers);
    this.presence = new Presence(this.party);
    this.#mates = new Mates(world, client, this.party, this.presence, character);
    this.#falls = new Falls(world, fights, client, this.party, this.#mates);
    this.instances = new Instances(world, this.party, this.#mates, character, () => client.status === 'open');
    this.#journeys = new Journeys(
      world,
      this.party,
      this.#mates,
      this.presence,
      this.instances,
      maps,
      offers,
      () => client.room,
    );
    this.#sleepers = new Sleepers(world, this.party, this.#mates, resting);
    this.#spoils = new Spoils(world, this.party, this.#mates, (pile) => deps.isCommon(pile));
    this.#quests = new SharedQuests(this.party, offers, quests, character);
    this.#undo = [
      input.onPressed('party', () => this.#open()),
      client.notice.on((kind, args) => {
        if (kind === 'closed') this.instances.closed();
        // A letter from an ignored player ends here: no text appears, and an open letters window
        // is not told either.
        if (kind !== 'letter' || strangers.ignores(textOf(args['name']))) return;
        hudText(
          lettersNotice({
            kind: 'new',
            letters: [{ name: textOf(args['name']), subject: textOf(args['subject']) }],
          }),
        );
        this.#lettersChanged.emit('');
      }),
    ];
  }

  /** Decisions that involve the party. */
  readonly others: Pick<Others, 'helperNear' | 'mayEnterDungeon' | 'setsOut' | 'shareQuest'> = {
    // This object is created before the constructor's body has run, when the parts do not exist
    // yet. The arrow functions look them up only when called, so they must not be replaced by
    // direct references to methods.
    mayEnterDungeon: (location) => this.instances.choose(location),
    helperNear: () => {
      // Takes the first mate in range who has not fallen. If the only mate within 60 m is down,
      // the list is empty and the answer is null.
      const [id] = this.#mates.around(HELPER_RANGE_M).filter((mate) => !this.#mates.isDown(mate));
      return id === undefined ? null : this.party.nameOf(id);
    },
    setsOut: (to, aboard) => this.#journeys.call(to, aboard),
    shareQuest: (uid) => this.#quests.share(uid),
  };

  /** Call when the character is in the world. Loads its party, or joins the one of an invitation link. */
  async begin(): Promise<void> {
    this.instances.begin();
    // Must finish before an invitation is used, so that joining starts from the party that the
    // character already has.
    await this.party.refresh();
    const code = accountClient.takeParty();
    if (code !== '') hudText(await this.party.join({ code }));
    const answer = await accountClient.ask('letters', { character: this.deps.character });
    // A failed answer counts as no unread letters, so it shows nothing. Of three letters with one
    // read, two are reported.
    const count = answer.ok ? readLetters(answer['letters']).filter(({ read }) => !read).length : 0;
    if (count > 0) hudText(lettersNotice({ kind: 'unread', count }));
  }

  rows(peer: PeerRecord): readonly PeerRow[] {
    const { id, name } = peer;
    // A mate is never offered an invitation. Their only row is the offer of help, and only while
    // they are down.
    if (this.party.isMate(id)) return this.#falls.rows(peer);
    const act = () => void this.party.invite({ name, to: id }).then(hudText);
    return [{ label: t('party.ask'), why: '', act }];
  }

  /** Carries out a chat command. Returns a text for the player, or null. */
  readonly journeyCommand = (argument: string): string | null => this.#journeys.command(argument);

  update(seconds: number): void {
    this.#mates.update(seconds);
    this.presence.update();
    this.#quests.update(seconds);
  }

  #open(): void {
    const { party, deps } = this;
    const mates = this.#mates;
    const host: PartyHost = {
      changed: party.changed,
      // A getter, so that the window sees the present party after somebody joins or leaves. A
      // plain property would keep the state from the moment of opening.
      get state() {
        return party.state;
      },
      self: deps.character,
      placeOf: (id) => mates.newsOf(id)?.place ?? null,
      link: async () => {
        // An invitation needs a party, so the player founds one first if they have none. If that
        // leaves no state, the link is made with an empty code.
        if (!party.state) await party.found();
        return accountClient.invitationTo(party.state?.code ?? '');
      },
      invite: (name) => party.invite({ name }),
      // Accepts a whole link or a bare code: where no party can be read from the text, the text
      // itself is taken as the code.
      join: (link) => party.join({ code: readInvitation(link)?.party || link }),
      travelTo: async (id) => {
        const why = await this.#journeys.travelToMate(id);
        // The reason for a refusal is both shown and returned, and null means that there was none.
        if (why !== null) hudText(why);
        return why;
      },
      handOver: (id) => party.handOver(id),
      // The same method serves both cases: with an id it concerns that mate, without one the
      // player.
      sendAway: (id) => party.leave(id),
      leave: () => party.leave(),
      get ignored() {
        return deps.strangers.ignored;
      },
      forgive: (stranger) => deps.strangers.unignore(stranger),
      guild: () => deps.openGuild(),
      letters: () =>
        showLetters({ service: accountClient, character: deps.character, changed: this.#lettersChanged }),
    };
    showPartyWindow(host);
  }

  end(): void {
    // Listeners go first, so that no key press or notice reaches a part that has ended. The parts
    // follow before those they were built on: Mates after its users, and Party last.
    for (const undo of this.#undo) undo();
    this.#journeys.end();
    this.instances.end();
    this.#sleepers.end();
    this.#falls.end();
    this.#spoils.end();
    this.#quests.end();
    this.#mates.end();
    this.presence.end();
    this.party.end();
  }
}
