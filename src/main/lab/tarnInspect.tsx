/** Shows the contents of a body archive and its master file, for those who make or repair them. Nothing is uploaded. */

import { useSignal } from '@preact/signals';
import { render } from 'preact';
import { useEffect } from 'preact/hooks';
import type { ItemRecord } from '../../assets/tarnwick/tarnAnim';
import { type ItemPart, PART_ROWS } from '../../assets/tarnwick/tarnItemMap';
import { type MasterContents, readMaster } from '../../assets/tarnwick/tarnNpc';
import { type ArchiveEntry, TarnQbaFile } from '../../assets/tarnwick/tarnQbaFile';
import { pickFiles } from '../../systems/data/pickedFiles';
import { reportLoaded } from '../../systems/pageReport';
import './tarnInspect.css';

interface Archive {
  readonly name: string;
  readonly bytes: Uint8Array;
  readonly index: readonly ArchiveEntry[];
}
type Master = MasterContents & { readonly name: string; readonly bytes: Uint8Array };

interface Findings {
  readonly archive: Archive | null;
  readonly master: Master | null;
  readonly messages: readonly string[];
}

async function lookInto(files: readonly File[], before: Findings): Promise<Findings> {
  let { archive, master } = before;
  const messages: string[] = [];
  for (const file of files) {
    const { name } = file;
    try {
      if (/\.qba$/i.test(name)) {
        const bytes = new Uint8Array(await file.arrayBuffer());
        archive = { name, bytes, index: new TarnQbaFile(bytes, name).entries };
      } else if (/\.qsm$/i.test(name)) {
        const bytes = new Uint8Array(await file.arrayBuffer());
        master = { name, bytes, ...readMaster(bytes, name) };
      } else messages.push(`${name}: not a .qba or .qsm`);
    } catch (error) {
      messages.push(`${name}: ${error instanceof Error ? error.message : String(error)}`);
    }
  }
  return { archive, master, messages };
}

const kilobytes = (bytes: number): string => `${(bytes / 1000).toFixed(1)} kB`;

function partText({ part, male, female }: ItemPart): string {
  const models = [...new Set([male, female])].filter((model) => model !== null);
  return `${PART_ROWS[part]?.name ?? part}: ${models.join(' | ') || 'hidden'}`;
}

const itemRow = ({ id, model, parts, enchanted }: ItemRecord): readonly string[] => [
  enchanted ? `${id} (enchanted)` : id,
  model,
  parts.map(partText).join('\n'),
];

function Table({ title, rows }: { readonly title: string; readonly rows: readonly (readonly string[])[] }) {
  return (
    <details open={rows.length <= 30}>
      <summary>
        {title} <b>{rows.length}</b>
      </summary>
      <table>
        <tbody>
          {rows.map((cells) => (
            <tr key={cells[0]}>
              {cells.map((cell, column) => (
                <td key={column}>{cell}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </details>
  );
}

function Inspector() {
  const found = useSignal<Findings>({ archive: null, master: null, messages: [] });
  const wanted = useSignal('');
  const read = async (files: readonly File[]) => {
    found.value = await lookInto(files, found.value);
  };
  useEffect(() => {
    const stop = new AbortController();
    const drop = (event: DragEvent) => {
      event.preventDefault();
      void read([...(event.dataTransfer?.files ?? [])]);
    };
    // Runs before the game's own drop handler, which would install the files.
    addEventListener('drop', drop, { capture: true, signal: stop.signal });
    return () => stop.abort();
  }, []);
  const { archive, master, messages } = found.value;
  const sift = (rows: readonly (readonly string[])[]) =>
    rows.filter((cells) => cells.some((cell) => cell.toLowerCase().includes(wanted.value)));
  return (
    <main class="inspector">
      <header>
        <h1>TARNWICK DATA INSPECTOR</h1>
        <p>Drop Tarnwick.qba and Tarnwick.qsm here. Your files stay in this tab.</p>
        <button
          type="button"
          onClick={() => void pickFiles(['.qba', '.qsm']).then((files) => files && read(files))}
        >
          open files
        </button>
        <input
          type="search"
          placeholder="filter"
          onInput={(event) => (wanted.value = event.currentTarget.value.toLowerCase())}
        />
        {messages.map((message) => (
          <p key={message} class="bad">
            {message}
          </p>
        ))}
      </header>
      {archive && (
        <section>
          <h2>
            {archive.name} · {kilobytes(archive.bytes.length)}
          </h2>
          <Table
            title="files"
            rows={sift(archive.index.map(({ name, bytes }) => [name, kilobytes(bytes)]))}
          />
        </section>
      )}
      {master && (
        <section>
          <h2>
            {master.name} · {kilobytes(master.bytes.length)}
          </h2>
          <Table title="peoples" rows={sift(master.peoples.map(itemRow))} />
          <Table title="faces" rows={sift(master.faces.map(itemRow))} />
          <Table title="armors" rows={sift(master.armors.map(itemRow))} />
          <Table title="weapons" rows={sift(master.weapons.map(itemRow))} />
          <Table title="clothes" rows={sift(master.clothes.map(itemRow))} />
          <Table title="parts" rows={sift(master.parts.map(({ id, model }) => [id, model]))} />
          <Table
            title="settings"
            rows={sift(master.settings.map(({ name, value }) => [name, String(value)]))}
          />
        </section>
      )}
    </main>
  );
}

export function show(stage: HTMLElement): void {
  render(<Inspector />, stage);
  reportLoaded();
}
