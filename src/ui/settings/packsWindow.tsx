/** Replacement packs: the player's own songs, sounds and pictures. */

import { useEffect, useState } from 'preact/hooks';
import {
  clearPack,
  PACK_FILES,
  type Pack,
  packChanged,
  packNames,
  storePack,
} from '../../systems/data/packs';
import { pickFiles } from '../../systems/data/pickedFiles';
import { messageBox } from '../notify';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

const TEXTS = {
  music: { attach: 'menu.packs.attachMusic', remove: 'menu.packs.removeMusic' },
  sounds: { attach: 'menu.packs.attachSound', remove: 'menu.packs.removeSound' },
  textures: { attach: 'menu.packs.attachTexture', remove: 'menu.packs.removeTexture' },
} as const;

function PackRows({ pack }: { readonly pack: Pack }) {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const look = () => void packNames(pack).then((names) => setCount(names.length));
    look();
    return packChanged.on(look);
  }, [pack]);
  const texts = TEXTS[pack];
  const attach = async () => {
    const files = await pickFiles(PACK_FILES[pack]);
    if (!files) return;
    try {
      const taken = await storePack(pack, files);
      await messageBox(t(taken > 0 ? 'menu.packs.attached' : `menu.packs.${pack}.none`));
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      await messageBox(t('menu.packs.notWorking', { error: reason }));
    }
  };
  const remove = async () => {
    const buttons = [t('menu.packs.removeYes'), t('keys.cancel')];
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

export const showPacks = (): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.packs.title')} size="middle" onClose={close}>
      <p class="message">{t('menu.packs.blurb')}</p>
      <PackRows pack="music" />
      <PackRows pack="sounds" />
      <PackRows pack="textures" />
    </Window>
  ));
