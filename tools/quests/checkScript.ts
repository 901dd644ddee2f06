/** Finds faults in one script, with the game's own parser and statements. */

import { FIRST_BENEATH } from '../../src/quests/individuals';
import { codeIn, namedIn } from '../../src/quests/machine/macros';
import type {
  Declaration,
  ItemClass,
  QuestDefinition,
  TaskDefinition,
} from '../../src/quests/script/definition';
import { messageHeading, parseQuestScript, ScriptError } from '../../src/quests/script/readScript';
import { messageId, numbersOf, type QuestTables, type TableName } from '../../src/quests/script/tables';
import {
  type Evaluation,
  OPERANDS,
  type OperandKind,
  type OperandName,
} from '../../src/quests/statements/operands';
import { createStatement } from '../../src/quests/statements/registry';
import type { QuestAction } from '../../src/quests/statements/statement';
import { ATTRIBUTES, SKILLS } from '../../src/rules/entity';
import { ITEM_GROUPS } from '../../src/rules/items/item';
import { foundKinds } from '../../src/rules/items/templates';
import { hasGift } from '../../src/rules/magic/gifts';
import { hasText } from '../../src/text/textManager';
import { MEANS_ANOTHER } from './exceptions';
import { findWrongPronouns, sexOf } from './pronouns';

export interface Fault {
  readonly line: number;
  readonly text: string;
  /** May be intended. */
  readonly isWarning?: true;
}

/**
 * One parsed statement with its origin. All tasks share one flat list, so a check can look for a
 * statement anywhere in the quest.
 */
interface Line {
  readonly action: QuestAction;
  readonly line: number;
  readonly task: TaskDefinition;
}

/** Operands that name a row of a table. */
const TABLES: Partial<Record<OperandName, TableName>> = {
  spell: 'spells',
  disease: 'diseases',
  sound: 'sounds',
  placeType: 'places',
};
/** Larger numbers in the table of places belong to places of their own. */
const LAST_DOMAIN = 2;
/**
 * These pass as names of a disease without a row in the table of diseases. Climates have no table
 * at all, so the list below is all that `checkName` accepts for them.
 */
const CURSES = ['vampirism', 'lycanthropy'];
const CLIMATES = ['desert', 'desert2', 'mountain', 'mountainwoods'];

/**
 * Holds one parsed script and gathers its faults. The constructor turns the lines of the tasks
 * into actions, and `run` lets each check add to the shared `faults`. Use an instance for one run
 * only, since a second would add the same faults again.
 */
class ScriptCheck {
  readonly faults: Fault[] = [];
  private readonly resources: ReadonlyMap<string, Declaration>;
  private readonly tasks: ReadonlyMap<string, TaskDefinition>;
  private readonly lines: readonly Line[];

  constructor(
    private readonly definition: QuestDefinition,
    private readonly tables: QuestTables,
    private readonly text: string,
    private readonly isOffered: boolean,
    private readonly hasScript: (key: string) => boolean,
  ) {
    // If a symbol is declared twice, the map keeps the last declaration. That is why
    // `checkSymbols` goes through the lists of the definition and not through these maps.
    this.resources = new Map(definition.resources.map((resource) => [resource.symbol, resource]));
    this.tasks = new Map(definition.tasks.map((task) => [task.symbol, task]));
    // A line that no statement matches is reported here and left out of `lines`, so the later
    // checks do not see it. If it was the only line to start a task, `checkFlow` reports that task
    // too.
    const lines: Line[] = [];
    for (const task of definition.tasks) {
      for (const { text: statement, line } of task.lines) {
        const action = createStatement(statement);
        if (action) lines.push({ action, line, task });
        else this.fault(line, `no statement is written "${statement}"`);
      }
    }
    this.lines = lines;
  }

  run(): readonly Fault[] {
    this.checkMessages();
    this.checkPronouns();
    this.checkVerbs();
    this.checkSymbols();
    for (const resource of this.definition.resources) this.checkDeclaration(resource);
    for (const line of this.lines) this.checkLine(line);
    this.checkFlow();
    this.checkEarlyTalk();
    this.checkLetters();
    this.checkUse();
    // The sort is stable: faults on the same line stay in the order in which the checks above
    // found them.
    return this.faults.toSorted((a, b) => a.line - b.line);
  }

  private fault(line: number, text: string): void {
    this.faults.push({ line, text });
  }

