import type { KordoNodeSpec } from '../specTypes';

export const doc: KordoNodeSpec = { content: 'section+', skipValidation: true };

export const text: KordoNodeSpec = {
  group: 'inline',
  isLinkable: true,
  skipValidation: true,
  // Markup joins blanks, but not one that stands after a no-break space.
  toVQML: node => (node.text as string).replaceAll('  ', '\u00a0 '),
};
