import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isInlineNode, isTextNode, isWhitespaceNode } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { allInSelection } from '../../base/paragraphs/paragraph';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectRange } from '../../base/range/rangePoints';
import { withPendingStyles } from '../../base/styles/pendingStyles';
import { allTodos, createTodo, isChecked, isTodo, setChecked } from './todo';

/** Takes a check box out, and the blanks that kept its text apart. */
export function removeTodo(checkbox: HTMLElement): void {
  let next = checkbox.nextSibling;
  while (next && isWhitespaceNode(next)) next = next.nextSibling;
  if (isTextNode(next)) {
    const text = next.data.trimStart();
    if (text) next.data = text;
    else next.remove();
  }
  const cell = closest(checkbox, 'td, th');
  checkbox.remove();
  if (cell && !cell.textContent && !cell.querySelector('img')) cell.innerHTML = '<div><br></div>';
}

const hasContent = (line: HTMLElement) => Boolean(line.textContent?.trim() || line.querySelector('img'));

/** Puts a check box at the caret, or one before each selected line; where there are some, it takes them out. */
export class InsertTodo extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertTodo', 'inserttodo');
  }

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    return Boolean(range && !closest(range.commonAncestorContainer, '.vq-code, .vq-crypt-revealed'));
  }

  override execCommandInternal(_: string, value?: unknown): unknown {
    const range = this.editor!.getRange()!;
    if (value === 'toggle') return this.toggleBefore(range);
    if (range.collapsed) this.insertAtCaret();
    else this.changeLines(range);
    return true;
  }

  private toggleBefore({ startContainer: node, startOffset }: Range): boolean {
    const nearest = isTextNode(node) ? node.previousSibling : node.childNodes[startOffset - 1];
    for (let before: Node | null = nearest ?? null; before; before = before.previousSibling)
      if (isTodo(before)) {
        setChecked(before, !isChecked(before));
        return true;
      }
    return false;
  }

  private insertAtCaret(): void {
    withPendingStyles(this.editor!, range => {
      const checkbox = createTodo();
      range.insertNode(checkbox);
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
    const present = allTodos(this.editor!.field).filter(checkbox => range.intersectsNode(checkbox));
    for (const checkbox of present) removeTodo(checkbox);
    if (present.length) return;
    const { endContainer, endOffset } = range;
    const lines = allInSelection(range).filter(
      line => [...line.childNodes].every(isInlineNode) && hasContent(line),
    );
    for (const line of lines) line.prepend(createTodo());
    if (lines.length) this.editor!.select(lines[0], 0, endContainer, endOffset);
  }
}
