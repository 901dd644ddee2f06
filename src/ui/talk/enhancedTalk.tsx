/** A conversation: whom one speaks to, what one may ask, and what was said. */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, ChoiceRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './talk.css';

export const TONES = ['polite', 'normal', 'blunt'] as const;
export type Tone = (typeof TONES)[number];

export interface TalkTopic {
  readonly label: string;
  readonly note?: string;
  /** What one may ask next. */
  readonly topics?: () => readonly TalkTopic[];
  /** What the other says; null when the topic speaks for itself. */
  readonly answer?: (tone: Tone) => string | null;
  /** Nothing more is said after this. */
  readonly ends?: boolean;
}

export interface TalkHost {
  readonly name: string;
  /** The portrait shows whom one has before one's eyes: the same head in the same coat. */
  readonly look: PersonLook;
  readonly coat: number;
  readonly about: string;
  readonly greeting: string;
  readonly topics: () => readonly TalkTopic[];
}

interface Said {
  readonly question: string;
  readonly answer: string;
}

function Talk({ host, close }: { readonly host: TalkHost; readonly close: () => void }) {
  const path = useSignal<readonly TalkTopic[]>([]);
  const said = useSignal<readonly Said[]>([]);
  const tone = useSignal<Tone>('normal');
  const log = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const open = path.value.at(-1);
  const topics = open?.topics?.() ?? host.topics();
  useEffect(() => {
    log.current?.lastElementChild?.scrollIntoView({ block: 'end' });
  }, [said.value.length]);
  useLayoutEffect(() => {
    list.current?.querySelector<HTMLElement>('button')?.focus({ preventScroll: true });
  }, [path.value.length]);
  const back = () => {
    if (open) path.value = path.value.slice(0, -1);
    else close();
  };
  const ask = (topic: TalkTopic) => {
    if (topic.ends) close();
    const answer = topic.answer?.(tone.value);
    if (answer) said.value = [...said.value, { question: topic.label, answer }];
    if (topic.topics) path.value = [...path.value, topic];
  };
  return (
    <Window
      title={host.name}
      size="large"
      onClose={back}
      closeLabel={t(open ? 'chargen.back' : 'talk.goodbye')}
    >
      <div class="talk">
        <div class="asking">
          <div class="speaker">
            <Picture
              class="face"
              layers={[
                {
                  archive: PORTRAITS_ARCHIVE,
                  record: PERSON_LOOKS.indexOf(host.look),
                  coat: host.coat,
                },
              ]}
            />
            <p class="from">{host.about}</p>
          </div>
          <div class="topics" ref={list}>
            {topics.map((topic) => (
              <ActionRow
                key={topic.label}
                label={topic.label}
                note={topic.note}
                {...(topic.topics ? { value: '›' } : {})}
                onPress={() => ask(topic)}
              />
            ))}
            {open && <Button onPress={back}>{t('chargen.back')}</Button>}
          </div>
          <ChoiceRow
            label={t('talk.tone')}
            value={tone.value}
            choices={TONES.map((value) => ({ value, label: t(`talk.tone.${value}`) }))}
            onChange={(value) => (tone.value = value)}
          />
        </div>
        <div class="said" ref={log} aria-live="polite">
          <p>{host.greeting}</p>
          {said.value.map(({ question, answer }, index) => (
            <div key={index}>
              <p class="asked">{question}</p>
              <p>{answer}</p>
            </div>
          ))}
        </div>
      </div>
    </Window>
  );
}

export const mountEnhancedTalk = (host: TalkHost, onClose?: () => void): (() => void) =>
  showWindow((close) => <Talk host={host} close={close} />, onClose);
