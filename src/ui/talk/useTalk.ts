/** The logic of conversations, shared by both skins. */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { Portrait } from '../../life/towns/resident';
import type { Tone } from '../../rules/talk/tones';

export interface TalkTopic {
  readonly label: string;
  readonly note?: string;
  /** Topics that follow from this one. */
  readonly topics?: () => readonly TalkTopic[];
  /** The player's question, if it is longer than the label. */
  readonly asks?: (tone: Tone) => string;
  /** The answer; null if the topic only leads to others. */
  readonly answer?: (tone: Tone) => string | null;
  /** Ends the conversation. */
  readonly ends?: boolean;
}

export interface TalkHost {
  readonly name: string;
  readonly face: Portrait;
  readonly about: string;
  readonly greeting: string;
  readonly topics: () => readonly TalkTopic[];
}

interface Said {
  readonly question: string;
  readonly answer: string;
}

export function useTalk(host: TalkHost, close: () => void) {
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
  // The selected topic may disappear once answered, for example joining a guild: the next one gets the focus.
  const asked = useRef(0);
  useLayoutEffect(() => {
    if (document.activeElement !== document.body) return;
    const rows = [...(list.current?.querySelectorAll('button') ?? [])];
    rows[Math.min(asked.current, rows.length - 1)]?.focus();
  }, [said.value.length]);
  const back = () => {
    if (open) path.value = path.value.slice(0, -1);
    else close();
  };
  const ask = (topic: TalkTopic) => {
    if (topic.ends) close();
    asked.current = topics.indexOf(topic);
    const answer = topic.answer?.(tone.value);
    if (answer) said.value = [...said.value, { question: topic.asks?.(tone.value) ?? topic.label, answer }];
    if (topic.topics) path.value = [...path.value, topic];
  };
  const home = () => {
    path.value = [];
  };
  return { said: said.value, tone, topics, open, path: path.value, ask, home, back, log, list };
}
