/** Formats a thrown value of any type as text for the error report. */

interface ThrownObject {
  readonly name?: unknown;
  readonly message?: unknown;
  readonly stack?: unknown;
}

export type ErrorPlace = Partial<Pick<ErrorEvent, 'message' | 'filename' | 'lineno' | 'colno'>>;

const textOf = (value: unknown): string => (value === undefined || value === null ? '' : String(value));

/**
 * The result is a heading, then the stack if there is one, then the script position if the event
 * has a file name.
 */
export function errorText(error: unknown, event: ErrorPlace | null = null): string {
  const thrown = typeof error === 'object' && error !== null ? (error as ThrownObject) : null;
  const name = thrown ? textOf(thrown.name) : '';
  // Anything can be thrown, so a string or number is its own message. The event's message is used
  // only when the thrown value is null or undefined.
  const message = thrown ? textOf(thrown.message) : textOf(error ?? event?.message);
  const head = name && message ? `${name}: ${message}` : name || message || 'unknown error';
  let stack = typeof thrown?.stack === 'string' ? thrown.stack : '';
  // Some browsers begin the stack with the name and message, others do not. "TypeError: bad\n at
  // x" is cut to "at x", so the heading is not shown twice.
  if (stack.startsWith(head)) stack = stack.slice(head.length).trim();
  const place = event?.filename ? `\nat ${event.filename}:${event.lineno}:${event.colno}` : '';
  return head + (stack && `\n${stack}`) + place;
}
