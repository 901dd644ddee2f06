/** The project's pages, which open in the player's browser. The shell knows their addresses. */

import { t } from '../words';

const HOME_LINKS = ['site', 'discord'] as const;
/** Where players can support the project, each with its mark in pixels. */
const SUPPORT_LINKS = { cashapp: 'M3 0h2v1h2v2H5V2H3v1h3v1h1v3H5v1H3V7H1V5h2v1h2V5H2V4H1V1h2z' } as const;

const addressOf = (name: string): string => window.corvelShell?.links?.[name] ?? '';

export const HomeLinks = () =>
  HOME_LINKS.filter(addressOf).map((name) => (
    <a
      key={name}
      class="choosable entry aside"
      href={addressOf(name)}
      target="_blank"
      rel="noopener noreferrer"
    >
      {t(`menu.link.${name}`)}
    </a>
  ));

export function SupportLinks() {
  const links = Object.entries(SUPPORT_LINKS).filter(([name]) => addressOf(name));
  if (links.length === 0) return null;
  return (
    <nav class="support" aria-label={t('menu.home.support')}>
      {links.map(([name, mark]) => {
        const label = t(`menu.link.${name}`);
        return (
          <a key={name} class="choosable" href={addressOf(name)} target="_blank" rel="noopener noreferrer">
            <svg viewBox="0 0 8 8">
              <title>{label}</title>
              <path d={mark} />
            </svg>
          </a>
        );
      })}
    </nav>
  );
}
