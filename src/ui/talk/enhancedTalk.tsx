/** A conversation: a sheet below the person, with what they say and what the player can ask. */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { WithArt } from '../classic/artWindow';
import { ClassicTalk, TALK_ART } from '../classic/classicTalk';
import { ChoiceRow } from '../parts/choiceRow';
import { Picture } from '../parts/picture';

import { onShortcut } from '../parts/uiKeys';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type TalkHost, type TalkTopic, TONES, useTalk } from './useTalk';
import './talk.css';

export type { TalkTopic, Tone } from './useTalk';

/** The first topics have the keys 1 to 9. */
const NUMBERED = 9;
/** Longer lists have a search field. */
const MAX_UNSEARCHED = 14;

function Talk({ host, close }: { readonly host: TalkHost; readonly close: () => void }) {
  const { said, tone, topics, open, ask, back, log, list } = useTalk(host, close);
  const search = useSignal({ in: open, words: '' });
  const isLong = topics.length > MAX_UNSEARCHED;
  const words = isLong && search.value.in === open ? search.value.words : '';
  const shown = topics.filter(({ label }) => label.toLowerCase().includes(words.toLowerCase()));
  const latest = useRef<readonly TalkTopic[]>(shown);
  latest.current = shown;
  const press = useRef(ask);
  press.current = ask;
  useLayoutEffect(() => {
    const stops = Array.from({ length: NUMBERED }, (_, index) =>
      onShortcut({
        code: `Digit${index + 1}`,
        pad: '',
        act: () => {
          const topic = latest.current[index];
          // Windows under another one ignore the key.
          if (topic && !list.current?.closest('[inert]')) press.current(topic);
        },
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, [list]);
  return (
    <Window
      title={host.name}
      isLow
      onClose={back}
      closeLabel={t(open ? 'chargen.back' : 'talk.goodbye')}
      footer={
        <ChoiceRow
          label={t('talk.tone')}
          value={tone.value}
          choices={TONES.map((value) => ({ value, label: t(`talk.tone.${value}`) }))}
          onChange={(value) => (tone.value = value)}
        />
      }
    >
      <div class={isLong ? 'talk long' : 'talk'}>
        <div class="speaker">
          <Picture class="face" layers={[host.face]} />
          <p class="from">{host.about}</p>
        </div>
        <div class="said" ref={log} aria-live="polite">
          <p>{host.greeting}</p>
          {said.map(({ question, answer }, index) => (
            <div key={index}>
              <p class="asked">{question}</p>
              <p>{answer}</p>
            </div>
          ))}
        </div>
        {isLong && (
          <input
            class="choosable field"
            type="search"
            placeholder={t('talk.search')}
            aria-label={t('talk.search')}
            value={words}
            onInput={({ currentTarget }) => (search.value = { in: open, words: currentTarget.value })}
            onKeyDown={(event) => {
              if (event.code !== 'Enter' || !shown[0]) return;
              // Otherwise the key would also press what has the focus after the answer.
              event.preventDefault();
              ask(shown[0]);
            }}
          />
        )}
        <div class="topics" ref={list}>
          {shown.map((topic, index) => (
            <button
              key={`${index} ${topic.label}`}
              type="button"
              class={index < NUMBERED ? 'choosable topic numbered' : 'choosable topic'}
              onClick={() => ask(topic)}
            >
              {topic.label}
              {topic.topics && <span>›</span>}
              {topic.note && <small>{topic.note}</small>}
            </button>
          ))}
        </div>
      </div>
    </Window>
  );
}

export const mountEnhancedTalk = (host: TalkHost, onClose?: () => void): (() => void) =>
  showWindow((close) => {
    const talk = <Talk host={host} close={close} />;
    if (enhancedSkinOn()) return talk;
    return (
      <WithArt art={TALK_ART} otherwise={talk}>
        <ClassicTalk host={host} close={close} />
      </WithArt>
    );
  }, onClose);
