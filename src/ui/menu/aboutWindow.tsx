/** About the game, with credits for the software and art that it uses. */

import { useSignal } from '@preact/signals';
import { isMachineMade, languageName } from '../../systems/language/language';
import { modCatalogue, readModSetting } from '../../systems/settings/modSettings';
import { OPTIONS, type Section as OptionSection } from '../../systems/settings/options';
import { isChanged } from '../../systems/settings/settings';
import { changedPrefs, getPref, PREF_GROUPS, prefsIn } from '../../systems/settings/uiPrefs';
import { currentLanguage } from '../../text/textManager';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { lastUpdateLine } from '../updateLine';
import { t } from '../words';
import { builtOn, type Credit, mods } from './credits';
import { quitGame } from './quitGame';

/**
 * The ids are the source of both the `Tab` type and the tab list in `AboutWindow`. The label and
 * the body are chosen by testing for 'about', so an id other than that gets the credits title and
 * the credits page.
 */
const TABS = ['about', 'credits'] as const;
type Tab = (typeof TABS)[number];

function Fact({ label, value }: { readonly label: string; readonly value: string }) {
  return (
    <div class="row">
      <span class="label">{label}</span>
      <span class="value">{value}</span>
    </div>
  );
}

/** The number of all settings, and how many differ from their defaults. */
function countSettings(): { readonly n: number; readonly changed: number } {
  // `Object.keys` gives plain strings, so the section needs a cast before it can index OPTIONS.
  // Each option turns into one boolean, true if it was changed, so the same array later serves for
  // both numbers.
  const options = Object.keys(OPTIONS).flatMap((section) =>
    Object.keys(OPTIONS[section as OptionSection]).map((key) => isChanged(section, key)),
  );
  // The declared `initial` is also handed to `readModSetting`, and the result is compared with it
  // by `!==`. An equal value therefore counts as unchanged.
  const ofMods = Object.values(modCatalogue).flatMap(({ id, keys }) =>
    Object.entries(keys).map(([key, { initial }]) => readModSetting(id, key, initial) !== initial),
  );
  // Interface preferences stay out of the boolean array, because `changedPrefs` already returns a
  // number for the whole list.
  const prefs = prefsIn(PREF_GROUPS);
  const all = [...options, ...ofMods];
  // With 10 booleans of which 2 are true, and 5 preferences of which 1 is changed, this returns
  // `n` 15 and `changed` 3.
  return { n: all.length + prefs.length, changed: all.filter(Boolean).length + changedPrefs(prefs) };
}

/** `testRoom` is undefined while a game is running. */
function About({ testRoom }: { readonly testRoom: (() => void) | undefined }) {
  // Without the shell object there is no version. The build row then shows the text for a
  // development build, and the update row is left out.
  const version = window.corvelShell?.versions['app'];
  return (
    <>
      <p class="message">{t('menu.about.tagline')}</p>
      <Fact
        label={t('menu.about.build')}
        value={version ? t('menu.about.version', { version }) : t('menu.about.devBuild')}
      />
      {version && (
        <Fact label={t('menu.about.update')} value={lastUpdateLine() ?? t('menu.about.upToDate')} />
      )}
      <Fact label={t('menu.about.interface')} value={t(`options.prefs.skin.${getPref('skin')}`)} />
      <Fact label={t('menu.rail.settings')} value={t('menu.settings.tabStatus', countSettings())} />
      {testRoom && <ActionRow label={t('menu.rail.test')} onPress={testRoom} />}
      <ActionRow label={t('menu.rail.exit')} onPress={() => void quitGame()} />
    </>
  );
}

/**
 * Author and terms are optional, and their paragraphs are left out when they are absent, as for
 * the translation entry in `Credits`.
 */
function CreditEntry({ title, author, what, terms }: Credit) {
  return (
    <section class="credit">
      <h3>{title}</h3>
      {author && <p>{t('menu.credits.by', { author })}</p>}
      <p>{what}</p>
      {terms && <p>{terms}</p>}
    </section>
  );
}

function Credits() {
  // The language decides whether the last section appears: it is added for a language whose texts
  // are machine made, and names that language.
  const language = currentLanguage();
  return (
    <>
      <p class="message">{t('menu.credits.blurb')}</p>
      <Section title={t('menu.credits.builtOn')} />
      {builtOn().map((credit) => (
        <CreditEntry key={credit.title} {...credit} />
      ))}
      <Section title={t('menu.credits.mods')} />
      {mods().map((credit) => (
        <CreditEntry key={credit.title} {...credit} />
      ))}
      {isMachineMade(language) && (
        <>
          <Section title={t('menu.credits.translations')} />
          <CreditEntry title={languageName(language)} what={t('credits.l10n.machine')} />
        </>
      )}
    </>
  );
}

function AboutWindow(props: {
  close(): void;
  readonly tab: Tab;
  readonly testRoom: (() => void) | undefined;
}) {
  const { close, tab: first, testRoom } = props;
  // The `tab` prop only sets the tab shown at first. From then on the signal holds the choice, and
  // `onSelect` changes it.
  const tab = useSignal<Tab>(first);
  /** Closes the menu's windows before the world loads. */
  const leaveFor = (go: () => void) => () => {
    close();
    go();
  };
  return (
    <Window
      title={t('menu.rail.about')}
      size="large"
      onClose={close}
      tabs={{
        list: TABS.map((id) => ({ id, label: t(id === 'about' ? 'menu.rail.about' : 'menu.credits.title') })),
        active: tab.value,
        onSelect: (id) => {
          tab.value = id;
        },
      }}
    >
      {tab.value === 'about' ? <About testRoom={testRoom && leaveFor(testRoom)} /> : <Credits />}
    </Window>
  );
}

/**
 * Without `testRoom` the row for the test room is not drawn. The returned function comes straight
 * from `showWindow`.
 */
export const showAbout = (tab: Tab = 'about', testRoom?: () => void): (() => void) =>
  showWindow((close) => <AboutWindow close={close} tab={tab} testRoom={testRoom} />);
