/** Everything that holds an attribute down, as slots that a cure or a restoration reads and writes alike. */

import type { Attribute, Entity } from '../entity';

export interface AttributeSlot {
  /** A signed modifier: below 0 it lowers the attribute. */
  read(): number;
  write(modifier: number): void;
}

/** Illnesses first, then drained and leeched points. */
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
