/*
 * Answers whether the note or its comments have changed by comparing their present encoded forms
 * with those kept in ChangeState. Running the command makes the present forms the kept ones;
 * asking does so too, unless `reset` is false.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { ChangeState, type SavedForms } from '../../base/editor/ChangeState';
import { editorStore } from '../../base/store/editorStore';
import { encodedDocs, markupOf } from './savedForms';

/** Whether the note or its comments differ from what the host saved last; `reset` makes them the last saved. */
export const changesCommand: CommandModule<{ action?: string; involved?: unknown }, { reset?: boolean }> = {
  execCommand({ value, state: { doc }, dispatch }) {
    const { action, involved } = value ?? {};
    // A plain string such as 'content' is refused; only a list, or nothing at all, names the
    // parts.
    if (action !== 'reset' || (involved !== undefined && !Array.isArray(involved))) return false;
    if (!dispatch) return true;
    const forms: SavedForms = {};
    const { yDoc, commentYDoc } = encodedDocs();
    // Without a list both parts are reset. A part left out of it stays out of `forms`.
    if (!involved || involved.includes('content')) {
      forms.vqmlString = markupOf(doc);
      forms.yDocString = yDoc;
    }
    if (!involved || involved.includes('comment')) forms.commentYDocString = commentYDoc;
    ChangeState.getInstance().setPrevString(forms);
    return true;
  },
  queryCommandValue({ value, state: { doc } }) {
    // The empty page after a note isn't one whose text was deleted.
    if (!editorStore.getState().client.contentLoaded) return { contentChanged: false, commentChanged: false };
    const reset = value?.reset !== false;
    const { yDoc, commentYDoc } = encodedDocs();
    const { realtime } = editorStore.getState().noteInformation;
    const changes = ChangeState.getInstance();
    // A real-time note is compared by its encoded shared document, any other by its markup.
    return {
      contentChanged: changes.contentHasChanges(
        realtime ? { yDocString: yDoc, reset } : { vqmlString: markupOf(doc), reset },
      ),
      commentChanged: changes.commentHasChanges({ commentYDocString: commentYDoc ?? '', reset }),
    };
  },
};
