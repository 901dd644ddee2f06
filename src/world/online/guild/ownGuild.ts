/** The player's guild: its window, invitations, and the Charter page on a town's board. */

import { LOCATION } from '../../../core/codes/places';
import { Emitter } from '../../../core/emitter';
import { numberOf, textOf, type UnknownRecord } from '../../../core/loose';
import { nameOfMapId } from '../../../land/places/placeNames';
import { crownAt } from '../../../life/sea/crowns';
import { type AccountService, refusalText } from '../../../net/account/accountService';
import { readGuildNews } from '../../../net/account/guild';
import type { PeerRecord } from '../../../net/relay/peer';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Deal } from '../../../rules/online/trade';
import { labelled, quoted } from '../../../text/compose';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { showCharter } from '../../../ui/online/guild/charterBoard';
import { showGuild } from '../../../ui/online/guild/guildWindow';
import { rankName } from '../../../ui/online/guild/memberPages';
import type { Offers } from '../../../ui/online/offers';
import type { PeerRow } from '../../../ui/online/peerCard';
import type { Uses } from '../../uses';

/** Milliseconds until the question about an invitation disappears. */
const QUESTION_MS = 45_000;
/** Maximum number of requests to join, and of invitations, shown on arrival. The guild window lists all. */
const MAX_LINES = 3;

/**
 * Connects the player's guild to three places: the HUD, the guild window and the town boards.
 * Requests go out through the service, and news comes in as notices from the session client.
 * Notices pass through #hear, which writes HUD lines, makes offers and signals an open window.
 */
export class OwnGuild {
  /**
   * Handed to the guild window as `changed`. It fires when guild data may be out of date, and
   * carries the text when somebody else has joined.
   */
  readonly #changed = new Emitter<[news: string]>();
  readonly #undo: () => void;

  constructor(
    private readonly world: Uses<'boards' | 'data' | 'location' | 'player'>,
    private readonly client: RareziSessionClient,
    private readonly service: AccountService,
    private readonly character: string,
    private readonly offers: Offers,
    private readonly settle: (deal: Deal) => void,
    /** Reports the player's latest deeds, so that the guild window shows today's renown. */
    private readonly reportDeeds: () => Promise<void>,
  ) {
    world.boards.pages.answer('charter', () => ({
      label: t('charter.page'),
      open: () => this.#openCharter(),
    }));
    this.#undo = client.notice.on((kind, args) => this.#hear(kind, args));
  }

  /** Shows invitations and requests to join that came while the player was away. */
  async begin(): Promise<void> {
    // A refused request ends the greeting silently, because the player did not ask for anything
    // here.
    const answer = await this.service.ask('guild', { character: this.character });
    if (!answer.ok) return;
    const { guild, invitations } = readGuildNews(answer);
    // With five requests to join, the first three get a line each. A player without a guild has no
    // wishes to list, but may still have invitations below.
    for (const { name } of guild?.wishes.slice(0, MAX_LINES) ?? [])
      hudText(t('guilds.somebodyAsks', { name }));
    for (const { name } of invitations.slice(0, MAX_LINES))
      hudText(labelled(t('guilds.invitations'), quoted(name)));
  }

