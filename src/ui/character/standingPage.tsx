/*
 * Shows how the world sees the character: reputation, law and guilds on one side, clothes and
 * background on the other. The helpers above the page turn entity data into finished text, and the
 * page leaves out the temple line and some headings when there is nothing to show. Guild prospects
 * also need the host, for the time, the highest automatic rank and the reputation still to come.
 */
import { type Entity, SOCIAL_GROUPS } from '../../rules/entity';
import { reputationWith } from '../../rules/guilds/factions';
import { affiliationRows, GUILDS, rankTitle } from '../../rules/guilds/guilds';
import { wornItems } from '../../rules/items/worn';
import { nameOf } from '../../rules/tableNames';
import { sentences } from '../../text/compose';
import { listText } from '../../text/textManager';
import { itemName } from '../inventory/itemWords';
import { Figures } from '../parts/pieces';
import { Section } from '../parts/rows';
import { t } from '../words';
import { signed } from './characterWords';
import { earnedWords, missingForRank, reviewWords } from './guildWords';
import type { SheetHost, SheetPageProps } from './sheetHost';

/** For each guild: the requirements of the next rank, and the likely result of the next review. */
const prospects = ({ entity: member, owedBy }: SheetHost, now: number, highest: number): readonly string[] =>
  (member.guilds ?? []).flatMap((membership) => {
    const { guild, rank } = membership;
    // Memberships store just the guild's key; its titles and name come from the table. A key that
    // is not in the table adds no line.
    const row = GUILDS.find(({ key }) => key === guild);
    if (!row) return [];
    // Nothing is said about a next rank when the guild has no further title or the member is at
    // the automatic limit. With a limit of 5, rank 4 still shows the needs of rank 5, but rank 5
    // shows none. If nothing is missing, the empty result gives way to the words for a rank
    // already earned.
    const next =
      row.titles[rank + 1] === undefined || rank >= highest
        ? []
        : [
            t('guild.rankNeeds.next', { title: rankTitle(row, rank + 1, member) }),
            missingForRank(member, row, rank + 1, owedBy(guild)) || earnedWords(membership, now),
          ];
    // The review comes first and the next rank after it. Flattening drops a missing review, so a
    // guild with neither gives no paragraph.
    const lines = [reviewWords(member, row, now) ?? [], next].flat();
    return lines.length > 0 ? [sentences(nameOf('guild', row.name), ...lines)] : [];
  });

/** Reputation with each temple that has heard of the character. */
const templesOf = (entity: Entity): string =>
  listText(
    GUILDS.flatMap(({ kind, name, faction }) => {
      // Guilds of other kinds count as 0 and so drop out together with temples whose reputation is
      // exactly 0. A negative reputation is kept and shown with its sign.
      const reputation = kind === 'divine' ? reputationWith(entity, faction) : 0;
      return reputation === 0 ? [] : [`${nameOf('guild', name)} ${signed(reputation)}`];
    }),
  );

/**
 * Worn items of other groups are left out. The page shows its own words when the result is empty.
 */
const clothesOf = (entity: Entity): string =>
  listText(
    wornItems(entity)
      .filter(({ group }) => group === 'MensClothing' || group === 'WomensClothing')
      .map(itemName),
  );

/** Reputation, memberships and the character's background. */
export function StandingPage({ host }: SheetPageProps) {
  // Both fields may be absent from an entity. Groups without an entry then show as 0, and the
  // story heading is hidden.
  const { reputation = {}, backStory = [] } = host.entity;
  const temples = templesOf(host.entity);
  const law = host.law();
  return (
    <div class="halves">
      <div>
        <Section title={t('pause.standing.reputation')} />
        <Figures
          rows={SOCIAL_GROUPS.map((group) => [t(`sheet.people.${group}`), signed(reputation[group] ?? 0)])}
        />
        {temples && <p class="plain">{t('pause.standing.temples', { mod: temples })}</p>}
        {law.length > 0 && <Section title={t('pause.law.title')} />}
        <Figures
          rows={law.map(({ region, word, notes }) => [
            region,
            notes.length > 0 ? t('pause.law.wordNote', { word, note: sentences(...notes) }) : word,
          ])}
        />
        <Section title={t('pause.guilds.title')} />
        <Figures rows={affiliationRows(host.entity)} />
        {prospects(host, host.minutes(), host.highestRank()).map((line) => (
          <p key={line} class="plain">
            {line}
          </p>
        ))}
      </div>
      <div>
        <Section title={t('pause.standing.dress')} />
        <p class="plain">{clothesOf(host.entity) || t('sheet.noClothes')}</p>
        {backStory.length > 0 && <Section title={t('sheet.story')} />}
        {backStory.map((line) => (
          <p key={line} class="plain">
            {line}
          </p>
        ))}
      </div>
    </div>
  );
}
