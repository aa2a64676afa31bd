/** Secrets, addresses that carry them, and what users have said or written. */
const unspoken = new Set([
  'auth',
  'url',
  'src',
  'title',
  'content',
  'dialogueData',
  'speakerName',
  'plain',
  'html',
  'vqml',
]);

/** A payload as it may stand in the log. */
export function describePayload(payload: unknown): string {
  // A text may be a whole setup as JSON.
  if (typeof payload === 'string') return /^\s*[[{]/.test(payload) ? '"#removed#"' : JSON.stringify(payload);
  if (typeof payload !== 'object' || payload === null) return String(payload);
  return JSON.stringify(payload, (name, value) => (unspoken.has(name) ? '#removed#' : value), 2);
}
