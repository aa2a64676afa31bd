/*
 * Loads markup into the editor and hands the host the note to save. Loading is left to
 * `loadContent`; saving writes the markup and the encoded shared documents and, unless told
 * otherwise, makes the present note the one that later changes are measured against.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { ChangeState } from '../../base/editor/ChangeState';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { lacksShared } from '../../base/editor/sharedMetas';
import { editorStore } from '../../base/store/editorStore';
import { changeNotice } from '../changes/changeNotice';
import { type ContentRequest, loadContent, loadTimer } from './loadContent';
import { encodedDocs, markupOf } from './savedForms';
import { docWithSelectionMarkers } from './selectionMarkers';

/** What the host saves. */
export interface ContentSnapshot {
  /** False, and nothing else there, while the note's own document doesn't stand in the editor. */
  success: boolean;
  value?: string;
  /** Of a real-time note. */
  yDoc?: string;
  commentYDoc?: string;
}

export const contentCommand: CommandModule<
  ContentRequest,
  { resetChangesState?: boolean; saveSelection?: boolean }
> = {
  execCommand({ value, state, dispatch, view, editor }) {
    // Without `dispatch` the caller only asks whether the command is available; the content isn't
    // looked at.
    if (!dispatch) return true;
    console.time(loadTimer);
    try {
      return typeof value?.content === 'string' && loadContent(value, state, view, editor);
    } finally {
      console.timeEnd(loadTimer);
    }
  },
  queryCommandValue({ value, state, view }): ContentSnapshot {
    // This comes before any reset, so a refused save leaves the pending notice and the known forms
    // as they are.
    if (!editorStore.getState().client.contentLoaded || lacksShared(view.state)) return { success: false };
    const { resetChangesState = true, saveSelection = false } = value ?? {};
    // A save drops the notice still waiting, as the host now has those changes. With
    // `resetChangesState` false it stays due.
    if (resetChangesState) {
      changeNotice.saved();
      ChangeState.getInstance().saved(state.doc);
    }
    // On these two the tracker isn't moved on by questions, so a save has to do it.
    if (platform.getIsWin() || platform.getIsIos()) {
      pluginKeys.changes.getState(state)?.reset?.(state.doc);
    }
    // What is selected in an older version isn't in the note.
    const marksSelection = saveSelection && state === view.state;
    const vqml = markupOf(marksSelection ? docWithSelectionMarkers(state, view) : state.doc);
    const docs = encodedDocs();
    if (platform.getIsWin() && resetChangesState) {
      ChangeState.getInstance().setPrevString({
        vqmlString: vqml,
        yDocString: docs.yDoc,
        commentYDocString: docs.commentYDoc,
      });
    }
    return { success: true, value: vqml, ...docs };
  },
};
