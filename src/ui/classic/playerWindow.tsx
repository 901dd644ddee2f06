/**
 * The player's windows in both skins: a sheet of vellum, or a classic window with a list at the left and the
 * content at the right. Both are built from the same props.
 */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Action } from '../../systems/input/actions';
import { actionName } from '../../systems/input/controlsConfig';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { useTabSteps } from '../parts/tabs';
import { focusFirst, Window, type WindowProps } from '../parts/window';
import { t } from '../words';
import { ArtButton, ArtWindow, Place, ScrolledPlace } from './artWindow';

const ART = 'BANK01I0';

interface PlayerWindowProps<Id extends string> extends WindowProps<Id> {
  readonly onClose: () => void;
  /** The list to choose from, if there are no tabs. */
  readonly list?: ComponentChildren;
  /**
   * The left side of the classic window if there is nothing to choose. The enhanced skin does not show it.
   */
  readonly aside?: ComponentChildren;
  /** A related window, for which the classic window has a button. */
  readonly next: Action;
  /** Maps can use the classic look in either skin. */
  readonly isMap?: true;
}

function ClassicWindow<Id extends string>(props: PlayerWindowProps<Id>) {
  const { title, action, onClose, closeLabel, tabs, footer, list, aside, next, children } = props;
  const view = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => focusFirst(view.current), [tabs?.active]);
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
          {children}
        </div>
      </Place>
      <Place art={ART} part="price" class="paper footer">
        {footer}
      </Place>
      <ArtButton
        art={ART}
        part="buy"
        label={actionName(next)}
        onPress={() => {
          onClose();
          input.trigger(next);
        }}
      />
      <ArtButton art={ART} part="exit" label={closeLabel ?? t('menu.sheet.close')} onPress={onClose} />
    </ArtWindow>
  );
}

export function PlayerWindow<Id extends string = string>(props: PlayerWindowProps<Id>) {
  const { list, aside, next, isMap, ...window } = props;
  const isClassic = !enhancedSkinOn() || (isMap && !readSetting('Interface', 'EnhancedMap'));
  if (isClassic) return <ClassicWindow {...props} />;
  if (!list) return <Window {...window} />;
  return (
    <Window {...window}>
      <div class="with-map">
        {props.children}
        {list}
      </div>
    </Window>
  );
}
