import { inertDocument } from '../../common/dom/inertDocument';
import { getLogger } from '../../common/log/loggers';
import { codeBlockSelector, codeOfElements } from '../base/vqml/staging/codeBlocks';

const log = getLogger('codeblock');

/** Every piece of markup that may hold code: all else is left as it came. */
const mayHoldCode = /<pre|white-space|-vq-codeblock/i;

/** A code editor copies preformatted lines in a typewriter font. */
const isFromCodeEditor = ({ style }: HTMLElement) =>
  style.whiteSpace.startsWith('pre') && /mono|consolas|menlo|monaco|courier/i.test(style.fontFamily);

/** In an element of its own: a line break right after the tag would be lost. */
function setCode(block: Element, code: string): void {
  const text = block.ownerDocument.createElement('span');
  text.textContent = code;
  block.replaceChildren(text);
}

/** Makes plain lines of one piece of code; false for an element that is none. */
function flatten(element: HTMLElement): boolean {
  if (element.matches(codeBlockSelector)) {
    for (const br of element.querySelectorAll('br'))
      if (br.nextSibling?.nodeValue?.startsWith('\n')) br.remove();
    const code = codeOfElements(element);
    // Where each line is an element, the last one ends with the code.
    setCode(element, element.lastChild?.nodeName === 'DIV' ? code.replace(/\n$/, '') : code);
    return true;
  }
  const isPre = element.localName === 'pre';
  if (!isPre && !isFromCodeEditor(element)) return false;
  // By them one copies the code, or runs it.
  for (const button of element.querySelectorAll('button')) button.remove();
  const code = codeOfElements(element).replace(/\n$/, '');
  if (isPre) setCode(element, code);
  else if (code.includes('\n')) {
    const pre = element.ownerDocument.createElement('pre');
    setCode(pre, code.replaceAll('\u00a0', ' '));
    element.replaceWith(pre);
  } else return false;
  return true;
}

/** Keeps the line breaks of pasted code, which markup has in several forms, as characters of the text. */
export function transformPastedHTML(html: string): string {
  if (!mayHoldCode.test(html)) return html;
  try {
    // Only a template keeps cells that come without their table.
    const holder = inertDocument.createElement('template');
    holder.innerHTML = html;
    const { content } = holder;
    let isChanged = false;
    for (const element of content.querySelectorAll<HTMLElement>('pre, div[style]'))
      if (content.contains(element) && flatten(element)) isChanged = true;
    return isChanged ? holder.innerHTML : html;
  } catch (error) {
    log.error(`处理codeblock的标签[pre]错误：${(error as Error).message}`);
    return html;
  }
}
