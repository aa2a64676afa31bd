import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { localStore } from '../../../../common/storage/localStore';
import { getEditorInstance } from '../../editor/editorInstance';
import { pluginKeys } from '../../editor/pluginKeys';
import { kordoL10n } from '../../l10n/localizer';
import { editorStore } from '../../store/editorStore';
import { type BlockPlace, blockAt } from '../../views/blockActions';
import type { HoverMenuItem } from './HoverMenu';
import { hoverMenuIcons } from './hoverMenuIcons';

export const isRealtimeNote = (): boolean => Boolean(editorStore.getState().noteInformation.realtime);

const deleted = 2;

export const countThreads = (): number =>
  (editorStore.getState().noteInformation.realtime?.commentingDelegator?.getThreads() ?? []).filter(
    ({ status }: { status: number }) => status !== deleted,
  ).length;

const threadLimit = Number.parseInt(localStore.getItem('threadLimit') ?? '', 10) || 500;

/** Whether the note takes one more comment thread. */
export function canCreateThread(): boolean {
  return (
    isRealtimeNote() &&
    editorStore.getState().noteInformation.editable !== false &&
    countThreads() < threadLimit
  );
}

/** Whether a thread can be made from what is selected. */
export const canAddThread = (): boolean => Boolean(getEditorInstance()?.queryCommandEnabled('comment'));

/** The open threads at the selection. */
export const threadListFor = ({ state }: EditorView): readonly string[] =>
  pluginKeys.comment.getState(state)?.selectionComments ?? [];

/** Opens a comment thread on the block at a position. */
export function commentOnBlock(view: EditorView, pos: number): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
  getEditorInstance()?.execCommand('triggerThreadEditor', {});
}

/** The hover menu's item for it; only notes that are edited in real time have comments. */
export function commentMenuItem(place: BlockPlace): HoverMenuItem[] {
  if (!isRealtimeNote()) return [];
  return [
    {
      id: 'comment',
      tip: kordoL10n.t('hover menu comment'),
      icon: hoverMenuIcons.comment,
      disabled: !canCreateThread(),
      action() {
        const found = blockAt(place);
        if (found) commentOnBlock(place.view, found.pos);
      },
    },
  ];
}
