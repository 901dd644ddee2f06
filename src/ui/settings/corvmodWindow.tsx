/** One of the player's texture mods: its content, whether it is on, and its place in the load order. */

import { useEffect, useRef, useState } from 'preact/hooks';
import type { RgbaImage } from '../../assets/bundles/downscale';
import type { BundledPicture } from '../../assets/bundles/unityBundle';
import type { Corvmod } from '../../systems/packs/corvmodStore';
import { removeStoredCorvmod } from '../../systems/packs/corvmods';
import { corvmodsInOrder, isOn, moveCorvmod, switchCorvmod } from '../../systems/packs/corvmodTextures';
import { type ModReach, reachOf } from '../../systems/packs/gamePictures';
import { packChanged } from '../../systems/packs/packs';
import { bundledPictures } from '../../systems/packs/repainted';
import { messageBox } from '../notify';
import { Cards } from '../parts/pieces';
import { ActionRow, StepRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/** Textures shown of a mod, and the size of their longer side in pixels. */
const MAX_TEXTURES = 24;
const THUMBNAIL_PX = 128;

/**
 * Both parts are set together, so the window never shows the place of one read beside the reach of
 * another.
 */
interface State {
  /** The titles of all mods in load order. */
  readonly order: readonly string[];
  readonly reach: ModReach;
}

/**
 * The canvas has the picture's own pixel size, and CSS classes from `shape` decide its look.
 * Painting happens in an effect because the canvas element exists only after rendering.
 */
function Painted({ picture, shape }: { readonly picture: RgbaImage; readonly shape: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { width, height, data } = picture;
  useEffect(() => {
    // ImageData needs a clamped array of exactly width * height * 4 bytes: a picture of 128 by 64
    // has 32768.
    const pixels = new ImageData(new Uint8ClampedArray(data), width, height);
    canvas.current?.getContext('2d')?.putImageData(pixels, 0, 0);
  }, [data, width, height]);
  return <canvas ref={canvas} class={`picture ${shape}`} width={width} height={height} aria-hidden />;
}

/** Opens a texture in full size. */
async function showPicture(mod: Corvmod, place: BundledPicture): Promise<void> {
  // The longer side is passed as the size, so a texture of 1024 by 512 is asked for at 1024 and
  // not as a thumbnail.
  const [picture] = await bundledPictures(mod, [place], Math.max(place.width, place.height));
  // The result can hold a string in place of a picture; then no window opens.
  if (typeof picture !== 'object') return;
  showWindow((close) => (
    <Window title={place.name} size="large" onClose={close}>
      <Painted picture={picture} shape="photo whole" />
    </Window>
  ));
}

function Contents({ mod, all }: { readonly mod: Corvmod; readonly all: readonly BundledPicture[] }) {
  const [pictures, setPictures] = useState<readonly (RgbaImage | string)[]>();
  // `pictures` is matched to this list by index, so both must come from the same slice.
  const shown = all.slice(0, MAX_TEXTURES);
  // Depends on `mod` alone: `shown` is a new array in each render, and as a dependency it would
  // load the thumbnails again every time. `void` keeps the promise from being returned as a
  // cleanup function.
  useEffect(() => void bundledPictures(mod, shown, THUMBNAIL_PX).then(setPictures), [mod]);
  if (!pictures) return <p class="message">{t('menu.packs.reading')}</p>;
  return (
    <Cards width={8}>
      {shown.map((place, at) => {
        const picture = pictures[at];
        // Entries without a picture are skipped here and not filtered out beforehand, which would
        // shift the indexes of those after them.
        if (typeof picture !== 'object') return null;
        return (
          <button
            key={place.name}
            type="button"
            class="choosable card"
            onClick={() => void showPicture(mod, place)}
          >
            <Painted picture={picture} shape="texture" />
            <p>{place.name}</p>
          </button>
        );
      })}
    </Cards>
  );
}

function CorvmodWindow({ mod, close }: { readonly mod: Corvmod; close(): void }) {
  const [state, setState] = useState<State>();
  // Reads order and reach at the start and after every pack change. Each read sets a new object
  // and so redraws the window even if the order is the same; the label of the switch depends on
  // that, since `isOn` is asked during rendering.
  useEffect(() => {
    const look = async () => {
      const [mods, reach] = await Promise.all([corvmodsInOrder(), reachOf(mod)]);
      setState({ order: mods.map(({ title }) => title), reach });
    };
    void look();
    return packChanged.on(() => void look());
  }, [mod]);
  const remove = async () => {
    const buttons = [t('menu.packs.removeYes'), t('keys.cancel')];
    const title = t('menu.packs.removeMod', { mod: mod.title });
    const body = t('menu.packs.removeModBody', { mod: mod.title });
    // Only button 0 confirms; any other answer keeps the mod.
    if ((await messageBox(body, { title, buttons, destroys: true })) !== 0) return;
    // The window goes first, so that it does not stay open on a mod that is being removed.
    close();
    await removeStoredCorvmod(mod);
  };
  const order = state?.order ?? [];
  const reach = state?.reach;
  // Counted from 1: index 1 of three mods reads as place 2 of 3. While the order is unknown this
  // is 0, but the row with the place is then left out, as it needs more than one mod.
  const place = order.indexOf(mod.title) + 1;
  const placeText = t('menu.packs.placeOf', { place, n: order.length });
  // Lists are cut at MAX_TEXTURES while counts are not: 30 textures of unknown form give n = 30
  // with 24 names. The thumbnails wait for `reach`, because they show its fitting pictures.
  return (
    <Window title={mod.title} size="large" onClose={close}>
      <p class="message">
        {reach
          ? t('menu.packs.replaces', { n: reach.fitting.length, inUse: reach.inUse })
          : t('menu.packs.reading')}
      </p>
      {reach && reach.unknown.length > 0 && (
        <p class="message">
          {t('menu.packs.unknownForm', {
            n: reach.unknown.length,
            names: reach.unknown.slice(0, MAX_TEXTURES),
          })}
        </p>
      )}
      <ActionRow
        label={t(isOn(mod) ? 'menu.packs.switchOff' : 'menu.packs.switchOn')}
        onPress={() => switchCorvmod(mod, !isOn(mod))}
      />
      {order.length > 1 && (
        <StepRow
          label={t('menu.packs.place')}
          note={t('menu.packs.loadOrder')}
          value={placeText}
          text={placeText}
          onStep={(by) => void moveCorvmod(mod, by)}
        />
      )}
      <ActionRow label={t('menu.packs.removeMod', { mod: mod.title })} onPress={() => void remove()} />
      {reach && reach.fitting.length > 0 && <Contents mod={mod} all={reach.fitting} />}
    </Window>
  );
}

export const showCorvmod = (mod: Corvmod): (() => void) =>
  showWindow((close) => <CorvmodWindow mod={mod} close={close} />);
