/** The column beside attributes that can be raised: what they bring. */

import type { DerivedValues } from '../../rules/character/derivedValues';
import { t } from '../words';

export function DerivedFigures({ values }: { readonly values: DerivedValues }) {
  return (
    <dl class="figures">
      {Object.entries(values).map(([key, value]) => (
        <>
          <dt>
            {t(`chargen.derived.${key}`)}
            <small>{t(`chargen.derived.${key}.note`)}</small>
          </dt>
          <dd>{value}</dd>
        </>
      ))}
    </dl>
  );
}
