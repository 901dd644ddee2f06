/** Pages for the guild's members: the list, the rights of each rank, and the Guildmaster's settings. */

import { useSignal } from '@preact/signals';
import type { GuildMember, OwnGuild } from '../../../net/account/guild';
import {
  GUILD_DEEDS,
  GUILD_RANKS,
  type GuildDeed,
  LOWEST_RANK,
  MASTER,
  MAX_GRANT,
  MAX_WORDS_LENGTH,
  mayDo,
  maySetRank,
  PRICES,
  ranksHoldingPower,
} from '../../../rules/online/guilds/guild';
import { FIRST_ARMS } from '../../../rules/online/guilds/heraldry';
import { formatPastTime } from '../../../rules/online/letters';
import { withMore } from '../../../text/compose';
import { listText } from '../../../text/textManager';
import { messageBox } from '../../notify';
import { Button } from '../../parts/button';
import { yesNo } from '../../parts/messageBox';
import { pickFromList } from '../../parts/pickFromList';
import { ActionRow, Section, SliderRow } from '../../parts/rows';
import { t } from '../../words';
import { AskRow } from '../askRow';
import { ArmsChooser, ArmsPicture } from './armsPicture';
import type { GuildDesk } from './guildDesk';

/**
 * All the pages share these props. The guild is read as it was last handed in, and every change
 * goes out as a request through desk.act instead of being written to it here.
 */
export interface PageProps {
  readonly desk: GuildDesk;
  readonly guild: OwnGuild;
  /** Turns to the page with the list of members. */
  showMembers(): void;
}

/**
 * A number with no entry in GUILD_RANKS takes the name of the last rank, so an unknown rank is
 * shown as the humblest one and not as a missing text.
 */
export const rankName = (rank: number): string => t(`guilds.rank.${GUILD_RANKS[rank] ?? GUILD_RANKS.at(-1)}`);
export const goldText = (gold: number): string => t('trade.price', { gold });

/** A member counts as online if their game has saved within this many milliseconds. */
const ONLINE_MS = 4 * 60_000;

export function OverviewPage({ desk, guild, showMembers }: PageProps) {
  const { name, arms, words, members, rank, grants, gold, seat } = guild;
  // The message box resolves to the index of the pressed button, so the order of the buttons
  // matters: 0 is leaving, and with any other result nothing is sent.
  const leave = async () => {
    // The last member gets a different question, as nobody stays behind in the guild.
    const isLast = members.length === 1;
    const buttons = [t('guilds.leave'), t('keys.cancel')];
    const question = t(isLast ? 'guilds.leaveLast' : 'guilds.leaveAsk', { name });
    if ((await messageBox(question, { buttons })) === 0)
      desk.act('leaveGuild', {}, t('guilds.left', { name }));
  };
  // The town is tested against null, so a seat numbered 0 would still be shown. The powers are
  // drawn from the keys of GUILD_DEEDS: a new deed appears here by itself but needs its own text
  // under guilds.deed.
  return (
    <>
      <div class="guild-head">
        <ArmsPicture arms={arms} large />
        <div>
          <p>{t('guilds.holds', { gold: goldText(gold) })}</p>
          {seat !== null && <p>{t('guilds.holdsTown', { town: desk.townOf(seat) })}</p>}
          <p>{t('guilds.speaks')}</p>
        </div>
      </div>
      {words !== '' && <p class="message guild-words">{words}</p>}
      <Wishes desk={desk} guild={guild} />
      <ActionRow
        first
        label={t('guilds.members', { n: members.length })}
        value={mayDo('invite', rank, grants) ? t('guilds.askOthers') : undefined}
        onPress={showMembers}
      />
      <Section title={t('guilds.powers')} />
      <dl class="record">
        {(Object.keys(GUILD_DEEDS) as GuildDeed[]).map((deed) => (
          <div key={deed}>
            <dt>{t(`guilds.deed.${deed}`)}</dt>
            <dd>{listText(ranksHoldingPower(GUILD_DEEDS[deed], guild.grants).map(rankName))}</dd>
          </div>
        ))}
      </dl>
      <ActionRow label={t('guilds.leave')} onPress={() => void leave()} />
    </>
  );
}

/** Players who ask to join. */
function Wishes({ desk, guild }: Pick<PageProps, 'desk' | 'guild'>) {
  // Taking a player in is the same request as inviting one by name further down, only with an id
  // in place of the name. With no wishes nothing is drawn, so both pages can include this part
  // without a check.
  return (
    <>
      {guild.wishes.map(({ id, name, level }) => (
        <div class="character" key={id}>
          <ActionRow
            label={withMore(name, t('menu.save.level', { level }))}
            note={t('guilds.wishes')}
            value={t('guilds.takeIn')}
            onPress={() => desk.act('inviteToGuild', { to: id }, t('guilds.came', { name }))}
          />
          <div class="acts">
            <Button onPress={() => desk.act('refuseMember', { who: id })}>{t('guilds.refuse')}</Button>
          </div>
        </div>
      ))}
    </>
  );
}

