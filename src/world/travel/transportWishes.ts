/** Settings for horse and wagon. */

import { NO_KEY } from '../../systems/settings/featureKeys';
import { isActive, modSettingsOf } from '../../systems/settings/modSettings';

const MOD = 'horseCartAndCargo';

export interface TransportWishes {
  /** Both stay where they are left. Otherwise they are always with the player. */
  readonly persistence: boolean;
  /** Shows the wagon behind a driving player. */
  readonly showWagon: boolean;
  /** Metres that a following horse keeps from the player. */
  readonly distance: number;
  readonly avoidsCombat: boolean;
  /** A following horse comes along on long journeys. */
  readonly travelsAlong: boolean;
  /** Metres from a door within which the wagon can be used from inside. */
  readonly reachFromInside: number;
  /** Extra key codes; a dash means none. */
  readonly mountKey: string;
  readonly summonKey: string;
}

export function horseCartSettings(): TransportWishes {
  const own = modSettingsOf(MOD);
  const isOn = isActive(MOD);
  // Keys of a mod that is off may belong to something else by now.
  const keyFor = (setting: string) => (isOn ? String(own[setting]) : NO_KEY);
  return {
    persistence: isOn && own['Persistence.PhysicalPersistence'] === true,
    showWagon: own['Presentation.ShowTrailingWagon'] === true,
    distance: Number(own['Following.HorseFollowDistance']),
    avoidsCombat: own['Following.AvoidCombat'] === true,
    travelsAlong: own['Following.FollowFastTravel'] === true,
    reachFromInside: Number(own['WagonAccess.InteriorAccessDistance']),
    mountKey: keyFor('Hotkeys.QuickMountDismount'),
    summonKey: keyFor('Hotkeys.SummonTransport'),
  };
}
