import { SOCIAL_GROUPS } from '../../rules/entity';
import { affiliationRows } from '../../rules/guilds/guilds';
import { Section } from '../parts/rows';
import { t } from '../words';
import { signed } from './characterWords';
import type { SheetPageProps } from './sheetHost';

/** What people think of one, what one belongs to, and the story that led here. */
export function StandingPage({ host }: SheetPageProps) {
  const { reputation = {}, backStory = [] } = host.entity;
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
        <dl class="figures">
          {affiliationRows(host.entity).map(({ cells: [guild, rank] }) => (
            <>
              <dt>{guild?.text}</dt>
              <dd>{rank?.text}</dd>
            </>
          ))}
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
