import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getEditorInstance } from '../../editor/editorInstance';
import { kordoL10n } from '../../l10n/localizer';
import { editorStore } from '../../store/editorStore';
import type { HoverMenuItem } from './HoverMenu';
import { hoverMenuIcons } from './hoverMenuIcons';

export const isRealtimeNote = (): boolean => Boolean(editorStore.getState().noteInformation.realtime);

/** Whether the note takes one more comment thread. */
export const canAddThread = (): boolean => Boolean(getEditorInstance()?.queryCommandEnabled('comment'));

/** The open threads at the selection. */
export const threadListFor = (_view: EditorView): readonly string[] =>
  editorStore.getState().commentNavBar.activeThreadIds ?? [];

/** Opens a comment thread on the block at a position. */
export function commentOnBlock(view: EditorView, pos: number): void {
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
  getEditorInstance()?.execCommand('triggerThreadEditor', {});
}

/** The hover menu's item for it; only notes that are edited in real time have comments. */
export function commentMenuItem(view: EditorView, pos: number): HoverMenuItem[] {
  if (!isRealtimeNote()) return [];
  return [
    {
      id: 'comment',
      tip: kordoL10n.t('hover menu comment'),
      icon: hoverMenuIcons.comment,
      disabled: !canAddThread(),
      action: () => commentOnBlock(view, pos),
    },
  ];
}
