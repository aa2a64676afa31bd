import { parseInert } from '../../../common/dom/inertDocument';
import { readCellLooks } from '../../../common/foreignMarkup/cellLooks';
import { readForeignBoxes } from '../../../common/foreignMarkup/foreignBoxes';
import { repairForeignMarkup } from '../../../common/foreignMarkup/repairForeignMarkup';
import { cleanForeignMarkup, cleanStoredMarkup } from '../../../common/trust/cleanMarkup';
import { changeTagName, flattenElement } from '../dom/changeNodes';
import { type ContentFormat, format } from './format';

/** They go with their texts, unless a stored note has them: the next save would lose what others see in it. */
const controls = ['button', 'select', 'option'];

/** The clients and the clipboard write files, check boxes and sections with these. */
const editorForms = {
  tags: [...controls, ...'embed object param vq-media vq-todo vq-crypt'.split(' ')],
  attributes: 'class id data data-* name hash marks checked hint cipher length rel rev target hreflang'.split(
    ' ',
  ),
};

const isServedByHost = (address: string | null) =>
  /^(?:corvantacid|vq-resource|content):/i.test(address ?? '');

/** What is embedded would run: only the host's own files are, by its schemes or by what it told of the note. */
function keepHostFiles(content: DocumentFragment, told: readonly unknown[]): void {
  for (const param of content.querySelectorAll('param')) {
    const isKnown = param.name === 'filename' || (param.name === 'data' && isServedByHost(param.value));
    if (!isKnown || param.parentElement?.localName !== 'object') param.remove();
  }
  for (const element of content.querySelectorAll('embed, object')) {
    for (const name of ['src', 'data'])
      if (!isServedByHost(element.getAttribute(name)) && !told.includes(element.getAttribute(name)))
        element.removeAttribute(name);
    if (
      element.matches('[src], [data], [id^="vq-media"], .vq-media') ||
      element.querySelector('param[name="data"]')
    )
      continue;
    for (const param of element.querySelectorAll(':scope > param')) param.remove();
    flattenElement(element);
  }
}

/**
 * Pages write the boxes of their check lists with controls, and some programs all looks with rules, which don't come in. What
 * is dragged out of the newer editor has its ticks on the items.
 */
function withBoxesAndLooks(markup: string): string {
  if (!/<input|aria-checked|data-todo|\.(?:xl|[ps]|li)\d+\s*\{/i.test(markup)) return markup;
  const content = parseInert(markup);
  for (const item of content.querySelectorAll('ul[data-todo] > li'))
    item.setAttribute('aria-checked', String(item.getAttribute('data-checked') === 'true'));
  readForeignBoxes(content);
  readCellLooks(content);
  return content.innerHTML;
}

/** They come in as their content alone. */
const boxes = /<(\/?)(?:form|fieldset|legend|dialog|hgroup)(?=[\s/>])/gi;
const unknownPhrases = /^(?:label|(?!vq-).+-.+)$/;

/** What a page shows as lines by elements that no note knows stays lines. */
function withLines(markup: string): string {
  const known = markup.replace(boxes, '<$1div');
  if (!/<(?:label|[a-z]+-[a-z])/i.test(known)) return known;
  const content = parseInert(known);
  for (const element of content.querySelectorAll<HTMLElement>('*'))
    if (unknownPhrases.test(element.localName) && /^(?:block|flex|grid|table)/.test(element.style.display))
      changeTagName(element, 'div');
  return content.innerHTML;
}

/**
 * Markup from outside, without what could run in it. It loads nothing until it is in the page.
 * `hostFiles` are the addresses under which the host serves the note's files.
 */
export function parseSafely(
  markup: string,
  source: ContentFormat = format.CLIENT_HTML,
  hostFiles: readonly unknown[] = [],
): DocumentFragment {
  const isForeign = source === format.CLIPBOARD;
  const clean = isForeign ? cleanForeignMarkup : cleanStoredMarkup;
  const content = clean(
    isForeign ? withLines(withBoxesAndLooks(markup)) : markup,
    source === format.VQML ? { keepsText: true } : editorForms,
  );
  if (isForeign) repairForeignMarkup(content);
  // In many pages a heading is a button, which shows what is below it.
  if (isForeign)
    for (const heading of content.querySelectorAll('h1, h2, h3, h4, h5, h6')) {
      const button = heading.querySelector('button');
      if (button && button.textContent?.trim() === heading.textContent?.trim()) flattenElement(button);
    }
  for (const control of content.querySelectorAll(controls.join())) control.remove();
  keepHostFiles(content, hostFiles);
  return content;
}
