import type { KordoNodeSpec } from '../specTypes';

/** What the spec of every box begins with. */
export const box: KordoNodeSpec = {
  role: 'box',
  content: 'p+',
  group: 'section',
  defining: true,
  isolating: true,
  unsplittable: true,
  isLinkable: true,
};
