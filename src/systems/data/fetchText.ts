/** Small texts that somebody else keeps: one asks for them in passing, and does without when they do not come in time. */

export type HttpClient = (address: string, request: RequestInit) => Promise<Response>;

const DEADLINE = 8000;

/** What a text says, as JSON tells it; null, whatever went wrong. Nothing is thrown. */
export async function fetchTextWithTimeout(
  address: string,
  reader: HttpClient | undefined = globalThis.fetch?.bind(globalThis),
  limit = DEADLINE,
): Promise<unknown> {
  if (!reader || address === '') return null;
  try {
    const signal = AbortSignal.timeout?.(limit);
    const answer = await reader(address, { cache: 'no-store', ...(signal ? { signal } : {}) });
    return answer.ok ? (JSON.parse(await answer.text()) as unknown) : null;
  } catch {
    return null;
  }
}
