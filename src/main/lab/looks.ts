/** Changes how windows look, for both pages that show them: globals of the page. */

import { switchLocale } from '../../systems/language/language';
import { setPref } from '../../systems/settings/uiPrefs';

export const looks = {
  speak: switchLocale,
  wear: (skin: 'enhanced' | 'classic'): void => setPref('skin', skin),
  enlarge: (letters: number): void => setPref('textSize', letters),
};
