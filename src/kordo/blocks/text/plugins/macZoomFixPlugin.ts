/*
 * Replaces ProseMirror's scrolling to the selection when the note's zoom differs from 1, by
 * centring the selected element with the browser's own scrollIntoView.
 */
import { NodeSelection, Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { editorStore } from '../../../base/store/editorStore';

function selectedElement(view: EditorView): Element | null {
  const { selection } = view.state;
  if (selection instanceof NodeSelection) {
    const dom = view.nodeDOM(selection.from);
    return dom instanceof Element ? dom : null;
  }
  const { node } = view.domAtPos(selection.to);
  return node instanceof Element ? node : node.parentElement;
}

/** While the note is zoomed, the framework's measures are wrong: the page scrolls by itself. */
export const macZoomFixPlugin = () =>
  new Plugin({
    key: new PluginKey('MacZoomFix'),
    props: {
      handleScrollToSelection(view) {
        // A zoom that is absent, zero or no number counts as 1.
        const zoom = Number(editorStore.getState().noteInformation.zoomValue) || 1;
        const inCode = view.state.selection.$from.parent.type.name === 'codeblock';
        // False hands the scrolling back to ProseMirror.
        if (!view.dom.isConnected || Math.abs(zoom - 1) < 0.001 || inCode) return false;
        // While an input method composes, nothing scrolls, yet true still holds back the default.
        if (!view.composing) selectedElement(view)?.scrollIntoView({ behavior: 'smooth', block: 'center' });
        return true;
      },
    },
  });
