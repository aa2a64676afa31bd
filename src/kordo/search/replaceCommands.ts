/*
 * Commands by which a host replaces text, sets or clears search marks, and feeds the highlight
 * bar. Some write to the transaction they are given, others to the store. Where dispatch is
 * missing they only tell whether they could run, and change neither the note nor the store.
 */
import { matchesIn, plainTermMatcher } from '../../common/search/searchTermMatcher';
import type { CommandModule } from '../base/commands/commandModule';
import { pluginKeys } from '../base/editor/pluginKeys';
import { hiddenHighlightBar, updateHighlightPosition } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { clearSearchHighlights } from './hostSearchPlugin';
import { noteTextOf } from './noteText';
import { replaceMatches } from './replaceMatches';

interface ReplaceRequest {
  keyword?: string;
  target?: string;
  caseSensitive?: boolean;
}

/**
 * Takes an object or its JSON text. Text that can't be parsed gives null, which the command treats
 * like a missing keyword and answers with false.
 */
function requestOf(value: unknown): ReplaceRequest | null {
  if (typeof value !== 'string') return (value as ReplaceRequest | undefined) ?? null;
  try {
    return JSON.parse(value);
  } catch {
    return null;
  }
}

/** Replaces every occurrence of a keyword; one that runs over formats isn't found. */
export const replaceCommand: CommandModule = {
  execCommand({ value, state: { tr, doc }, dispatch, view }) {
    const { keyword, target, caseSensitive = true } = requestOf(value) ?? {};
    if (!keyword || !view.editable) return false;
    if (!dispatch) return true;
    const matcher = plainTermMatcher(String(keyword), caseSensitive);
    // Each text node is searched alone, and offsets in it become document positions: a match at
    // [2, 4] in a node at 5 is 7 to 9.
    const found = noteTextOf(doc).runs.flatMap(({ text, pos }) =>
      [...matchesIn(matcher, text)].map(([start, end]) => ({ from: pos + start, to: pos + end })),
    );
    // A missing target becomes the empty string, which deletes the matches.
    replaceMatches(tr, found, String(target ?? ''), { keepsMarks: false });
    if (found.length) dispatch(tr);
    return true;
  },
};

/** Shows where in the note's length the host found something inside resources. */
export const locateResourcesCommand: CommandModule<{ y: number }[]> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    const { positions } = editorStore.getState().highlightBar;
    // One record, a list or nothing are all accepted. Each record becomes a group of its own with
    // its y as top, unless it brings a top itself.
    const found = [value ?? []].flat().map(record => [{ top: record.y, ...record }]);
    // Added behind the positions already there, which stay.
    dispatchToStore(updateHighlightPosition([...(positions ?? []), ...found]));
    return true;
  },
};

/** Marks every occurrence of a term; without one, none. */
export const accentuateCommand: CommandModule<string | { term?: string; action?: string }> = {
  execCommand({ value, state: { tr }, dispatch }) {
    const { term, action } = typeof value === 'string' ? { term: value, action: '' } : (value ?? {});
    const isClear = !term || action === 'clear';
    // Clearing also takes away the marks of the host's find bar, which belong to another plugin;
    // both metas travel in one transaction.
    if (isClear) tr.setMeta(pluginKeys.search, { highlights: [] });
    dispatch?.(tr.setMeta(pluginKeys.find, isClear ? { action: 'clear' } : { action: 'accentuate', term }));
    return true;
  },
};

/** Marks the media blocks whose resources the host's search found. */
export const findBlockCommand: CommandModule = {
  execCommand({ value, state: { tr }, dispatch }) {
    if (!value) return false;
    dispatch?.(tr.setMeta(pluginKeys.findBlock, value));
    return true;
  },
};

export const destroyHighlightBarCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    if (!dispatch) return true;
    dispatchToStore(hiddenHighlightBar());
    // This dispatches a transaction of its own through the view, so the dispatch handed in serves
    // only to tell a real run from a trial.
    clearSearchHighlights(view);
    view.focus();
    // The result says whether the editor really got the focus, not whether there was anything to
    // clear.
    return view.hasFocus();
  },
};
