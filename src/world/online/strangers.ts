/** Ignored players and reports to the moderators. Players can be named if they are here or have spoken recently. */

import { type AccountService, refusalText } from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { reportOn } from '../../rules/online/letters';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { writeReport } from '../../ui/online/lettersWindow';

/** Number of speakers that can still be named, and of their lines in a report. */
const [MAX_SPEAKERS, REPORT_LINES] = [60, 6];
export const MAX_IGNORED = 200;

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
  /** Ids of ignored players. The connections filter by it. */
  readonly ids = new Set<string>();
  readonly #names = new Map<string, string>();
  readonly #heard = new Map<string, Speaker>();
  #lines: readonly RareziSessionClient[] = [];
  #stops: readonly (() => void)[] = [];

  constructor(
    private readonly service: AccountService,
    private readonly character: () => string,
  ) {}

  /** Records who speaks on these connections. */
  listen(...lines: readonly RareziSessionClient[]): void {
    this.#lines = lines;
    this.#stops = lines.map((line) =>
      line.line.on(({ from, name, text }) => {
        if (from !== line.id) this.#remember(from, name, text);
      }),
    );
  }

  #remember(id: string, name: string, text: string): void {
    const lines = [...(this.#heard.get(id)?.lines ?? []), text].slice(-REPORT_LINES);
    // Moves the speaker to the end: the first one is dropped first.
    this.#heard.delete(id);
    this.#heard.set(id, { name, lines });
    const [oldest] = this.#heard.keys();
    if (this.#heard.size > MAX_SPEAKERS && oldest !== undefined) this.#heard.delete(oldest);
  }

  #find(name: string): Stranger | null {
    const around = this.#lines.flatMap(({ peers }) => [...peers.values()]);
    const spoke = [...this.#heard].map(([id, speaker]) => ({ id, name: speaker.name }));
    return [...around, ...spoke].find((one) => isNamed(one.name, name)) ?? null;
  }

  // --- Commands; they return a text for the player

  ignoreNamed(name: string): string {
    const stranger = this.#find(name);
    return stranger ? this.ignore(stranger) : t('net.mod.nobody', { name });
  }

  ignore({ id, name }: Stranger): string {
    if (this.ids.size >= MAX_IGNORED) return t('online.ignoreFull', { n: MAX_IGNORED });
    this.ids.add(id);
    this.#names.set(id, name);
    for (const line of this.#lines) line.applyIgnoreList(id);
    return t('online.ignored', { name });
  }

  unignoreNamed(name: string): string {
    const stranger = this.ignored.find((one) => isNamed(one.name, name));
    return stranger ? this.unignore(stranger) : t('online.notIgnored', { name });
  }

  unignore({ id, name }: Stranger): string {
    this.ids.delete(id);
    this.#names.delete(id);
    for (const line of this.#lines) line.applyIgnoreList(id);
    return t('online.forgiven', { name });
  }

  /** By name, because letters have no id. */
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

  /** Opens a window for the report. The other player's last lines are added. */
  report({ id, name }: Stranger): void {
    const character = this.character();
    writeReport(character, name, async (words) => {
      const body = reportOn(words, this.#heard.get(id)?.lines ?? []);
      const answer = await this.service.ask('report', { character, who: id, body });
      if (!answer.ok) return refusalText(answer);
      hudText(t('online.reported', { name }));
      return null;
    });
  }

  // --- Saved with the character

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
