/** Credits of everything in this build: authors and licences. Names and licences are not translated. */

import { modCatalogue } from '../../systems/settings/modSettings';
import { t } from '../words';

/**
 * The credits page uses `title` as the key of an entry, so titles must be unique within one list.
 * `author` and `terms` may be missing, and then their lines are not shown.
 */
export interface Credit {
  readonly title: string;
  readonly author?: string;
  readonly what: string;
  readonly terms?: string;
}

/**
 * The names are put into a translated phrase, so the words around them follow the language while
 * the names stay as they are.
 */
const project = (name: string) => t('credits.author.projectAuthors', { project: name });
const pair = (first: string, second: string) => t('credits.author.pair', { first, second });

/**
 * Licence names are constants outside `t`, so they read the same in every language.
 */
const OFL = 'SIL Open Font License 1.1';
const MIT = 'MIT License';

export const builtOn = (): readonly Credit[] => [
  { title: t('credits.corvelline.title'), what: t('credits.corvelline.what') },
  {
    title: 'Node.js',
    author: t('credits.author.andContributors', { name: 'Ryan Dahl' }),
    what: t('credits.node.what'),
    terms: MIT,
  },
  { title: 'Cormorant', author: project('Cormorant'), what: t('credits.cormorant.what'), terms: OFL },
  { title: 'Barlow Semi Condensed', author: project('Barlow'), what: t('credits.barlow.what'), terms: OFL },
  {
    title: 'Roboto Condensed',
    author: project('Roboto'),
    what: t('credits.roboto.what'),
    terms: OFL,
  },
  {
    title: 'Pixelify Sans',
    author: project('Pixelify Sans'),
    what: t('credits.pixelify.what'),
    terms: OFL,
  },
  {
    title: 'Silkscreen',
    author: 'Jason Kottke',
    what: t('credits.silkscreen.what'),
    terms: OFL,
  },
  {
    title: 'Preact',
    author: t('credits.author.andContributors', { name: 'Jason Miller' }),
    what: t('credits.preact.what'),
    terms: MIT,
  },
  {
    title: 'Preact Signals',
    author: 'Preact Team',
    what: t('credits.signals.what'),
    terms: MIT,
  },
  {
    title: 'glMatrix',
    author: pair('Brandon Jones', 'Colin MacKenzie IV'),
    what: t('credits.glMatrix.what'),
    terms: MIT,
  },
  { title: 'idb', author: 'Jake Archibald', what: t('credits.idb.what'), terms: 'ISC License' },
  { title: 'Valibot', author: 'Fabian Hiller', what: t('credits.valibot.what'), terms: MIT },
  {
    title: 'ws',
    author: t('credits.author.andContributors', { name: 'Einar Otto Stangvik' }),
    what: t('credits.ws.what'),
    terms: MIT,
  },
];

/** Mods that are listed among the features. */
export const mods = (): readonly Credit[] =>
  Object.values(modCatalogue).map(({ title, keys }) => ({
    title,
    what: keys['Enabled']!.description,
    terms: t('credits.rebuilt.terms'),
  }));
