/** Parses the text file of a quest: header, messages (`QRC:`) and logic (`QBN:`). */

import { readDeclaration } from './declarations';
import {
  type Declaration,
  type MessageLine,
  type QuestDefinition,
  symbolName,
  type TaskDefinition,
  type Variant,
} from './definition';
import { isFlagName, messageId } from './tables';

/** Syntax error in a script, with its line. */
export class ScriptError extends Error {
  constructor(
    readonly key: string,
    readonly line: number,
    readonly fault: string,
  ) {
    super(`[quest] ${key}.txt:${line}: ${fault}`);
  }
}

/** Key of a script: its file name without folders and `.txt`. */
export function questFileKey(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1).replace(/\.txt$/, '');
}

const NUMBERED = /^\s*Message:\s+(\d+)\s*$/;
const STATIC = /^\s*([A-Za-z]\w*):\s+\[(\d+)\]\s*$/;

/** The number in a message's heading, or null for a line of text. */
export function messageHeading(line: string): number | null {
  const found = NUMBERED.exec(line)?.[1] ?? STATIC.exec(line)?.[2];
  if (found === undefined) return null;
  const name = STATIC.exec(line)?.[1];
  return name !== undefined && messageId(name) === 0 ? null : Number(found);
}

function readVariants(lines: readonly string[]): Variant[] {
  const variants: MessageLine[][] = [[]];
  for (const line of lines) {
    if (line.trim() === '<--->') variants.push([]);
    // A mark for centred lines, which windows do not need: they break the lines themselves.
    else if (line.startsWith('<ce>')) variants.at(-1)?.push({ text: line.slice(4).trim() });
    else variants.at(-1)?.push({ text: line.trimEnd() });
  }
  return variants.map((variant) => {
    const isText = ({ text }: MessageLine) => text !== '';
    return variant.slice(Math.max(variant.findIndex(isText), 0), variant.findLastIndex(isText) + 1);
  });
}

function readMessages(lines: readonly string[]): Map<number, readonly Variant[]> {
  const messages = new Map<number, readonly Variant[]>();
  let open: { id: number; lines: string[] } | null = null;
  const close = () => open && messages.set(open.id, readVariants(open.lines));
  for (const line of lines) {
    // Only in the first column: an indented signature of a letter may begin with a dash.
    if (line.startsWith('-')) continue;
    const id = line.includes(':') ? messageHeading(line) : null;
    if (id === null) open?.lines.push(line);
    else {
      close();
      open = { id, lines: [] };
    }
  }
  close();
  return messages;
}

const TASK_HEAD = /^(\S+) task:$/;
const UNTIL_HEAD = /^until (\S+) performed:$/;
const FLAG_HEAD = /^(\S+) (\S+)$/;
const VARIABLE = /^variable (\S+)$/;

function readHead(text: string, line: number, blocks: number): TaskDefinition | undefined {
  const last = text.charCodeAt(text.length - 1);
  if (last === 58 /* : */) {
    const task = TASK_HEAD.exec(text)?.[1];
    if (task) return { symbol: symbolName(task), head: 'task', line, lines: [] };
    const target = UNTIL_HEAD.exec(text)?.[1];
    if (target) {
      const name = symbolName(target);
      return { symbol: `until ${name} ${blocks}`, head: 'until', line, lines: [], target: name };
    }
  }
  const variable = text.startsWith('variable ') ? VARIABLE.exec(text)?.[1] : undefined;
  if (variable) return { symbol: symbolName(variable), head: 'variable', line, lines: [] };
  const [, flag = '', symbol = ''] = FLAG_HEAD.exec(text) ?? [];
  if (flag && isFlagName(flag)) return { symbol: symbolName(symbol), head: 'flag', line, lines: [], flag };
  return undefined;
}

function readLogic(key: string, lines: readonly string[], first: number) {
  const resources: Declaration[] = [];
  const startup: TaskDefinition = { symbol: '0', head: 'startup', line: first, lines: [] };
  const tasks: TaskDefinition[] = [startup];
  let open: TaskDefinition | null = startup;
  for (const [at, raw] of lines.entries()) {
    const line = first + at;
    const text = raw.trim().replace(/\s+/g, ' ');
    if (text.startsWith('-')) continue;
    if (text === '') {
      // Blank lines may separate the start-up block from the declarations, so only lines of its own open it.
      if (open !== startup || startup.lines.length > 0) open = null;
      continue;
    }
    let declaration: Declaration | undefined;
    try {
      declaration = readDeclaration(text, line);
    } catch (error) {
      throw new ScriptError(key, line, error instanceof Error ? error.message : String(error));
    }
    if (declaration) {
      resources.push(declaration);
      if (open !== startup || startup.lines.length > 0) open = null;
      continue;
    }
    const head = readHead(text, line, tasks.length);
    if (head) {
      tasks.push(head);
      open = head.head === 'variable' ? null : head;
    } else {
      // Lines without a head belong to the start-up block until the first task.
      if (!open && tasks.every(({ head }) => head === 'startup' || head === 'variable')) open = startup;
      if (!open) throw new ScriptError(key, line, `"${text}" belongs to no task`);
      open.lines.push({ text, line });
    }
  }
  return { resources, tasks };
}

/** Parses a script. Throws a `ScriptError` if it is invalid. */
export function parseQuestScript(key: string, text: string): QuestDefinition {
  const lines = (text.startsWith('\ufeff') ? text.slice(1) : text).split(/\r?\n/);
  const qrc = lines.findIndex((line) => line.trim() === 'QRC:');
  const qbn = lines.findIndex((line, at) => at > qrc && line.trim() === 'QBN:');
  if (qrc < 0 || qbn < 0) throw new ScriptError(key, 1, 'it lacks the line "QRC:" or, after it, "QBN:"');
  const title = lines.slice(0, qrc).find((line) => line.startsWith('DisplayName:'));
  return {
    key,
    questName: key,
    displayName: title?.slice('DisplayName:'.length).trim() ?? '',
    messages: readMessages(lines.slice(qrc + 1, qbn)),
    ...readLogic(key, lines.slice(qbn + 1), qbn + 2),
  };
}
