/** Item factories. Each returns a complete record with condition, value and name. */

import { pick, type RandomSource } from '../../core/random';
import { ARTIFACTS, type Artifact } from './artifacts';
import { initItemCondition } from './condition';
import { CLOTH_DYES } from './dyes';
import type { ItemRecord, ItemTemplate } from './item';
import { armourMaterial, MATERIALS, type Material, weaponMaterial } from './materials';
import { templateNamed, templateOf } from './templates';

/**
 * Searches the game's table first and then the kinds that mods registered. An unknown index throws
 * here, before any record exists.
 */
function kind(index: number): ItemTemplate {
  const template = templateOf(index);
  if (!template) throw new Error(`there is no kind of item ${index}`);
  return template;
}

/** A plain item of a kind; `count` makes a stack. */
export function makeItem(index: number, count = 1): ItemRecord {
  const template = kind(index);
  const item: ItemRecord = {
    group: template.group,
    templateIndex: index,
    name: template.name,
    value: template.value,
    stackCount: count,
  };
  return initItemCondition(item);
}

/**
 * Callers look the material up by their own kind of code and pass both: the code goes into the
 * record, the row gives name and price. A template value of 25 at a price factor of 1.5 is 37.5,
 * stored as 38.
 */
function madeOf(index: number, code: number, material: Material | undefined): ItemRecord {
  const template = kind(index);
  if (!material) throw new Error(`there is no material ${code} for ${template.name}`);
  return initItemCondition({
    group: template.group,
    templateIndex: index,
    name: `${material.name} ${template.name}`,
    material: code,
    nativeMaterialValue: code,
    value: Math.round(template.value * material.price),
    stackCount: 1,
  });
}

/**
 * Expects a weapon code: 1 is Steel here, but Chain in makeArmour. A code that no row has makes
 * madeOf throw.
 */
export function makeWeapon(index: number, material: number): ItemRecord {
  return madeOf(index, material, weaponMaterial(material));
}

export function makeArmour(index: number, material: number): ItemRecord {
  return madeOf(index, material, armourMaterial(material));
}

/** Arrows have no material, so that all of them stack. */
export function makeArrows(count: number): ItemRecord {
  return makeItem(templateNamed('Arrow').index, count);
}

/**
 * A draw of 0.6 with 4 variants gives variant 2, and a kind with 0 variants gets 0. The dye is
 * picked before the variant, so swapping the two changes what a seeded source produces.
 */
export function makeClothing(index: number, random: RandomSource): ItemRecord {
  const variants = kind(index).variants;
  return { ...makeItem(index), dye: pick(random, CLOTH_DYES), variant: Math.floor(random() * variants) };
}

export function makeArtifact(index: number): ItemRecord {
  const artifact: Artifact | undefined = ARTIFACTS.find((candidate) => candidate.index === index);
  if (!artifact) throw new Error(`${index} is no artifact`);
  // The enchantments are the very array of the ARTIFACTS entry, so changing them in place would
  // change the artifact for every later copy.
  const item: ItemRecord = { ...makeItem(index), artifact: true, enchantments: artifact.powers };
  const material = MATERIALS.find((candidate) => candidate.name === artifact.material);
  // The armour code is stored even if the artifact is a weapon, because materialOf reads the group
  // Artifacts by armour codes. If the table lacks the material, the field stays unset.
  if (material) item.material = material.armour;
  return item;
}

/**
 * The amount becomes the stack count, which `receive` adds to the purse when the gold is picked
 * up.
 */
export function makeGold(amount: number): ItemRecord {
  return makeItem(templateNamed('Gold Pieces').index, amount);
}

/** An item by its English name, with an optional material: `Broadsword` or `Steel:Broadsword`. */
export function makeByName(name: string): ItemRecord {
  const [material, bare] = name.includes(':') ? name.split(':') : [undefined, name];
  const template = templateNamed(bare ?? '');
  // Iron stands in when the name has no colon. Without a code for the group, 0 is used below:
  // Leather for armour, Iron for weapons.
  const stuff = MATERIALS.find((candidate) => candidate.name === (material ?? 'Iron'));
  if (template.group === 'Armor') return makeArmour(template.index, stuff?.armour ?? 0);
  // Kinds of this group that are not worn get no material and are made plain below.
  if (template.group === 'Weapons' && template.worn) return makeWeapon(template.index, stuff?.weapon ?? 0);
  return makeItem(template.index);
}
