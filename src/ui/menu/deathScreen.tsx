/** The death screen: load a save, continue as an heir, or return to the menu. */

import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { saveGame } from '../../systems/saves/saveGame';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import type { Death } from '../../systems/worldStart';
import { Button } from '../parts/button';
import { Announced } from '../parts/notice';
import { onShortcut } from '../parts/uiKeys';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { agoText } from './ago';
import { type MenuHost, pickSave } from './menuActions';
import { showLoadWindow } from './savesWindow';
import './deathScreen.css';

/** Milliseconds between checks for friends, who may come or leave while the player waits. */
const HELPER_INTERVAL_MS = 1000;

function Helper({ near }: { readonly near: Death['helper'] }) {
  // `useState` calls `near` for the first value, so a friend who is already there is named at once
  // and not after the first interval. Null draws nothing.
  const [name, setName] = useState(near);
  useEffect(() => {
    const timer = setInterval(() => setName(near()), HELPER_INTERVAL_MS);
    // Stops the timer when the screen goes away.
    return () => clearInterval(timer);
  }, []);
  return name === null ? null : <p>{t('death.helper', { name })}</p>;
}

function DeathScreen({ cause, heir, gold, helper, close, onAction }: MenuHost & Death & { close(): void }) {
  const screen = useRef<HTMLDivElement>(null);
  /** In the shared world the character revives, and there are no saves to choose from. */
  const online = saveGame.usesExternalStore;
  // In the shared world both saves stay undefined, which also hides their buttons and the line
  // about where the player would return to.
  const newest = online ? undefined : saveGame.newestOwn();
  const peaceful = online ? undefined : saveGame.newestPeaceful();
  // If there is no newest own save, `newest?.slot` is undefined and any listed slot counts as
  // another one.
  const hasOthers = !online && saveGame.slots.list().some(({ slot }) => slot !== newest?.slot);
  const rises = online || heir !== null;
  /** In the classic skin Enter continues and F11 goes back. */
  const isOld = !enhancedSkinOn();
  // Picks the text for the keys by two questions: can the player go on, and is there a save? An
  // heir and a save give 'riseLoad', an heir alone 'rise', a save alone 'endLoad', and neither
  // 'end'.
  const hint = rises ? (newest ? 'riseLoad' : 'rise') : newest ? 'endLoad' : 'end';
  // Closes the screen before the action starts. The heir's button does not use this: it closes
  // only if `heir.rise()` returns a truthy value, so the screen stays when that fails.
  const go = (act: () => void) => {
    close();
    act();
  };
  const load = (slot: number) => {
    // The action carries no slot, so the save must be picked before 'load' is sent. The button for
    // rising in the shared world sends 'load' without picking one.
    pickSave(slot);
    go(() => onAction('load'));
  };
  useLayoutEffect(() => {
    // Takes the first marked element in document order. Offline with a save and an heir, the
    // enhanced skin marks the load button, and the classic skin marks the heir's. With neither,
    // the button that ends the game is marked.
    const first = screen.current?.querySelector<HTMLElement>('[data-first]');
    first?.focus();
    // The result of `onShortcut` becomes the cleanup of the effect. Without a save there is no
    // shortcut to register.
    return newest && onShortcut({ code: 'F11', pad: '', act: () => load(newest.slot) });
  }, []);
  return (
    <div class="death" role="dialog" aria-label={t('death.title')} ref={screen}>
      <h1>{t(isOld ? 'death.title' : 'death.youDied')}</h1>
      {cause && (
        <p>
          <Announced text={cause} />
        </p>
      )}
      <p>{t(online ? 'death.lineRarezi' : 'death.line')}</p>
      <Helper near={helper} />
      {gold > 0 && <p>{t('death.goldLoss', { gold })}</p>}
      {newest?.info && (
        <p>
          {t(newest.info.inBattle ? 'death.backInFight' : 'death.back', {
            place: newest.info.place,
            when: agoText(newest.info.savedAt, Date.now()),
          })}
        </p>
      )}
      <div class="buttons">
        {newest && (
          <Button main first={!isOld} onPress={() => load(newest.slot)}>
            {t('death.key.load')}
          </Button>
        )}
        {peaceful && <Button onPress={() => load(peaceful.slot)}>{t('death.key.beforeFight')}</Button>}
        {online && (
          <Button main first onPress={() => go(() => onAction('load'))}>
            {t('death.key.rise')}
          </Button>
        )}
        {heir && (
          <Button first={isOld || !newest} onPress={() => heir.rise() && close()}>
            {t('death.key.riseLegacy', { name: heir.name })}
          </Button>
        )}
        {hasOthers && (
          <Button onPress={() => showLoadWindow(({ slot }) => load(slot))}>{t('death.key.others')}</Button>
        )}
        <Button first={!rises && (isOld || !newest)} onPress={() => go(() => onAction('leave'))}>
          {t('death.key.end')}
        </Button>
      </div>
      {isOld && <pre>{t(`death.hint.${hint}`)}</pre>}
    </div>
  );
}

/**
 * The host's and the death's fields are spread into one set of props, so their names must not
 * clash. No callback for closing is given.
 */
export const showDeathScreen = (host: MenuHost, death: Death): (() => void) =>
  showWindow((close) => <DeathScreen {...host} {...death} close={close} />, undefined, {
    mayComeUnasked: true,
  });
