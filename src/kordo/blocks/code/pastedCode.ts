/*
 * Rewrites pasted HTML in three passes over a parsed copy: blocks with this editor's own style
 * mark, then monospace elements, then pre elements. The first pass must come before the others, or
 * a break followed by a newline would count as two lines. If no pass changes anything, or one
 * throws, the caller gets its own string back.
 */
import { parseInert } from '../../../common/dom/inertDocument';
import { getLogger } from '../../base/log/logging';

const log = getLogger('codeblock');

const codeBlock = '[style*="--vq-codeblock:true"], [style*="--vq-codeblock: true"]';

const newLine = (document: Document) => {
  const span = document.createElement('span');
  span.textContent = '\n';
  return span;
};

function replaceBreaks(element: Element): boolean {
  const breaks = element.querySelectorAll('br');
  for (const br of breaks) br.replaceWith(newLine(element.ownerDocument));
  return breaks.length > 0;
}

/** Every piece of markup that may hold code: all else is left as it came. */
const mayHoldCode = /<pre|monospace|--vq-codeblock/i;

/** Keeps the line breaks of pasted code, which markup has in several forms, as characters of the text. */
export function transformPastedHTML(html: string): string {
  if (!mayHoldCode.test(html)) return html;
  try {
    const container = parseInert(html);
    let isChanged = false;
    // Monospace elements can be nested, and an inner div is then found from each of them. It still
    // gets only one newline.
    const ended = new Set<Element>();
    for (const block of container.querySelectorAll(codeBlock)) {
      block.innerHTML = block.innerHTML.replace(/<br\s*\/?>\n/g, '\n');
      isChanged = true;
    }
    for (const element of container.querySelectorAll('[style*="monospace"]:not(pre)')) {
      if (replaceBreaks(element)) isChanged = true;
      for (const line of element.querySelectorAll('div')) {
        if (ended.has(line)) continue;
        ended.add(line);
        line.after(newLine(line.ownerDocument));
        isChanged = true;
      }
    }
    for (const pre of container.querySelectorAll('pre')) {
      replaceBreaks(pre);
      const text = pre.ownerDocument.createElement('span');
      // Reading textContent drops the tags inside, such as bold or colour spans, and keeps the
      // characters, among them the newlines just put in for breaks.
      text.textContent = pre.textContent;
      pre.replaceChildren(text);
      isChanged = true;
    }
    return isChanged ? container.innerHTML : html;
  } catch (error) {
    log.error(`处理codeblock的标签[pre]错误：${(error as Error).message}`);
    return html;
  }
}
