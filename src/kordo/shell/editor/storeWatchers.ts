/*
 * Connects the store with the open editor: each watcher picks a few values and, when they change,
 * passes them to the editor, to the page's styles or to the host. The watchers don't call each
 * other; what they share is the store and the one editor they are given.
 */
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { storeNoteLayout } from '../../base/geometry/noteLayout';
import { HostNotifier } from '../../base/host/hostNotifier';
import { editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { watchLayout, watchStore } from '../../base/store/watchStore';
import { mountBookCover, unmountBookCover } from '../../marker/markerFeature';
import type { KordoEditor } from './KordoEditor';
import { applyNotePadding } from './notePadding';

function zoomTo(editor: KordoEditor, zoom: number): void {
  // At 1 the empty string removes the inline property instead of setting a zoom of 1.
  const value = zoom === 1 ? '' : String(zoom);
  editor.view.dom.style.setProperty('zoom', value);
  document.querySelector<HTMLElement>('vq-noteheader')?.style.setProperty('zoom', value);
}

/** Carries changes of the store over to the document and the page. */
export function watchStoreFor(editor: KordoEditor): void {
  // The values are handed over as two lists in this order, which `noteInformationChanged` gets as
  // they are.
  watchStore(
    ({ noteInformation: note }) => [
      note.contextKey,
      note.editable,
      note.vqml,
      note.realtime,
      note.flatten,
      note.bookCover,
      note.lineHeight,
    ],
    ({ prevValue, currValue }) => editor.noteInformationChanged(prevValue, currValue),
  );
  watchLayout(
    state => [state.noteInformation.zoomValue],
    ({ currValue: [zoom] }) => zoomTo(editor, zoom),
  );
  watchStore(
    state => [state.client.contentLoaded],
    ({ currValue: [isLoaded] }) => {
      // Nothing happens when the flag goes back to false, or when the note no longer stands.
      // Otherwise the plugins have their turn before the host hears that the setup is done.
      // `someProp` stops at the first handler that returns something truthy, so a handler that
      // does so keeps the later ones from running.
      if (!isLoaded || !noteLives.current.stands) return;
      editor.view.someProp('onContentLoaded', handle => handle(editor.view));
      HostNotifier.send('setupDone');
    },
  );
  // Applies the present padding once directly; the watcher below takes care of later changes.
  applyNotePadding(editorStore.getState().editorInfo);
  watchLayout(
    state => [state.editorInfo],
    ({ currValue: [info] }) => applyNotePadding(info),
  );
  watchStore(
    state => [state.insertMenu.show],
    ({ currValue: [show] }) => {
      // Keeps the page from scrolling under the open insert menu. A framed page is left as it is.
      if (!document.body.classList.contains('framed'))
        document.documentElement.style.overflowY = show ? 'hidden' : 'auto';
    },
  );
  watchStore(
    state => [Boolean(state.bookCover)],
    ({ currValue: [hasCover] }) => (hasCover ? mountBookCover() : unmountBookCover()),
  );
  watchStore(state => [storeSelectors.getAffectLayoutNavBarFolded(state)], storeNoteLayout);
  watchLayout(
    state => [state.client.defaultFontSize],
    ({ prevValue: [before], currValue: [size] }) => {
      // With null before it, the size is the first one known and no change of style to report.
      if (before !== null) editor.maybeStyleChangedNotification();
      // The scale only shrinks: 12 gives 12 / 16 = 0.75, while 16 and 20 both give 1.
      document.documentElement.style.setProperty('--font-scale', String(size < 16 ? size / 16 : 1));
    },
  );
  // The transaction has no steps: it only tells the plugins, and the note stays the same.
  watchStore(
    state => [state.client.darkmode],
    ({ currValue: [enabled] }) =>
      editor.view.dispatch(editor.view.state.tr.setMeta(pluginKeys.darkmode, { enabled })),
  );
}
