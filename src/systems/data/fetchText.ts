/** Fetches small optional texts from other servers, with a timeout. */

export type HttpClient = (address: string, request: RequestInit) => Promise<Response>;

const TIMEOUT_MS = 8000;

/** The parsed JSON, or null after any error. Never throws. */
export async function fetchTextWithTimeout(
  address: string,
  reader: HttpClient | undefined = globalThis.fetch?.bind(globalThis),
  limit = TIMEOUT_MS,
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
