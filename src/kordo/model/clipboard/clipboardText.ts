import type { Slice } from 'prosemirror-model';
import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { chipText } from '../../base/utils/chipText';

/** The plain text of copied content: a line for each block that has text, and for each that can't. */
export function clipboardTextSerializer(slice: Slice): string {
  let text = '';
  let written = false;
  slice.content.descendants(node => {
    const shown = node.text ?? chipText(node);
    if (shown) {
      text += shown;
      written = true;
    } else if (node.isBlock) {
      if (written) text += '\n';
      written = false;
      if (!node.content.size) text += '\n';
    }
  });
  return text;
}

/** The text that a reader sees of an element, which is shown out of sight for that. */
function shownText(element: HTMLElement, style: Partial<CSSStyleDeclaration> = {}): string {
  // Nothing of the copied markup may load or run, so only texts and lines are shown.
  for (const media of element.querySelectorAll(
    'img, embed, object, iframe, video, audio, script, style, link, svg',
  ))
    media.remove();
  for (const child of [element, ...element.querySelectorAll('*')])
    for (const { name } of Array.from(child.attributes))
      if (name.toLowerCase().startsWith('on')) child.removeAttribute(name);
  Object.assign(element.style, style);
  document.body.append(element);
  // biome-ignore lint/performance/useDomNodeTextContent: lines are where the layout breaks them
  const text = element.innerText;
  element.remove();
  return text;
}

export function renderedText(html: string): string {
  return shownText(parseInert(html), {
    position: 'absolute',
    top: '0',
    left: '0',
    transform: 'translate(-200%, -200%)',
    color: 'transparent',
  });
}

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
