/** The choice of language, and the one-time offer of the browser's language. */

import {
  chooseLanguage,
  isMachineMade,
  LANGUAGES,
  languageName,
  languageToOffer,
  offerTexts,
} from '../../systems/language/language';
import { setPref } from '../../systems/settings/uiPrefs';
import { currentLanguage } from '../../text/textManager';
import { messageBox } from '../notify';
import { Card, Cards } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { PackRows } from './packRow';

/**
 * Offers every language as a card, with the current one marked as first. The window closes only
 * when chooseLanguage has finished; if that fails, it stays open. The pack rows below appear for
 * any language but English.
 */
function Languages({ close }: { close(): void }) {
  return (
    <Window title={t('settings.language.name')} size="large" onClose={close}>
      <Cards width={12}>
        {LANGUAGES.map((code) => (
          <Card
            key={code}
            title={languageName(code)}
            first={code === currentLanguage()}
            onPress={() => void chooseLanguage(code).then(close)}
          />
        ))}
      </Cards>
      <p class="message">{t('settings.language.machine')}</p>
      <p class="message">{t('lang.covers')}</p>
      {currentLanguage() !== 'en' && <PackRows code={currentLanguage()} />}
    </Window>
  );
}

export const showLanguages = (): (() => void) => showWindow((close) => <Languages close={close} />);

/** Asks once, in that language, whether to use it. */
export async function offerLanguage(): Promise<void> {
  // Without a language to offer, nothing is asked and nothing is stored.
  const code = languageToOffer();
  if (!code) return;
  // The question must be readable to someone who does not know the current language, so its texts
  // are loaded for the offered one and read through text instead of t.
  const text = await offerTexts(code);
  // Only a machine-made translation gets an explanation in the body. Otherwise the body is empty
  // and the title alone asks the question.
  const rows = isMachineMade(code) ? [text('lang.covers'), text('lang.offer.machine')] : [];
  const answer = await messageBox(rows, {
    title: text('lang.offer'),
    buttons: [text('lang.offer.yes'), text('lang.offer.no')],
  });
  // Button 0 is the yes and switches the language. Every other result counts as a no and is
  // recorded in the languageOffered preference.
  if (answer === 0) await chooseLanguage(code);
  else setPref('languageOffered', true);
}
