/** Changes how windows look, for both pages that show them: globals of the page. */

import { setPref } from '../../systems/settings/uiPrefs';
import { speak } from './madeUpWords';

export const looks = {
  speak,
  wear: (skin: 'enhanced' | 'classic'): void => setPref('skin', skin),
  enlarge: (letters: number): void => setPref('textSize', letters),
};
