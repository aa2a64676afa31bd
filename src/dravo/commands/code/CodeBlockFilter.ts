import { isBlockNode, isBr, isTextNode } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest, textsIn } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { setMetadata } from '../../base/styles/metadata';
import { createCodeBlock } from './createCodeBlock';

/** How a code block looks where nobody knows it as one. */
const storedStyle =
  'box-sizing: border-box; padding: 8px; font-family: Monaco, Menlo, Consolas, "Courier New", monospace; ' +
  'font-size: 12px; color: rgb(51, 51, 51); border-radius: 4px; background-color: rgb(251, 250, 248); ' +
  'border: 1px solid rgba(0, 0, 0, 0.15);';

/** The newer editor keeps a block's language, title and id in its style, and its lines as one text. */
const newerBlocks = 'div[style*="--vq-codeblock"]';
const ownedByOne = /--vq-(?:blockId|code|clipboard|pm-slice):[^;]*;?\s*/g;

/** The text with the markers of the comments on it. */
function commented(text: Text, part: string): Node {
  let piece: Node = document.createTextNode(part);
  for (let marker = closest(text, 'vq-comment'); marker; marker = closest(marker.parentNode, 'vq-comment')) {
    const copy = marker.cloneNode(false);
    copy.appendChild(piece);
    piece = copy;
  }
  return piece;
}

/** One text, or lines as they travel in a shared note. Of what stands in them only comments stay. */
function readLines(stored: HTMLElement): HTMLElement[] {
  const isOneText = !stored.querySelector('div, br');
  const lines: HTMLElement[] = [];
  let line: HTMLElement | undefined;
  const breakLine = () => {
    lines.push(line ?? createParagraph());
    line = undefined;
  };
  const textOf = ({ data }: Text) =>
    isOneText ? data : data.replace(/[ \t]*[\r\n]\s*/g, line ? ' ' : '').replaceAll('\u00a0', ' ');
  const read = (node: Node) => {
    if (isTextNode(node))
      for (const [i, part] of textOf(node).split('\n').entries()) {
        if (i) breakLine();
        if (!part) continue;
        line ??= document.createElement('div');
        line.append(commented(node, part));
      }
    else if (isBr(node)) breakLine();
    else {
      if (isBlockNode(node) && line) breakLine();
      node.childNodes.forEach(read);
      if (isBlockNode(node) && line) breakLine();
    }
  };
  stored.childNodes.forEach(read);
  if (isOneText || line) breakLine();
  return lines;
}

function readNewerBlock(stored: HTMLElement, isCopy: boolean): HTMLElement {
  const block = createCodeBlock(readLines(stored));
  const style = stored.getAttribute('style')!;
  block.dataset.storedStyle = isCopy ? style.replace(ownedByOne, '') : style;
  return block;
}

/** Code blocks between their stored form and that of the editor. */
export class CodeBlockFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.CodeBlockFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const isCopy = this.editor!.context.format === format.CLIPBOARD;
    for (const stored of content.querySelectorAll<HTMLElement>(newerBlocks))
      stored.replaceWith(readNewerBlock(stored, isCopy));
    for (const stored of [...content.querySelectorAll('[data-vq-codeblock]')].reverse()) {
      if (isCopy) for (const text of textsIn(stored)) text.data = text.data.replaceAll('\u00a0', ' ');
      stored.replaceWith(createCodeBlock(stored.childNodes));
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const isCopy = this.editor!.context.format === format.CLIPBOARD;
    for (const block of [...copy.querySelectorAll<HTMLElement>('.vq-code')].reverse()) {
      const stored = copy.ownerDocument.createElement('div');
      const newerStyle = block.dataset.storedStyle;
      // Other programs drop the blanks of an indent.
      if (isCopy) for (const text of textsIn(block)) text.data = text.data.replace(/^ | (?= )/g, '\u00a0');
      stored.setAttribute('style', newerStyle ?? storedStyle);
      // Other programs would show one text as one line.
      if (newerStyle && !isCopy) stored.textContent = plainText(block).replaceAll('  ', '\u00a0 ');
      else stored.append(...block.childNodes);
      if (!newerStyle) setMetadata(stored, '-vq-codeblock', true);
      block.replaceWith(stored);
    }
  }
}
