/** How the player wants horse and wagon to behave, read anew whenever it counts. */

import { modEnabled, modSettingsOf } from '../../systems/settings/modSettings';

const MOD = 'horseCartAndCargo';

export interface TransportWishes {
  /** Both stay in the land where they are left; else they are always with their owner. */
  readonly persistence: boolean;
  /** The wagon is seen behind whoever drives it. */
  readonly showWagon: boolean;
  /** Metres that a horse keeps behind its owner. */
  readonly distance: number;
  readonly avoidsCombat: boolean;
  /** Whoever comes along does so on long journeys, too. */
  readonly travelsAlong: boolean;
  /** Metres from a door within which one reaches the wagon from inside. */
  readonly reachFromInside: number;
  /** Keys of their own; a dash for none. */
  readonly mountKey: string;
  readonly summonKey: string;
}

export function horseCartSettings(): TransportWishes {
  const own = modSettingsOf(MOD);
  return {
    persistence: modEnabled(MOD) && own['Persistence.PhysicalPersistence'] === true,
    showWagon: own['Presentation.ShowTrailingWagon'] === true,
    distance: Number(own['Following.HorseFollowDistance']),
    avoidsCombat: own['Following.AvoidCombat'] === true,
    travelsAlong: own['Following.FollowFastTravel'] === true,
    reachFromInside: Number(own['WagonAccess.InteriorAccessDistance']),
    mountKey: String(own['Hotkeys.QuickMountDismount']),
    summonKey: String(own['Hotkeys.SummonTransport']),
  };
}
