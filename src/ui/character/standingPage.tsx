import { SOCIAL_GROUPS } from '../../rules/entity';
import { affiliationRows } from '../../rules/guilds/guilds';
import { Figures } from '../parts/pieces';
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
        <Figures
          rows={SOCIAL_GROUPS.map((group) => [t(`sheet.people.${group}`), signed(reputation[group] ?? 0)])}
        />
        <Section title={t('pause.law.title')} />
        <Figures
          rows={host
            .law()
            .map(({ region, word, notes }) => [
              region,
              notes.length > 0 ? t('pause.law.wordNote', { word, note: notes.join(' ') }) : word,
            ])}
        />
        <Section title={t('pause.guilds.title')} />
        <Figures
          rows={affiliationRows(host.entity).map(({ cells: [guild, rank] }) => [guild?.text, rank?.text])}
        />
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
