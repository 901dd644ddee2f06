/** In the page: the bridge script's one door to the shell. Loaded before any script of the page. */

export interface PagePort {
  /** One-way message. */
  post(message: unknown): void;
  /** Hears every message that the shell sends to this page. */
  hear(listener: (message: unknown) => void): void;
  /** Asks and blocks the page until the answer is here; the shell's refusal is thrown. */
  ask(question: string, key?: string, value?: string): string | null;
  /** The same without blocking. */
  askLater(question: string, key?: string, value?: string): Promise<string | null>;
  /** While the page is being left the browser lets nothing block it: only `askLater` still arrives. */
  readonly leaving: boolean;
}

export const BINDING = 'corvelPost';
export const HEAR = 'corvelHear';
/** What the page says when it closes its own window, which the browser itself does not let it do. */
export const CLOSE = 'close';
/** The frame in which the shell asks something over the page. */
export const OVERLAY_ID = 'corvel-overlay';

/** Begins what a page still has to say while it is being left. */
export const LAST_WORDS = 'last:';
/** The most that the browser still sends for a page that is gone. */
const KEPT_ALIVE = 60_000;

function address(question: string, key: string): string {
  return `/.shell/${question}?key=${encodeURIComponent(key)}`;
}

/** Null in documents that get no bridge: frames inside the page, and the blank one before the first load. */
export function openPort(host: string): PagePort | null {
  const globals = globalThis as unknown as Record<string, unknown>;
  const binding = globals[BINDING] as ((text: string) => void) | undefined;
  delete globals[BINDING];
  if (!binding || window !== window.top || location.host !== host) return null;

  const listeners: ((message: unknown) => void)[] = [];
  Object.defineProperty(globalThis, HEAR, {
    value: (message: unknown) => {
      for (const listener of listeners) listener(message);
    },
  });

  window.close = () => binding(CLOSE);

  // While the shell asks something over the page, the pad belongs to the question.
  const getGamepads = navigator.getGamepads.bind(navigator);
  navigator.getGamepads = () => (document.activeElement?.id === OVERLAY_ID ? [] : getGamepads());

  let leaving = false;
  addEventListener('pagehide', () => {
    leaving = true;
  });
  addEventListener('beforeunload', () => {
    leaving = true;
    // The page may yet stay.
    setTimeout(() => {
      leaving = false;
    });
  });

  return {
    get leaving() {
      return leaving;
    },
    post: (message) => binding(JSON.stringify(message)),
    hear: (listener) => {
      listeners.push(listener);
    },
    ask(question, key = '', value = '') {
      const request = new XMLHttpRequest();
      request.open('POST', address(question, key), false);
      request.send(value);
      if (request.status === 204) return null;
      if (request.status !== 200) throw new Error(request.responseText);
      return request.responseText;
    },
    async askLater(question, key = '', value = '') {
      const body = new Blob([value]);
      const keepalive = body.size < KEPT_ALIVE;
      if (leaving) {
        // A window that closes takes the page's requests with it, but a message still arrives while the page stands. When
        // another page takes its place it is the other way round.
        binding(LAST_WORDS + JSON.stringify([question, key, value]));
        if (!keepalive) return null;
      }
      const answer = await fetch(address(question, key), { method: 'POST', body, keepalive });
      if (answer.status === 204) return null;
      if (!answer.ok) throw new Error(await answer.text());
      return answer.text();
    },
  };
}
