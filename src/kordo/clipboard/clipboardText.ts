import type { Node, Slice } from 'prosemirror-model';
import { inertDocument, parseInert } from '../../common/dom/inertDocument';
import { chipText } from '../base/text/chipText';
import { decodeLatex } from '../base/text/latexCodec';
import { cleaning } from '../base/vqml/cleaning.carried';
import { formsAsBlocks } from '../base/vqml/staging/formsAsBlocks';

/** A card is its address where there is only text, and a formula its source. */
const blockText = ({ attrs }: Node): string =>
  attrs.href ||
  attrs.meetingLink ||
  attrs.baiduLink ||
  attrs.path ||
  (attrs.latex ? decodeLatex(attrs.latex) : '');

/** The plain text of copied content: a line for each block that has text, and for each that can't. */
export function clipboardTextSerializer(slice: Slice): string {
  let text = '';
  let written = false;
  slice.content.descendants(node => {
    if (node.isBlock) {
      if (written) text += '\n';
      written = false;
    }
    // Of a locked text that is open, others get what the user sees.
    const shown =
      node.text ?? (node.attrs.revealed ? node.attrs.plaintext : chipText(node) || blockText(node));
    if (shown) {
      text += shown;
      written = true;
    } else if (node.isBlock && !node.content.size) text += '\n';
  });
  return text;
}

const outOfSight =
  'position: absolute; top: 0; left: 0; transform: translate(-200%, -200%); color: transparent;';

/** The text that a reader sees of markup. Only what can neither run nor load anything is shown for that. */
function shownText(markup: string | HTMLElement): string {
  const content = cleaning().cleanForeignMarkup(markup);
  for (const picture of content.querySelectorAll('img')) picture.remove();
  const holder = document.createElement('div');
  holder.style.cssText = outOfSight;
  holder.append(content);
  document.body.append(holder);
  // biome-ignore lint/performance/useDomNodeTextContent: lines are where the layout breaks them
  const text = holder.innerText;
  holder.remove();
  return text;
}

export const renderedText = (html: string): string => shownText(formsAsBlocks(html));

/** The plain text of markup that was copied from a region shown as it came. */
export function clipboardPlainText(html: string): string {
  const root = parseInert(html);
  for (const link of root.querySelectorAll('a')) link.replaceWith(link.textContent ?? '');
  for (const todo of root.querySelectorAll('vq-todo'))
    todo.replaceWith(todo.getAttribute('checked') === 'true' ? '[x] ' : '[ ] ');
  for (const media of root.querySelectorAll('img, vq-media'))
    media.replaceWith(inertDocument.createElement('br'));
  for (const table of root.querySelectorAll('table')) {
    table.before(...table.querySelectorAll('td, th'));
    table.remove();
  }
  const texts = inertDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    text.data = text.data.replace(/ /g, '\u00a0');
  }
  for (const br of root.querySelectorAll('br'))
    if (br.parentElement?.nodeName === 'DIV' && br.parentElement.childNodes.length > 1) br.remove();
  return shownText(root)
    .replace(/<br>/g, '\n')
    .replace(/-----PLACEHOLDER_TAB-----/g, '    ')
    .replace(/\u00a0/g, ' ')
    .replace(/\n\n$/, '\n');
}
