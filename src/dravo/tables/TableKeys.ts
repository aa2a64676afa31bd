import { zeroWidthSpace } from '../base/dom/emptiness';
import { isBr, isTextNode, isVqtable } from '../base/dom/nodeKinds';
import { closest, endContent, startContent } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import { takeEvent } from '../base/field/takeEvent';
import { touching } from '../base/input/touch';
import { BasePlugin, type CommandEvent } from '../base/plugins/BasePlugin';
import { covers } from '../base/range/covers';
import { selectRange } from '../base/range/rangePoints';
import { caretBox } from '../base/range/scrollSelectionIntoView';
import { replaceSelection } from '../base/range/selected';
import { getActive, getActiveCell, scrollCellIntoView, setActive } from './adornments/activeTable';
import { layout } from './adornments/adornments';
import * as drag from './gestures/dragLines';
import { resetTd } from './model/cells';
import { allTables, type Cell, cellsForNode, tdFor, vqTablefor } from './model/findTables';
import { clear, create, exists, isParked, isPending, parkCaret, selectTo } from './selection/cellSelection';
import {
  createKeyState,
  enterColumn,
  extendFromTable,
  goToTableEdge,
  isProcessedRange,
  type KeyState,
  leaveFrame,
  navigateByKeyState,
  navigatedFocusSelectionCell,
  nextCell,
  prevCell,
  processRange,
  stepOverFrame,
} from './selection/navigation';
import { interactionOf, type TableInteraction } from './TableInteraction';

const writes = ({ key }: KeyboardEvent) => [...key].length === 1 || key === 'Enter';

/** What such a key does is only told by the input that follows. */
const isUnnamed = ({ key }: KeyboardEvent) => ['Unidentified', 'Process', 'Dead'].includes(key);

/** The browser's own shortcuts for formats, and the commands that do the same for every selected cell. */
const formatCommands: Record<string, string> = {
  formatBold: 'bold',
  formatItalic: 'italic',
  formatUnderline: 'underline',
  formatStrikeThrough: 'strikethrough',
  formatSuperscript: 'superscript',
  formatSubscript: 'subscript',
  formatJustifyLeft: 'justifyleft',
  formatJustifyCenter: 'justifycenter',
  formatJustifyRight: 'justifyright',
  formatJustifyFull: 'justifyfull',
};

/** A range around the cell's own content would select the cell as a whole. */
function textRange(cell: Cell): Range {
  const [first, last] = [startContent(cell), endContent(cell)];
  const range = document.createRange();
  if (isTextNode(first)) range.setStart(first, 0);
  else range.setStartBefore(first);
  if (isTextNode(last)) range.setEnd(last, last.length);
  else if (isBr(last)) range.setEndBefore(last);
  else range.setEndAfter(last);
  return range;
}

/** Who selects the last words of a cell with a key too many doesn't mean the whole cell, and what is beside it. */
function stayInCell(): boolean {
  const selection = document.getSelection()!;
  const { anchorNode, focusNode } = selection;
  const cell = tdFor(anchorNode);
  if (!cell || !focusNode || cell.contains(focusNode)) return false;
  const isBehind = cell.compareDocumentPosition(focusNode) & Node.DOCUMENT_POSITION_FOLLOWING;
  const { startContainer, startOffset, endContainer, endOffset } = textRange(cell);
  if (isBehind) selection.extend(endContainer, endOffset);
  else selection.extend(startContainer, startOffset);
  return true;
}

