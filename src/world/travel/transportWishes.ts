/** Settings for horse and wagon. */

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
  return {
    persistence: isActive(MOD) && own['Persistence.PhysicalPersistence'] === true,
    showWagon: own['Presentation.ShowTrailingWagon'] === true,
    distance: Number(own['Following.HorseFollowDistance']),
    avoidsCombat: own['Following.AvoidCombat'] === true,
    travelsAlong: own['Following.FollowFastTravel'] === true,
    reachFromInside: Number(own['WagonAccess.InteriorAccessDistance']),
    mountKey: String(own['Hotkeys.QuickMountDismount']),
    summonKey: String(own['Hotkeys.SummonTransport']),
  };
}
