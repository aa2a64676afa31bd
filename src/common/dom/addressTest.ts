/** What a note's links and pictures may point to. */
const noteSchemes = '(?:f|ht)tps?|mailto|tel|callto|cid|xmpp|xxx|corvanta|file|content';

/** Matches an address with one of the schemes of notes, one of `further`, or no scheme at all. */
export function addressTest(further?: string): RegExp {
  const known = further ? `${noteSchemes}|${further}` : noteSchemes;
  return new RegExp(`^(?:(?:${known}):|[^a-z]|[a-z+.-]+(?:[^a-z+.\\-:]|$))`, 'i');
}
