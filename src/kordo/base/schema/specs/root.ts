import type { KordoNodeSpec } from '../specTypes';

export const doc: KordoNodeSpec = {
  role: 'note',
  takesNoComment: true,
  content: 'section+',
  skipValidation: true,
};

export const text: KordoNodeSpec = {
  role: 'inline',
  group: 'inline',
  isLinkable: true,
  skipValidation: true,
  // Markup joins blanks, but not one that stands after a no-break space. Pairs that are written so already stay.
  toVQML: node => (node.text as string).replace(/\u00a0 | {2}/g, '\u00a0 '),
};