export function MembersPage({ desk, guild }: PageProps) {
  const { members, rank, grants } = guild;
  /** Only the new Guildmaster could undo it. */
  const handOver = async ({ id: who, name }: GuildMember) => {
    // Handing over is an ordinary setRank with the rank MASTER. It gets its own question, marked
    // as destructive, whereas the other ranks are set without asking.
    const title = t('guilds.handOver');
    if ((await messageBox(name, { title, buttons: yesNo(), destroys: true })) === 0)
      desk.act('setRank', { who, rank: MASTER }, t('guilds.isRank', { name, rank: rankName(MASTER) }));
  };
  const turnTo = (member: GuildMember) => {
    const { id: who, name } = member;
    // Ranks are plain indexes into GUILD_RANKS. The member's present rank is dropped, and
    // maySetRank decides on the rest from the viewer's rank, the member's rank and the wished one.
    const ranks = GUILD_RANKS.map((_, wished) => wished).filter(
      (wished) => wished !== member.rank && maySetRank(rank, member.rank, wished),
    );
    // Label and action are kept together in one array, because the list below reports only the
    // position of the choice.
    const acts = [
      ...ranks.map((wished) => ({
        label: t('guilds.makeRank', { rank: rankName(wished) }),
        act: () =>
          desk.act('setRank', { who, rank: wished }, t('guilds.isRank', { name, rank: rankName(wished) })),
      })),
      ...(rank === MASTER
        ? [
            {
              label: t('guilds.handOver'),
              act: () => void handOver(member),
            },
          ]
        : []),
      {
        label: t('guilds.sendAway'),
        act: () => desk.act('sendFromGuild', { who }, t('guilds.sent', { name })),
      },
    ];
    // The labels must keep the order and number of acts, since the chosen position is used as an
    // index into it. Filtering only the labels would run the wrong action.
    pickFromList(
      acts.map(({ label }) => label),
      (at) => acts[at]!.act(),
      name,
    );
  };
  // Null gives an empty text. A game that saved 3 minutes ago (180,000 ms) is below the 240,000 of
  // ONLINE_MS and counts as here, while 5 minutes ago is written as a past time. This is worked
  // out when the page is drawn, so it doesn't advance by itself.
  const seen = ({ seenAt }: GuildMember) =>
    seenAt === null ? '' : Date.now() - seenAt < ONLINE_MS ? t('guilds.here') : formatPastTime(seenAt);
  // Lower numbers stand higher in the guild. A row is enabled only if the viewer may set ranks and
  // the member stands strictly below: a viewer of rank 1 can turn to members of rank 2 and more,
  // but not to rank 0, to equals or to their own row.
  return (
    <>
      <Wishes desk={desk} guild={guild} />
      {members.map((member) => (
        <ActionRow
          key={member.id}
          label={withMore(member.name, t('menu.save.level', { level: member.level }))}
          note={rankName(member.rank)}
          value={seen(member)}
          disabled={!mayDo('setRanks', rank, grants) || member.rank <= rank}
          onPress={() => turnTo(member)}
        />
      ))}
      {mayDo('invite', rank, grants) && (
        <AskRow
          label={t('party.byName')}
          act={t('party.invite')}
          onSubmit={(name) => desk.act('inviteToGuild', { name }, t('guilds.invited', { name }))}
        />
      )}
    </>
  );
}

export function ArmsPage({ desk, guild }: PageProps) {
  // The guild's arms only give the starting value; later changes to the guild don't overwrite what
  // is being chosen. The hook has to stay above the early return, because hooks must run in the
  // same order at each drawing.
  const arms = useSignal(guild.arms ?? FIRST_ARMS);
  // Without the right to the settings a member sees just the picture, drawn from the guild itself
  // and not from the draft.
  if (!mayDo('settings', guild.rank, guild.grants))
    return (
      <div class="guild-shield">
        <ArmsPicture arms={guild.arms} large />
        <p>{t('guilds.armsOf', { name: guild.name })}</p>
      </div>
    );
  // The chooser changes only the local draft. Nothing is sent until the row below it, which shows
  // the price, is pressed.
  return (
    <>
      <ArmsChooser
        arms={arms.value}
        onChange={(next) => {
          arms.value = next;
        }}
      />
      <ActionRow
        label={t('guilds.setArms')}
        value={goldText(PRICES.arms)}
        onPress={() => desk.act('setArms', { arms: arms.value }, t('guilds.newArms'))}
      />
    </>
  );
}

export function SettingsPage({ desk, guild }: PageProps) {
  // Words and grants are separate drafts, each sent by its own button, so saving one doesn't send
  // the other.
  const words = useSignal(guild.words);
  const grants = useSignal(guild.grants);
  return (
    <>
      <form class="account" onSubmit={(event) => event.preventDefault()}>
        <label class="entry-field">
          <span>{t('guilds.words')}</span>
          <textarea
            class="choosable field"
            rows={4}
            maxLength={MAX_WORDS_LENGTH}
            value={words.value}
            onInput={(event) => {
              words.value = event.currentTarget.value;
            }}
          />
        </label>
        <Button onPress={() => desk.act('setGuildWords', { words: words.value }, t('guilds.saved'))}>
          {t('guilds.setWords')}
        </Button>
      </form>
      <Section title={t('guilds.grants')} />
      {GUILD_RANKS.map((_, rank) => (
        <SliderRow
          key={rank}
          label={rankName(rank)}
          value={grants.value[rank] ?? 0}
          min={0}
          max={MAX_GRANT}
          step={1}
          text={String(grants.value[rank] ?? 0)}
          onChange={(count) => {
            // A new array is built because a signal notices a new value, not a change inside the
            // old one. It also fills gaps with 0: if LOWEST_RANK were 3, setting rank 1 to 4 in
            // [5, 2] would give [5, 4, 0, 0].
            grants.value = Array.from({ length: LOWEST_RANK + 1 }, (_, at) =>
              at === rank ? count : (grants.value[at] ?? 0),
            );
          }}
        />
      ))}
      <ActionRow
        label={t('guilds.setGrants')}
        onPress={() => desk.act('setGrants', { grants: [...grants.value] }, t('guilds.saved'))}
      />
      <Section title={t('guilds.rename')} />
      <AskRow
        label={t('guilds.renameNote', { gold: goldText(PRICES.name) })}
        act={t('guilds.rename')}
        onSubmit={(name) => desk.act('renameGuild', { name }, t('guilds.renamed', { name }))}
      />
    </>
  );
}
