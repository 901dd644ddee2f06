/** Creates the events between the towns. Some of them use each other. */

import type { SaveSection } from '../../core/saveSection';
import type { PlayerLife } from '../character/playerLife';
import type { Supplies } from '../crafts/boards';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { Barks } from './barks';
import { Bounties } from './bounties';
import { Breach } from './breach';
import { CagedPeople } from './captives';
import { sendDivers } from './dives';
import { HideoutCamps } from './hideoutCamps';
import { LandSites } from './landSites';
import type { OpenFires } from './openFires';
import { Raids } from './raids';
import { Squads } from './squads';
import { Vengeance } from './vengeance';
import { Wayfarers } from './wayfarers';

export interface WorldEvents {
  readonly sections: readonly SaveSection[];
  readonly camps: HideoutCamps;
  readonly raids: Raids;
  readonly breach: Breach;
  end(): void;
}

export function beginWorldEvents(
  world: WorldRuntime,
  fights: Fights,
  life: PlayerLife,
  fires: OpenFires,
  supplies: Supplies,
): WorldEvents {
  const sites = new LandSites(world.data);
  const camps = new HideoutCamps(world, fights, sites, supplies, fires);
  const raids = new Raids(world, fights, fires, supplies);
  const breach = new Breach(world, fights, sites, fires);
  const stopDivers = sendDivers(world, fights, camps);
  const voices = [new Barks(world, fights), new Squads(world, fights, camps), new CagedPeople(world, camps)];
  const all = [
    camps,
    new Bounties(world, camps, sites),
    new Wayfarers(world, fights, life, camps, fires),
    new Vengeance(world, fights, camps),
    breach,
    raids,
  ];
  return {
    camps,
    raids,
    breach,
    sections: all.map(({ section }) => section),
    end: () => {
      for (const event of all) event.end();
      for (const voice of voices) voice.end();
      stopDivers();
    },
  };
}
