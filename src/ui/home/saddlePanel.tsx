/** The horse's qualities, the state of horse and wagon, and what can be done with them. */

import { GIFTS, type HorseGifts } from '../../rules/property/horse';
import { percentText } from '../../text/textManager';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

export interface SaddleAction {
  readonly label: string;
  readonly note?: string;
  act(): void;
}

export interface SaddleHost {
  /** Null if the setting is off, or without a horse. */
  readonly gifts: HorseGifts | null;
  /**
   * A fraction from 0 to 1, unlike `bond`: it goes to `percentText` undivided, while a bond of 40
   * is passed as 0.4.
   */
  readonly breath: number;
  /** From 0 to 100. */
  readonly bond: number;
  /**
   * Each text is also its list key, so the notes must differ from one another. The same holds for
   * the labels of `deeds`.
   */
  readonly notes: readonly string[];
  readonly deeds: readonly SaddleAction[];
}

/**
 * Without gifts the whole list of figures is left out, bond and breath included, but notes and
 * deeds still appear.
 */
export const showSaddlePanel = (host: SaddleHost): (() => void) =>
  showWindow((close) => (
    <Window title={t('ride.title')} size="small" action="transport" onClose={close}>
      {host.gifts && (
        <dl class="figures">
          {GIFTS.map((gift) => (
            <>
              <dt>{t(`ride.gift.${gift}`)}</dt>
              <dd>{host.gifts![gift]}</dd>
            </>
          ))}
          <dt>{t('ride.bond')}</dt>
          <dd>{percentText(host.bond / 100)}</dd>
          <dt>{t('ride.breath')}</dt>
          <dd>{percentText(host.breath)}</dd>
        </dl>
      )}
      {host.notes.map((note) => (
        <p key={note}>{note}</p>
      ))}
      {host.deeds.map(({ label, note, act }) => (
        <ActionRow
          key={label}
          label={label}
          note={note}
          onPress={() => {
            // The panel is closed before the deed runs, and `act` is called without its object, so
            // it must not rely on `this`.
            close();
            act();
          }}
        />
      ))}
    </Window>
  ));
