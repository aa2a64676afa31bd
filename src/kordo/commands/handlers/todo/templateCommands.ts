/*
 * Makes a template from the open note, or applies one to it. Creating gathers what the dialog
 * needs from the document and hands it to the template manager, which is set up afresh for each
 * call; applying is passed on to a page command. Whether a note can become a template is worked
 * out in one place, from the store's note information and the document, for both the value and the
 * enabled query.
 */
import type { EditorState } from 'prosemirror-state';
import type { CommandModule } from '../../../base/commands/commandModule';
import { pageCommands } from '../../../base/editor/pageCommands';
import { editorStore } from '../../../base/store/editorStore';
import { findFirstDescendant, isInGroup } from '../../../base/utils/docUtils';
import { isEmptyNote } from '../noteInformation/noteInformationCommands';
import { setUpTemplateManager } from './templateManager';

const noteClasses = ['', 'corvanta.realtime', 'L10N', 'morvelin.brimLeaf', 'morvelin.kordo.brimLeaf'];

function templateStatus({ doc }: EditorState) {
  const { guid, realtime, contentClass } = editorStore.getState().noteInformation;
  // A missing content class counts as the empty one, which is in the list.
  const hasValidContent =
    !realtime &&
    noteClasses.includes(contentClass ?? '') &&
    !findFirstDescendant(doc, node => node.type.name === 'crypt');
  return { featureEnabled: true, hasNoteGuid: !!guid, hasValidContent, isEmpty: isEmptyNote(doc) };
}

export const createTemplateCommand: CommandModule = {
  execCommand(_name, value, { doc, selection }, _dispatch, view) {
    const TM = setUpTemplateManager();
    if (!TM) return false;
    const request = {
      title: value?.title,
      hasResources: !!findFirstDescendant(doc, node => isInGroup(node, 'resource')),
      access: 'private',
      type: 'create',
      guid: undefined,
      isBusinessNote: value?.isBusinessNote,
      restoreRange: () => {
        // The selection was taken when the command ran and its positions fit that document only,
        // so it is put back just when the present document is equal. The mapping of a fresh
        // transaction is empty; it merely resolves the selection again.
        if (view.state.doc.eq(doc))
          view.dispatch(view.state.tr.setSelection(selection.map(view.state.doc, view.state.tr.mapping)));
      },
    };
    // The dialog opens after the command has returned, so true means that it was scheduled, not
    // that it succeeded.
    setTimeout(() => TM.run('template-dialog', request));
    return true;
  },
  queryCommandValue: (_name, _value, state) => templateStatus(state),
  // Needed because execCommand ignores its dispatch: without this query, the command table would
  // probe by running execCommand, and asking would open the dialog.
  queryCommandEnabled(_name, _value, state) {
    const { featureEnabled, hasNoteGuid, hasValidContent, isEmpty } = templateStatus(state);
    return featureEnabled && hasNoteGuid && hasValidContent && !isEmpty;
  },
};

export const applyTemplateCommand: CommandModule = {
  execCommand(_name, template, _state, dispatch) {
    if (dispatch) pageCommands().run('template-apply', { template });
    return true;
  },
  queryCommandEnabled: (_name, _value, _state, _dispatch, view) => view.editable,
};
