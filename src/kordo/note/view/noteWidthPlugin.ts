/*
 * Measures the note through the view's getNoteWidth prop and keeps the result in the plugin state.
 * publish sends a measurement as transaction meta, and apply decides whether it changes anything.
 * The first one runs in a microtask after the view is made, later ones on a resize or on the
 * release of the button.
 */
import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { editorStore } from '../../base/store/editorStore';

export interface NoteWidth {
  noteWidth: number;
  fullWidth: number;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    noteWidth: NoteWidth;
  }
}

const key = pluginKeys.noteWidth;

function publish(view: EditorView): void {
  // Without a measurement the meta is an empty object, and apply keeps the old width.
  const width = view.someProp('getNoteWidth', measure => measure());
  view.dispatch(view.state.tr.setMeta(key, width ?? {}));
}

/** Holds the width that tables are laid out in. It stays while a mouse button is held in the editor. */
export function noteWidthPlugin(): Plugin<NoteWidth> {
  let isPressed = false;
  let isPending = false;
  return new Plugin<NoteWidth>({
    key,
    view(view) {
      // A view can't be given a state while it is being made.
      queueMicrotask(() => {
        if (!view.isDestroyed && key.getState(view.state)) publish(view);
      });
      return {};
    },
    state: {
      init: () => ({ noteWidth: 760, fullWidth: 760 }),
      apply(tr, width) {
        const news: Partial<NoteWidth> | undefined = tr.getMeta(key);
        // An edit passes even without news, because flatten may have changed in the store since.
        if (!tr.docChanged && !news?.noteWidth) return width;
        const fullWidth = news?.fullWidth ?? width.fullWidth;
        const isFlat = editorStore.getState().noteInformation.flatten;
        // With 600 and 900 measured, a flat note gets 900 for both.
        const noteWidth = isFlat ? fullWidth : (news?.noteWidth ?? width.noteWidth);
        const isSame = fullWidth === width.fullWidth && noteWidth === width.noteWidth;
        // Returning the old object lets others compare by identity.
        return isSame ? width : { fullWidth, noteWidth };
      },
    },
    props: {
      handleDOMEvents: {
        mousedown: () => {
          isPressed = true;
          return false;
        },
        mouseup: view => {
          isPressed = false;
          if (isPending) publish(view);
          isPending = false;
          return false;
        },
      },
      handleResize(view) {
        if (isPressed) isPending = true;
        else publish(view);
        return false;
      },
    },
  });
}
