/** Replacement packs: the player's own music, sounds and textures. */

import { useEffect, useState } from 'preact/hooks';
import { pickFiles } from '../../systems/data/pickedFiles';
import { clearPack, PACK_FILES, type Pack, packChanged, packNames } from '../../systems/packs/packs';
import { messageBox } from '../notify';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { addToPack } from './addFiles';
import { CorvmodRows } from './corvmodRows';

/**
 * Needs an entry for each pack, because PackRows picks its texts by pack. The `remove` key serves
 * twice: alone it is the row's label and the title of the question, and with `Body` added, as in
 * `menu.packs.removeMusicBody`, it is the question itself.
 */
const TEXTS = {
  music: { attach: 'menu.packs.attachMusic', remove: 'menu.packs.removeMusic' },
  sounds: { attach: 'menu.packs.attachSound', remove: 'menu.packs.removeSound' },
  textures: { attach: 'menu.packs.attachTexture', remove: 'menu.packs.removeTexture' },
} as const;

function PackRows({ pack }: { readonly pack: Pack }) {
  const [count, setCount] = useState(0);
  // Counts once at the start and again whenever packChanged fires. Attaching and removing do not
  // set the count themselves, so they rely on that signal. The unsubscribe function is returned as
  // the effect's cleanup.
  useEffect(() => {
    const look = () => void packNames(pack).then((names) => setCount(names.length));
    look();
    return packChanged.on(look);
  }, [pack]);
  const texts = TEXTS[pack];
  const attach = async () => {
    const files = await pickFiles(PACK_FILES[pack]);
    if (files) await addToPack(pack, files);
  };
  const remove = async () => {
    const buttons = [t('menu.packs.removeYes'), t('keys.cancel')];
    // The answer is the index of the pressed button. Only 0, the first in `buttons`, goes on to
    // clear the pack, so the order of that array matters.
    if ((await messageBox(t(`${texts.remove}Body`), { title: t(texts.remove), buttons })) !== 0) return;
    await clearPack(pack);
  };
  return (
    <>
      <Section title={t(`menu.packs.${pack}`)} />
      <ActionRow
        label={t(texts.attach)}
        note={t(`menu.packs.${pack}.note`)}
        value={count > 0 ? t('menu.packs.files', { n: count }) : t('menu.packs.none')}
        onPress={() => void attach()}
      />
      {count > 0 && <ActionRow label={t(texts.remove)} onPress={() => void remove()} />}
    </>
  );
}

/** The number of files in each pack. */
function Supplied() {
  const [counts, setCounts] = useState({ music: 0, textures: 0, sounds: 0 });
  useEffect(() => {
    const count = async (pack: Pack) => (await packNames(pack)).length;
    // The packs are counted one after another, but the state is set once with all three numbers,
    // so the line never mixes old and new counts.
    const look = async () =>
      setCounts({
        music: await count('music'),
        textures: await count('textures'),
        sounds: await count('sounds'),
      });
    void look();
    return packChanged.on(() => void look());
  }, []);
  // The names of the counts are also the parameter names that the text receives.
  return <p class="message">{t('menu.packs.supplied', counts)}</p>;
}

export const showPacks = (): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.packs.title')} size="middle" onClose={close}>
      <p class="message">{t('menu.packs.dropHint')}</p>
      <CorvmodRows />
      <PackRows pack="textures" />
      <PackRows pack="music" />
      <PackRows pack="sounds" />
      <Supplied />
    </Window>
  ));
