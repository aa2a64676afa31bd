import { inertDocument } from '../../../../common/dom/inertDocument';
import { convertDomToLightMode } from '../../../base/colours/darkmode';
import { createElement } from '../../../base/dom/createElement';
import type { Editor } from '../../../base/editor/Editor';
import { isDarkmodeEnabled } from '../../../base/store/dravoStoreSelectors';

/** The card of a document is a picture that only the page draws: elsewhere it is its link. */
function showLinks(copy: HTMLElement): void {
  for (const card of copy.querySelectorAll<HTMLElement>('img.vq-richlink')) {
    const { title, href = '' } = card.dataset;
    card.replaceWith(createElement('a', { href }, title || href));
  }
}

/**
 * Hands over an unseen copy of the note whose styles are those of a light page, as paper is one, and for each
 * picture in it the one that a person sees.
 */
export function withLightCopy<Result>(
  editor: Editor,
  read: (copy: HTMLElement, shown: Map<Element, Element>) => Result,
): Result {
  const copy = inertDocument.importNode(editor.surface, true);
  const seen = editor.surface.querySelectorAll('img');
  const shown = new Map([...copy.querySelectorAll('img')].map((image, at) => [image, seen[at]]));
  editor.plugins.drawIntoCopy(copy);
  for (const loading of copy.querySelectorAll('[src]')) loading.removeAttribute('src');
  copy.removeAttribute('id');
  copy.style.display = 'none';
  const { documentElement: page, body } = document;
  const isDark = isDarkmodeEnabled();
  const showDark = (on: boolean) => {
    if (!isDark) return;
    page.dataset.theme = on ? 'dark' : 'light';
    body.classList.toggle('darkMode', on);
  };
  if (isDark) convertDomToLightMode(copy);
  showLinks(copy);
  // Nothing is painted before the page is dark again.
  showDark(false);
  body.append(copy);
  try {
    return read(copy, shown);
  } finally {
    copy.remove();
    showDark(true);
  }
}
