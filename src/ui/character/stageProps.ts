import type { CharacterCreation, Hit } from '../../rules/character/chargen';

/** What every stage of character creation is handed: the state to show, and where its choices go. */
export interface StageProps {
  readonly creation: CharacterCreation;
  readonly send: (...hits: Hit[]) => void;
}
