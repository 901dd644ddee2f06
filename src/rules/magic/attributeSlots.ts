/** Everything that lowers an attribute, in a form that cures can read and change. */

import { refreshMaxima } from '../character/vitals';
import { ATTRIBUTES, type Attribute, type Entity } from '../entity';
import { endEffects } from './activeEffects';

export interface AttributeSlot {
  /** Negative if it lowers the attribute. */
  read(): number;
  write(modifier: number): void;
}

/** Diseases first, then drained points. */
export function attributeModifierSlots(
  character: Pick<Entity, 'activeEffects'>,
  attribute: Attribute,
): AttributeSlot[] {
  const effects = character.activeEffects ?? [];
  const ill = effects.flatMap((effect): AttributeSlot[] => {
    const { statMods } = effect;
    if (effect.kind !== 'disease' || !statMods) return [];
    return [
      {
        read: () => statMods[attribute] ?? 0,
        write: (modifier) => {
          statMods[attribute] = modifier;
        },
      },
    ];
  });
  const drained = effects
    .filter(
      ({ kind, stat }) => (kind === 'drainAttribute' || kind === 'transferAttribute') && stat === attribute,
    )
    .map(
      (effect): AttributeSlot => ({
        read: () => 0 - (effect.magnitude ?? 0),
        write: (modifier) => {
          effect.magnitude = 0 - modifier;
        },
      }),
    );
  return [...ill, ...drained];
}

/** Without the effects of hunger and other needs: only food and sleep end those. */
const curable = ({ activeEffects }: Entity): Pick<Entity, 'activeEffects'> => ({
  activeEffects: activeEffects.filter(({ ended, source }) => !ended && !source.startsWith('needs:')),
});

const lowered = (entity: Entity): AttributeSlot[] =>
  ATTRIBUTES.flatMap((attribute) => attributeModifierSlots(curable(entity), attribute)).filter(
    (slot) => slot.read() < 0,
  );

export const hasLostAttributes = (entity: Entity): boolean => lowered(entity).length > 0;

/** Restores all attribute points lost to magic, poison and diseases; false if there were none. */
export function restoreAttributes(entity: Entity): boolean {
  const slots = lowered(entity);
  for (const slot of slots) slot.write(0);
  endEffects(
    entity,
    ({ kind, magnitude }) => (kind === 'drainAttribute' || kind === 'transferAttribute') && magnitude === 0,
  );
  refreshMaxima(entity);
  return slots.length > 0;
}
