/** Prints the results as one JSON object, by name. */

import type { Figures } from './figure';

const modules = import.meta.glob<{ figures: Figures }>('./figures/*.ts');
const wanted = process.argv[2] ?? '';
/** These need an extra package or many minutes, so they only run when named explicitly. */
const ONLY_BY_NAME = ['engine', 'memory', 'sound'];

const results: Record<string, unknown> = {};
for (const [file, load] of Object.entries(modules)) {
  const { figures } = await load();
  const isModule = file === `./figures/${wanted}.ts`;
  for (const [name, measure] of Object.entries(figures)) {
    if (
      !(isModule || name.includes(wanted)) ||
      ONLY_BY_NAME.some((slow) => name.startsWith(slow) && !wanted.startsWith(slow))
    )
      continue;
    const { value, yardstick, ...rest } = await measure();
    const short = (figure: number) => Number(figure.toPrecision(3));
    results[name] = { value: short(value), ...rest, yardstick: short(yardstick) };
  }
}
if (Object.keys(results).length === 0) console.error(`Nothing here is measured by the name "${wanted}".`);
console.log(JSON.stringify(results, null, 2));
process.exit();
