/** A bout in the arena: the opponent, its end, and the crowd's reaction. */

import { SOUND } from '../../../core/codes/sounds';
import { ITEM_WORLD_ARCHIVE } from '../../../core/codes/textures';
import { clamp } from '../../../core/maths/scalar';
import { crowdReaction } from '../../../rules/arena/crowd';
import { createFoe } from '../../../rules/foes/createFoe';
import type { Foe } from '../../../scenes/foes/foe';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Fights } from '../fights';
import { type ArenaHouse, OTHER_SIDE } from './arenaHouse';
import { throwFromStands } from './throwing';

/** Seconds after a bout until its opponent is removed. */
const CLEARED_AFTER_S = 12;
/** Change of the crowd's mood per bout, and of the player's popularity after a win or a loss. */
const MOOD_PER_BOUT = 0.2;
const [FAVOUR_FOR_WIN, FAVOUR_FOR_LOSS] = [0.25, -0.2];
/**
 * Chance that the crowd wants a beaten opponent spared. The player's popularity adds or subtracts as much.
 */
const MERCY_CHANCE = 0.5;

/** Seconds after which a sentenced player's bout is a draw. */
const DRAWN_AFTER_S = 240;

/** What only concerns sentenced players. Others may take their time, and ignore the crowd. */
interface Condemned {
  /** Called if the player ignores the crowd's verdict. */
  defied(): void;
  /** Called if nobody has won in time. */
  drawn(): void;
}

interface Bout {
  readonly foe: Foe;
  readonly ended: (won: boolean) => void;
  readonly condemned: Condemned | null;
  left: number;
}

/** A beaten opponent, until they are removed. */
interface Fallen extends Pick<Bout, 'foe' | 'condemned'> {
  /** What the crowd wants done with an opponent who has yielded. Null if it has no say. */
  verdict: 'spare' | 'kill' | null;
  left: number;
}

export class Sand {
  #bout: Bout | null = null;
  /** The opponent is loading. */
  #isLoading = false;
  #fallen: Fallen | null = null;
  /** 0 to 1. Rises with every bout. */
  #mood = 0;
  /** The player's popularity, -1 to 1. */
  #favour = 0;

  constructor(
    private readonly world: Uses<'body' | 'playAt' | 'player'>,
    private readonly fights: Fights,
    private readonly house: ArenaHouse,
  ) {}

  get busy(): boolean {
    return this.#bout !== null || this.#isLoading;
  }

  /** Starts a bout. Null if no opponent could be placed. `ended` receives whether the player won. */
  async begin(
    id: number,
    level: number,
    ended: Bout['ended'],
    condemned: Condemned | null = null,
  ): Promise<Foe | null> {
    const { stage, player } = this.fights;
    const { scene } = this.house;
    if (!stage || !scene) return null;
    this.#isLoading = true;
    try {
      await Promise.all([stage.prepare([id]), stage.stage.art.showArchives([ITEM_WORLD_ARCHIVE])]);
    } catch (error) {
      console.warn('[arena] the bout cannot begin:', error);
      return null;
    } finally {
      // Otherwise a picture that cannot be loaded would bar the way out for good.
      this.#isLoading = false;
    }
    if (stage.life.over) return null;
    const { position, yaw } = this.house.mark(scene, OTHER_SIDE);
    const foe = stage.add(createFoe(id, level, stage.random), { feet: position, yaw, owner: 'arena' });
    foe.ai.struckBy(player, 0, stage);
    this.#bout = { foe, ended, condemned, left: DRAWN_AFTER_S };
    this.world.playAt(SOUND.BellTower, this.world.body.eye, 0.8);
    return foe;
  }

  /** The player is beaten. */
  lose(): void {
    const foe = this.#bout?.foe;
    this.#end(false);
    if (foe) this.fights.stage?.remove(foe);
  }

  /** Whether the crowd wants the beaten player to live. */
  get pardons(): boolean {
    return (this.fights.stage?.random() ?? 0) < MERCY_CHANCE + this.#favour * MERCY_CHANCE;
  }

  #draw({ foe, condemned }: Bout): void {
    this.#bout = null;
    this.fights.stage?.remove(foe);
    condemned?.drawn();
  }

  #end(won: boolean): void {
    const bout = this.#bout;
    if (!bout) return;
    this.#bout = null;
    this.#fallen = { ...bout, verdict: won ? this.#thumbs(bout) : null, left: CLEARED_AFTER_S };
    this.#mood = Math.min(1, this.#mood + MOOD_PER_BOUT);
    this.#favour = clamp(this.#favour + (won ? FAVOUR_FOR_WIN : FAVOUR_FOR_LOSS), -1, 1);
    this.#throw(bout.foe.entity.name);
    bout.ended(won);
  }

  /** The crowd's verdict on an opponent who has yielded to a sentenced player. */
  #thumbs({ foe, condemned }: Bout): Fallen['verdict'] {
    if (!condemned || foe.dead) return null;
    const lives = this.pardons;
    hudText(t(lives ? 'arena.pit.thumbsUp' : 'arena.pit.thumbsDown', { sex: foe.entity.gender }));
    return lives ? 'spare' : 'kill';
  }

  /** The player has killed or spared the opponent, or let the time pass. */
  #settle(fallen: Fallen): void {
    const { foe, verdict, condemned } = fallen;
    fallen.verdict = null;
    if (!verdict) return;
    const who = { sex: foe.entity.gender };
    if (foe.dead) {
      if (verdict === 'kill') hudText(t('arena.pit.obeyed', who));
      else condemned?.defied();
    } else if (verdict === 'spare') hudText(t('arena.pit.spared', who));
    else {
      hudText(t('arena.pit.stolen', who));
      // Not a kill of the player's. The body is seen for a while.
      this.fights.stage?.kill(foe, foe.ai);
      fallen.left = CLEARED_AFTER_S;
    }
  }

  /** Flowers if the crowd likes the player, otherwise rubbish. */
  #throw(foe: string): void {
    const { stage } = this.fights;
    if (!stage) return;
    const you = this.world.player.name;
    const crowd = { mood: this.#mood, favour: { [you]: this.#favour } };
    throwFromStands(stage, this.world.body.pos, crowdReaction(crowd, [you], [foe]));
  }

  update(seconds: number): void {
    const bout = this.#bout;
    if (bout && (bout.foe.dead || bout.foe.yielded)) this.#end(true);
    else if (bout?.condemned) {
      bout.left -= seconds;
      if (bout.left <= 0) this.#draw(bout);
    }
    const fallen = this.#fallen;
    if (!fallen) return;
    fallen.left -= seconds;
    const { foe } = fallen;
    if (foe.dead || foe.stance === 'leaves' || fallen.left <= 0) this.#settle(fallen);
    if (fallen.left > 0) return;
    this.#fallen = null;
    this.fights.stage?.remove(foe);
  }

  /** Called when the player has left the arena. */
  leave(): void {
    this.#bout = null;
    this.#fallen = null;
  }
}
