/** About the game, with credits for the software and art that it uses. */

import { useSignal } from '@preact/signals';
import { isMachineMade, languageName } from '../../systems/language/language';
import { getPref } from '../../systems/settings/uiPrefs';
import { currentLanguage } from '../../text/textManager';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { builtOn, type Credit, mods } from './credits';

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

/** `testRoom` is undefined while a game is running. */
function About({ testRoom }: { readonly testRoom: (() => void) | undefined }) {
  const version = window.corvelShell?.versions['app'];
  return (
    <>
      <p class="message">{t('menu.about.tagline')}</p>
      <Fact
        label={t('menu.about.build')}
        value={version ? t('menu.about.version', { version }) : t('menu.about.devBuild')}
      />
      <Fact label={t('menu.about.interface')} value={t(`options.prefs.skin.${getPref('skin')}`)} />
      {testRoom && <ActionRow label={t('menu.rail.test')} onPress={testRoom} />}
    </>
  );
}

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

export const showAbout = (tab: Tab = 'about', testRoom?: () => void): (() => void) =>
  showWindow((close) => <AboutWindow close={close} tab={tab} testRoom={testRoom} />);
