/** Shared by the pages of the guild window: the guild's data, and a function for requests. */

import { type Signal, useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import {
  type AccountService,
  askAs,
  type OwnBody,
  type OwnRequest,
  refusalText,
} from '../../../net/account/accountService';
import { type GuildNews, readGuildNews } from '../../../net/account/guild';
import type { Entity } from '../../../rules/entity';
import type { ReplyField } from '../../../rules/online/requests';
import { type Deal, readDeals } from '../../../rules/online/trade';
import { type Notice, useNotice } from '../../parts/notice';
import { t } from '../../words';
import { useMounted } from '../useMounted';

export interface GuildHost {
  readonly service: AccountService;
  readonly character: string;
  readonly trader: Entity;
  /** Fires when the guild's data may have changed, with what the player should read about it. */
  readonly changed: Emitter<[news: string]>;
  /** The name of the town with a map id. */
  townOf(seat: number): string;
  /** Moves goods or gold after a deal. */
  settle(deal: Deal): void;
}

/** Requests whose reply contains the guild's data. */
type GuildRequest = {
  [N in OwnRequest]: 'guild' extends ReplyField<N> ? N : never;
}[OwnRequest];

export interface GuildDesk {
  readonly news: Signal<GuildNews | null>;
  readonly notice: Notice;
  readonly trader: Entity;
  readonly self: string;
  townOf(seat: number): string;
  /** Sends one request at a time, and shows the result. */
  act<N extends GuildRequest>(request: N, body: OwnBody<N>, told?: string): void;
}

export function useGuildDesk({ service, character, trader, changed, settle, townOf }: GuildHost): GuildDesk {
  const news = useSignal<GuildNews | null>(null);
  const notice = useNotice();
  const busy = useSignal(false);
  const alive = useMounted();
  const reload = async () => {
    const answer = await service.ask('guild', { character });
    if (!alive.current) return;
    if (answer.ok) news.value = readGuildNews(answer);
    else notice.refuse(refusalText(answer));
  };
  useEffect(() => {
    void reload();
    return changed.on((message) => {
      if (message !== '') notice.say(message);
      void reload();
    });
  }, []);
  const ask = async <N extends GuildRequest>(request: N, body: OwnBody<N>, told: string) => {
    if (busy.value) {
      notice.refuse(t('account.refusal.busy'));
      return;
    }
    busy.value = true;
    const answer = await askAs(service, character, request, body);
    const granted: UnknownRecord = answer.ok ? answer : {};
    const [deal] = readDeals([granted['deal']]);
    // Even if the window has been closed: the goods belong to the player.
    if (deal) settle(deal);
    if (!alive.current) return;
    busy.value = false;
    if (answer.ok) notice.say(told);
    else notice.refuse(refusalText(answer));
    if (answer.ok) news.value = readGuildNews(answer);
  };
  return {
    news,
    notice,
    trader,
    self: character,
    townOf,
    act: (request, body, told = '') => void ask(request, body, told),
  };
}
