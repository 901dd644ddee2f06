/** A card of Nimbrel Hand: its creature, its cost in a drop and its power on a shield. */

import { cardName, nimbrelCard } from '../../rules/cards/nimbrel/cardSet';
import { Picture } from '../parts/picture';
import './creatureCard.css';

export const CardPicture = ({ id }: { readonly id: string }) => {
  const { picture } = nimbrelCard(id);
  return picture && <Picture layers={[picture]} />;
};

/** What is on the face of a card. The owner makes the button around it. */
export function CardFace({ id, cost }: { readonly id: string; readonly cost: number }) {
  const { kind, power } = nimbrelCard(id);
  return (
    <>
      <CardPicture id={id} />
      <span class="cost">
        <b>{cost}</b>
      </span>
      {kind === 'unit' && <span class="power">{power}</span>}
      <span class="name">{cardName(id)}</span>
    </>
  );
}
