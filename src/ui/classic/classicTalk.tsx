/** A conversation in the classic skin: the topics at the left, the answers at the right. */

import { TONES } from '../../rules/talk/tones';
import { Picture } from '../parts/picture';
import { type TalkHost, useTalk } from '../talk/useTalk';
import { t } from '../words';
import { ArtButton, ArtWindow, Place, ScrolledPlace } from './artWindow';
import { TALK_ART as ART } from './folderArt';

/** The first topics, which are buttons above the list. */
const FIRST_TOPICS = [
  'tellMeAbout',
  'whereIs',
  'categoryLocation',
  'categoryPeople',
  'categoryThings',
  'categoryWork',
] as const;
/**
 * Place names of the tone buttons. The component looks up each entry of `TONES` here, so a new
 * tone needs an entry and a matching row in the layout table.
 */
const TONE_PARTS = { polite: 'tonePolite', normal: 'toneNormal', blunt: 'toneBlunt' } as const;

/**
 * `useTalk` keeps the open topic, the path to it and the log; this component spreads them over the
 * window. Closing the window by its key goes through `back`, as the back button does, while the
 * goodbye button calls `close` directly. `list` and `log` are attached to the contents of the two
 * scrolled places.
 */
export function ClassicTalk({ host, close }: { readonly host: TalkHost; readonly close: () => void }) {
  const { said, tone, topics, open, path, ask, home, back, log, list } = useTalk(host, close);
  // The host's top-level topics. The first six become the fixed buttons and the rest fill the list
  // while no topic is open; once one is open, the list shows `topics` instead.
  const roots = host.topics();
  return (
    <ArtWindow art={ART} title={host.name} onClose={back}>
      <Place art={ART} part="portrait" class="figure">
        <Picture class="face" layers={[host.face]} />
      </Place>
      <Place art={ART} part="name" class="paper line">
        {host.name}
      </Place>
      <Place art={ART} part="question" class="paper line">
        {open?.label ?? host.about}
      </Place>
      {FIRST_TOPICS.map((part, place) => {
        // Topics and buttons are matched by position alone, so the order of `host.topics()`
        // decides which place a topic gets. With four topics, the last two places stay without a
        // button and the list starts empty.
        const topic = roots[place];
        if (!topic) return null;
        const press = () => {
          // These buttons also work while another topic is open. Going home first makes the topic
          // start a new path, and `path[0] === topic` then marks its button as chosen.
          home();
          ask(topic);
        };
        return (
          <ArtButton
            key={part}
            art={ART}
            part={part}
            label={topic.label}
            chosen={path[0] === topic}
            first={place === 0}
            onPress={press}
          />
        );
      })}
      <ScrolledPlace art={ART} part="topics" class="topic-list">
        <div ref={list}>
          {(open ? topics : roots.slice(FIRST_TOPICS.length)).map((topic) => (
            <button key={topic.label} type="button" class="choosable" onClick={() => ask(topic)}>
              {topic.label}
              {topic.topics && ' ›'}
            </button>
          ))}
        </div>
      </ScrolledPlace>
      <ArtButton art={ART} part="ask" label={t('chargen.back')} disabled={!open} onPress={back} />
      <ScrolledPlace art={ART} part="conversation" class="paper">
        <div ref={log} aria-live="polite">
          <p>{host.greeting}</p>
          {said.map(({ question, answer }, index) => (
            <div key={index}>
              <p class="asked">{question}</p>
              <p>{answer}</p>
            </div>
          ))}
        </div>
      </ScrolledPlace>
      {TONES.map((one) => (
        <ArtButton
          key={one}
          art={ART}
          part={TONE_PARTS[one]}
          label={t(`talk.tone.${one}`)}
          chosen={tone.value === one}
          onPress={() => (tone.value = one)}
        />
      ))}
      <ArtButton art={ART} part="goodbye" label={t('talk.goodbye')} onPress={close} />
    </ArtWindow>
  );
}
