/** Windows for card tables, houses, stables and boats, in the middle of play. */

import { Emitter } from '../../core/emitter';
import { seededRandom } from '../../core/random';
import type { Person } from '../../life/towns/resident';
import { TableSeat } from '../../net/relay/tableSeat';
import { freshArenaProgress, nextBout } from '../../rules/arena/ladder';
import { CardTable } from '../../rules/cards/cardTable';
import { autoFill, OWN_ARMY } from '../../rules/cards/gambit/army';
import { dealBattle, playAction } from '../../rules/cards/gambit/battle';
import { DECKS } from '../../rules/cards/nimbrel/cardSet';
import { CardCollection } from '../../rules/cards/nimbrel/collection';
import { beginReveal, dealNimbrel, revealNext } from '../../rules/cards/nimbrel/game';
import { layNpcCards } from '../../rules/cards/nimbrel/regular';
import type { Referee, TableGame } from '../../rules/cards/online/game';
import { beginGame } from '../../rules/cards/online/referee';
import { cardPlayerOf } from '../../rules/cards/regulars';
import type { Entity } from '../../rules/entity';
import { makeByName } from '../../rules/items/makeItem';
import { FURNISHINGS } from '../../rules/property/furnishings';
import { mountArenaWindow } from '../../ui/arena/arenaWindow';
import { BattleBoard } from '../../ui/cards/battleBoard';
import { showCardTable } from '../../ui/cards/cardTableWindow';
import { Felt, Moves } from '../../ui/cards/felt';
import { showGambitGuide } from '../../ui/cards/gambitGuide';
import { GambitSetup } from '../../ui/cards/gambitSetup';
import { showGambit } from '../../ui/cards/gambitWindow';
import { NimbrelBoard } from '../../ui/cards/nimbrelBoard';
import type { Opponent } from '../../ui/cards/opponent';
import { PersonFace } from '../../ui/cards/personFace';
import { showPlayersTable } from '../../ui/cards/playersTable';
import { showDecorPanel } from '../../ui/home/decorPanel';
import { showSaddlePanel } from '../../ui/home/saddlePanel';
import { showQuickWheel } from '../../ui/hud/quickWheel';
import { askAmount } from '../../ui/inventory/askAmount';
import { Window } from '../../ui/parts/window';
import { showWindow } from '../../ui/parts/windowStack';
import { showSeaChart } from '../../ui/sea/seaChart';

const regular: Opponent = {
  ...cardPlayerOf(4),
  ...({ name: 'Lysbert Northham', gender: 'male', race: 'breton', look: 'innkeeperMan', coat: 0 } as Person),
  deck: DECKS[0]!.cards,
  hasPaidCard: () => false,
  payCard: () => {},
  purse: () => 90,
  settle: () => {},
};
const regulars = [regular, { ...regular, name: 'Wilard Woodham', points: 40 }];
const nothing = () => {};

class LabTable extends GambitSetup {
  gold = () => 90;
  lay = nothing;
}

/** A game of two others, as the relay shows it to spectators. */
function watch(game: TableGame, referee: Referee): void {
  const { due } = referee;
  const view = referee.view(null);
  const seats = ['Ulfgar', 'Brisienna'].map((name, crown) => ({
    ...{ id: name, name, ready: true, gold: 25, forCard: false, ranked: false, crown, away: false },
  }));
  const changed = new Emitter();
  showPlayersTable(
    {
      game,
      changed,
      state: { table: `${game}:1:1`, seats, you: null, playing: true, due, left: 40, view, end: null },
      ...{ refusal: null, gold: 90, staking: false, collection: new CardCollection() },
      seat: new TableSeat(
        { table: `${game}:1:1`, vouch: async () => ({ ok: false }), send: () => true },
        () => changed.emit(),
      ),
      lookOf: () => null,
      ...{
        sit: nothing,
        ready: nothing,
        unready: nothing,
        giveUp: nothing,
        act: nothing,
        toggleBoard: nothing,
      },
    },
    nothing,
  );
}

const table = (gold: number) => {
  const players = ['Ysolde', regular.name, 'Wilard Woodham'].map((name, at) => ({
    name,
    regular: at === 0 ? null : cardPlayerOf(4),
    stack: gold,
    said: null,
  }));
  return new CardTable(players, 2, seededRandom(3), nothing);
};

