/**
 * The player's windows in both skins: a sheet of vellum, or a classic window with a list at the left and the
 * content at the right. Both are built from the same props.
 */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import type { Action } from '../../systems/input/actions';
import { actionName } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { ListPlace } from '../parts/listPlace';
import { useTabSteps } from '../parts/tabs';
import { focusFirst, Window, type WindowProps } from '../parts/window';
import { t } from '../words';
import { ArtButton, ArtWindow, Place, ScrolledPlace, SkinWindow } from './artWindow';
import { BANK_ART } from './bankArt';

const ART = BANK_ART;

interface ClassicWindowProps<Id extends string> extends WindowProps<Id> {
  readonly onClose: () => void;
  /** The list to choose from, if there are no tabs. */
  readonly list?: ComponentChildren;
  /**
   * The left side of the classic window if there is nothing to choose. The enhanced skin does not show it.
   */
  readonly aside?: ComponentChildren;
  /** The button beside "Close". */
  readonly main?: { readonly label: string; readonly disabled?: boolean; onPress(): void } | null;
  /** The entries of a chooser go to the list at the left. */
  readonly listsChoices?: boolean;
}

interface PlayerWindowProps<Id extends string> extends Omit<ClassicWindowProps<Id>, 'main'> {
  /** A related window, for which the classic window has a button. */
  readonly next: Action;
  readonly isMap?: true;
}

export function ClassicWindow<Id extends string = string>(props: ClassicWindowProps<Id>) {
  const { title, action, onClose, closeLabel, tabs, page, legend, footer, list, aside, main, children } =
    props;
  const view = useRef<HTMLDivElement>(null);
  const [choices, setChoices] = useState<HTMLElement | null>(null);
  useLayoutEffect(() => focusFirst(view.current), [tabs?.active, page]);
  useTabSteps(view, tabs);
  return (
    <ArtWindow art={ART} title={title} onClose={onClose} {...(action ? { action } : {})}>
      <Place art={ART} part="title" class="paper line">
        {title}
      </Place>
      <ScrolledPlace art={ART} part="list" class="topic-list">
        {tabs?.list.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            class="choosable"
            aria-pressed={id === tabs.active}
            onClick={() => tabs.onSelect(id)}
          >
            {label}
          </button>
        ))}
        {list ?? aside}
        {props.listsChoices && <div ref={setChoices} />}
      </ScrolledPlace>
      {(
        [
          ['listUp', -1],
          ['listDown', 1],
        ] as const
      ).map(([part, way]) => (
        <ArtButton
          key={part}
          art={ART}
          part={part}
          isDrawn
          label={t(`map.${way < 0 ? 'higher' : 'lower'}`)}
          onPress={() => {
            const scrolled = view.current?.closest('.art-window')?.querySelector('.topic-list');
            scrolled?.scrollBy({ top: way * scrolled.clientHeight * 0.5 });
          }}
        />
      ))}
      <Place art={ART} part="view" class="player-view">
        <div class="body" ref={view}>
          <ListPlace.Provider value={choices}>{children}</ListPlace.Provider>
        </div>
      </Place>
      <Place art={ART} part="price" class="paper footer">
        {footer}
        {legend}
      </Place>
      {main && (
        <ArtButton
          art={ART}
          part="buy"
          label={main.label}
          disabled={main.disabled ?? false}
          onPress={main.onPress}
        />
      )}
      <ArtButton art={ART} part="exit" label={closeLabel ?? t('menu.sheet.close')} onPress={onClose} />
    </ArtWindow>
  );
}

/** Maps can use the classic look in either skin. */
export const hasClassicMap = (): boolean => !enhancedSkinOn() || !readSetting('Interface', 'EnhancedMap');

export function PlayerWindow<Id extends string = string>(props: PlayerWindowProps<Id>) {
  const { list, aside, next, isMap, ...window } = { ...props, ...(props.isMap && { size: 'map' as const }) };
  const sheet = list ? (
    <Window {...window}>
      <div class="with-map">
        {props.children}
        {list}
      </div>
    </Window>
  ) : (
    <Window {...window} />
  );
  const toNext = () => {
    props.onClose();
    input.trigger(next);
  };
  return (
    <SkinWindow
      art={ART}
      classic={<ClassicWindow {...props} main={{ label: actionName(next), onPress: toNext }} />}
      enhanced={sheet}
      window="character"
      {...(isMap && { isClassic: hasClassicMap() })}
    />
  );
}
