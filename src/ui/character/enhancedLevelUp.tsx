/** Level-up: the gains, and points to spend on attributes. */

import { useSignal } from '@preact/signals';
import { useMemo } from 'preact/hooks';
import { derivedValues } from '../../rules/character/derivedValues';
import {
  hasPointsToSpend,
  type LevelUp,
  lowerAttribute,
  nextLevel,
  raiseAttribute,
  spendLevelPoints,
} from '../../rules/character/levelling';
import { ATTRIBUTES, type Entity } from '../../rules/entity';
import { switches } from '../../rules/switches';
import { Button } from '../parts/button';
import { StepRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { attributeName } from './characterWords';
import { DerivedFigures } from './derivedFigures';
import { PointsLeft } from './pointsLeft';
import { statFeedback } from './statFeedback';
import './character.css';

interface LevelUpProps {
  readonly entity: Entity;
  /**
   * Null if no new level was started; the window then only offers the points still left and shows
   * no health note.
   */
  readonly brought: LevelUp | null;
  close(): void;
}

/**
 * Works directly on `entity`: each step changes its attributes at once, and closing the window
 * takes nothing back.
 */
function LevelUpWindow({ entity, brought, close }: LevelUpProps) {
  const redraw = useSignal(0);
  // Reading the signal subscribes this component to it. Without the read, raising the counter
  // would not draw the changed entity again.
  void redraw.value;
  // A copy of the attributes as they were on opening. It depends on the entity object alone, so
  // raising an attribute does not renew it. An attribute that began at 50 and now stands at 52 is
  // shown as raised, and 50 is passed as the floor when it is lowered.
  const before = useMemo(() => ({ ...entity.attributes }), [entity]);
  const left = entity.levelRollUp ?? 0;
  // Decides which of the two footer buttons works: spending the rest while points are left, going
  // on once there are none.
  const spent = !hasPointsToSpend(entity);
  return (
    <Window
      title={t('sheet.level', { level: entity.level })}
      size="large"
      // Unspent points stay available on the character sheet.
      onClose={close}
      footer={
        <>
          <Button
            disabled={spent}
            onPress={() => {
              spendLevelPoints(entity);
              redraw.value++;
            }}
          >
            {t('chargen.spendRest')}
          </Button>
          <Button main disabled={!spent} onPress={close}>
            {t('chargen.goOn')}
          </Button>
        </>
      }
    >
      <div class="points">
        <div class="left">
          {ATTRIBUTES.map((attribute) => {
            // The value as drawn. The step handler below keeps it to compare with the value after
            // the step.
            const value = entity.attributes[attribute];
            return (
              <div
                key={attribute}
                class="stat-row"
                data-stat={attribute}
                onFocusIn={({ currentTarget }) => statFeedback(currentTarget, 'pick')}
              >
                <StepRow
                  label={attributeName(attribute)}
                  note={t(`sheet.does.${attribute}`)}
                  value={value > before[attribute] ? <b class="more">{value}</b> : value}
                  text={String(value)}
                  onStep={(by) => {
                    // Raising needs no limit from here, but lowering is given the value on
                    // opening, so that only points from this window can be taken back.
                    if (by > 0) raiseAttribute(entity, attribute);
                    else lowerAttribute(entity, attribute, before[attribute]);
                    const row = document.querySelector<HTMLElement>(`[data-stat=${attribute}]`);
                    // An unchanged value means the step was refused. From 50, a step up that
                    // leaves 50 gives `no`, and one that reaches 51 gives `up`.
                    statFeedback(row, entity.attributes[attribute] === value ? 'no' : by > 0 ? 'up' : 'down');
                    redraw.value++;
                  }}
                />
              </div>
            );
          })}
        </div>
        <div class="about">
          <PointsLeft
            n={left}
            {...(brought && { note: t('sheet.levelHealth', { points: brought.health }) })}
          />
          {entity.levelingSystem === 'ulmenreach' && (
            <p class="plain">
              {t('sheet.levelRule', { n: switches.growth.attributes, luck: switches.growth.luckCost })}
            </p>
          )}
          <DerivedFigures values={derivedValues(entity.attributes, entity.career)} />
        </div>
      </div>
    </Window>
  );
}

/** Spends the points left from the last level-up, otherwise starts the pending one. */
export function mountEnhancedLevelUp(entity: Entity, onClose?: () => void): () => void {
  // Runs before the window exists, so the first drawing already shows the new level and its
  // points. The sound belongs to a level that was really started, but the window opens either way.
  const brought = nextLevel(entity, Math.random);
  if (brought) playUiSound('LevelUpChoir');
  return showWindow((close) => <LevelUpWindow entity={entity} brought={brought} close={close} />, onClose);
}
