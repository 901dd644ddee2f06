/** The enhanced skin's message boxes, shown by `messageBox` of `ui/notify`. */

import { useLayoutEffect } from 'preact/hooks';
import { keyCodeForToken } from '../../systems/input/controlsConfig';
import { type MessageBoxRequest, registerPresenter } from '../notify';
import { t } from '../words';
import { Button } from './button';
import { Announced } from './notice';
import { Picture } from './picture';
import { onBack, onShortcut } from './uiKeys';
import { Window } from './window';
import { showWindow } from './windowStack';

/** Escape and B choose the last button, which should be the safest; with `mustChoose` they do nothing. */
function Answers(props: {
  readonly labels: readonly string[];
  readonly destroys: boolean;
  readonly mustChoose: boolean;
  /**
   * Takes the index of the label, which is also the number that the asker receives in the end.
   */
  choose(button: number): void;
}) {
  const { labels, destroys, mustChoose, choose } = props;
  // Recognises a yes-or-no question by its first label alone, so the translated yes has to come
  // first, as in `yesNo`. Other labels get no letter keys.
  const isPlain = labels[0] === t('pause.ask.yes');
  // Registers once, with the labels and `choose` of the first render, and removes every shortcut
  // when the box goes.
  useLayoutEffect(() => {
    const stops = [onBack(() => mustChoose || choose(labels.length - 1))];
    // `entries` pairs each token with its index, so Y answers 0 and N answers 1, matching the
    // order of the buttons.
    if (isPlain)
      for (const [answer, token] of ['char:y', 'char:n'].entries())
        stops.push(onShortcut({ code: keyCodeForToken(token)!, pad: '', act: () => choose(answer) }));
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  // When the answer destroys something, no button is drawn as the main one and the last has the
  // focus, so a hasty Enter does not pick the first.
  return (
    <div class="buttons" style={{ marginTop: '1.2rem' }}>
      {labels.map((label, index) => (
        <Button
          key={label}
          main={index === 0 && !destroys}
          first={destroys && index === labels.length - 1}
          onPress={() => choose(index)}
        >
          {label}
        </Button>
      ))}
      {isPlain && destroys && <small>{t('pause.ask.hint')}</small>}
    </div>
  );
}

function present({
  title,
  face,
  rows,
  buttons,
  destroys = false,
  mustChoose = false,
  answer,
}: MessageBoxRequest): boolean {
  // Stays -1 if the box closes without a choice, and `answer` then receives -1.
  let chosen = -1;
  showWindow(
    (close) => {
      // The choice has to be stored before closing, because the closing callback reads it.
      const choose = (button: number) => {
        chosen = button;
        close();
      };
      // Only a box without buttons gets the window's own way to close; otherwise the answers take
      // over that part.
      return (
        <Window title={title ?? ''} size="small" {...(buttons ? {} : { onClose: close })}>
          <div class={face ? 'spoken' : ''}>
            {face && <Picture class="face" layers={[face]} />}
            <p class="message">
              <Announced text={rows.join('\n')} />
            </p>
          </div>
          {buttons && (
            <Answers labels={buttons} destroys={destroys} mustChoose={mustChoose} choose={choose} />
          )}
        </Window>
      );
    },
    () => answer(chosen),
    { mayComeUnasked: true, staysOnJourneys: !buttons },
  );
  // Returned as soon as the box is requested, not when it is answered; the result comes through
  // `answer`.
  return true;
}

export const attachMessageBoxes = (): (() => void) => registerPresenter(present);

/** The labels for a yes-or-no question; yes comes first. */
export const yesNo = (): readonly string[] => [t('pause.ask.yes'), t('pause.ask.no')];
