import type { CharacterCreation, Hit } from '../../rules/character/chargen';

/** Props of every creation stage: the state, and where choices are sent. */
export interface StageProps {
  readonly creation: CharacterCreation;
  readonly send: (...hits: Hit[]) => void;
}
