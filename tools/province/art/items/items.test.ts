import { expect, it } from 'vitest';
import { templateNamed } from '../../../../src/rules/items/templates';
import { paintLyingItem } from '.';

it('weapons and armour in the world have their real size', () => {
  const [dagger, sword, helm, cuirass] = ['Dagger', 'Greatsword', 'Helm', 'Cuirass'].map(
    (name) => paintLyingItem(templateNamed(name).index).worldHeight,
  );
  expect(dagger! / sword!).toBeLessThan(0.4);
  expect(helm! / cuirass!).toBeLessThan(0.6);
});
