/** The player's own translation of the current language: install, replace, remove. */

import { useEffect, useState } from 'preact/hooks';
import { pickFiles, unpackPicked } from '../../systems/data/pickedFiles';
import { chooseLanguage, languageName } from '../../systems/language/language';
import {
  type InstalledPack,
  installedPack,
  installPack,
  removePack,
} from '../../systems/language/translationStore';
import { messageBox } from '../notify';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';

export function PackRows({ code }: { readonly code: string }) {
  // Undefined until the first look-up ends, and also when that look-up fails; the rows then offer
  // to install, not to replace or remove.
  const [pack, setPack] = useState<InstalledPack>();
  // `void` matters: useEffect would otherwise receive a promise where it expects a cleanup
  // function or nothing.
  const reload = () => void installedPack(code).then(setPack, () => setPack(undefined));
  useEffect(reload, [code]);
  /** Reloads the texts at once. */
  const changed = () => chooseLanguage(code).then(reload);

  const install = async () => {
    const files = await pickFiles(['.zip', '.json', '.csv', '.txt', '.woff2', '.ttf', '.otf']);
    // Nothing was picked, so it ends without a message.
    if (!files) return;
    try {
      // The language is chosen again only after the pack is installed, since that is what brings
      // in the new texts and then updates these rows. A false result and an exception show the
      // player the same message, but only the exception is logged.
      if (await installPack(code, await unpackPicked(files, /./))) await changed();
      else await messageBox(t('settings.pack.refused', { language: languageName(code) }));
    } catch (error) {
      console.error('[text] the pack could not be installed:', error);
      await messageBox(t('settings.pack.refused', { language: languageName(code) }));
    }
  };
  const note = pack
    ? t('settings.pack.installed', { name: pack.name, ...pack.contents })
    : t('settings.pack.none', { language: languageName(code) });
  return (
    <>
      <Section title={t('settings.pack.name')} />
      <p class="message">{note}</p>
      <ActionRow
        label={t(pack ? 'settings.pack.replace' : 'settings.pack.install')}
        onPress={() => void install()}
      />
      {pack && (
        <ActionRow label={t('settings.pack.remove')} onPress={() => void removePack(code).then(changed)} />
      )}
    </>
  );
}