  private warn(line: number, text: string): void {
    this.faults.push({ line, text, isWarning: true });
  }

  /**
   * Works on the raw text, because comments and misspelt headings have to be seen as they were
   * written. Lines before "QRC:" are the head, those between it and "QBN:" are messages, and the
   * rest is left to the checks of the statements.
   */
  private checkMessages(): void {
    const lines = this.text.split(/\r?\n/);
    const begin = lines.findIndex((line) => line.trim() === 'QRC:');
    const end = lines.findIndex((line) => line.trim() === 'QBN:');
    const seen = new Set<number>();
    for (const [at, line] of lines.entries()) {
      const number = at + 1;
      // The head may hold blank lines, lines that begin with a dash, and the three named entries.
      if (at < begin && line.trim() !== '' && !/^(-|(Quest|DisplayName|Messages):)/.test(line.trim())) {
        this.fault(number, `"${line}" does not belong in the head of a script`);
      }
      if (at <= begin || at >= end) continue;
      const id = messageHeading(line);
      if (id !== null) {
        if (seen.has(id)) this.fault(number, `there is a message ${id} already`);
        seen.add(id);
        // A heading may give a name and a number, as in "Name: [1000]". The two must agree, so the
        // name is looked up and its number compared with the one that was read.
        const name = /^\s*(\w+):\s+\[/.exec(line)?.[1];
        if (name && messageId(name) !== id) this.fault(number, `${name} is message ${messageId(name)}`);
      } else if (line.startsWith('-')) {
        // Before the first message a dash at the start is an ordinary comment. After it, the line
        // was probably meant as text and would be lost. The test uses the untrimmed line, so
        // indenting is enough to pass.
        if (seen.size > 0) this.fault(number, `"${line}" is read as a comment: indent it`);
      } else if (/^\s*(message\W*\d+|\w+:\s+\[\d+\])/i.test(line)) {
        // Reached only when `messageHeading` has refused the line. Without this, a mistyped
        // heading would silently become text of the message above it.
        this.fault(number, `"${line}" looks like the head of a message, but is not`);
      } else this.checkText(number, line);
    }
  }

  private checkPronouns(): void {
    const lines = this.text.split(/\r?\n/);
    for (const { message, text } of findWrongPronouns(this.definition, this.tables)) {
      // Entries have the form of key, space and number, such as "40C00Y00 1020", so an exception
      // holds for one message and not for the whole quest.
      if (MEANS_ANOTHER.includes(`${this.definition.key} ${message}`)) continue;
      // The pronoun check knows only the message, so the fault goes to the line of its heading.
      // The added 1 turns an index into a line number.
      this.fault(lines.findIndex((line) => messageHeading(line) === message) + 1, text);
    }
  }

  /** A random item may have a plural name: "the Iron Boots is gone". */
  private checkVerbs(): void {
    const lines = this.text.split(/\r?\n/);
    for (const declared of this.definition.resources) {
      if (declared.kind !== 'Item' || !this.mayBePlural(declared.item)) continue;
      // The leading underscore is taken off before both are added, so `_item` and `item` both give
      // `_item_`.
      const name = `_${declared.symbol.replace(/^_/, '')}_`;
      const singular = new RegExp(`${name} (is|was|has|does)\\b|\\b(Is|Was|Has|Does) the ${name}`);
      for (const [message, variants] of this.definition.messages) {
        // The lines of a variant are joined, so that a name at the end of one line and its verb at
        // the start of the next are still found together. Only the first hit in a message is
        // reported for each item.
        const texts = variants.map((variant) => variant.map(({ text }) => text.trim()).join(' '));
        const [wrong] = texts.flatMap((text) => singular.exec(text)?.[0] ?? []);
        const line = lines.findIndex((one) => messageHeading(one) === message) + 1;
        if (wrong) this.fault(line, `"${wrong}": the item may have a plural name`);
      }
    }
  }

  private mayBePlural(item: ItemClass): boolean {
    // The row starts with a group and a place within it. A place of 0 or more means one fixed
    // item, whose name is known. Without a row both stay -1, no group is found, and the answer is
    // false.
    const [at = -1, place = -1] = item.by === 'name' ? (this.tables.row('items', item.name) ?? []) : [];
    const group = ITEM_GROUPS[at];
    if (!group || place >= 0) return false;
    // An s after another letter counts as a plural: "Boots" matches, "Cuirass" does not. Magic
    // items are judged by the names of armor.
    return foundKinds(group === 'MagicItems' ? 'Armor' : group).some(({ name }) => /[^s]s$/.test(name));
  }

  private checkText(line: number, text: string): void {
    // Takes letters, at most one digit and further small letters after the percent sign, so a
    // number such as "50%" is not taken for a code.
    for (const [whole, letters] of text.matchAll(/%([A-Za-z]+\d?[a-z]*)/g)) {
      if (letters && codeIn(letters) === null) this.fault(line, `${whole} is no code`);
    }
    // Both are in lower case.
    if (/(?<!\bthe )%r?t\b/i.test(text)) this.fault(line, 'write "the %t", and "Lord" before a name');
    if (/[.!?]"? %di\b/.test(text)) this.fault(line, '%di cannot begin a sentence');
    // Splits a reference into its prefix and the run up to the last underscore: `__giver_` gives
    // `__` and `giver_`. `namedIn` then looks for a declared symbol in the run, and the prefix
    // must be one that `PREFIXES` allows for that kind. So `=clock_` passes for a clock, but
    // `_clock_` does not.
    for (const [whole, prefix = '', run = ''] of text.matchAll(/(={1,2}|_{1,4})([A-Za-z0-9][\w.-]*_)/g)) {
      const named = namedIn(run, (symbol) => this.resources.get(symbol));
      if (!named) this.fault(line, `${whole} names nothing`);
      else if (!PREFIXES[named.resource.kind].includes(prefix)) {
        this.fault(line, `${whole} asks a ${named.resource.kind.toLowerCase()} for what it does not have`);
      } else if (
        prefix === '_' &&
        named.resource.kind === 'Place' &&
        named.resource.names.includes('palace')
      ) {
        // `whole` already has one underscore, so `_castle_` yields the advice to write "the palace
        // of __castle_".
        this.fault(line, `a palace is only called "Palace": write "the palace of _${whole}"`);
      }
    }
  }

  private checkSymbols(): void {
    // Maps the small-letter form of each symbol to its first spelling. With `_Giver` stored,
    // `_giver` differs in case only, while a second `_Giver` is a repeated declaration.
    const seen = new Map<string, string>();
    const declare = (symbol: string, line: number, isClock: boolean) => {
      const other = seen.get(symbol.toLowerCase());
      if (other === undefined) seen.set(symbol.toLowerCase(), symbol);
      else if (other !== symbol) this.fault(line, `${symbol} and ${other} differ in letter case only`);
      else if (!isClock) this.fault(line, `${symbol} is declared twice`);
    };
    for (const { symbol, line } of this.definition.resources) declare(symbol, line, false);
    for (const { symbol, line, head } of this.definition.tasks) {
      if (head === 'startup' || head === 'until') continue;
      // A clock and the task that runs when it ends share one symbol, so that task may repeat a
      // name that is already declared.
      const isClock = this.resources.get(symbol)?.kind === 'Clock';
      declare(symbol, line, isClock);
    }
  }

  private checkDeclaration(resource: Declaration): void {
    // Message 0 stands for none, and `checkMessage` lets it pass.
    const { line, anyInfo, rumors, symbol } = resource;
    for (const message of [anyInfo, rumors]) this.checkMessage(line, message);
    const missing = (table: TableName, name: string) => {
      if (!this.tables.row(table, name)) this.fault(line, `no table has "${name}"`);
    };
    if (resource.kind === 'Foe') {
      missing('foes', resource.name);
      if (resource.person) this.checkFigure(resource, resource.person);
    }
    if (resource.kind === 'Person') {
      missing('factions', resource.name);
      // A person may live where another person does. Only if the symbol is not a person must it be
      // a declared place.
      if (resource.lives && this.resources.get(resource.lives)?.kind !== 'Person')
        this.checkSymbol(line, 'place', resource.lives);
    }
    if (resource.kind === 'Clock') {
      // The goals of a clock must be resources. The name of a task does not do here.
      for (const goal of resource.to) if (!this.resources.has(goal)) this.fault(line, `there is no ${goal}`);
    }
    if (resource.kind === 'Place') for (const name of resource.names) missing('places', name);
    if (resource.kind === 'Item') {
      this.checkMessage(line, resource.used);
      const { item } = resource;
      // Gifts are looked up apart from the table of items. An item described without a name has
      // nothing to look up.
      if (item.by === 'gift') {
        if (!hasGift(item.name)) this.fault(line, `there is no gift "${item.name}"`);
      } else if ('name' in item) missing('items', item.name);
    }
    // A resource is used if a statement has it in a field, alone or in a list, or if the text from
    // "QRC:" on refers to it. Without its leading underscore, `_giver` is searched as `giver_`,
    // which finds `_giver_`, `__giver_` and `=giver_` alike.
    const isNamed = this.lines.some(({ action }) => Object.values(action.fields).flat().includes(symbol));
    if (!isNamed && !this.text.includes(`${symbol.replace(/^_/, '')}_`, this.text.indexOf('QRC:'))) {
      this.warn(line, `${symbol} is not used`);
    }
  }

  /** A foe that represents a person or another foe must look like a man or a woman, as they do. */
  private checkFigure(foe: Declaration, symbol: string): void {
    this.checkSymbol(foe.line, 'personOrFoe', symbol);
    const person = this.resources.get(symbol);
    // Both are compared by the same rule. If the symbol is not declared, `checkSymbol` has
    // reported it, and the comparison is left out.
    const [figure, sex] = [foe, person].map((one) => one && sexOf(one, this.tables));
    if (person && figure !== sex) {
      this.fault(foe.line, `${symbol} must be ${figure}, as the figure of ${foe.symbol} is`);
    }
  }

  private checkMessage(line: number, message: number): void {
    if (message !== 0 && !this.definition.messages.has(message)) {
      this.fault(line, `there is no message ${message}`);
    }
  }

  private checkLine({ action, line, task }: Line): void {
    for (const [name, value] of Object.entries(action.fields)) {
      const operand = name as OperandName;
      // Each field of an action needs an entry in `OPERANDS`, which tells what its value refers
      // to. A field without one would make this line throw.
      const { kind, absent } = OPERANDS[operand];
      // An operand that was left out holds its `absent` value, which must not be looked up as if
      // somebody had written it.
      if (value === absent) continue;
      if (kind === 'message') this.checkMessage(line, Number(value));
      else if (kind === 'name') this.checkName(line, operand, String(value));
      else if (kind !== 'number') for (const symbol of symbolsOf(value)) this.checkSymbol(line, kind, symbol);
    }
    const { expression, message } = action.fields;
    // The loop above accepts a missing message as an absent operand. For these statements it is
    // required, so their wording is tested as well.
    if (/^(say|prompt|log)/.test(textOf(task, line)) && message === 0) {
      this.fault(line, `"${textOf(task, line)}" names no message`);
    }
    if (Array.isArray(expression)) {
      // The words of the written line are searched, and one of each is enough for the fault,
      // wherever they stand.
      const words = textOf(task, line).split(' ');
      if (words.includes('and') && words.includes('or')) this.fault(line, '"and" and "or" do not mix');
    }
    for (const { label } of (action.fields['choices'] ?? []) as readonly { label: string }[]) {
      if (!hasText(`quest.answer.${label}`)) this.fault(line, `no text for the answer "${label}"`);
    }
    this.checkPlacing(line, action);
  }

  private checkName(line: number, operand: OperandName, name: string): void {
    const table = TABLES[operand];
    // One match is enough. Skills must be written exactly as listed, attributes in any letter
    // case, and a faction may also be a declared resource. The operands in the last list are free
    // names, so a wrong one is not noticed here.
    const known =
      (table && this.tables.row(table, name)) ||
      (operand === 'disease' && CURSES.includes(name)) ||
      (operand === 'climate' && CLIMATES.includes(name)) ||
      (operand === 'skill' && SKILLS.some((skill) => skill === name)) ||
      (operand === 'attribute' && ATTRIBUTES.some((attribute) => attribute === name.toLowerCase())) ||
      (operand === 'faction' && (this.tables.row('factions', name) || this.resources.has(name))) ||
      (operand === 'key' && this.hasScript(name)) ||
      ['song', 'block', 'variant', 'order', 'readiness'].includes(operand);
    if (!known) this.fault(line, `nothing is called "${name}"`);
  }

  private checkSymbol(line: number, kind: OperandKind, symbol: string): void {
    const resource = this.resources.get(symbol);
    // The symbol of a clock also serves as a task, even if no task of that name is written.
    const isTask = this.tasks.has(symbol) || resource?.kind === 'Clock';
    if (kind === 'task') {
      if (!isTask) this.fault(line, `there is no task ${symbol}`);
    } else if (!resource) this.fault(line, `${symbol} is not declared`);
    else if (!RESOURCE_KINDS[kind]?.includes(resource.kind)) {
      this.fault(line, `${symbol} is a ${resource.kind.toLowerCase()}, not a ${kind}`);
    }
  }

  private checkPlacing(line: number, { typeName, fields }: QuestAction): void {
    const place = this.resources.get(String(fields['place']));
    if (!/^Place(Npc|Foe|Item)$/.test(typeName) || place?.kind !== 'Place') return;
    // Only the first name of the place is looked at. An unknown name gives an empty row, which
    // passes here because `checkDeclaration` reports it.
    const numbers = this.tables.row('places', place.names[0] ?? '') ?? [];
    const [domain, type = 0] = numbers;
    // A row that starts with 2 is refused whatever follows. One that starts with 1 is refused from
    // 17 up: 1, 16 passes and 1, 17 does not.
    if (domain === 2 || (domain === 1 && type >= 17) || isSurface(numbers)) {
      this.fault(line, `nothing can be put at ${place.symbol}, which is outdoors`);
    }
  }

  private checkFlow(): void {
    const set = new Set<string>();
    const started = new Set<string>();
    for (const { action } of this.lines) {
      // These name a task in order to unset it, so they must not count as what sets it.
      if (action.typeName === 'ClearTask' || action.typeName === 'UnsetTask') continue;
      if (action.typeName === 'StartStopTimer') started.add(String(action.fields['clock']));
      for (const [name, value] of Object.entries(action.fields)) {
        // An expression reads tasks, while other operands of this kind set them. A new statement
        // that only reads a task through another operand would hide tasks that nothing sets.
        const isSetter = OPERANDS[name as OperandName].kind === 'task' && name !== 'expression';
        if (isSetter) for (const symbol of symbolsOf(value)) set.add(symbol);
      }
    }
    for (const { symbol, head, line, lines } of this.definition.tasks) {
      // Tasks with other heads, and those without lines, need nothing to set them.
      if (head !== 'task' || lines.length === 0) continue;
      const hasCondition = this.lines.some(
        ({ action, task }) => task.symbol === symbol && action.isTriggerCondition,
      );
      // A task may be set in three ways: by a condition among its own lines, by a statement that
      // names it, or by a started clock with its symbol.
      if (!hasCondition && !set.has(symbol) && !started.has(symbol)) {
        this.fault(line, `nothing sets the task ${symbol}`);
      }
    }
    for (const { kind, symbol, line } of this.definition.resources) {
      if (kind === 'Clock' && !started.has(symbol)) this.warn(line, `the clock ${symbol} is never started`);
    }
    // Looks only for a statement that ends the quest, not whether its task can be reached.
    if (!this.lines.some(({ action }) => action.typeName === 'EndQuest')) {
      this.fault(1, 'the quest never ends');
    }
  }

  /** A person who appears in a later task is nowhere before, and cannot answer a player who comes too early. */
  private checkEarlyTalk(): void {
    for (const { kind, symbol } of this.definition.resources) {
      if (kind !== 'Person') continue;
      const about = this.lines.filter(({ action }) => action.fields['person'] === symbol);
      const tasksOf = (...types: string[]) =>
        about.filter(({ action }) => types.includes(action.typeName)).map(({ task }) => task);
      const appearances = tasksOf('CreateNpc', 'PlaceNpc');
      // Somebody who is never placed, or who is there from the startup task on, cannot be met too
      // early.
      if (appearances.length === 0 || appearances.some(({ head }) => head === 'startup')) continue;
      const clicks = tasksOf('ClickedNpc').map((task) => task.symbol);
      for (const { action, line, task } of this.lines) {
        const terms = (action.fields['expression'] ?? []) as readonly Evaluation[];
        // Finds an expression that wants a click on the person and denies each task in which they
        // appear. If `_arrives` places them, `_clicked and not _arrives` is such a case: it asks
        // for a click on somebody who is not there.
        const isEarly =
          terms.some((term) => clicks.includes(term.task)) &&
          appearances.every((one) =>
            terms.some((term) => term.op.endsWith('not') && term.task === one.symbol),
          );
        // Only a task that says something is an attempt to answer the early player. Others are let
        // pass.
        if (isEarly && task.lines.some(({ text }) => text.startsWith('say'))) {
          this.fault(line, `${symbol} is not there yet: create them at the start`);
        }
      }
    }
  }

  /** A clock may run out while the player is in a dungeon. Only a letter with `notify` waits until they come out. */
  private checkLetters(): void {
    for (const { action, line, task } of this.lines) {
      const { item } = action.fields;
      const letter = this.resources.get(String(item));
      const isLetter = letter?.kind === 'Item' && letter.item.by === 'name' && letter.item.name === 'letter';
      // Only the task with the clock's own symbol is meant. A letter given in a task that this one
      // starts is not reported.
      const isByClock = this.resources.get(task.symbol)?.kind === 'Clock';
      if (action.typeName === 'GetItem' && isLetter && isByClock)
        this.fault(line, `a courier brings ${item}: write "give pc", with "notify"`);
    }
  }

  private checkUse(): void {
    // Actions without a message add undefined, which does no harm because only numbers are looked
    // up.
    const said = new Set<unknown>();
    for (const { action } of this.lines) said.add(action.fields['message']);
    for (const resource of this.definition.resources) {
      said.add(resource.anyInfo).add(resource.rumors);
      if (resource.kind === 'Item') said.add(resource.used);
    }
    for (const id of this.definition.messages.keys()) {
      // Messages below 1010 may go without a statement or a resource that names them.
      if (id >= 1010 && !said.has(id)) this.warn(1, `nothing shows message ${id}`);
    }
    if (!this.isOffered) return;
    for (const id of [1000, 1001, 1002]) {
      // A message whose variants have no lines counts as missing, just like one that is not there.
      if (!this.definition.messages.get(id)?.some((variant) => variant.length > 0)) {
        this.warn(1, `an offered quest wants a message ${id}`);
      }
    }
  }
}

/** Whether a place of its own is above ground, and no guild's hall. A place's dungeon has the next number. */
const isSurface = ([number = 0, within = 0, guild = -1]: readonly number[]): boolean =>
  number > LAST_DOMAIN && guild <= 0 && within < FIRST_BENEATH && !numbersOf('places').has(number - 1);

/**
 * The prefixes that a text may put before each kind of resource. `checkText` reports others, so
 * `==` is accepted for a person but not for an item.
 */
const PREFIXES: Readonly<Record<Declaration['kind'], readonly string[]>> = {
  Person: ['_', '__', '___', '____', '=', '=='],
  Place: ['_', '__', '___', '____'],
  Item: ['_', '='],
  Foe: ['_', '='],
  Clock: ['='],
};

const RESOURCE_KINDS: Partial<Record<OperandKind, readonly Declaration['kind'][]>> = {
  person: ['Person'],
  place: ['Place'],
  item: ['Item'],
  foe: ['Foe'],
  clock: ['Clock'],
  personOrFoe: ['Person', 'Foe'],
};

/**
 * Gives the statement as written, for checks that depend on its wording. The line number must
 * belong to the same task, or the result is empty.
 */
function textOf(task: TaskDefinition, line: number): string {
  return task.lines.find((candidate) => candidate.line === line)?.text ?? '';
}

/** The symbols in an operand, which is one symbol, a list or an expression. */
function symbolsOf(value: unknown): readonly string[] {
  // Entries of a list are symbols themselves, while the terms of an expression hold theirs in
  // `task`. Numbers and other values yield no symbols.
  if (typeof value === 'string') return [value];
  if (!Array.isArray(value)) return [];
  return value.map((entry: string | { readonly task: string }) =>
    typeof entry === 'string' ? entry : entry.task,
  );
}

/**
 * Without options for them, a quest counts as not offered and each key of another script is
 * accepted, so one script can be checked alone.
 */
export interface CheckOptions {
  readonly tables: QuestTables;
  readonly isOffered?: boolean;
  hasScript?(key: string): boolean;
}

export function checkScript(
  key: string,
  text: string,
  { tables, isOffered = false, hasScript = () => true }: CheckOptions,
): readonly Fault[] {
  // A script that cannot be parsed gives just this one fault, since the other checks need its
  // definition. Errors of other kinds are thrown on and not shown as faults of the script.
  try {
    const definition = parseQuestScript(key, text);
    return new ScriptCheck(definition, tables, text, isOffered, hasScript).run();
  } catch (error) {
    if (error instanceof ScriptError) return [{ line: error.line, text: error.fault }];
    throw error;
  }
}
