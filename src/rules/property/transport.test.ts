/*
 * Drives one horse and wagon record through parking, hitching, stabling and release, and checks
 * which fields each step changes or keeps. The functions change the record in place, so within a
 * test each expectation builds on the calls before it. Tables then cover the functions that only
 * read a view, and a damaged save shows the fallback to defaults.
 */
import { describe, expect, it } from 'vitest';
import { readSaved } from '../../core/schema';
import {
  comesAlong,
  command,
  deploy,
  freeHorse,
  freshTransport,
  type HorseView,
  horseWhereabouts,
  leaveHorse,
  stable,
  TRANSPORT,
} from './transport';

describe('horse and wagon', () => {
  it('stay where they were left: a hitched horse is with the wagon, a loose one has its own position', () => {
    // Both stable flags start set to show which call clears which: leaveHorse clears only the
    // horse's, and the wagon's stays until deploy.
    const record = { ...freshTransport(), Version: 3, WagonStabled: true, HorseStabled: true };
    leaveHorse(record, 40, 50, Math.PI / 2);
    expect([record.HorseWorldX, Math.round(record.HorseHeadingX), record.HorseStabled]).toEqual([
      40,
      1,
      false,
    ]);
    // A loose horse stands alone, so deploy keeps its 40; the hitched one below has its position
    // reset to 0.
    deploy(record, 7, 8, Math.PI, 'LooseStationary');
    expect([record.HorseWorldX, record.WagonStabled, Math.round(record.HeadingZ)]).toEqual([40, false, -1]);
    deploy(record, 7, 8, 0, 'HitchedToWagon');
    expect([record.HorseWorldX, record.HorseHeadingZ, record.Version]).toEqual([0, 1, 7]);
    // WithPlayer is the one mode for which deploy leaves HorseStabled as it was.
    const stabled = { ...freshTransport(), HorseStabled: true };
    deploy(stabled, 1, 1, 0, 'WithPlayer');
    expect(stabled.HorseStabled).toBe(true);
  });

  it('are separated at a stable if the wagon is elsewhere, and go in together if it is in front', () => {
    const record = freshTransport();
    deploy(record, 70, 80, 0, 'HitchedToWagon');
    // With a hitched horse the order sets Mode to FollowingPlayer; stable then frees the horse
    // first, which turns Mode back to Deployed, so the wagon stays at 70.
    command(record, true);
    stable(record, 5, 6, false);
    expect(record).toMatchObject({ Mode: 'Deployed', WorldX: 70, HorseWorldX: 5, HorseMode: 'WithPlayer' });
    expect([record.HorseStabled, record.WagonStabled]).toEqual([true, false]);
    stable(record, 5, 6, true);
    expect([record.Mode, record.WagonStabled]).toEqual(['FollowingPlayer', true]);
    freeHorse(record);
    expect(record).toMatchObject({ HorseWorldX: 0, HorseStabled: false, WagonStabled: false });
  });

  // The values after each view are isInReach, follows and the expected result. Riding or driving
  // skips the follow setting, but not the reach.
  it.each([
    ['is ridden', { transport: 'Horse', horseMode: 'LooseStationary' }, true, false, true],
    ['pulls the wagon that the player drives', { transport: 'Cart' }, true, false, true],
    ['follows', { horseMode: 'FollowingPlayer' }, true, true, true],
    ['follows, but a setting says that it waits', { horseMode: 'FollowingPlayer' }, true, false, false],
    ['was told to wait beside the player', { horseMode: 'LooseStationary' }, true, true, false],
    ['is far away', { horseMode: 'FollowingPlayer' }, false, true, false],
    ['is in a stable', { horseMode: 'WithPlayer', horseStabled: true }, true, true, false],
  ] as const)('on a long journey, a horse that %s', (_, view, isInReach, follows, comes) => {
    const owned = { persistence: true, hasHorse: true, transport: 'Foot', ...view } as const;
    expect(comesAlong(owned, isInReach, follows)).toBe(comes);
  });

  it('return to their owner if the save is damaged', () => {
    // Each bad field falls back alone: null becomes 0 and the unknown mode WithPlayer, while the
    // valid 9 survives.
    expect(readSaved(TRANSPORT, { WorldX: null, HorseMode: 'Flying', WorldZ: 9 }, [])).toEqual({
      ...freshTransport(),
      WorldZ: 9,
    });
  });

  const at = { persistence: true, hasHorse: true, transport: 'Foot' } as const;
  // Order of the checks matters: persistence and riding come before the horse's mode, and the
  // stable flag counts last, so a following horse is 'with' even when flagged as stabled.
  it.each<[HorseView | null, string]>([
    [null, 'with'],
    [{ ...at, horseMode: 'LooseStationary' }, 'waiting'],
    [{ ...at, horseMode: 'LooseStationary', persistence: false }, 'with'],
    [{ ...at, horseMode: 'LooseStationary', transport: 'Horse' }, 'with'],
    [{ ...at, horseMode: 'FollowingPlayer', horseStabled: true }, 'with'],
    [{ ...at, horseMode: 'WithPlayer', horseStabled: true }, 'stabled'],
    [{ ...at, horseMode: 'HitchedToWagon', wagonMode: 'FollowingPlayer' }, 'with'],
    [{ ...at, horseMode: 'HitchedToWagon', wagonMode: 'Deployed' }, 'waiting'],
  ])('%j: the horse is %s', (view, where) => expect(horseWhereabouts(view)).toBe(where));
});
