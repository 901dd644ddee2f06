/** A conversation: the person, the topics, and what was said. */

import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { ClassicTalk } from '../classic/classicTalk';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { ActionRow, ChoiceRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type TalkHost, TONES, useTalk } from './useTalk';
import './talk.css';

export type { TalkTopic, Tone } from './useTalk';

function Talk({ host, close }: { readonly host: TalkHost; readonly close: () => void }) {
  const { said, tone, topics, open, ask, back, log, list } = useTalk(host, close);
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
            <Picture class="face" layers={[host.face]} />
            <p class="from">{host.about}</p>
          </div>
          <div class="topics" ref={list}>
            {topics.map((topic, index) => (
              <ActionRow
                key={`${index} ${topic.label}`}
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
          {said.map(({ question, answer }, index) => (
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
  showWindow((close) => {
    const Shown = enhancedSkinOn() ? Talk : ClassicTalk;
    return <Shown host={host} close={close} />;
  }, onClose);
