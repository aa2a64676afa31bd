/*
 * Writes a code block's settings, title and folded state into the note, and finds the view or DOM
 * node that stands for a block. The setters for language, title, theme, line wrap and line display
 * share one path, `change`, which reads the node at the given position, dispatches one transaction
 * and then remembers the value. Folding takes a path of its own, with a step that sets attributes.
 * The lookups start from a resolved position and give nothing where no code block is found.
 */
import type { EditorView as CodeView } from '@codemirror/view';
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import {
  type CodeBlockSettings,
  changeCodeBlock,
  codeBlockFor,
  isCodeblock,
  rememberCodeBlockSettings,
} from '../base/blocks/codeBlocks';
import { notifyHeadingStateChanged } from '../base/blocks/headingFolds';
import { joinUndoStep } from '../base/commands/undoSteps';
import { asUpkeep } from '../base/editor/sharedMetas';
import { writeWhenBack } from '../base/views/keepFields';
import { nodeViewInstances } from '../base/views/nodeViewInstances';
import { SetAttrsStep } from '../base/views/SetAttrsStep';
import type { CodeBlockView } from './CodeBlockView';

/** The block that a change is for, by the position just before it. */
interface Target {
  view: EditorView;
  pos: number;
}

/** `goesOn`: the change belongs to the one before, as a letter does to its word. */
function change({ view, pos }: Target, value: CodeBlockSettings, goesOn = false): void {
  const node = view.state.doc.nodeAt(pos);
  // Nothing is dispatched or remembered if no code block stands at `pos` or the view is read-only.
  if (!isCodeblock(node) || !view.editable) return;
  const tr = changeCodeBlock(view.state.tr, pos, node, value);
  view.dispatch(goesOn ? joinUndoStep(tr, view.state) : tr);
  rememberCodeBlockSettings(value);
}

export const setLanguageToAttr = ({ language, ...target }: Target & { language: string }): void =>
  change(target, { lang: language });
export const setTitleToAttr = ({
  title,
  goesOn,
  ...target
}: Target & { title: string; goesOn?: boolean }): void => change(target, { title }, goesOn);

/** Another has deleted the block while its title was being written: that comes back with it. */
export function keepTitle(view: EditorView, { attrs }: Node, title: string): void {
  // The answer tells whether the block was found. It is matched by `blockId`, since its position
  // may have changed by the time it is back.
  writeWhenBack(attrs.blockId, () => {
    let pos: number | undefined;
    view.state.doc.descendants((node, at) => {
      if (isCodeblock(node) && node.attrs.blockId === attrs.blockId) pos = at;
      return !node.isTextblock;
    });
    if (pos !== undefined) setTitleToAttr({ view, pos, title });
    return pos !== undefined;
  });
}
export const setThemeToAttr = ({ theme, ...target }: Target & { theme: string }): void =>
  change(target, { theme });
export const setLineWrapToAttr = ({ lineWrap, ...target }: Target & { lineWrap: boolean }): void =>
  change(target, { lineWrap });
export const setShowLineToAttr = ({ showLine, ...target }: Target & { showLine: boolean }): void =>
  change(target, { showLine });

export function setCodeblockCollapse({ view, pos, opened }: Target & { opened: number }): void {
  const { tr, doc } = view.state;
  const node = doc.nodeAt(pos);
  // Unlike `change`, this doesn't ask whether the view is editable, so folding works in a
  // read-only note as well.
  if (!isCodeblock(node)) return;
  // Folds are no content: they don't make a note changed, nor are they undone.
  asUpkeep(tr);
  view.dispatch(tr.step(new SetAttrsStep(pos, { ...node.attrs, opened })));
  notifyHeadingStateChanged();
}

export function codeBlockViewFor($pos: ResolvedPos): CodeBlockView | undefined {
  const found = codeBlockFor($pos);
  return found ? nodeViewInstances.getInstances<CodeBlockView>(found.pos)?.instance : undefined;
}

export function getCodeBlockDom(view: EditorView, $pos: ResolvedPos): HTMLElement | null {
  const found = codeBlockFor($pos);
  return found ? (view.nodeDOM(found.pos) as HTMLElement | null) : null;
}

export const setCodeBlockFocusForPos = (_view: EditorView, $pos: ResolvedPos): void =>
  codeBlockViewFor($pos)?.focus();

/** Gives the code so many lines at least. */
export function updateToMinNumberOfLines(editor: CodeView, count: number): void {
  const { doc } = editor.state;
  // Code of 2 lines with a count of 5 gets 3 line breaks at its end; longer code is left alone.
  // CodeMirror counts an empty document as one line, so that gets one break fewer than `count`.
  if (doc.lines < count)
    editor.dispatch({ changes: { from: doc.length, insert: '\n'.repeat(count - doc.lines) } });
}
