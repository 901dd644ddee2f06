/*
 * Checks painted items against the rule templates: lying pieces keep plausible relative sizes, and
 * each template's first icon frame has unique pixels.
 */
import { expect, it } from 'vitest';
import { ITEM_TEMPLATES, templateNamed } from '../../../../src/rules/items/templates';
import { paintItem, paintLyingItem } from '.';

it('weapons and armour in the world have their real size', () => {
  const [dagger, sword, helm, cuirass] = ['Dagger', 'Greatsword', 'Helm', 'Cuirass'].map(
    (name) => paintLyingItem(templateNamed(name).index).worldHeight,
  );
  expect(dagger! / sword!).toBeLessThan(0.4);
  expect(helm! / cuirass!).toBeLessThan(0.6);
});

it('no two kinds of items have the same icon', () => {
  const kinds = new Map<string, string>();
  for (const { index, name } of ITEM_TEMPLATES) {
    const icon = paintItem(index).frames[0]!.data!.join();
    // An unseen icon looks up as undefined, so a clash fails with both names in the message.
    expect(`${name} looks like ${kinds.get(icon)}`).toBe(`${name} looks like undefined`);
    kinds.set(icon, name);
  }
}, 60_000);