export const TABLE_WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  tables: () =>
    showCardTable({
      gambit: () => new LabTable(regulars),
      withOthers: nothing,
      playersAt: (game) => (game === 'holdem' ? ['Ulfgar'] : []),
      playersHere: () => ['Ulfgar'],
      you: 'Ysolde',
      forGold: true,
      gold: () => 90,
      offers: () => [{ bigBlind: 2, with: [regular.name], least: 40, cost: 90 }],
      sit: () => ({ table: table(90), faces: [regular, regular] }),
      company: [regular],
      collection: new CardCollection(),
    }),
  holdem: () => {
    const { hand, players } = table(90);
    showWindow((close) => (
      <Window title="Hold'em" size="large" onClose={close}>
        <Felt hand={hand} players={players} chips={false} faces={[<PersonFace person={regular} />, null]}>
          <Moves hand={hand} play={nothing} />
        </Felt>
      </Window>
    ));
  },
  nimbrelBoard: () => {
    const decks = [DECKS[0]!.cards, DECKS[1]!.cards] as const;
    const random = seededRandom(2);
    const game = dealNimbrel(decks, random);
    // The third turn, with some cards on the table.
    while (game.turn < 4) {
      for (const side of [0, 1] as const) layNpcCards(game, side, 0, random);
      for (beginReveal(game); game.revealing; ) revealNext(game);
    }
    showWindow((close) => (
      <Window title="Nimbrel Hand" size="large" onClose={close}>
        <NimbrelBoard
          {...{ game, after: null }}
          face={<PersonFace person={regular} />}
          you="Ysolde"
          foe={regular.name}
          waits={false}
          committed={false}
          end={nothing}
        />
      </Window>
    ));
  },
  battle: () => {
    const random = seededRandom(6);
    const army = () => autoFill([], OWN_ARMY.points, random);
    const battle = dealBattle([army(), army()], [2, 2], random);
    const play = (action: Parameters<typeof playAction>[1]) => playAction(battle, action, random);
    showWindow((close) => (
      <Window title="The army game" size="large" onClose={close}>
        <BattleBoard
          battle={battle}
          names={['Ysolde', regular.name]}
          play={play}
          end={null}
          stake={20}
          giveUp={nothing}
          after={null}
        />
      </Window>
    ));
  },
  gambit: () => showGambit(new LabTable(regulars), 'Ysolde', nothing, nothing),
  watchHoldem: () => watch('holdem', beginGame('holdem', [[], []], 25, seededRandom(3))),
  watchNimbrel: () => {
    const game = beginGame('nimbrel', [DECKS[0]!.cards, DECKS[1]!.cards], 25, seededRandom(4));
    for (let turn = 0; turn < 2; turn++)
      for (const seat of [0, 1])
        game.act(seat, {
          lays: [
            [0, 0],
            [1, 1],
          ],
        });
    game.act(0, { lays: [[0, 2]] });
    watch('nimbrel', game);
  },
  watchBattle: () => {
    const army = autoFill([], OWN_ARMY.points, seededRandom(2));
    watch('gambit', beginGame('gambit', [army, army], 25, seededRandom(4)));
  },
  guide: () => void showGambitGuide(),
  arena: () => {
    const progress = freshArenaProgress();
    const champions = ['Ulfgar', 'Brisienna', 'Wilard Woodham'];
    const others = Promise.resolve([]);
    const board = { progress, bout: nextBout(progress), foe: 'Orc', champions, you: 'Ysolde', gold: 90 };
    mountArenaWindow({ ...board, others, fight: nothing, watch: nothing });
  },
  house: ({ items }) =>
    void showDecorPanel({
      title: 'The Crooked House',
      gold: () => 90,
      chosen: null,
      offers: () =>
        FURNISHINGS.filter((piece) => piece.picture)
          .slice(0, 12)
          .map((piece, at) => ({
            piece,
            name: piece.key,
            price: 12 * at,
            kept: at % 3,
            size: 1,
            mesh: null,
            use: null,
          })),
      take: () => null,
      things: () => items.slice(0, 5),
      layOut: nothing,
      arrange: nothing,
      putAllAway: nothing,
      bare: false,
      ground: 'room',
      emptyHouse: nothing,
      uses: { pieces: 4, lights: 1, storage: 1 },
      brew: null,
      style: {},
      paint: () => null,
      rent: 4,
      rentHeld: 8,
      taken: () => 0.5,
      letRoom: nothing,
      collect: nothing,
    }),
  saddle: () =>
    void showSaddlePanel({
      gifts: { speed: 50, stamina: 61, endurance: 44, strength: 52 },
      breath: 0.7,
      bond: 30,
      notes: ['She is hungry.'],
      deeds: [
        { label: 'Mount', act: nothing },
        { label: 'Feed her', note: 'An apple', act: nothing },
      ],
    }),
  chart: () => {
    const reach = 8;
    const depths = new Float32Array((reach * 2 + 1) ** 2).map((_, cell) => (cell % 17 < 5 ? 0 : cell % 90));
    showSeaChart(
      {
        text: 'Two miles off Ravenfield, the wind in your back.',
        at: [100.5, 100.5],
        heading: 1,
        wind: { yaw: 1, speed: 4 },
        reach,
        depths,
        marks: [{ at: [97, 98], kind: 'port', name: 'Ravenfield' }],
        voyages: [
          [
            [100.5, 100.5],
            [102, 103],
          ],
        ],
        widths: { mark: 2, outline: 1, own: 2 },
        misses: 1,
        backdrop: 40,
      },
      nothing,
    );
  },
  wheel: () => {
    const thing = makeByName('Iron:Dagger');
    const slots = [0, 1, 2].map((slot) => ({
      slot,
      key: String(slot + 1),
      thing,
      name: 'Dagger',
      left: null,
      on: false,
      faint: false,
    }));
    showQuickWheel(slots, nothing);
  },
  amount: () => void askAmount('Arrows', 40, nothing, { deed: 'Drop' }),
};
