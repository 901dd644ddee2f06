/** External pages that the launcher and the game can open. The launcher's page refers to them only by key. */

import type { Action, LauncherView } from '../lib/launcherView';

type Environment = Readonly<Record<string, string | undefined>>;

const LINK_KEYS = ['steam', 'gog', 'site', 'discord', 'cashapp', 'zip'] as const;

/** Each can be overridden by `CORVEL_LINK_` and its key. Links without an address are hidden. */
export const LAUNCHER_LINKS: Readonly<Partial<Record<(typeof LINK_KEYS)[number], string>>> = {
  steam: 'https://store.steampowered.com/app/5073648',
  gog: 'https://www.gog.com/games?query=Corvelline',
  // Fans offer the archive on changing pages.
  zip: 'https://duckduckgo.com/?q=CorvellineGameFiles.zip',
};

export function linkOf(env: Environment, key: unknown): string | null {
  const known = LINK_KEYS.find((one) => one === key);
  return known ? env[`CORVEL_LINK_${known.toUpperCase()}`] || (LAUNCHER_LINKS[known] ?? null) : null;
}

/** The links of the game's main menu that have an address: the project's pages, and where players can support it. */
export function gameLinks(env: Environment): Readonly<Record<string, string>> {
  const links = ['site', 'discord', 'cashapp'].map((key) => [key, linkOf(env, key)] as const);
  return Object.fromEntries(links.flatMap(([key, address]) => (address === null ? [] : [[key, address]])));
}

/** Removes buttons whose link has no address. */
export function withLinks(env: Environment, view: LauncherView): LauncherView {
  const leads = ({ id, arg }: Action) => id !== 'open' || linkOf(env, arg) !== null;
  const setup = view.setup && { ...view.setup, actions: view.setup.actions.filter(leads) };
  return { ...view, setup, links: LINK_KEYS.filter((key) => linkOf(env, key) !== null) };
}
