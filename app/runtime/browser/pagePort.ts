/** The bridge script's connection to the shell. Loaded before any script of the page. */

export interface PagePort {
  /** Sends a message without a reply. */
  post(message: unknown): void;
  /** Subscribes to the shell's messages. */
  onMessage(listener: (message: unknown) => void): void;
  /** Asks and blocks the page until the reply arrives. Throws if the shell refuses. */
  ask(question: string, key?: string, value?: string): string | null;
  /** The same without blocking. */
  askLater(question: string, key?: string, value?: string): Promise<string | null>;
  /**
   * True while the page is being unloaded. The browser then allows no blocking requests, so only `askLater`
   * works.
   */
  readonly leaving: boolean;
}

export const BINDING = 'corvelPost';
export const HEAR = 'corvelHear';
/** Sent by a page to close its own window, which the browser does not allow. */
export const CLOSE = 'close';
/** The id of the frame with the shell's dialogs. */
export const OVERLAY_ID = 'corvel-overlay';

/** The prefix of messages sent while the page is being unloaded. */
export const UNLOAD_PREFIX = 'last:';
/** Maximum size of a request that the browser completes after the page has gone. */
const MAX_KEEPALIVE_BYTES = 60_000;

function address(question: string, key: string): string {
  return `/.shell/${question}?key=${encodeURIComponent(key)}`;
}

type Pads = ReturnType<Navigator['getGamepads']>;

/**
 * During a dialog of the shell, gamepad input belongs to the dialog. So does the press that closed it: the page sees no pad
 * until its buttons are released.
 */
export function padsOutsideDialogs(getGamepads: () => Pads, inDialog: () => boolean): () => Pads {
  // Switches of devices without the standard layout may always be on.
  const isPressed = (pad: Gamepad | null) =>
    pad?.mapping === 'standard' && pad.buttons.some(({ pressed }) => pressed);
  let belongsToDialog = false;
  return () => {
    const pads = getGamepads();
    belongsToDialog = inDialog() || (belongsToDialog && pads.some(isPressed));
    return belongsToDialog ? [] : pads;
  };
}

/** Null in documents without a bridge: frames inside the page, and the blank page before the first load. */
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

  navigator.getGamepads = padsOutsideDialogs(
    navigator.getGamepads.bind(navigator),
    () => document.activeElement?.id === OVERLAY_ID,
  );

  let leaving = false;
  addEventListener('pagehide', () => {
    leaving = true;
  });
  addEventListener('beforeunload', () => {
    leaving = true;
    // Unloading may still be cancelled.
    setTimeout(() => {
      leaving = false;
    });
  });

  return {
    get leaving() {
      return leaving;
    },
    post: (message) => binding(JSON.stringify(message)),
    onMessage: (listener) => {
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
      const keepalive = body.size < MAX_KEEPALIVE_BYTES;
      if (leaving) {
        // If the window closes, requests are cancelled, but a message still arrives. If another page loads,
        // the request arrives and the message may not. So both are sent.
        binding(UNLOAD_PREFIX + JSON.stringify([question, key, value]));
        if (!keepalive) return null;
      }
      const answer = await fetch(address(question, key), { method: 'POST', body, keepalive });
      if (answer.status === 204) return null;
      if (!answer.ok) throw new Error(await answer.text());
      return answer.text();
    },
  };
}
