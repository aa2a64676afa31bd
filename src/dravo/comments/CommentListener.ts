import { BasePlugin } from '../base/plugins/BasePlugin';
import * as mutex from '../base/plugins/mutex';
import { highlight } from './commenting';
import { changeColumnPaddingIfNeeded, layOut, layoutAdder } from './commentLayout';
import { getMarkerNode, threadOf } from './markers';

/** Follows the caret with the button for a new comment and with the active thread. */
export class CommentListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.CommentListener');
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const { field, life } = editor;
    const state = editor.context.commenting;
    if (state.skipSelection) {
      life.setTimeout(() => {
        state.skipSelection = false;
      });
      return;
    }
    const range = editor.getRange();
    if (!state.ui.threads || !range || !field.contains(range.commonAncestorContainer)) {
      if (layoutAdder(state)) changeColumnPaddingIfNeeded(state, field);
      return;
    }
    layoutAdder(state, editor.queryCommandEnabled('comment') ? range : undefined);
    const marker = getMarkerNode(document.getSelection()?.focusNode);
    if (marker && threadOf(marker) === state.left) return;
    state.left = undefined;
    if (marker?.classList.contains('active')) return;
    highlight(editor, marker ? threadOf(marker) : undefined);
    changeColumnPaddingIfNeeded(state, field);
  }

  override handleMouseDown(): void {
    this.editor!.context.commenting.left = undefined;
  }

  override handleWindowResize(): void {
    const { context, field } = this.editor!;
    mutex.run('commenting', () => layOut(context.commenting, field));
  }
}
