/**
 * Players of whom one wants to hear nothing more, for as long as one likes, and word of them to whoever keeps the world.
 * A name is enough for those who were seen or heard a moment ago.
 */

import { type AccountService, refusalText } from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { writeReport } from '../../ui/online/lettersWindow';

/** Speakers that one can still name, and lines of each that go with a report. */
const [REMEMBERED, LINES] = [60, 6];
export const MOST_IGNORED = 200;

interface Speaker {
  readonly name: string;
  readonly lines: readonly string[];
}

export interface Stranger {
  readonly id: string;
  readonly name: string;
}

const isNamed = (name: string, wanted: string): boolean => name.toLowerCase() === wanted.toLowerCase();

export class Strangers {
  /** Whom the lines of the player leave out. */
  readonly ids = new Set<string>();
  readonly #names = new Map<string, string>();
  readonly #heard = new Map<string, Speaker>();
  #lines: readonly RareziSessionClient[] = [];
  #stops: readonly (() => void)[] = [];

  constructor(
    private readonly service: AccountService,
    private readonly character: () => string,
  ) {}

  /** Hears who speaks on these lines. */
  listen(...lines: readonly RareziSessionClient[]): void {
    this.#lines = lines;
    this.#stops = lines.map((line) =>
      line.line.on(({ from, name, text }) => {
        if (from !== line.id) this.#remember(from, name, text);
      }),
    );
  }

  #remember(id: string, name: string, text: string): void {
    const lines = [...(this.#heard.get(id)?.lines ?? []), text].slice(-LINES);
    // Whoever has spoken last is forgotten last.
    this.#heard.delete(id);
    this.#heard.set(id, { name, lines });
    const [oldest] = this.#heard.keys();
    if (this.#heard.size > REMEMBERED && oldest !== undefined) this.#heard.delete(oldest);
  }

  #find(name: string): Stranger | null {
    const around = this.#lines.flatMap(({ peers }) => [...peers.values()]);
    const spoke = [...this.#heard].map(([id, speaker]) => ({ id, name: speaker.name }));
    return [...around, ...spoke].find((one) => isNamed(one.name, name)) ?? null;
  }

  // --- What the player asks for, answered with what they are told

  ignoreNamed(name: string): string {
    const stranger = this.#find(name);
    return stranger ? this.ignore(stranger) : t('net.mod.nobody', { name });
  }

  ignore({ id, name }: Stranger): string {
    if (this.ids.size >= MOST_IGNORED) return t('online.ignoreFull', { n: MOST_IGNORED });
    this.ids.add(id);
    this.#names.set(id, name);
    for (const line of this.#lines) line.applyIgnoreList(id);
    return t('online.ignored', { name });
  }

  forgiveNamed(name: string): string {
    const stranger = this.ignored.find((one) => isNamed(one.name, name));
    return stranger ? this.forgive(stranger) : t('online.notIgnored', { name });
  }

  forgive({ id, name }: Stranger): string {
    this.ids.delete(id);
    this.#names.delete(id);
    for (const line of this.#lines) line.applyIgnoreList(id);
    return t('online.forgiven', { name });
  }

  /** Letters bring a name and nothing else. */
  ignores(name: string): boolean {
    return this.ignored.some((one) => isNamed(one.name, name));
  }

  get ignored(): readonly Stranger[] {
    return [...this.#names].map(([id, name]) => ({ id, name }));
  }

  reportNamed(name: string): string | null {
    const stranger = this.#find(name) ?? this.ignored.find((one) => isNamed(one.name, name));
    if (!stranger) return t('net.mod.nobody', { name });
    this.report(stranger);
    return null;
  }

  /** The player writes what has happened; what the other has said of late goes with it. */
  report({ id, name }: Stranger): void {
    writeReport(name, async (words) => {
      const said = (this.#heard.get(id)?.lines ?? []).map((line) => `> ${line}`);
      const subject = t('online.reportAbout', { name });
      const body = [words, ...said].join('\n');
      const answer = await this.service.ask('report', {
        character: this.character(),
        who: id,
        subject,
        body,
      });
      if (!answer.ok) return refusalText(answer);
      hudText(t('online.reported', { name }));
      return null;
    });
  }

  // --- With the character's save

  write(): Readonly<Record<string, string>> {
    return Object.fromEntries(this.#names);
  }

  load(ignored: Readonly<Record<string, string>>): void {
    for (const [id, name] of Object.entries(ignored)) {
      this.ids.add(id);
      this.#names.set(id, name);
    }
  }

  end(): void {
    for (const stop of this.#stops) stop();
  }
}
