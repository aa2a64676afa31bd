import { editorConfig } from '../../base/config/editorConfig';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { editorStore, type StoreState } from '../../base/store/editorStore';
import { watchLayout } from '../../base/store/watchStore';
import { keepRoomInParent, toolbarHeight } from '../parentPage';

export function hasTopToolbar({ noteInformation }: StoreState): boolean {
  const { templates, aiWriteMode, topMenuEnabled } = editorConfig.getConfig();
  return Boolean(topMenuEnabled && noteInformation.editable && !templates.embedded && !aiWriteMode);
}

/** Nothing of the note starts under the toolbar, and the caret never scrolls there. */
function keepRoomAtTop(height: number): void {
  const room = height ? `${height}px` : '';
  document.body.style.paddingTop = room;
  document.documentElement.style.scrollPaddingTop = room;
  getEditorInstance()?.view.setProps({
    scrollThreshold: { top: height, right: 0, bottom: 0, left: 0 },
    scrollMargin: { top: height + 5, right: 5, bottom: 5, left: 5 },
  });
}

/** The note leaves room for the toolbar from the start, and stays where it is when the toolbar comes. */
export function keepRoomForToolbar(): void {
  const hasToolbar = hasTopToolbar(editorStore.getState());
  if (hasToolbar) keepRoomAtTop(toolbarHeight);
  keepRoomInParent(hasToolbar);
  watchLayout(
    state => [hasTopToolbar(state)],
    ({ currValue: [isShown] }) => {
      // At its end a page that gets shorter scrolls by itself.
      const { scrollY } = window;
      keepRoomAtTop(isShown ? toolbarHeight : 0);
      // Who reads further down goes on in the same place.
      if (scrollY)
        window.scrollTo({ top: scrollY + (isShown ? toolbarHeight : -toolbarHeight), behavior: 'instant' });
      keepRoomInParent(isShown);
    },
  );
}
