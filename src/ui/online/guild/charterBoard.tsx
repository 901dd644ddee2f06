/**
 * The board's page about a town's Charter: the guild that holds it, the battle for it, and a capital's Royal
 * Tourney.
 */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type AccountService, refusalText } from '../../../net/account/accountService';
import { type CharterNews, type GuildNews, readCharter, readGuildNews } from '../../../net/account/guild';
import { guildBattleTally } from '../../../rules/online/guilds/battle';
import {
  CHARTER_PAYS,
  charterLine,
  royalTourneyLines,
  type Seat,
} from '../../../rules/online/guilds/charters';
import { mayDo, PRICES } from '../../../rules/online/guilds/guild';
import { formatPastTime } from '../../../rules/online/letters';
import { messageBox } from '../../notify';
import { NoticeLine, useNotice } from '../../parts/notice';
import { ActionRow, Section } from '../../parts/rows';
import { Window } from '../../parts/window';
import { showWindow } from '../../parts/windowStack';
import { t } from '../../words';
import { useMounted } from '../useMounted';
import { ArmsPicture } from './armsPicture';
import '../onlineWindow.css';

/**
 * Loads a town's Charter and the player's guild side by side, and derives from the two the one
 * action that the guild may take. The action asks for confirmation, goes to the service, and its
 * reply replaces the Charter's data, from which the page and the next action are worked out again.
 * The guild's data is read only when the page opens. The town goes by two names: the host's name
 * appears in texts for this player, and the stored name is sent with requests.
 */
export interface CharterHost extends Pick<Seat, 'name' | 'tier' | 'kingdom'> {
  readonly service: AccountService;
  readonly character: string;
  /** The town's map id. */
  readonly seat: number;
  /** Its name for other players. */
  readonly storedName: string;
}

/**
 * The request's name also builds the text keys: its label, its question ending in "Ask" and its
 * success message ending in "Done". A new request needs all three texts.
 */
interface Choice {
  readonly request: 'takeCharter' | 'callBattle' | 'giveUpCharter';
  /** Gold from the guild's treasury. */
  readonly price: number;
}

/** What the player's guild can do about the Charter now; null if nothing. */
function choiceOf({ holder, battle }: CharterNews, { guild }: GuildNews): Choice | null {
  // One permission, callBattles, covers all three requests. While a battle is pending nobody is
  // offered anything, not even the holder.
  if (!guild || battle || !mayDo('callBattles', guild.rank, guild.grants)) return null;
  if (!holder) return { request: 'takeCharter', price: PRICES.charter };
  // The case without a holder must come first, because this line reads the holder's id. A guild
  // that holds the Charter itself can only give it up, which costs nothing; for any other guild
  // the choice is a battle at its price.
  if (holder.id === guild.id) return { request: 'giveUpCharter', price: 0 };
  return { request: 'callBattle', price: PRICES.battle };
}

function CharterBoard({ host, close }: { readonly host: CharterHost; close(): void }) {
  const { service, character, seat, name, storedName, tier } = host;
  // Null until the service has answered. The action needs this and the guild's data, while the
  // rest of the page needs only this.
  const charter = useSignal<CharterNews | null>(null);
  const own = useSignal<GuildNews | null>(null);
  const notice = useNotice();
  const alive = useMounted();
  const reload = async () => {
    // Both requests run at once, and each result stands alone. If the Charter fails, the player
    // reads why; if only the guild fails, the page still appears, just without an action.
    const [answer, guild] = await Promise.all([
      service.ask('charter', { character, seat }),
      service.ask('guild', { character }),
    ]);
    if (!alive.current) return;
    if (answer.ok) charter.value = readCharter(answer);
    else notice.refuse(refusalText(answer));
    if (guild.ok) own.value = readGuildNews(guild);
  };
  // An effect may return nothing or a cleanup function, so void keeps the promise from being
  // returned.
  useEffect(() => void reload(), []);
  const choose = async ({ request, price }: Choice) => {
    const args = { town: name, gold: t('trade.price', { gold: price }) };
    const buttons = [t(`charter.${request}`), t('keys.cancel')];
    // Only index 0, the button that names the deed, goes on. Cancelling sends no request.
    if ((await messageBox(t(`charter.${request}Ask`, args), { buttons })) !== 0) return;
    // Sends the name meant for other players, while the question and the success message use the
    // one shown to this player.
    const answer = await service.ask(request, { character, seat, town: storedName });
    if (!alive.current) return;
    if (answer.ok) notice.say(t(`charter.${request}Done`, args));
    else notice.refuse(refusalText(answer));
    // The reply carries the Charter's new state, so no second request is needed. If it now names
    // the player's guild as holder, the action turns from takeCharter into giveUpCharter.
    if (answer.ok) charter.value = readCharter(answer);
  };
  const news = charter.value;
  // Stays null until both answers are there, and also when the guild may do nothing, so the row
  // below needs just one test.
  const choice = news && own.value && choiceOf(news, own.value);
  const battle = news?.battle ?? null;
  // The line about asking disappears once the notice has a text, so it does not stand beside a
  // refusal. For past battles the loser is the other entry of the two names: if names[1] won,
  // names[0] lost.
  return (
    <Window
      title={t('charter.title', { town: name })}
      page={news ? 'charter' : 'asking'}
      onClose={close}
      footer={<NoticeLine of={notice} />}
    >
      <div class="online-window">
        {!news && notice.text === '' && <p>{t('menu.realm.asking')}</p>}
        {news && (
          <div class="guild-head">
            {news.holder && <ArmsPicture arms={news.holder.arms} large />}
            <div>
              <p>
                {charterLine({
                  ...host,
                  holder: news.holder?.name ?? null,
                  battle: battle?.record ?? null,
                })}
              </p>
              <p>{t('charter.pays', { gold: t('trade.price', { gold: CHARTER_PAYS[tier] }) })}</p>
            </div>
          </div>
        )}
        {battle && (
          <p class="message guild-words">
            {guildBattleTally(battle, {
              attack: battle.guilds.attack.name,
              defend: battle.guilds.defend.name,
            })}
          </p>
        )}
        {choice && <ActionRow label={t(`charter.${choice.request}`)} onPress={() => void choose(choice)} />}
        {own.value && !own.value.guild && <p class="message">{t('charter.needGuild')}</p>}
        {news && news.past.length > 0 && <Section title={t('charter.past')} />}
        {news?.past.map(({ record, names }) => (
          <p key={record.i}>
            {t('charter.wasFought', {
              time: formatPastTime(record.e * 1000),
              winner: names[record.w],
              loser: names[record.w === 0 ? 1 : 0],
            })}
          </p>
        ))}
        {news?.tourney && <Section title={t('tourney.title')} />}
        {royalTourneyLines(news?.tourney ?? null).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </Window>
  );
}

export const showCharter = (host: CharterHost): (() => void) =>
  showWindow((close) => <CharterBoard host={host} close={close} />);
