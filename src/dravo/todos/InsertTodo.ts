import { isFollowedByContent } from '../base/dom/emptiness';
import { getLeadingTodo, isTodo } from '../base/dom/getLeadingTodo';
import { liftOutOf } from '../base/dom/liftOutOf';
import { linkFor } from '../base/dom/links';
import { isBr, isInlineNode, isTextNode, isWhitespaceNode, matches } from '../base/dom/nodeKinds';
import { closest } from '../base/dom/walkNodes';
import { giveBlocksLines } from '../base/paragraphs/paragraph';
import { Mode } from '../base/plugins/EditorMultiRange';
import { SingleCommand } from '../base/plugins/SingleCommand';
import { nodesIn } from '../base/range/nodesIn';
import { normalize, truncateTrailingOpenTag } from '../base/range/normalize';
import { fromInfo, placeCaretAfter } from '../base/range/rangePoints';
import { keepingSelection } from '../base/range/saveCursor';
import { besideCard } from '../base/range/withWholeCard';
import { itemAllowedInRange } from '../base/structure/structureRules';
import { removeTodo } from './removeTodo';
import { selectedTodos } from './selectedTodos';
import { createTodo, toggle } from './todo';

const hasContent = (line: HTMLElement) =>
  Boolean(line.textContent?.trim() || line.querySelector('img:not(.tasklist), embed, object'));

/** It only keeps the line open. Before words, or another one, it parts two lines. */
const isFiller = (node: Node | null): node is Element => isBr(node) && !isFollowedByContent(node);

/** Inside the formatting of the line's first words, so that the box is as large as they are. */
function addTodo(line: HTMLElement): void {
  let first: Node = line;
  for (;;) {
    const child = [...first.childNodes].find(node => !isWhitespaceNode(node));
    if (!child) break;
    first = child;
  }
  if (first === line) line.append(createTodo());
  else (linkFor(first) ?? (first as ChildNode)).before(createTodo());
}

/** The written lines that are selected and have no box. A task at whose end the selection begins has its own. */
function linesWithoutBox(range: Range): HTMLElement[] {
  const selected = truncateTrailingOpenTag(range);
  const around = closest(selected.commonAncestorContainer, 'div, li');
  return [around, ...nodesIn(selected)].filter(
    (line): line is HTMLElement =>
      matches(line, 'div, li') &&
      [...line.childNodes].every(isInlineNode) &&
      hasContent(line) &&
      !getLeadingTodo(line),
  );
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
    const nearest = isTextNode(node) ? node.previousSibling : node.childNodes[startOffset - 1];
    for (let before: Node | null = nearest ?? null; before; before = before.previousSibling)
      if (isTodo(before)) {
        toggle(before);
        return true;
      }
    return false;
  }

  private insertAtCaret(): void {
    // The check box stands in the formatting at the caret, so that goes on after it.
    this.editor!.caretFormat.keep(() => {
      const checkbox = createTodo();
      const caret = besideCard(normalize(this.editor!.getRange()!));
      const before = caret.startContainer.childNodes[caret.startOffset - 1] ?? null;
      if (isFiller(before)) before.remove();
      caret.insertNode(checkbox);
      const link = linkFor(checkbox);
      if (link) liftOutOf(link, checkbox);
      checkbox.parentNode?.normalize();
      const { nextSibling: after } = checkbox;
      if (isFiller(after)) after.remove();
      placeCaretAfter(checkbox);
    });
  }

  private changeLines(range: Range): void {
    const { multirange, selection, lentSelection } = this.editor!;
    const areCells = multirange.isVisiting();
    // As with lines, all lose their boxes if one has some. Each for itself, they would only change places.
    const ranges = areCells
      ? multirange.takeAll().filter(cell => itemAllowedInRange('CMD_TODO', cell))
      : [range];
    const present = new Set(ranges.flatMap(each => [...selectedTodos(each)]));
    if (present.size) {
      const removeAll = () => present.forEach(removeTodo);
      if (areCells) removeAll();
      else keepingSelection(range, removeAll);
      return;
    }
    for (const each of ranges) giveBlocksLines(each);
    if (areCells) {
      for (const line of ranges.flatMap(linesWithoutBox)) addTodo(line);
      return;
    }
    const selected = this.editor!.getRange()!;
    const { startContainer, startOffset, endContainer, endOffset } = normalize(selected);
    const lines = linesWithoutBox(selected);
    for (const line of lines) addTodo(line);
    const start = { container: startContainer, offset: startOffset };
    // With the first box, so that the command finds it again.
    const from = lines[0]?.contains(startContainer) ? { container: lines[0], offset: 0 } : start;
    const added = String(fromInfo(from, start));
    selection.select(from.container, from.offset, endContainer, endOffset);
    // Words that nobody has selected don't give way to the next letter.
    if (added) lentSelection.lend();
  }
}