  /**
   * Handles a notice by its kind; an unknown kind does nothing. The arguments come in as loose
   * data, so each text or number is read through textOf or numberOf.
   */
  #hear(kind: string, args: UnknownRecord): void {
    // Stands apart from the chain below, because guildAsked and guildInvites need both the reload
    // and their own message. An invitation from an ignored player therefore still reloads the
    // window, but asks no question.
    if (['guild', 'guildAsked', 'guildInvites'].includes(kind)) this.#changed.emit('');
    if (kind === 'guildJoined') {
      // The player's own joining is not announced as somebody else's arrival. They read of it in
      // #join or through the notice guildAccepts.
      if (textOf(args['who']) === this.character) return;
      const news = t('guilds.came', { name: textOf(args['name']) });
      hudText(news);
      // The window may cover that line.
      this.#changed.emit(news);
    } else if (kind === 'guildRank') {
      const rank = rankName(numberOf(args['rank']));
      hudText(t('guilds.isRank', { name: textOf(args['name']), rank }));
    } else if (kind === 'guildAccepts') hudText(t('guilds.joined', { name: textOf(args['name']) }));
    else if (kind === 'guildDismisses') hudText(t('guilds.left', { name: textOf(args['name']) }));
    else if (kind === 'guildAsked') hudText(t('guilds.somebodyAsks', { name: textOf(args['name']) }));
    else if (kind === 'tourney') hudText(t(args['counts'] === true ? 'tourney.counts' : 'tourney.often'));
    else if (kind === 'champion') {
      // If the map data gives no name for the seat, the town name in the notice is used.
      const town = nameOfMapId(this.world.data.maps, numberOf(args['seat'])) || textOf(args['town']);
      hudText(t('tourney.won', { town, silver: numberOf(args['silver']) }));
    } else if (kind === 'guildInvites' && !this.client.ignored.has(textOf(args['inviter'])))
      this.#offer(textOf(args['guild']), textOf(args['name']), textOf(args['by']));
  }

  /**
   * The key holds the guild's id, so invitations from two guilds are separate offers, while two
   * members of the same guild invite under one key.
   */
  #offer(guild: string, name: string, by: string): void {
    this.offers.make({
      key: `guild ${guild}`,
      text: t('guilds.invites', { by, name }),
      lapsesAfterMs: QUESTION_MS,
      answer: (agrees) => {
        // Only a yes reaches the service. A no sends nothing.
        if (agrees) void this.#join(guild, name);
      },
    });
  }

  /**
   * The id decides which guild is joined; the name serves only the message. Whether the invitation
   * still holds is up to the service, and its refusal is shown as text.
   */
  async #join(guild: string, name: string): Promise<void> {
    const answer = await this.service.ask('joinGuild', { character: this.character, guild });
    hudText(answer.ok ? t('guilds.joined', { name }) : refusalText(answer));
  }

  /** Menu entry to invite a player to the guild. */
  rows({ id, name, guild }: PeerRecord): readonly PeerRow[] {
    // No entry if the session does not support guilds, or if the other player already belongs to
    // one.
    if (!this.client.guildOk || guild) return [];
    const ask = async () => {
      const answer = await this.service.ask('inviteToGuild', { character: this.character, to: id });
      hudText(answer.ok ? t('guilds.invited', { name }) : refusalText(answer));
    };
    return [{ label: t('guilds.ask'), why: '', act: () => void ask() }];
  }

  /**
   * A property with an arrow function keeps `this`, so it can be handed over as a callback.
   */
  readonly open = (): void => {
    const { service, character, settle, world } = this;
    const { maps } = world.data;
    const townOf = (seat: number) => nameOfMapId(maps, seat);
    showGuild({ service, character, settle, townOf, trader: world.player, changed: this.#changed });
    // The window opens without waiting for the report. Once the deeds are reported, this event
    // makes it load again with the new renown.
    void this.reportDeeds().then(() => this.#changed.emit(''));
  };

  /** Boards show the Charter of their region's first town. */
  #openCharter(): void {
    const { world, service, character } = this;
    const region = world.data.maps.getRegion(world.location()?.regionIndex ?? -1);
    // The index is kept as well as the entry, because mapNames is read at the same position
    // further down. Without a city it is -1, which leaves the seat undefined.
    const at = region?.mapTable.findIndex(({ locationType }) => locationType === LOCATION.City) ?? -1;
    // The check below compares with undefined, so a map id of 0 would still count as a town.
    const seat = region?.mapTable[at]?.mapId;
    if (!region || seat === undefined) {
      hudText(t('charter.none'));
      return;
    }
    // A town that holds a crown is shown with that tier and its kingdom's name; any other town
    // counts as a palace.
    const crown = crownAt(seat);
    showCharter({
      service,
      character,
      seat,
      name: nameOfMapId(world.data.maps, seat),
      storedName: region.mapNames[at] ?? '',
      tier: crown ? 'crown' : 'palace',
      kingdom: crown?.name ?? '',
    });
  }

  /**
   * Stops listening to notices. Requests that are already under way still show their result.
   */
  end(): void {
    this.#undo();
  }
}
