/*
 * Turns a DOM tree into lines of text, without asking the browser for layout. One writer walks the
 * tree depth first: text gathers in a current line, and blocks, line breaks and items push that
 * line onto the list. The sign of an item and a pending blank are held back until something is
 * written, so the order of these steps decides where they land. The finished lines are joined at
 * the end.
 */
import { zeroWidthSpace } from './emptiness';
import { isBlockNode, isCodeBlock, isElementNode, isLi, isList, isTextNode } from './nodeKinds';

const indent = '    ';
const unseen = 'vq-adornments, cursor-proxy, vq-crypt, style, script, [hidden]';

/**
 * Sees the element's own style, not what a stylesheet gives it.
 */
const isPreformatted = (element: HTMLElement) =>
  element.localName === 'pre' ||
  isCodeBlock(element) ||
  /^(?:pre|break-spaces)/.test(element.style.whiteSpace);

/** The lines of a task list in the form that the clipboard has it in. */
function taskLines(data: string): string[] {
  try {
    const tasks: ({ checked?: boolean; title?: string } | null)[] = JSON.parse(decodeURIComponent(data));
    return tasks.flatMap(task => (task ? `- [${task.checked ? 'x' : ' '}] ${task.title || ''}` : []));
  } catch {
    // Data that can't be decoded or parsed gives no lines, and the rest of the text is still
    // written.
    return [];
  }
}

class PlainWriter {
  private readonly lines: string[] = [];
  private line = '';
  /** The sign of an item, until its first line is written. */
  private sign = '';
  /** The markup was laid out here: a blank, if the line goes on. */
  private gap = false;

  write(text: string): void {
    if (!text) return;
    const isApart = this.gap && this.line !== '' && !this.line.endsWith(' ');
    this.line += isApart ? ` ${text}` : text;
    this.gap = false;
  }

  /**
   * Pushes the line even when it is empty, which keeps blank lines; `endLine` drops an empty one,
   * so nested blocks that end together add no more lines.
   */
  breakLine(): void {
    this.lines.push(this.sign + this.line);
    this.line = '';
    this.sign = '';
  }

  endLine(): void {
    if (this.line) this.breakLine();
  }

  finish(): string {
    this.endLine();
    return this.lines.join('\n').replaceAll('\u00a0', ' ');
  }

  visitChildren(parent: Node, isPre: boolean, depth: number): void {
    const ordered = (parent as Element).localName === 'ol';
    // `start="3"` counts 3, 4, 5; a missing or unreadable one counts from 1.
    const start = ordered ? Number.parseInt((parent as Element).getAttribute('start') ?? '', 10) : 1;
    let number = Number.isNaN(start) ? 1 : start;
    const inner = isList(parent) ? depth + 1 : depth;
    for (let child = parent.firstChild; child; child = child.nextSibling) {
      if (isTextNode(child)) this.visitText(child, isPre);
      else if (isList(parent) && isLi(child) && child.firstChild) {
        this.endLine();
        this.sign = indent.repeat(depth) + (ordered ? `${number++}. ` : '* ');
        this.visitElement(child, isPre, inner);
        // An item that wrote no line would otherwise hand its sign to the line after it.
        this.sign = '';
      } else if (isElementNode(child)) this.visitElement(child, isPre, inner);
    }
  }

  private visitText(node: Text, isPre: boolean): void {
    const text = node.data.replaceAll(zeroWidthSpace, '');
    const isBesideBlock = isBlockNode(node.previousSibling) || isBlockNode(node.nextSibling);
    // White space between blocks is only markup; in preformatted text its line feeds would add
    // empty lines.
    if (isBesideBlock && /^[ \t\r\n]*$/.test(text)) return;
    // Outside of preformatted text "one \n  two" gives "one " and "two": the blank at the end
    // goes, the gap is set, and the line reads "one two".
    const parts = text.split(isPre ? /\r?\n/ : /[\t\r\n][ \t\r\n]*/);
    for (const [at, part] of parts.entries()) {
      if (at && isPre) this.breakLine();
      else if (at) this.gap = true;
      this.write(isPre || at === parts.length - 1 ? part : part.replace(/ +$/, ''));
    }
  }

  private visitElement(element: HTMLElement, isPre: boolean, depth: number): void {
    if (element.matches(unseen) || element.style?.display === 'none') return;
    const tasks = element.getAttribute('data-tasks-clipboard');
    if (tasks !== null) {
      for (const line of taskLines(tasks)) {
        this.endLine();
        this.write(line);
      }
      this.endLine();
    } else if (element.matches('.vq-todo, vq-todo'))
      this.write(element.getAttribute('checked') === 'true' ? '[x] ' : '[ ] ');
    else if (element.matches('br, img, vq-media, embed, object')) this.breakLine();
    else {
      const isBlock = isBlockNode(element);
      if (isBlock) this.endLine();
      this.visitChildren(element, isPre || isPreformatted(element), depth);
      if (isBlock) this.endLine();
    }
  }
}

/** What the node holds as text: a line for each line, items with their signs, cells one after the other. */
export function plainText(root: Node): string {
  // The root's own tag and style count for numbering and white space, but it isn't tested for
  // being hidden.
  const writer = new PlainWriter();
  writer.visitChildren(root, isElementNode(root) && isPreformatted(root), 0);
  return writer.finish();
}
