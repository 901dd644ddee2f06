/** The figure with an entity's equipment. */

import { RACE_KEYS, type RaceKey } from '../../core/codes/races';
import { faceArchive, paperBodyArchive, paperWornArchive } from '../../core/codes/textures';
import { PALE_COAT } from '../../life/towns/coats';
import type { Entity } from '../../rules/entity';
import { itemDyeColor } from '../../rules/items/equipRules';
import { DRAWING_ORDER } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { drawnAs } from '../../rules/items/templates';
import { liveVampirism } from '../../rules/magic/vampirism';
import { Picture, type PictureLayer } from '../parts/picture';

/**
 * Builds the picture layers of a figure: a body picked by race, gender and face, then the worn
 * items in drawing order. PaperDoll puts the body first and the items over it, while Face draws a
 * single portrait. Both pass the race text through this function, so an unknown race falls back to
 * the first key and bodyLayer's search in RACE_KEYS finds a record for it.
 */
export const raceKeyOf = (race: string): RaceKey => RACE_KEYS.find((key) => key === race) ?? RACE_KEYS[0];

/** The body in underwear, with the head of the chosen portrait. */
export const bodyLayer = (race: string, gender: Entity['gender'], face = 0): PictureLayer => ({
  archive: paperBodyArchive(gender),
  record: RACE_KEYS.indexOf(raceKeyOf(race)),
  frame: face,
});

/** Worn items from the innermost layer outwards. `glowOf` returns the colour of an outline. */
export const wornLayers = (
  gender: Entity['gender'],
  wornOn: (slot: number) => ItemRecord | null | undefined,
  glowOf: (slot: number) => PictureLayer['outline'] = () => undefined,
): readonly PictureLayer[] =>
  DRAWING_ORDER.flatMap((slot) => {
    const item = wornOn(slot);
    // The empty list vanishes in flatMap, so a bare slot leaves no gap among the layers.
    if (!item) return [];
    return {
      archive: paperWornArchive(gender),
      record: drawnAs(item),
      frame: item.variant,
      dye: itemDyeColor(item),
      outline: glowOf(slot),
    };
  });

export function PaperDoll({ entity, label }: { readonly entity: Entity; readonly label?: string }) {
  const worn = wornLayers(entity.gender, (slot) => entity.equip.slots[slot]);
  const body = bodyLayer(entity.race, entity.gender, entity.face);
  // The coat goes on a copy of the body layer only; worn items keep their own dyes.
  return (
    <Picture
      class="doll"
      layers={[liveVampirism(entity) ? { ...body, coat: PALE_COAT } : body, ...worn]}
      label={label ?? entity.name}
    />
  );
}

export function Face(props: {
  readonly race: string;
  readonly gender: Entity['gender'];
  readonly face: number;
  /**
   * The caller decides this, whereas PaperDoll works it out from the entity.
   */
  readonly isPale?: boolean;
}) {
  const archive = faceArchive(raceKeyOf(props.race), props.gender);
  const coat = props.isPale ? PALE_COAT : 0;
  return <Picture class="face" layers={[{ archive, record: props.face, coat }]} />;
}
