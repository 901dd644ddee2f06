/** A guild's arms as a shield, and the controls to edit them. */

import {
  type Arms,
  areValidArms,
  DEVICES,
  DIVISIONS,
  TINCTURES,
  type Tincture,
} from '../../../rules/online/guilds/heraldry';
import { ChoiceRow } from '../../parts/choiceRow';
import { t } from '../../words';
import './guild.css';

/**
 * Turns a record of arms into layered SVG paths, and offers a row of choices for its parts. The
 * tables translate the words of the record into colours and into outlines drawn for a box of 40 by
 * 50. The chooser keeps no state: a choice hands a changed copy to the caller, who must pass it
 * back in for the shield and the rows to show it.
 */
const COLOURS: Readonly<Record<Tincture, string>> = {
  crimson: '#a3242c',
  azure: '#2b55a0',
  forest: '#2c6b3c',
  violet: '#6a3c8c',
  sable: '#241d22',
  gold: '#dcae3a',
  ivory: '#f2e8d2',
  ash: '#a39c94',
};

/**
 * Serves as the field's area, as the clip for the second colour and as the border's line, so the
 * three fit each other.
 */
const SHIELD = 'M3 3H37V25C37 36 29 43 20 47C11 43 3 36 3 25Z';
/** The second colour's part of a divided field. The shield's outline clips it. */
const SECONDS: Readonly<Partial<Record<Arms['division'], string>>> = {
  pale: 'M20 0H40V50H20Z',
  fess: 'M0 23H40V50H0Z',
  bend: 'M0 0L40 46V50H0Z',
  quarters: 'M20 0H40V23H0V50H20Z',
};

/** A star with `count` points. */
function rays(count: number, outer: number, inner: number): string {
  // Corners alternate between the outer and the inner reach around the point 20, 22, starting
  // straight up. For rays(5, 13, 5.2) there are 10 corners 36 degrees apart: the first is "20.0
  // 9.0", the second "23.1 17.8".
  const corners = Array.from({ length: count * 2 }, (_, at) => {
    const angle = (at * Math.PI) / count;
    const reach = at % 2 === 0 ? outer : inner;
    return `${(20 + Math.sin(angle) * reach).toFixed(1)} ${(22 - Math.cos(angle) * reach).toFixed(1)}`;
  });
  return `M${corners.join('L')}Z`;
}

/**
 * Outlines in the shield's coordinates. The ring of the key is a second outline inside the first,
 * which the even-odd fill rule leaves open.
 */
const SHAPES: Readonly<Record<Arms['device'], string>> = {
  star: rays(5, 13, 5.2),
  sun: rays(12, 13, 8),
  sword: 'M20 7L22.2 11V27H27V30H22.2V37H17.8V30H13V27H17.8V11Z',
  tower: 'M12 10H16V13.5H18V10H22V13.5H24V10H28V18H26V35H22V28H18V35H14V18H12Z',
  moon: 'M25 9A13 13 0 1 0 25 35A15.5 15.5 0 0 1 25 9Z',
  key: 'M20 7A6 6 0 0 1 22 18.6V26H26V29H22V31H26V35H18V18.6A6 6 0 0 1 20 7ZM20 10A3 3 0 1 0 20.01 10Z',
  cup: 'M11 10H29C29 19 26 24 22 25.5V31H27V35H13V31H18V25.5C14 24 11 19 11 10Z',
  tree: 'M20 6L28 18H25L31 28H22.5V36H17.5V28H9L15 18H12Z',
};

export function ArmsPicture({ arms, large }: { readonly arms: Arms | null; readonly large?: boolean }) {
  if (!arms) return <span class="guild-arms" />;
  const { field, division, second, border, device, metal } = arms;
  // Undefined for a division without an entry, such as plain; then the second colour is not drawn.
  const half = SECONDS[division];
  // The order of the paths is the order of the layers. The border comes last to cover the edges of
  // the field and the second colour; its line is 4 wide and centred on the outline, so 2 units lie
  // inside.
  return (
    <svg class={`guild-arms${large ? ' large' : ''}`} viewBox="0 0 40 50" aria-hidden="true">
      <path d={SHIELD} fill={COLOURS[field]} />
      {half && <path d={half} fill={COLOURS[second]} clip-path={`path('${SHIELD}')`} />}
      <path d={SHAPES[device]} fill={COLOURS[metal]} fill-rule="evenodd" />
      <path d={SHIELD} fill="none" stroke={COLOURS[border]} stroke-width="4" />
    </svg>
  );
}

/** Each row changes one part. Combinations that heraldry forbids are reported under the shield. */
export function ArmsChooser({ arms, onChange }: { readonly arms: Arms; onChange(arms: Arms): void }) {
  const colours = TINCTURES.map((value) => ({ value, label: t(`guilds.tincture.${value}`) }));
  // Replaces one part in a copy and leaves the given record as it was. Choosing gold in the border
  // row gives the same arms with border "gold". A forbidden combination is passed on too, and only
  // the line under the shield tells of it.
  const colourRow = (part: 'field' | 'second' | 'border' | 'metal') => (
    <ChoiceRow
      key={part}
      label={t(`guilds.arms.${part}`)}
      value={arms[part]}
      choices={colours}
      onChange={(value) => onChange({ ...arms, [part]: value })}
    />
  );
  // The row for the second colour is hidden while the field is plain, but its value stays in the
  // record and returns with the next division.
  return (
    <>
      <div class="guild-shield">
        <ArmsPicture arms={arms} large />
        {!areValidArms(arms) && <p class="trouble">{t('account.refusal.badHeraldry')}</p>}
      </div>
      {colourRow('field')}
      <ChoiceRow
        label={t('guilds.arms.division')}
        value={arms.division}
        choices={DIVISIONS.map((value) => ({ value, label: t(`guilds.division.${value}`) }))}
        onChange={(division) => onChange({ ...arms, division })}
      />
      {arms.division !== 'plain' && colourRow('second')}
      {colourRow('border')}
      <ChoiceRow
        label={t('guilds.arms.device')}
        value={arms.device}
        choices={DEVICES.map((value) => ({ value, label: t(`guilds.device.${value}`) }))}
        onChange={(device) => onChange({ ...arms, device })}
      />
      {colourRow('metal')}
    </>
  );
}
