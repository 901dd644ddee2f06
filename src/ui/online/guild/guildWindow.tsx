/** The player's guild: members and property on separate pages. Players without a guild can find one here. */

import { useSignal } from '@preact/signals';
import type { VNode } from 'preact';
import { mayDo } from '../../../rules/online/guilds/guild';
import { NoticeLine } from '../../parts/notice';
import { Window } from '../../parts/window';
import { showWindow } from '../../parts/windowStack';
import { t } from '../../words';
import { FindGuild } from './findGuild';
import { type GuildHost, useGuildDesk } from './guildDesk';
import { StoresPage, TreasuryPage, VaultPage } from './hoardPages';
import { ArmsPage, MembersPage, OverviewPage, type PageProps, rankName, SettingsPage } from './memberPages';
import '../onlineWindow.css';

/**
 * Shows one of three things, depending on the desk's data: a line while asking, the search for a
 * guild, or the guild's pages behind tabs. The desk is made once for the window and shared by the
 * pages, so their requests, news and notices come together in one place. This table gives both the
 * tabs and their order.
 */
const PAGES = {
  overview: OverviewPage,
  members: MembersPage,
  treasury: TreasuryPage,
  vault: VaultPage,
  stores: StoresPage,
  arms: ArmsPage,
  settings: SettingsPage,
} as const satisfies Readonly<Record<string, (props: PageProps) => VNode>>;
/**
 * Derived from the table, so a new page needs an entry there and a text under guilds.page with the
 * same key.
 */
type Page = keyof typeof PAGES;

function GuildWindow({ host, close }: { readonly host: GuildHost; close(): void }) {
  const desk = useGuildDesk(host);
  const chosen = useSignal<Page>('overview');
  const news = desk.news.value;
  // Null both before the first answer and for a player without a guild. The news itself tells the
  // two apart.
  const guild = news?.guild ?? null;
  // A page that the player may no longer see falls back to the first one.
  const offered = (Object.keys(PAGES) as Page[]).filter(
    (page) => page !== 'settings' || (guild && mayDo('settings', guild.rank, guild.grants)),
  );
  // The choice itself is not reset. If the right to the settings is lost while they are open, the
  // overview appears, and the settings return should the right come back.
  const page = offered.includes(chosen.value) ? chosen.value : 'overview';
  // The capital letter matters: JSX would take a lower-case name for an HTML element.
  const Content = PAGES[page];
  const turn = (id: Page) => {
    chosen.value = id;
    // Called without a text, so that a message about the former page does not stay under the new
    // one.
    desk.notice.say();
  };
  return (
    <Window
      title={guild ? t('guilds.called', { name: guild.name, tag: guild.tag }) : t('guilds.title')}
      subtitle={guild ? rankName(guild.rank) : undefined}
      size="large"
      onClose={close}
      {...(guild
        ? {
            tabs: {
              list: offered.map((id) => ({ id, label: t(`guilds.page.${id}`) })),
              active: page,
              onSelect: turn,
            },
          }
        : { page: news ? 'find' : 'asking' })}
      footer={<NoticeLine of={desk.notice} />}
    >
      <div class="online-window">
        {!news && desk.notice.text === '' && <p>{t('menu.realm.asking')}</p>}
        {news && !guild && <FindGuild desk={desk} news={news} />}
        {guild && <Content key={page} desk={desk} guild={guild} showMembers={() => turn('members')} />}
      </div>
    </Window>
  );
}

export const showGuild = (host: GuildHost): (() => void) =>
  showWindow((close) => <GuildWindow host={host} close={close} />);
