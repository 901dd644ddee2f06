/** The portrait of somebody who plays at the table. */

import { PERSON_LOOKS } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import type { Person } from '../../life/towns/resident';
import { Picture } from '../parts/picture';

export const PersonFace = ({ person: { look, coat } }: { readonly person: Person }) => (
  <Picture class="face" layers={[{ archive: PORTRAITS_ARCHIVE, record: PERSON_LOOKS.indexOf(look), coat }]} />
);
