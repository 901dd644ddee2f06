/** In a shop without a keeper, a talking lamp on the counter sells the goods. */

import { LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { accountClient } from '../../net/account/accountClient';
import { USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import { talkRefusal } from '../character/refusals';
import type { Uses } from '../uses';
import type { TownServices } from './townServices';

/** Records of lamps that can stand on a counter. */
const ON_COUNTERS: readonly number[] = [0, 9];
/**
 * Each conversation needs two texts, so `lamp.line.0a` to `lamp.line.3b` must exist.
 */
const CONVERSATIONS = 4;

/** Only in the shared world: speaking to a lamp earns a title for the account. */
async function earnTitle(): Promise<void> {
  const answer = await accountClient.ask('lamp');
  // Failures with other codes than the two below pass without a message.
  if (answer.ok) {
    if (answer['isNew'] === true) hudText(t('lamp.granted'));
  } else if (answer.code === 'guest') hudText(t('lamp.guest'));
  else if (answer.code === 'auth') hudText(t('lamp.signin'));
}

export function lightLamps(
  world: Uses<'controller' | 'player' | 'sharesLand'>,
  services: TownServices,
): () => void {
  const { controller } = world;
  let visits = 0;
  return controller.entered.on(({ site, stage }) => {
    const { inner } = controller;
    // The function that opens the trade, or nothing if the shop is not left unattended.
    const trade = site && services.unattended(site);
    if (!inner || !trade) return;
    // Worked out anew for each name and each use, because a keeper may come in or leave while the
    // player is inside.
    const isAlone = () => ![...inner.people].some(({ who }) => who?.work === site.key);
    const lamp = [...inner.flats()].find(
      ({ what }) => what.archive === LIGHTS_ARCHIVE && ON_COUNTERS.includes(what.record),
    );
    if (!lamp) return;
    const speak = async () => {
      const refusal = talkRefusal(world.player);
      if (refusal) {
        hudText(refusal);
        return;
      }
      // Counted across all shops, and only when the player is able to talk. The fifth visit has 4
      // % 4 = 0 and starts again with the first conversation.
      const line = visits++ % CONVERSATIONS;
      const text = [t(`lamp.line.${line}a`), t(`lamp.line.${line}b`)];
      const buttons = [t('lamp.trade'), t('lamp.leave')];
      const chosen = await messageBox(text, { title: t('lamp.name'), buttons });
      if (chosen === 0) trade();
      // Comes after the message box, whichever button was chosen, so leaving without a trade earns
      // the title too. Outside the shared world, the hint appears only if the player did not
      // trade.
      if (world.sharesLand) await earnTitle();
      else if (chosen !== 0) hudText(t('lamp.offline'));
    };
    // The lamp itself is just a picture. This invisible thing at a copy of its position makes it
    // usable, without blocking the way.
    stage.things.add({
      kind: 'thing',
      position: [...lamp.position],
      radius: 0.25,
      height: 0.5,
      solid: null,
      reach: USE_REACH,
      name: () => (isAlone() ? t('lamp.name') : null),
      use: () => void (isAlone() && speak()),
    });
  });
}
