import { contains, queryAll } from './dom';
import { textLength } from './leadsAway';
import { sumOf } from './sumOf';

const leastArticle = 250;

/** One of its articles is long, or the text beside them, as where each comment is one. Cards of what is sold are short. */
function holdsArticle(dialog: Element): boolean {
  const articles = [...queryAll(dialog, 'article, [role=article]')];
  const beside = textLength(dialog) - sumOf(articles, textLength);
  return articles.length > 0 && [beside, ...articles.map(textLength)].some(length => length >= leastArticle);
}

/**
 * The article that a site opens over its feed, with what stands beside it there. What else lies over a page, such as its
 * questions about cookies, holds none.
 */
export function articleInDialog(): Element | undefined {
  const shown = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  if (!shown) return;
  return [...queryAll(document, '[role=dialog], dialog[open]')].find(
    dialog => contains(dialog, shown) && holdsArticle(dialog),
  );
}
