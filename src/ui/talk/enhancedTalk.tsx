/** A conversation: a sheet below the person, with what they say and what the player can ask. */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { TONES } from '../../rules/talk/tones';
import { searchable } from '../../text/searchable';
import { SkinWindow } from '../classic/artWindow';
import { ClassicTalk } from '../classic/classicTalk';
import { TALK_ART } from '../classic/folderArt';
import { ChoiceRow } from '../parts/choiceRow';
import { ChoosePrompt } from '../parts/keyPrompt';
import { Picture } from '../parts/picture';
import { SearchField } from '../parts/searchField';
import { onShortcut } from '../parts/uiKeys';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type TalkHost, useTalk } from './useTalk';
import './talk.css';

export type { TalkTopic } from './useTalk';

/** The first topics have the keys 1 to 9. */
const NUMBERED = 9;
/** Longer lists have a search field. */
const MAX_UNSEARCHED = 14;

/**
 * `useTalk` keeps the path through the topics and what was said; this part adds the search, the
 * number keys and the measured height of the answer. Asking a topic that has topics of its own
 * makes it `open`, and its topics become the list.
 */
function Talk({ host, close }: { readonly host: TalkHost; readonly close: () => void }) {
  const { said, tone, topics, open, ask, back, log, list } = useTalk(host, close);
  // The words are stored with the topic they were typed under. Opening another topic makes them
  // stop matching, so nothing has to be cleared, and they apply again on return if no other search
  // has replaced them.
  const search = useSignal({ in: open, words: '' });
  // Counted before filtering, so that the field does not vanish while the words narrow the list.
  // With 14 topics there is no field, with 15 there is.
  const isLong = topics.length > MAX_UNSEARCHED;
  // A short list ignores the words, as it would otherwise stay filtered with no field to change
  // them.
  const words = isLong && search.value.in === open ? search.value.words : '';
  const shown = topics.filter(({ label }) => searchable(label).includes(searchable(words)));
  // The shortcuts are registered once, but the list changes with each topic and search. They call
  // through this ref, which each render refills; a plain function would keep asking from the first
  // list.
  const askNumber = useRef((_index: number) => {});
  askNumber.current = (index) => {
    // The index counts the filtered rows: key 3 gives index 2, the third row on screen. A number
    // past the end finds no topic and does nothing.
    const topic = shown[index];
    // Windows under another one ignore the key.
    if (topic && !list.current?.closest('[inert]')) ask(topic);
  };
  useLayoutEffect(() => {
    const stops = Array.from({ length: NUMBERED }, (_, index) =>
      onShortcut({ code: `Digit${index + 1}`, pad: '', act: () => askNumber.current(index) }),
    );
    // Without this the keys would stay registered after the conversation has closed.
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  // The whole answer must be visible. The sheet grows upwards, so the topics stay where they are.
  useLayoutEffect(() => {
    // Takes the last paragraph in the log, which is the newest answer because each answer follows
    // its question. Before the first question it is the greeting.
    const answer = [...(log.current?.querySelectorAll('p') ?? [])].at(-1);
    // Measured in a layout effect, so the height is set before the browser paints and the sheet
    // does not jump visibly.
    log.current?.style.setProperty('--answer', `${answer?.offsetHeight ?? 0}px`);
  }, [said.length]);
  // Closing goes through `back`: inside a topic it climbs one level, and only at the top does it
  // end the conversation. The label changes with `open` to match.
  return (
    <Window
      title={host.name}
      isLow
      onClose={back}
      closeLabel={t(open ? 'chargen.back' : 'talk.goodbye')}
      footer={
        <>
          <ChoiceRow
            label={t('talk.tone')}
            value={tone.value}
            choices={TONES.map((value) => ({ value, label: t(`talk.tone.${value}`) }))}
            onChange={(value) => (tone.value = value)}
          />
          <ChoosePrompt label={t('talk.ask')} />
        </>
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
          <SearchField
            label={t('talk.search')}
            words={words}
            onInput={(written) => (search.value = { in: open, words: written })}
            onEnter={() => shown[0] && ask(shown[0])}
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

/**
 * Both skins receive the same host and the same `close`. Creating the two elements here runs
 * neither component; that happens only when one is rendered.
 */
export const mountEnhancedTalk = (host: TalkHost, onClose?: () => void): (() => void) =>
  showWindow(
    (close) => (
      <SkinWindow
        window="talk"
        art={TALK_ART}
        classic={<ClassicTalk host={host} close={close} />}
        enhanced={<Talk host={host} close={close} />}
      />
    ),
    onClose,
  );
