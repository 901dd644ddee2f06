/** Parses documents of wilderness layouts: their size and objects. */

export interface LayoutObject {
  /** 0 a model, 1 a flat. */
  readonly type: 0 | 1;
  /** From the document. May repeat within a layout, so use the index in the list to identify an object. */
  readonly objectID: number;
  /** From the document: "216.10" is another flat than "216.1". */
  readonly name: string;
  readonly modelId?: number;
  readonly flat?: { readonly archive: number; readonly record: number };
  /** Metres from the layout's corner. */
  readonly posX: number;
  readonly posY: number;
  readonly posZ: number;
  readonly scaleX: number;
  readonly scaleY: number;
  readonly scaleZ: number;
  /** A unit quaternion, or all 0 for an object that was never placed. */
  readonly rotW: number;
  readonly rotX: number;
  readonly rotY: number;
  readonly rotZ: number;
}

export interface WildernessLayout {
  readonly layoutName: string;
  /** Size in ground tiles, northwards and eastwards. */
  readonly height: number;
  readonly width: number;
  readonly objects: readonly LayoutObject[];
}

const REALS = ['posX', 'posY', 'posZ', 'scaleX', 'scaleY', 'scaleZ', 'rotW', 'rotX', 'rotY', 'rotZ'] as const;
const FIELDS = ['type', 'objectID', 'name', ...REALS] as const;

const WHOLE = /^(0|[1-9]\d*)$/;
const REAL = /^-?(0|[1-9]\d*)(\.\d+)?(E-\d\d)?$/;
const FLAT = /^(\d+)\.(\d+)$/;

/** Reads a document element by element, and throws if the next one is not the expected one. */
class Elements {
  #at = 0;

  constructor(
    private readonly layoutName: string,
    private readonly text: string,
  ) {}

  fail(what: string): never {
    const line = this.text.slice(0, this.#at).split('\n').length;
    throw new Error(`[layouts] ${this.layoutName}, line ${line}: ${what}`);
  }

  #skipBlanks(): void {
    while ('\t\r\n'.includes(this.text[this.#at] ?? ' ')) this.#at++;
  }

  has(tag: string): boolean {
    this.#skipBlanks();
    return this.text.startsWith(tag, this.#at);
  }

  expect(tag: string): void {
    if (!this.has(tag)) this.fail(`${tag} should stand here`);
    this.#at += tag.length;
  }

  value(field: string, form: RegExp): string {
    this.expect(`<${field}>`);
    const end = this.text.indexOf('<', this.#at);
    const value = this.text.slice(this.#at, Math.max(end, this.#at));
    if (!form.test(value)) this.fail(`${field} cannot be "${value.slice(0, 40)}"`);
    this.#at = end;
    this.expect(`</${field}>`);
    return value;
  }

  end(): void {
    this.#skipBlanks();
    if (this.#at < this.text.length) this.fail('nothing should follow the layout');
  }
}

function readObject(elements: Elements): LayoutObject {
  elements.expect('<object>');
  const values = Object.fromEntries(
    FIELDS.map((field) => {
      const form =
        field === 'type'
          ? /^[01]$/
          : field === 'objectID'
            ? WHOLE
            : field === 'name'
              ? /^\d+(\.\d+)?$/
              : REAL;
      return [field, elements.value(field, form)];
    }),
  ) as Record<(typeof FIELDS)[number], string>;
  elements.expect('</object>');
  const { name } = values;
  const flat = FLAT.exec(name);
  if ((values.type === '1') !== (flat !== null)) elements.fail(`"${name}" is of the other type`);
  const reals = Object.fromEntries(REALS.map((field) => [field, Math.fround(Number(values[field]))]));
  return Object.freeze({
    type: flat ? 1 : 0,
    objectID: Number(values.objectID),
    name,
    ...(flat ? { flat: { archive: Number(flat[1]), record: Number(flat[2]) } } : { modelId: Number(name) }),
    ...(reals as Record<(typeof REALS)[number], number>),
  });
}

export function readWildernessLayout(layoutName: string, text: string): WildernessLayout {
  const elements = new Elements(layoutName, text);
  elements.expect('<locationPrefab>');
  const height = Number(elements.value('height', WHOLE));
  const width = Number(elements.value('width', WHOLE));
  if (height < 1 || width < 1) elements.fail('a footprint has at least one tile');
  const objects: LayoutObject[] = [];
  do objects.push(readObject(elements));
  while (elements.has('<object>'));
  elements.expect('</locationPrefab>');
  elements.end();
  return Object.freeze({ layoutName, height, width, objects: Object.freeze(objects) });
}
