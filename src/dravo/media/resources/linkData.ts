import { hashFor, mimeTypeFor, referenceFor, urlFor } from './resource';

/** What the host is told when a person opens a picture or a file. */
export const linkData = (slug: Element, action = 'open', eventType: 'tap' | 'press' = 'tap') => ({
  action,
  eventType,
  hash: hashFor(slug),
  href: urlFor(slug),
  mime: mimeTypeFor(slug),
  module: 'resource',
  reference: referenceFor(slug),
});
