/** Another player's card: appearance, equipment, and possible interactions. */

import type { Emitter } from '../../core/emitter';
import { PALE_COAT } from '../../life/towns/coats';
import { CLASSES, className } from '../../rules/character/classes';
import { raceName, raceOf } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { GuildBadge } from '../../rules/online/guilds/guild';
import type { Honours } from '../../rules/online/honours';
import type { ItemLook, PeerLook } from '../../rules/online/looks';
import { readSetting } from '../../systems/settings/settings';
import { capitalised } from '../../text/textManager';
import { bodyLayer, wornLayers } from '../inventory/paperDoll';
import { Picture } from '../parts/picture';
import { ActionRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './tradeWindow.css';

/** Details that a player's game sends on request. */
export interface PeerCardFacts {
  /**
   * The gender selects the body and the worn layers of the doll, and also the wording of race and
   * class.
   */
  readonly gender: Entity['gender'];
  readonly worn: readonly ItemLook[];
}

/**
 * The parts arrive separately. With `look` alone the card can already tell race, class and level;
 * the doll needs both `look` and the facts in `card`.
 */
export interface PeerCardView {
  readonly name: string;
  readonly look: PeerLook | null;
  readonly renown: number | null;
  readonly honours: Honours;
  readonly guild: GuildBadge | null;
  /** `asking` until the other game has replied; `silent` if it did not in time. */
  readonly card: PeerCardFacts | 'asking' | 'silent';
}

/**
 * One action on the card. The label also serves as the row's key, so two rows of one card must not
 * share a label.
 */
export interface PeerRow {
  readonly label: string;
  /** Why it is not possible; empty if it is. */
  readonly why: string;
  act(): void;
}

/**
 * Both methods are called at each render, so they should answer from what is already known and
 * report news through `changed`.
 */
export interface PeerCardHost {
  readonly changed: Emitter;
  view(): PeerCardView;
  rows(): readonly PeerRow[];
}

/**
 * Makes just enough of an item record for the doll to be drawn; the empty name and the value of 0
 * are fillers. Material, dye and variant are left out when unknown, so the record has no keys that
 * hold undefined.
 */
const wornItem = ({ templateIndex, group, material, dye, variant }: ItemLook): ItemRecord => ({
  group,
  templateIndex,
  name: '',
  value: 0,
  ...(material === undefined ? {} : { material }),
  ...(dye === undefined ? {} : { dye }),
  ...(variant === undefined ? {} : { variant }),
});

/**
 * Gives undefined for an empty slot. If two items claim the same slot, the first in the list
 * counts.
 */
const wornIn = ({ worn }: PeerCardFacts, slot: number): ItemLook | undefined =>
  worn.find(({ equipSlot }) => equipSlot === slot);

/** A weak glow is paler. The player's own setting decides whether enchanted weapons glow. */
function glowColour(worn: ItemLook | undefined): readonly number[] | undefined {
  // No colour if the slot is empty, if the item has no glow, or if the player has switched weapon
  // glow off.
  if (!worn?.glow || !readSetting('Gameplay', 'WeaponGlow')) return undefined;
  const { colour, strength } = worn.glow;
  // Moves each colour part towards 1, which is white, as the strength falls. At strength 1 the
  // colour is unchanged. At strength 0 the distance to white shrinks to 0.4 of itself, so a part
  // of 0.5 becomes 1 - 0.5 × 0.4 = 0.8. Parts and strength from 0 to 1 give a result in the same
  // range.
  return colour.map((part) => 1 - (1 - part) * (0.4 + 0.6 * strength));
}

/**
 * Race and class come from another player's game. A name that the tables here do not know is shown
 * as it was sent, so the line is never left blank for it. The gender is undefined until the facts
 * have arrived.
 */
function kindText({ race, career, level }: PeerLook, gender?: Entity['gender']): string {
  const people = raceOf({ race });
  const known = CLASSES.find(({ name }) => name === career);
  return t('pause.stats.kindCareer', {
    race: people ? raceName(people, gender) : race,
    career: known ? className(known, gender) : career,
    level,
  });
}

function PeerCard({ host, close }: { readonly host: PeerCardHost; close(): void }) {
  useChanges(host.changed);
  const { name, look, renown, honours, guild, card } = host.view();
  const { title, glyphs } = honours;
  // Here `worn` means the title and glyphs as words, not the equipment. The slot callback further
  // down has its own `worn` for an item.
  const worn = [
    ...(title ? [t(`account.title.${title}`)] : []),
    ...glyphs.map((one) => t(`account.glyph.${one}`)),
  ];
  // `card` is either one of two status words or the facts. Both words become null here, so the
  // doll and the gender wait for a real reply.
  const facts = typeof card === 'string' ? null : card;
  return (
    <Window title={name} size="small" onClose={close}>
      <div class="peer-card">
        {look && facts && (
          <Picture
            class="doll"
            layers={[
              {
                ...bodyLayer(look.race.toLowerCase(), facts.gender, look.face),
                coat: look.isPale ? PALE_COAT : 0,
              },
              ...wornLayers(
                facts.gender,
                (slot) => {
                  // An empty slot must answer null here, while glowColour accepts undefined for
                  // the same slot.
                  const worn = wornIn(facts, slot);
                  return worn ? wornItem(worn) : null;
                },
                (slot) => glowColour(wornIn(facts, slot)),
              ),
            ]}
            label={name}
          />
        )}
        <div>
          {look && <p>{kindText(look, facts?.gender)}</p>}
          {renown !== null && <p>{t('account.card.renownLevel', { level: renown })}</p>}
          {worn.length > 0 && <p>{worn.join(' · ')}</p>}
          {guild && <p>{t('guilds.belongs', { name: guild.name })}</p>}
          {card === 'asking' && <p>{t('peer.asking')}</p>}
          {card === 'silent' && <p>{t('peer.silent', { name })}</p>}
          {host.rows().map(({ label, why, act }) => (
            <ActionRow
              key={label}
              label={label}
              note={capitalised(why) || undefined}
              disabled={why !== ''}
              onPress={() => {
                // The card closes before the action runs, so a window that the action opens does
                // not share the screen with it.
                close();
                act();
              }}
            />
          ))}
        </div>
      </div>
    </Window>
  );
}

/**
 * `onClose` goes to showWindow and not to the card, so the card itself knows nothing of it.
 */
export const showPeerCard = (host: PeerCardHost, onClose: () => void): (() => void) =>
  showWindow((close) => <PeerCard host={host} close={close} />, onClose);
