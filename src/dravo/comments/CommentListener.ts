import { TextPress } from '../../common/dom/TextPress';
import type { Untie } from '../../common/note/NoteLife';
import { removeWithWrappers } from '../base/dom/changeNodes';
import { loosenBlank } from '../base/dom/mendBlanks';
import { endContent, inlineAncestors } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { selectedTexts } from '../base/range/nodesIn';
import { placeCaretAfter } from '../base/range/rangePoints';
import { formattingAt, wrapInFormatting } from '../base/styles/CaretFormat';
import { typeBehind } from '../base/styles/typeBehind';
import { highlight } from './commenting';
import { changeColumnPaddingIfNeeded, layOut, layoutAdder } from './commentLayout';
import { threadAttribute } from './markerElement';
import { getMarkerNode, leaveEmptyMarker, markerEndingAt, threadOf } from './markers';
import * as mutex from './mutex';
import { isDraft } from './threads';

/** Follows the caret with the button for a new comment and with the active thread. */
export class CommentListener extends BasePlugin {
  /** The thread whose own words one has just changed: what is written on there belongs to them. */
  private changed?: string;
  private readonly press: TextPress;
  private waiting?: Untie;

  constructor({ life, field }: Editor) {
    super('dravo.listeners.CommentListener');
    this.press = new TextPress(life, field);
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const { field, life } = editor;
    const state = editor.context.commenting;
    if (state.skipSelection) {
      life.setTimeout(() => {
        state.skipSelection = false;
      });
      return;
    }
    const range = editor.getRange();
    if (!state.ui.threads || !range || !field.contains(range.commonAncestorContainer)) {
      if (layoutAdder(state)) changeColumnPaddingIfNeeded(state, field);
      return;
    }
    const offerNew = () =>
      layoutAdder(
        state,
        editor.queryCommandEnabled('comment') ? (editor.getRange() ?? undefined) : undefined,
      );
    offerNew();
    const marker = getMarkerNode(document.getSelection()?.focusNode);
    if (marker && threadOf(marker) === state.left) return;
    state.left = undefined;
    this.waiting?.();
    if (marker?.classList.contains('active')) return;
    // The column moves the text when it opens, and when it goes with its only thread.
    const { collapsed, compact, threads } = state.ui;
    if ((collapsed ? marker : threads.every(isDraft)) && !compact && this.press.lasts) {
      this.waiting = life.setTimeout(() => this.handleNativeSelectionChange(), 50);
      return;
    }
    // One that was begun elsewhere is given up by this, and makes room for the next.
    if (highlight(editor, marker ? threadOf(marker) : undefined)) offerNew();
    changeColumnPaddingIfNeeded(state, field);
  }

  override handleMouseDown(): void {
    this.editor!.context.commenting.left = undefined;
    this.changed = undefined;
  }

  override handleKeyDown({ key }: KeyboardEvent): void {
    if (/^(Arrow|Home|End|Page)/.test(key)) this.changed = undefined;
  }

  /** A word is composed where it begins: the caret goes behind commented words before that. */
  override handleCompositionStart(): void {
    const editor = this.editor!;
    const marker = markerEndingAt(editor.getRange());
    if (!marker || threadOf(marker) === this.changed) return;
    const formatting = formattingAt(endContent(marker));
    placeCaretAfter(marker);
    editor.caretFormat.goOn(formatting);
  }

  override handleCompositionEnd(): void {
    queueMicrotask(leaveEmptyMarker);
  }

  /** What is written behind commented words isn't commented. Safari writes a word that has been accepted anew. */
  override handleBeforeInput(event: InputEvent): void {
    const editor = this.editor!;
    const { inputType, data } = event;
    const range = editor.getRange();
    // Behind a link it has been written already.
    const writes = !event.defaultPrevented && ['insertText', 'insertFromComposition'].includes(inputType);
    const marker = writes && data ? markerEndingAt(range) : undefined;
    if (!marker && inputType !== 'insertFromComposition') {
      const words = getMarkerNode(range?.startContainer) ?? getMarkerNode(range?.endContainer);
      this.changed =
        words && /^(insert(Composition)?Text|delete)/.test(inputType) ? threadOf(words) : undefined;
    }
    if (writes && data && inputType === 'insertText' && this.writeOver(event)) return;
    if (!marker || threadOf(marker) === this.changed) return;
    const formatting = formattingAt(endContent(marker)).slice(formattingAt(marker).length);
    typeBehind(editor, marker, event, text => wrapInFormatting(text, formatting));
  }

  /** What is written over all the words of a comment belongs to it: the browser may drop it with them. */
  private writeOver(event: InputEvent): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range || range.collapsed) return false;
    const [first, ...others] = selectedTexts(range);
    const isReplaced = (each: HTMLElement) =>
      each.hasAttribute(threadAttribute) && each.textContent === String(range) && !each.querySelector('img');
    if (!first || !inlineAncestors(first).some(isReplaced)) return false;
    event.preventDefault();
    editor.dispatchBeforeChange();
    first.data = event.data!.replace(/^ | $/g, '\u00a0');
    for (const other of others) removeWithWrappers(other);
    editor.selection.select(first, first.length);
    for (const offset of [1, first.length]) loosenBlank({ container: first, offset });
    editor.dispatchChange();
    return true;
  }

  override handleWindowResize(): void {
    const { context, field } = this.editor!;
    mutex.run('commenting', () => layOut(context.commenting, field));
  }
}