/** Keys in tables, and what a selection means there. */
export class TableKeys extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private lastKeyState: KeyState | null = null;
  /** The arrow key that is moving the caret, in a table or outside. */
  private arrow: string | null = null;
  /** How far to the right the caret stood when it began to move up or down outside the tables. */
  private caretX: number | null = null;
  private tableOffsets: number[] | null = null;
  /** A key that selects word by word, or is held down, easily reaches past the cell. */
  private mayGoTooFar = false;

  constructor() {
    super('dravo.listeners.TableKeys');
  }

  private get state(): TableInteraction {
    return interactionOf(this.editor!);
  }

  private get tables(): HTMLElement[] {
    return allTables(this.editor!.field);
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    // Before all plugins: some write the text themselves.
    editor.listen(document, 'beforeinput', (event: InputEvent) => this.prepareInput(event), true);
  }

  override unregisterFieldObject(): void {
    clear();
    setActive();
    super.unregisterFieldObject();
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const editor = this.editor!;
    if (editor.readOnly) return false;
    this.lastKeyState = null;
    const isArrow = event.key.startsWith('Arrow');
    const extendsSelection = isArrow && event.shiftKey;
    this.mayGoTooFar = extendsSelection && (event.altKey || event.ctrlKey || event.repeat);
    this.arrow = isArrow && !event.shiftKey ? event.key : null;
    const [table, cell] = [getActive(), getActiveCell()];
    const range = !cell && /Up|Down/.test(this.arrow ?? '') && editor.getRange();
    this.caretX = (range && caretBox(range)?.left) || null;
    if (goToTableEdge(event) || (extendsSelection && extendFromTable(event.key))) return takeEvent(event);
    if (!table || !cell) return false;
    // A shortcut works where the browser's range is.
    if (exists(table)) parkCaret();
    // Selected cells grow by the next ones, also where a text would by words or lines.
    const growsCells = extendsSelection && exists(table);
    if ((event.metaKey || event.ctrlKey || event.altKey) && !growsCells) return false;
    if (['Backspace', 'Delete'].includes(event.key) || isUnnamed(event)) return false;
    if (exists(table) && this.pressInSelection(event, table, cell)) return takeEvent(event);
    if (event.key === 'Tab' && !this.isInList()) {
      this.goToCell(cell, event);
      return takeEvent(event);
    }
    if (isArrow) this.lastKeyState = createKeyState(table, cell, event);
    return false;
  }

  override handleInputMethodKey(): void {
    this.lastKeyState = null;
    this.arrow = null;
    const table = getActive();
    if (table && getActiveCell() && exists(table)) parkCaret();
  }

  /** False: the key goes on, into the cell that has just been emptied. */
  private pressInSelection(event: KeyboardEvent, table: HTMLElement, cell: Cell): boolean {
    const editor = this.editor!;
    if (event.key === 'Escape' && this.state.gesture === 'dragging') {
      drag.cancel();
      this.state.gesture = null;
      editor.lentSelection.lend();
    } else if (event.key === 'Escape') {
      clear();
      editor.selection.selectStart(cell);
    } else if (event.key === 'Tab') {
      clear();
      this.goToCell(cell, event);
    } else if (event.shiftKey && event.key.startsWith('Arrow')) {
      const focus = navigatedFocusSelectionCell(createKeyState(table, cell, event));
      if (focus) {
        selectTo(focus);
        scrollCellIntoView(focus);
      }
    } else if (writes(event)) {
      this.makeRoom();
      return false;
    }
    return true;
  }

  /** What is written goes into the active one of the selected cells, or where a selected table was. */
  private makeRoom(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (editor.readOnly || !range || editor.lentSelection.giveBack()) return;
    const isSelected = (node: Node) => {
      // A table that is only shown keeps the mark of an earlier selection.
      const table = closest(node, 'vq-table.selected, table.selected');
      return table !== null && (isVqtable(table) || covers(range, table));
    };
    const replace = () => {
      const caret = replaceSelection(editor, editor.multirange.cellSelection?.getWrittenCell());
      setActive(caret?.startContainer, tdFor(caret?.startContainer));
      return true;
    };
    if (exists()) editor.undoRedo?.makeRoom(replace);
    else if (!range.collapsed && [range.startContainer, range.endContainer].some(isSelected))
      editor.undoRedo?.makeRoom(() => replaceSelection(editor) !== null);
  }

  override handleMouseDown({ target }: MouseEvent): void {
    this.arrow = null;
    this.lastKeyState = null;
    if (vqTablefor(target as Node)) return;
    clear();
  }

  override handleCompositionStart(): void {
    this.makeRoom();
  }

  /** Keyboards on glass and dictation would write at the parked caret. */
  private prepareInput({ inputType, target }: InputEvent): void {
    const editor = this.editor!;
    if (!inputType.startsWith('insert') || inputType === 'insertFromDrop') return;
    if (editor.field.contains(target as Node)) this.makeRoom();
  }

  /** The browser's own shortcuts would act on the parked caret, or select a whole table anew, as if to replace it. */
  override handleBeforeInput(event: InputEvent): boolean {
    const editor = this.editor!;
    const { inputType } = event;
    const isFormatOfTable = inputType in formatCommands && isVqtable(editor.getRange()?.startContainer);
    if ((!exists() && !isFormatOfTable) || inputType.startsWith('history')) return false;
    // What the browser has cut or dragged by itself was not the cells' content, and a composition makes its own room.
    const deletes = inputType.startsWith('delete') && !/By(?:Cut|Drag|Composition)$/.test(inputType);
    const command = deletes ? 'delete' : formatCommands[inputType];
    event.preventDefault();
    if (command) editor.execCommand(command, undefined, undefined, true);
    return true;
  }

  private isInList(): boolean {
    const { anchorNode, focusNode } = document.getSelection() ?? {};
    return [anchorNode, focusNode].every(node => closest(node, 'li, td, th')?.matches('li'));
  }

  /** Held down, Tab only goes to the last cell: it would add rows without end. */
  private goToCell(cell: Cell, { shiftKey: back, repeat }: KeyboardEvent): void {
    let target = back ? prevCell(cell, true) : nextCell(cell, true);
    if (!target && !back && !repeat) {
      this.editor!.execCommand('inserttablerow', 'after');
      target = nextCell(cell, true);
    }
    if (!target) return;
    selectRange(textRange(target));
    setActive(target, target);
    scrollCellIntoView(target);
  }

  override handleKeyUp({ key }: KeyboardEvent): boolean {
    const cell = getActiveCell();
    if (this.editor!.readOnly || !cell || !['Backspace', 'Delete'].includes(key)) return false;
    const [line, ...others] = cell.children;
    const [left, ...more] = line?.children ?? [];
    const isLeftOver =
      !others.length &&
      !more.length &&
      line?.matches('div') &&
      left?.matches('span') &&
      !left.querySelector('*');
    if (isLeftOver && !cell.textContent?.replaceAll(zeroWidthSpace, '')) {
      cell.replaceChildren();
      resetTd(cell);
      this.editor!.selection.selectStart(cell);
    }
    return false;
  }

  override handleNativeSelectionChange(): void {
    const { state } = this;
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range || isParked(range) || state.isDrawingLines) return;
    if (editor.readOnly) {
      clear();
      return;
    }
    const { arrow, caretX } = this;
    this.caretX = null;
    if (arrow && ((caretX && enterColumn(range, arrow, caretX)) || stepOverFrame(range, arrow))) {
      this.lastKeyState = null;
      return;
    }
    const clickedCell = state.activeCellCandidate;
    state.activeCellCandidate = null;
    const isAstray = clickedCell && range.collapsed && !clickedCell.contains(range.startContainer);
    if (isAstray && editor.field.contains(clickedCell)) editor.selection.selectStart(clickedCell);
    else if (state.isExtending && exists()) parkCaret();
    else if (leaveFrame(range)) return;
    else if (!isPending() && !isProcessedRange(range, state.lastRangeState)) this.followSelection(range);
  }

  private followSelection(range: Range): void {
    const { mayGoTooFar } = this;
    this.mayGoTooFar = false;
    if (mayGoTooFar && !exists() && stayInCell()) return;
    const key = this.lastKeyState;
    this.lastKeyState = null;
    const state = processRange(
      range,
      this.tables,
      key ? 'arrowkey' : this.state.clicked ? 'multiclick' : null,
    );
    // The same range again, once the caret has been parked, means something new.
    this.state.lastRangeState = state.isSelection && !touching() ? null : state;
    const hasLeftCell = key && !key.shiftKey && state.cell && state.cell !== key.cell;
    if (hasLeftCell && navigateByKeyState(key)) return;
    clear();
    setActive(state.vqTable, state.cell);
    if (!state.isSelection || !state.vqTable) return;
    const focus = (key?.shiftKey && navigatedFocusSelectionCell(key)) || state.focusCell;
    create(state.vqTable, this.editor!.multirange, state.cell, focus);
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command !== 'undo' && command !== 'redo') return;
    this.tableOffsets = this.tables.map(table => table.querySelector('.container')?.scrollLeft ?? 0);
    clear();
    this.state.lastRangeState = null;
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (this.editor!.readOnly) clear();
    if (command !== 'undo' && command !== 'redo') return;
    this.restoreTables();
  }

  /** What an undo brings back are new elements. The next command or key may come at once, so this can't wait. */
  private restoreTables(): void {
    for (const proxy of document.querySelectorAll('cursor-proxy')) proxy.remove();
    const { tables, tableOffsets } = this;
    // The marks of the active table were taken back, too.
    const active = getActive();
    for (const table of tables) {
      table.classList.toggle('active', table === active);
      table.classList.remove('multirange', 'selecting', 'xline-visible', 'yline-visible');
    }
    layout(active, true);
    const marked = tables.flatMap(cellsForNode).find(cell => cell.classList.contains('selected'));
    const table = vqTablefor(marked);
    const caret = this.editor!.getRange();
    if (marked && table) {
      setActive(table, marked);
      create(table, this.editor!.multirange);
      parkCaret();
    } else if (caret) leaveFrame(caret);
    if (tableOffsets?.length !== tables.length) return;
    for (const [at, each] of tables.entries())
      each.querySelector('.container')!.scrollLeft = tableOffsets[at];
    this.tableOffsets = null;
  }
}
