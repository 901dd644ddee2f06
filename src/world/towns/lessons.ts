/** Training by guilds: single lessons, and courses of several days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { skillName } from '../../rules/character/skills';
import type { Skill } from '../../rules/entity';
import {
  COURSE_DAYS,
  coursePrice,
  hasCourse,
  hoursToNextLesson,
  lessonTerms,
  takeCourse,
  train,
  trainingPrice,
} from '../../rules/shops/services';
import { isModSwitchOn } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { Service } from '../../ui/trade/serviceList';
import type { PlayerLife } from '../character/playerLife';
import { hoursRefusal } from '../travel/journeyTime';
import type { Uses } from '../uses';
import type { TownLedger } from './townLedger';

/**
 * Read each time a list is built, so a change of the switch shows in the next list.
 */
const givesCourses = () => isModSwitchOn('roleplayRealism', 'RefinedTraining.intensiveTraining');

/** Lessons and courses for those of `skills` that can still be trained at this quality. */
export function lessonsIn(
  world: Uses<'clock' | 'combat' | 'doors' | 'player'>,
  life: PlayerLife,
  ledger: TownLedger,
  skills: readonly Skill[],
  quality: number,
): readonly Service[] {
  const { player, clock } = world;
  // Shared end of both purchases, run only once payment and rules have let the pupil through. The
  // clock moves first, so `lastLesson` holds the end of the training and the wait for the next
  // lesson counts from there. A course sets it too, and so delays single lessons.
  const learnt = (skill: Skill, minutes: number, isCourse: boolean) => {
    clock.advance(minutes);
    ledger.lastLesson = clock.ownMinutes;
    // Food and a bed are included in a course.
    life.catchUp(isCourse ? { atInns: true } : undefined);
    return t('serve.trained', { skill: skillName(skill) });
  };
  return skills.flatMap((skill): Service[] => {
    const known = player.skills[skill];
    const { hours, ceiling } = lessonTerms(known, quality);
    // An empty array makes `flatMap` drop the skill, also when it stands exactly at the ceiling.
    if (known >= ceiling) return [];
    const lesson: Service = {
      label: `${skillName(skill)} (${known})`,
      note: t('serve.lesson', { n: hours }),
      price: trainingPrice(player, skill, quality),
      // Hours are checked before `train`, so a refusal for the time of day leaves the player as
      // they were. Label, price and length date from the building of the list, but the clock and
      // `lastLesson` are read at purchase.
      buy: () => {
        const busy = hoursRefusal(world);
        if (busy !== null) return busy;
        const refusal = train(player, skill, clock.ownMinutes, ledger.lastLesson, quality);
        // Still measured from the previous lesson, because `learnt` has not run yet. Used only in
        // the text of a refusal.
        const n = hoursToNextLesson(clock.ownMinutes, ledger.lastLesson);
        return refusal ? t(`serve.train.${refusal}`, { n }) : learnt(skill, hours * 60, false);
      },
    };
    const course: Service = {
      label: lesson.label,
      note: t('serve.course', { n: COURSE_DAYS }),
      price: coursePrice(player, skill, quality),
      // Null from `hoursRefusal` lets the purchase go on. `takeCourse` gets no `lastLesson`, so a
      // recent lesson does not hold up a course; if it declines, no time passes.
      buy: () =>
        hoursRefusal(world) ??
        (takeCourse(player, skill, quality) ? learnt(skill, COURSE_DAYS * MINUTES_PER_DAY, true) : null),
    };
    return givesCourses() && hasCourse(player, skill, quality) ? [lesson, course] : [lesson];
  });
}
