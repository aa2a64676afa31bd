/*
 * Answers the host's questions about the note and takes over a few facts from it. The queries for
 * statistics, counts and preview are worked out from the current document at each call, while
 * title, guid and the counter's visibility live in the editor store. Commands that run without
 * `dispatch` change nothing and only say whether they could run.
 */
import type { Node } from 'prosemirror-model';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { linkHrefOfNode } from '../../base/document/linkMarks';
import { pageCommands } from '../../base/editor/pageCommands';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isEmptyParagraph } from '../../base/lists/paragraphs';
import { setNoteInformation, setNoteTitle, showCounter } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { readableText } from '../../base/text/readableText';
import { countText } from './textCounts';

/** The note is one empty paragraph. */
export const isEmptyNote = ({ childCount, firstChild }: Node) =>
  childCount === 1 && isEmptyParagraph(firstChild);

/** What the host's status line shows. */
export const statsCommand: CommandModule = {
  queryCommandValue({ state: { doc, selection }, view }) {
    let todo = 0;
    let link = 0;
    // The address of the node visited last, or undefined if it had none. Two neighbours with one
    // address count as 1; with plain text between them they count as 2.
    let previous: string | undefined;
    doc.descendants(node => {
      if (node.type.name === 'todo') todo++;
      const href = linkHrefOfNode(node);
      // A link whose text has several formats is one link.
      if (href && href !== previous) link++;
      previous = href;
    });
    const isEmpty = isEmptyNote(doc);
    // Unsaved changes are looked up on mobile only; elsewhere `isDirty` is false. The first line
    // is taken after trimming, so leading blank lines don't make it empty.
    return {
      isEmpty,
      isDirty: platform.getIsMobile() && !!pluginKeys.changes.getState(view.state)?.hasChanges?.(view.state),
      isReadOnly: !view.editable,
      isEditable: view.editable,
      hasFocus: view.hasFocus(),
      todo,
      link,
      firstLine: isEmpty ? '' : readableText(doc).trim().split('\n')[0],
      selection: { anchor: selection.anchor, head: selection.head },
      lastSelection: null,
    };
  },
};

export const countCommand: CommandModule = {
  queryCommandValue: ({ state: { doc } }) => countText(doc),
};

export const plainContentCommand: CommandModule = {
  // Breaks are removed, not turned into blanks, so "a" and "b" on two lines give "ab". The marker
  // stands in when nothing but blanks is left.
  queryCommandValue: ({ state: { doc } }) => ({
    content:
      readableText(doc)
        .replace(/\r\n?|\n/g, '')
        .trim() || '[EDITOR_EMPTY]',
  }),
};

export const titleCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    // A page around this one sends it as a field.
    const title = (value as { title?: unknown } | undefined)?.title ?? value ?? '';
    // Both "A" and {title: "A"} give "A", and 5 gives "5". Nothing, null or an object without a
    // usable title gives an empty title.
    if (dispatch) dispatchToStore(setNoteTitle(typeof title === 'object' ? '' : String(title)));
    return true;
  },
  queryCommandValue: () => editorStore.getState().noteInformation.title,
};

export const setNoteGuidCommand: CommandModule<{ guid: string }> = {
  execCommand({ value, dispatch }) {
    // Asked without `dispatch`, it says whether the note still lacks a guid; a run doesn't look at
    // that and needs only a value.
    if (!dispatch) return !editorStore.getState().noteInformation.guid;
    if (!value) return false;
    const { guid } = value;
    dispatchToStore(setNoteInformation({ guid }));
    pageCommands().run('template-updatenote', { guid });
    return true;
  },
  queryCommandValue: () => editorStore.getState().noteInformation.guid,
};

export const displayCounterCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    // Only false and the text "false" hide the counter; a call with no value shows it.
    if (dispatch) dispatchToStore(showCounter(value !== false && value !== 'false'));
    return true;
  },
};

/** Folds the table of contents, or unfolds it. */
export const tableContentCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    // The payload is the opposite of the value: true unfolds, while false or no value folds.
    dispatch(state.tr.setMeta(pluginKeys.tableContent, { type: 'folded', payload: !value }));
    (document.activeElement as HTMLElement | null)?.blur?.();
    return true;
  },
};
