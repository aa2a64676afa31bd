/*
 * Offers the note as a source for a template and applies a chosen template to it. Creating one
 * hands the dialog a title, whether the note has resources, and a callback that brings the
 * selection back; applying one is passed on to the page commands.
 */
import type { EditorState } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { findFirstDescendant, isInGroup } from '../../base/document/findNodes';
import { pageCommands } from '../../base/editor/pageCommands';
import { templateManager } from '../../base/host/templateManager';
import { editorStore } from '../../base/store/editorStore';
import { isEmptyNote } from '../information/noteInformationCommands';

/**
 * A note whose content class is not exactly one of these can't become a template.
 */
const noteClasses = ['', 'corvanta.realtime', 'L10N', 'morvelin.brimLeaf', 'morvelin.kordo.brimLeaf'];

interface TemplateStatus {
  featureEnabled: boolean;
  hasNoteGuid: boolean;
  /** Neither shared, nor of a special kind, nor with encrypted text. */
  hasValidContent: boolean;
  isEmpty: boolean;
}

/**
 * Joins what the store knows of the note with a search of the document: a single crypt node at any
 * depth makes the content invalid.
 */
function templateStatus({ doc }: EditorState): TemplateStatus {
  const { guid, realtime, contentClass } = editorStore.getState().noteInformation;
  const hasValidContent =
    !realtime &&
    noteClasses.includes(contentClass ?? '') &&
    !findFirstDescendant(doc, node => node.type.name === 'crypt');
  return { featureEnabled: true, hasNoteGuid: !!guid, hasValidContent, isEmpty: isEmptyNote(doc) };
}

export const createTemplateCommand: CommandModule<{ title?: string; isBusinessNote?: boolean }> = {
  execCommand({ value, state: { doc, selection }, view }) {
    const hadFocus = view.hasFocus();
    return templateManager.showCreateDialog({
      title: value?.title,
      hasResources: !!findFirstDescendant(doc, node => isInGroup(node, 'resource')),
      isBusinessNote: value?.isBusinessNote,
      // The old positions hold only in an equal document, so after an edit the selection is left
      // as it is. Mapping through a fresh transaction moves nothing; it resolves the same
      // positions in the current document.
      restoreRange: () => {
        if (view.state.doc.eq(doc))
          view.dispatch(view.state.tr.setSelection(selection.map(view.state.doc, view.state.tr.mapping)));
        // The browser's own selection went with the dialog's field: keys would write nowhere.
        if (hadFocus) view.focus();
      },
    });
  },
  queryCommandValue: ({ state }) => templateStatus(state),
  queryCommandEnabled({ state }) {
    // A note with a guid and valid content is still refused while it is empty.
    const { featureEnabled, hasNoteGuid, hasValidContent, isEmpty } = templateStatus(state);
    return featureEnabled && hasNoteGuid && hasValidContent && !isEmpty;
  },
};

export const applyTemplateCommand: CommandModule = {
  execCommand({ value: template, dispatch }) {
    // A dry run applies nothing, yet answers true as a real call does.
    if (dispatch) pageCommands().run('template-apply', { template });
    return true;
  },
  queryCommandEnabled: ({ view }) => view.editable,
};
