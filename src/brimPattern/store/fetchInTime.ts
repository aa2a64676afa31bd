/** In milliseconds. */
const longestRequest = 60_000;

/** A connection that has died says nothing more, and each later sync would wait for its answer. */
export function fetchInTime(address: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const controller = new AbortController();
  // It holds for the body too; once that is here, nothing is left to end.
  setTimeout(() => controller.abort(), longestRequest);
  return fetch(address, { ...init, signal: controller.signal });
}
