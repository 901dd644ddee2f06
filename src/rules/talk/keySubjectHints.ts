/** The way to a building that the player asks about: described, or marked on the map. */

import type { RandomSource } from '../../core/random';
import { engineText, t } from '../../text/textManager';

export interface QuestionItem {
  readonly questID: number;
  readonly key: string;
}

export interface QuestPlace {
  questPlaceResourceHintTypeReceived: 'None' | 'ReceivedDirectionalHints' | 'LocationWasMarkedOnMap';
}

export interface HintDeps {
  readonly isPlayerInside?: () => boolean;
  readonly buildingCompassDirection?: (buildingKey: number) => string | null;
  /** The place that a quest topic refers to. */
  readonly questPlace?: (item: QuestionItem) => QuestPlace | null;
  readonly markOnMap?: (buildingKey: number) => void;
  readonly random?: RandomSource;
}

const MARKED_SHARE = 0.35;
const NO_QUESTION: QuestionItem = { questID: 0, key: '' };

export class KeySubjectHints {
  currentKeySubjectBuildingKey = 0;
  currentQuestionListItem: QuestionItem | null = null;

  constructor(readonly deps: HintDeps = {}) {}

  _resourceInfo(item: QuestionItem | null): QuestPlace | null {
    return this.deps.questPlace?.(item ?? NO_QUESTION) ?? null;
  }

  getKeySubjectBuildingHint(): string {
    const draw = (this.deps.random ?? Math.random)();
    const usable = this.currentKeySubjectBuildingKey > 0;
    if (this.deps.isPlayerInside?.() || !usable) return this.getKeySubjectBuildingDirection();
    const place = this._resourceInfo(this.currentQuestionListItem);
    return place || draw <= MARKED_SHARE
      ? this.getKeySubjectBuildingOnMap(place)
      : this.getKeySubjectBuildingDirection();
  }

  getKeySubjectBuildingDirection(): string {
    const direction = this.getKeySubjectLocationCompassDirection();
    return engineText('buildingDirection', t('talk.way.direction', { direction }), direction);
  }

  getKeySubjectBuildingOnMap(place: QuestPlace | null): string {
    if (place) place.questPlaceResourceHintTypeReceived = 'LocationWasMarkedOnMap';
    this.deps.markOnMap?.(this.currentKeySubjectBuildingKey);
    return engineText('buildingMarked', t('talk.way.marked'));
  }

  getKeySubjectLocationCompassDirection(): string {
    const place = this._resourceInfo(this.currentQuestionListItem);
    if (place && place.questPlaceResourceHintTypeReceived !== 'LocationWasMarkedOnMap') {
      place.questPlaceResourceHintTypeReceived = 'ReceivedDirectionalHints';
    }
    return (
      this.deps.buildingCompassDirection?.(this.currentKeySubjectBuildingKey) ??
      engineText('resolvingError', t('talk.way.unknown'))
    );
  }
}
