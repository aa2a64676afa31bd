import { contains, queryAll, queryFirst } from './dom';
import { textLength } from './leadsAway';

const leastArticle = 250;

/**
 * The article that a site opens over its feed, with what stands beside it there. What else lies over a page, such as its
 * questions about cookies, holds none.
 */
export function articleInDialog(): Element | undefined {
  const shown = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  if (!shown) return;
  return [...queryAll(document, '[role=dialog], dialog[open]')].find(
    dialog =>
      contains(dialog, shown) &&
      queryFirst(dialog, 'article, [role=article]') !== null &&
      textLength(dialog) >= leastArticle,
  );
}
