/*
 * Runs the command that adds, removes or toggles check boxes, depending on the value and the
 * selection. The value "toggle" flips the nearest box before the caret and reports whether there
 * was one. Otherwise a collapsed range gets a box at the caret, and a wider one has its lines
 * changed together.
 */
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isInlineNode, isTextNode, isWhitespaceNode } from '../../base/dom/nodeKinds';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { truncateTrailingOpenTag } from '../../base/range/normalize';
import { selectRange } from '../../base/range/rangePoints';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import { withPendingStyles } from '../../base/styles/pendingStyles';
import { removeTodo } from './removeTodo';
import { allTodos, createTodo, isTodo, toggle } from './todo';

const hasContent = (line: HTMLElement) => Boolean(line.textContent?.trim() || line.querySelector('img'));

/** Inside the formatting of the line's first words, so that the box is as large as they are. */
function addTodo(line: HTMLElement): void {
  // Goes down through first children, skipping whitespace. In a line that starts with a bold "Buy"
  // it ends at that text, and the box lands inside the bold element. A line without such a child
  // gets the box appended.
  let first: Node = line;
  for (;;) {
    const child = [...first.childNodes].find(node => !isWhitespaceNode(node));
    if (!child) break;
    first = child;
  }
  if (first === line) line.append(createTodo());
  else (first as ChildNode).before(createTodo());
}

/** Puts a check box at the caret, or one before each selected line; where there are some, it takes them out. */
export class InsertTodo extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertTodo', 'inserttodo');
  }

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    return Boolean(range && itemAllowedInRange('CMD_TODO', range));
  }

  override execCommandInternal(_: string, value?: unknown): unknown {
    const range = this.editor!.getRange()!;
    if (value === 'toggle') return this.toggleBefore(range);
    if (range.collapsed) this.insertAtCaret();
    else this.changeLines(range);
  }

  private toggleBefore({ startContainer: node, startOffset }: Range): boolean {
    // In an element the offset counts children, so the node before the caret is at offset - 1; at
    // offset 0 there is none and the result is false.
    const nearest = isTextNode(node) ? node.previousSibling : node.childNodes[startOffset - 1];
    for (let before: Node | null = nearest ?? null; before; before = before.previousSibling)
      if (isTodo(before)) {
        toggle(before);
        return true;
      }
    return false;
  }

  private insertAtCaret(): void {
    withPendingStyles(this.editor!, range => {
      const checkbox = createTodo();
      range.insertNode(checkbox);
      // The neighbours are read before anything is removed. Inserting into text splits it, and
      // normalize() joins the pieces again where no box stands between them.
      const { previousSibling: before, nextSibling: after, parentNode } = checkbox;
      if (isBr(after)) after.remove();
      if (isBr(before) || before?.textContent === zeroWidthSpace) (before as ChildNode).remove();
      parentNode?.normalize();
      const caret = document.createRange();
      caret.setStartAfter(checkbox);
      selectRange(caret);
      return { result: true, dontApplyStyles: true };
    });
  }

  private changeLines(range: Range): void {
    // One box in the selection is enough to make this a removal: with three lines and a box on
    // one, the first call takes that box out, and a second call on the same lines adds three.
    const present = allTodos(this.editor!.field).filter(checkbox => range.intersectsNode(checkbox));
    for (const checkbox of present) removeTodo(checkbox);
    if (present.length) return;
    const { endContainer, endOffset } = range;
    const selected = truncateTrailingOpenTag(range);
    // Lines with block children are left out, since their inner lines match by themselves;
    // otherwise a box could be added twice.
    const lines = [...this.editor!.field.querySelectorAll<HTMLElement>('div, li')].filter(
      line => selected.intersectsNode(line) && [...line.childNodes].every(isInlineNode) && hasContent(line),
    );
    for (const line of lines) addTodo(line);
    if (lines.length) this.editor!.select(lines[0], 0, endContainer, endOffset);
  }
}
