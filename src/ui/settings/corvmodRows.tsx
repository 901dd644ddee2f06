/** The player's texture mods in load order. */

import { useEffect, useState } from 'preact/hooks';
import type { Corvmod } from '../../systems/packs/corvmodStore';
import { clearStoredCorvmods, pickCorvmodFiles } from '../../systems/packs/corvmods';
import { areModsLeftOut, corvmodsInOrder, isOn } from '../../systems/packs/corvmodTextures';
import { picturesInUse } from '../../systems/packs/gamePictures';
import { packChanged } from '../../systems/packs/packs';
import { getPref, setPref } from '../../systems/settings/uiPrefs';
import { messageBox } from '../notify';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import { addCorvmods } from './addFiles';
import { showCorvmod } from './corvmodWindow';

/** Pixels along the longer side; 0 for full size. */
const TEXTURE_SIZES_PX: readonly number[] = [128, 256, 512, 0];

/**
 * Each press goes one step through the sizes. The preference keeps the choice, and the copy in the
 * component's state redraws the row.
 */
function DetailRow() {
  const [detail, setDetail] = useState(getPref('textureDetail'));
  const text = detail > 0 ? t('menu.packs.detailPx', { px: detail }) : t('menu.packs.detailFull');
  const next = () => {
    // The remainder wraps the list around: 512 at index 2 leads to 0 at index 3, and from there (3
    // + 1) % 4 leads back to 128. A stored size that is not in the list has index -1, so it also
    // continues with 128.
    const other = TEXTURE_SIZES_PX[(TEXTURE_SIZES_PX.indexOf(detail) + 1) % TEXTURE_SIZES_PX.length]!;
    setPref('textureDetail', other);
    setDetail(other);
    // Sent after the preference is stored, so that listeners which read it find the new size.
    packChanged.emit('textures');
  };
  return (
    <ActionRow
      label={t('menu.packs.detail', { detail: text })}
      note={t('menu.packs.detailNote', { detail: text })}
      onPress={next}
    />
  );
}

/** Mods with the same name are versions of one mod: returns the later ones. */
function laterVersions(mods: readonly Corvmod[]): readonly Corvmod[] {
  // Compares each mod only with those before it: of the names A, B, A just the third is returned,
  // and the first A stays unmarked. Mods with an empty name never count as versions of each other.
  return mods.filter(({ contents: { name } }, at) =>
    mods.slice(0, at).some(({ contents }) => name !== '' && contents.name === name),
  );
}

export function CorvmodRows() {
  // Undefined until the first read ends, which lets the row below tell "still reading" from "no
  // mods".
  const [known, setMods] = useState<readonly Corvmod[]>();
  const mods = known ?? [];
  const [inUse, setInUse] = useState(0);
  const [isReading, setReading] = useState(false);
  useEffect(() => {
    const look = async () => {
      // The list is set before the pictures are counted, so the mods need not wait for the count.
      setMods(await corvmodsInOrder());
      setInUse(await picturesInUse());
    };
    void look();
    // What `on` returns becomes the effect's cleanup, so the subscription ends with the component.
    return packChanged.on(() => void look());
  }, []);
  const add = async () => {
    const files = await pickCorvmodFiles();
    if (!files || files.length === 0) return;
    setReading(true);
    // The row is disabled until the result message has been answered, because `addCorvmods` waits
    // for it. `finally` enables the row again after a failure too.
    await addCorvmods(files).finally(() => setReading(false));
  };
  const removeAll = async () => {
    const buttons = [t('menu.packs.removeYes'), t('keys.cancel')];
    const title = t('menu.packs.removeAllCorvmods');
    const body = t('menu.packs.removeAllCorvmodsBody');
    // The answer is the index of the button, and 0 is the one that removes. Any other result
    // leaves the mods alone.
    if ((await messageBox(body, { title, buttons, destroys: true })) === 0) await clearStoredCorvmods();
  };
  const attached =
    mods.length > 0 ? t('menu.packs.textureModsAttached', { n: mods.length, inUse }) : t('menu.packs.none');
  return (
    <>
      <Section title={t('menu.packs.corvmods')} />
      {areModsLeftOut() && <p class="message">{t('menu.packs.nomods')}</p>}
      <ActionRow
        label={t('menu.packs.addCorvmods')}
        note={t(isReading ? 'menu.packs.indexing' : 'menu.packs.corvmodsBlurb')}
        value={isReading || !known ? t('menu.packs.reading') : attached}
        disabled={isReading}
        onPress={() => void add()}
      />
      {mods.map((mod) => (
        <ActionRow
          key={mod.title}
          label={mod.title}
          note={t(isOn(mod) ? 'menu.packs.inBundle' : 'menu.packs.inBundleOff', {
            n: mod.contents.pictures.length,
          })}
          onPress={() => showCorvmod(mod)}
        />
      ))}
      {laterVersions(mods).map((mod) => (
        <p key={mod.title} class="message">
          {t('menu.packs.twoVersions', { mod: mod.title })}
        </p>
      ))}
      {mods.length > 1 && (
        <ActionRow label={t('menu.packs.removeAllCorvmods')} onPress={() => void removeAll()} />
      )}
      <DetailRow />
    </>
  );
}
