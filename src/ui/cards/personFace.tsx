/** The portrait of somebody who plays at the table. */

import { type Person, portraitOf } from '../../life/towns/resident';
import { Picture } from '../parts/picture';

export const PersonFace = ({ person }: { readonly person: Person }) => (
  <Picture class="face" layers={[portraitOf(person)]} />
);
