import { TextSelection, type Transaction } from 'prosemirror-state';
import type { Decoration } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import {
  computeSearchHighlights,
  searchAndReplaceSource,
} from '../../../base/search/computeSearchHighlights';
import { resetSearchAndReplaceDialog, setSearchAndReplaceDialog } from '../../../base/store/actions';
import { dispatchToStore, editorStore } from '../../../base/store/editorStore';
import { openFoldedAncestors } from '../../../base/utils/headingFolds';

interface Match {
  from: number;
  to: number;
}

const dialog = () => editorStore.getState().searchAndReplaceDialog;

/** A match in code is told by its block and by where in the text it stands. */
function matchOf({ from, to, spec }: Decoration): Match {
  return spec.type === 'block' ? { from: from + 1 + spec.from, to: from + 1 + spec.to } : { from, to };
}

function matchesIn(tr: Transaction) {
  const { search, caseSensitive } = dialog();
  return computeSearchHighlights({ doc: tr.doc, searchQuery: search, caseSensitive });
}

/** Paints the matches of the note as it is after the transaction, and brings the current one on screen. */
function show(tr: Transaction): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  let found = matchesIn(tr);
  const { focusedIndex } = dialog();
  if (focusedIndex > 0 && focusedIndex >= found.matchesCount) {
    dispatchToStore(setSearchAndReplaceDialog({ focusedIndex: 0 }));
    found = matchesIn(tr);
  }
  dispatchToStore(setSearchAndReplaceDialog({ matchesCount: found.matchesCount }));
  view.dispatch(
    tr.setMeta(pluginKeys.searchHighlight, found.decorations).setMeta('source', searchAndReplaceSource),
  );
  if (!found.focusedHighlight) return;
  openFoldedAncestors(view, matchOf(found.focusedHighlight).from);
  view.dom.querySelector('.current-match')?.scrollIntoView({ block: 'center' });
}

/** Looks for a text from the selection on. */
export function search(text: string, caseSensitive = dialog().caseSensitive): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  dispatchToStore(setSearchAndReplaceDialog({ search: text, caseSensitive, focusedIndex: 0 }));
  const { tr, selection } = view.state;
  const places = matchesIn(tr)
    .decorations.find()
    .map(matchOf)
    .sort((a, b) => a.from - b.from);
  const next = places.findIndex(({ from }) => from >= selection.from);
  dispatchToStore(setSearchAndReplaceDialog({ focusedIndex: Math.max(next, 0) }));
  show(tr);
}

/** Goes on to another match, and from the last one to the first. */
export function step(by: 1 | -1): void {
  const view = getEditorInstance()?.view;
  const { matchesCount, focusedIndex } = dialog();
  if (!view || !matchesCount) return;
  dispatchToStore(
    setSearchAndReplaceDialog({ focusedIndex: (focusedIndex + by + matchesCount) % matchesCount }),
  );
  show(view.state.tr);
}

/** The new text looks like what it replaces. */
function put(tr: Transaction, { from, to }: Match, text: string): void {
  if (text) tr.replaceWith(from, to, tr.doc.type.schema.text(text, tr.doc.resolve(from + 1).marks()));
  else tr.delete(from, to);
}

export function replaceCurrent(text: string): void {
  const view = getEditorInstance()?.view;
  if (!view?.editable) return;
  const { tr } = view.state;
  const { focusedHighlight } = matchesIn(tr);
  if (!focusedHighlight) return;
  const match = matchOf(focusedHighlight);
  put(tr, match, text);
  // What was put in may hold the text that is looked for: the search goes on behind it.
  const behind = match.from + text.length;
  const places = matchesIn(tr).decorations.find().map(matchOf);
  const before = places.filter(({ from }) => from < behind).length;
  dispatchToStore(setSearchAndReplaceDialog({ focusedIndex: before }));
  show(asUndoStep(tr));
}

export function replaceAll(text: string): void {
  const view = getEditorInstance()?.view;
  if (!view?.editable) return;
  const { tr } = view.state;
  const places = matchesIn(tr).decorations.find().map(matchOf);
  for (const match of places.sort((a, b) => b.from - a.from)) put(tr, match, text);
  if (places.length) show(asUndoStep(tr));
}

/** Leaves the note with the current match selected. */
export function closeSearch(): void {
  const view = getEditorInstance()?.view;
  if (!view) return;
  const { tr } = view.state;
  const { focusedHighlight } = matchesIn(tr);
  if (focusedHighlight) {
    const { from, to } = matchOf(focusedHighlight);
    tr.setSelection(TextSelection.create(tr.doc, from, to));
  }
  dispatchToStore(resetSearchAndReplaceDialog());
  view.dispatch(tr.setMeta(pluginKeys.searchHighlight, null));
  view.focus();
}
