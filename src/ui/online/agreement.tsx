/** The terms to accept for an account. The texts come from the service's operator. */

import { useEffect } from 'preact/hooks';
import { textOf, type UnknownRecord } from '../../core/loose';
import type { AccountService } from '../../net/account/accountService';
import { messageBox } from '../notify';
import { ActionRow, SwitchRow } from '../parts/rows';
import { t } from '../words';

/**
 * Each name is used three ways: as a field of the service's answer, as a field of Agreed and as
 * the ending of a text key, so a new entry needs all three.
 */
const DOCUMENTS = ['terms', 'privacy'] as const;

export interface Agreed {
  readonly terms: boolean;
  readonly privacy: boolean;
  /** The version of the texts that was shown. */
  readonly documents: string;
}

export const NOT_AGREED: Agreed = { terms: false, privacy: false, documents: '' };

export function Agreement(props: {
  readonly service: AccountService;
  readonly agreed: Agreed;
  onChange(change: Partial<Agreed>): void;
}) {
  const { service, agreed, onChange } = props;
  // Fetches afresh on each call and reports the revision along with the texts, so `documents`
  // follows the answer last received. A failed answer gives null and leaves the reported revision
  // as it was.
  const ask = async (): Promise<UnknownRecord | null> => {
    const answer = await service.ask('documents');
    if (answer.ok) onChange({ documents: textOf(answer['revision']) });
    return answer.ok ? answer : null;
  };
  // Runs once on mount, so the revision is requested even if the player opens neither text. `void`
  // discards the promise, because an effect may return only a cleanup function.
  useEffect(() => void ask(), []);
  const read = async (doc: (typeof DOCUMENTS)[number]) => {
    const texts = await ask();
    const title = t(`account.agree.${doc}`);
    void messageBox(texts ? textOf(texts[doc]) : t('account.refusal.offline'), { title });
  };
  return (
    <>
      {DOCUMENTS.map((doc) => (
        <div key={doc}>
          <ActionRow
            label={t('online.read', { doc: t(`account.agree.${doc}`) })}
            onPress={() => void read(doc)}
          />
          <SwitchRow
            label={t('account.card.agree', { doc: t(`account.agree.${doc}`) })}
            on={agreed[doc]}
            onChange={(on) => onChange({ [doc]: on })}
          />
        </div>
      ))}
    </>
  );
}
