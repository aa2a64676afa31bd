import { replaceWithAll } from '../../page/domNodes';
import { isInCodeBlock } from './codeBlocks';
import { isAmongCells } from './layoutSpace';

const blockNames =
  /^(?:ADDRESS|ARTICLE|ASIDE|BLOCKQUOTE|BODY|BR|CAPTION|CENTER|DD|DETAILS|DIV|DL|DT|FIELDSET|FIGCAPTION|FIGURE|FOOTER|FORM|H[1-6]|HEADER|HGROUP|HR|LI|MAIN|NAV|OL|P|PRE|SECTION|SUMMARY|TABLE|TBODY|TD|TFOOT|TH|THEAD|TR|COL|COLGROUP|UL)$/;

/** The lines of preformatted text are lines of the note; code has them in its text. */
function breakLines(text: Text): void {
  const { data, parentElement, ownerDocument } = text;
  if (
    !/[\r\n]/.test(data) ||
    parentElement?.closest('pre') ||
    isInCodeBlock(parentElement) ||
    isAmongCells(text)
  )
    return;
  const lines = data.split(/\r\n?|\n/);
  replaceWithAll(
    text,
    lines.flatMap((line, i) => (i ? [ownerDocument.createElement('br'), line] : line)),
  );
}

/**
 * Spaces and line ends in HTML are as a browser shows them: one space for a run, none at the edges of a
 * line. Preformatted text keeps its own.
 */
export function collapseWhitespace(root: Node): void {
  let last: Text | null = null;
  let atStart = true;
  const endLine = () => {
    if (last?.data.endsWith(' ')) last.data = last.data.slice(0, -1);
    last = null;
    atStart = true;
  };
  const walk = (node: Node, preformatted: boolean) => {
    for (const child of Array.from(node.childNodes)) {
      if (child.nodeType === Node.COMMENT_NODE) child.remove();
      else if (child.nodeType === Node.TEXT_NODE) {
        const text = child as Text;
        if (preformatted) {
          breakLines(text);
          last = null;
          atStart = false;
          continue;
        }
        let data = text.data.replace(/[ \t\r\n\f]+/g, ' ');
        if (atStart || (last as Text | null)?.data.endsWith(' ')) data = data.replace(/^ /, '');
        text.data = data;
        if (data) {
          last = text;
          atStart = false;
        } else text.remove();
      } else if (child.nodeType === Node.ELEMENT_NODE) {
        const { whiteSpace } = (child as HTMLElement).style ?? {};
        const pre =
          whiteSpace && !/^(?:inherit|unset)$/.test(whiteSpace)
            ? /^(?:pre|break)/.test(whiteSpace)
            : preformatted || child.nodeName === 'PRE' || isInCodeBlock(child as Element);
        const block = blockNames.test(child.nodeName);
        if (block) endLine();
        else if (!child.firstChild || child.nodeName === 'VQ-CRYPT') {
          // What is encrypted is no text yet.
          last = null;
          atStart = false;
          continue;
        }
        walk(child, pre);
        if (block) endLine();
      }
    }
  };
  walk(root, false);
  endLine();
}
