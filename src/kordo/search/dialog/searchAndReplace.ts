import type { Node } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { openFoldedAncestors } from '../../base/blocks/headingFolds';
import { asUndoStep } from '../../base/commands/undoSteps';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { boxInWindow } from '../../base/geometry/domGeometry';
import { scrollingWindow, scrollTopFor } from '../../base/geometry/scrollingWindow';
import { scrollToMovingPlace } from '../../base/geometry/scrollToMovingPlace';
import { resetSearchAndReplaceDialog, setSearchAndReplaceDialog } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { computeSearchHighlights, searchAndReplaceSource, searchMatches } from '../computeSearchHighlights';
import type { Match } from '../findMatches';
import { boxesOf } from '../matchRects';
import { replaceMatches } from '../replaceMatches';

const dialog = () => editorStore.getState().searchAndReplaceDialog;
const change = (record: Partial<ReturnType<typeof dialog>>) =>
  dispatchToStore(setSearchAndReplaceDialog(record));

function requestFor(doc: Node) {
  const { search: searchQuery, caseSensitive } = dialog();
  return { doc, searchQuery, caseSensitive };
}

/** Code draws its marks only where it is on screen, so it goes there first. */
function bringOnScreen(view: EditorView, { from, to }: Match): void {
  const aim = () => {
    const mark = view.dom.querySelector('.current-match');
    if (mark) {
      mark.scrollIntoView({ block: 'center' });
      return undefined;
    }
    const [box] = boxesOf(view, from, to);
    return box && scrollTopFor(boxInWindow(view, box).top) - scrollingWindow().innerHeight / 2;
  };
  scrollToMovingPlace(view, aim, 'instant');
}

/** Marks the matches of the note as it is after the transaction, and brings the current one on screen. */
function show(tr: Transaction, matches: readonly Match[], current: number): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  const focusedIndex = current < matches.length ? Math.max(current, 0) : 0;
  change({ focusedIndex, matchesCount: matches.length, isUnseen: false });
  const { decorations } = computeSearchHighlights(requestFor(tr.doc), matches);
  view.dispatch(
    tr.setMeta(pluginKeys.searchHighlight, decorations).setMeta('source', searchAndReplaceSource),
  );
  if (!matches.length) return;
  openFoldedAncestors(view, matches[focusedIndex].from);
  // In a very long note this brings its block back.
  view.domAtPos(matches[focusedIndex].from);
  bringOnScreen(view, matches[focusedIndex]);
}

/** Looks for a text from the selection on. */
export function search(text: string, caseSensitive = dialog().caseSensitive): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  change({ search: text, caseSensitive, hasReplaced: false });
  const { tr, selection, doc } = view.state;
  const matches = searchMatches(requestFor(doc));
  show(
    tr,
    matches,
    matches.findIndex(({ from }) => from >= selection.from),
  );
}

/** Goes on to another match, and from the last one to the first. */
export function step(by: 1 | -1): void {
  const view = getEditorInstance()?.view;
  const { matchesCount, focusedIndex, isUnseen } = dialog();
  if (!view || !matchesCount) return;
  const { tr, doc } = view.state;
  const steps = isUnseen && by > 0 ? 0 : by;
  show(tr, searchMatches(requestFor(doc)), (focusedIndex + steps + matchesCount) % matchesCount);
}

export function replaceCurrent(text: string): void {
  const view = getEditorInstance()?.view;
  if (!view?.editable) return;
  // Somebody has deleted what was to be replaced.
  if (dialog().isUnseen) {
    step(1);
    return;
  }
  const { tr, doc } = view.state;
  const match = searchMatches(requestFor(doc))[dialog().focusedIndex];
  if (!match) return;
  replaceMatches(tr, [match], text, { keepsMarks: true });
  if (!tr.docChanged) {
    step(1);
    return;
  }
  const matches = searchMatches(requestFor(tr.doc));
  // What was put in may hold the text that is looked for: the search goes on behind it.
  const next = matches.findIndex(({ from }) => from >= match.from + text.length);
  change({ hasReplaced: true });
  show(asUndoStep(tr), matches, next);
}

export function replaceAll(text: string): void {
  const view = getEditorInstance()?.view;
  if (!view?.editable) return;
  const { tr, doc } = view.state;
  const matches = searchMatches(requestFor(doc));
  if (!matches.length) return;
  replaceMatches(tr, matches, text, { keepsMarks: true });
  if (!tr.docChanged) return;
  change({ hasReplaced: true });
  show(asUndoStep(tr), searchMatches(requestFor(tr.doc)), 0);
}

/** Who was searching has the current match selected, if it was shown. Who writes beside the dialog writes on there. */
export function closeSearch(isSearching = true): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  const { tr, doc } = view.state;
  const { focusedIndex, isUnseen } = dialog();
  const match = isSearching && !isUnseen && searchMatches(requestFor(doc))[focusedIndex];
  if (match) tr.setSelection(TextSelection.create(doc, match.from, match.to));
  dispatchToStore(resetSearchAndReplaceDialog());
  view.dispatch(tr.setMeta(pluginKeys.searchHighlight, null));
  if (isSearching) view.focus();
}
