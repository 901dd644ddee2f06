/** How many of a stack? */

import { useSignal } from '@preact/signals';
import { Button } from '../parts/button';
import { SliderRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

function Amount(props: {
  readonly name: string;
  readonly most: number;
  close(): void;
  answer(n: number): void;
}) {
  const { name, most, close, answer } = props;
  const wished = useSignal(Math.ceil(most / 2));
  return (
    <Window title={name} size="small" onClose={close}>
      <SliderRow
        label={t('gear.howMany')}
        value={wished.value}
        min={1}
        max={most}
        step={1}
        text={String(wished.value)}
        onChange={(value) => (wished.value = value)}
      />
      <div class="buttons" style={{ marginTop: '1rem' }}>
        <Button
          main
          onPress={() => {
            close();
            answer(wished.value);
          }}
        >
          {t('gear.ok')}
        </Button>
      </div>
    </Window>
  );
}

export const askAmount = (name: string, most: number, answer: (wished: number) => void): (() => void) =>
  showWindow((close) => <Amount name={name} most={most} close={close} answer={answer} />);
