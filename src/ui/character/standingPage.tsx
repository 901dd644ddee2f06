import { SOCIAL_GROUPS } from '../../rules/entity';
import { reputationWith } from '../../rules/guilds/factions';
import { GUILDS } from '../../rules/guilds/guilds';
import { Section } from '../parts/rows';
import { t } from '../words';
import type { SheetPageProps } from './characterSheet';
import { signed } from './characterWords';

/** What people think of one, what one belongs to, and the story that led here. */
export function StandingPage({ host }: SheetPageProps) {
  const { guilds = [], reputation = {}, backStory = [], ...entity } = host.entity;
  return (
    <div class="sheet">
      <div>
        <Section title={t('pause.standing.reputation')} />
        <dl class="figures">
          {SOCIAL_GROUPS.map((group) => (
            <>
              <dt>{t(`sheet.people.${group}`)}</dt>
              <dd>{signed(reputation[group] ?? 0)}</dd>
            </>
          ))}
        </dl>
        <Section title={t('pause.law.title')} />
        <dl class="figures">
          {host.law().map(({ region, word, notes }) => (
            <>
              <dt>{region}</dt>
              <dd>{notes.length > 0 ? t('pause.law.wordNote', { word, note: notes.join(' ') }) : word}</dd>
            </>
          ))}
        </dl>
        <Section title={t('pause.guilds.title')} />
        {guilds.length === 0 && <p class="plain">{t('pause.guilds.none')}</p>}
        <dl class="figures">
          {guilds.map(({ guild, rank }) => {
            const row = GUILDS.find(({ key }) => key === guild);
            return (
              <>
                <dt>{row?.name ?? guild}</dt>
                <dd>
                  {row?.titles[rank]} ({signed(row ? reputationWith(entity, row.faction) : 0)})
                </dd>
              </>
            );
          })}
        </dl>
      </div>
      <div>
        <Section title={t('sheet.story')} />
        {backStory.map((line) => (
          <p key={line} class="plain">
            {line}
          </p>
        ))}
      </div>
    </div>
  );
}
