import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { HostNotifier } from '../../base/host/hostNotifier';
import { type EditorInfo, setEditorInfo } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { watchStore } from '../../base/store/watchStore';
import { computeNoteLayout } from '../../base/utils/noteLayout';
import { applyNotePadding } from '../../base/utils/notePadding';
import { mountBookCover, unmountBookCover } from '../../blocks/marker/markerFeature';
import type { KordoEditor } from './KordoEditor';

function zoomTo(editor: KordoEditor, zoom: number): void {
  const value = zoom === 1 ? '' : String(zoom);
  editor.view.dom.style.setProperty('zoom', value);
  document.querySelector<HTMLElement>('vq-noteheader')?.style.setProperty('zoom', value);
}

function makeRoomForSideBars(): void {
  const { noteWidth, padding, marginRight } = computeNoteLayout({ editorWidth: document.body.offsetWidth });
  dispatchToStore(
    setEditorInfo({
      width: noteWidth,
      paddingLeft: Math.floor(padding),
      paddingRight: Math.ceil(platform.getIsMobile() ? padding - 2 : padding),
      marginRight,
    }),
  );
}

function padNote(info: EditorInfo): void {
  applyNotePadding({
    paddingTop: info.paddingTop ?? 0,
    paddingBottom: info.paddingBottom ?? 0,
    paddingLeft: info.paddingLeft ?? 0,
    paddingRight: info.paddingRight ?? 0,
    marginRight: info.marginRight ?? 0,
  });
}

/** Carries changes of the store over to the document and the page. */
export function watchStoreFor(editor: KordoEditor): void {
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
  watchStore(
    state => [state.noteInformation.zoomValue],
    ({ currValue: [zoom] }) => zoomTo(editor, zoom),
  );
  watchStore(
    state => [state.client.contentLoaded],
    ({ currValue: [isLoaded] }) => {
      if (!isLoaded || !noteLives.current.stands) return;
      editor.view.someProp('onContentLoaded', handle => handle(editor.view));
      HostNotifier.send('setupDone');
    },
  );
  padNote(editorStore.getState().editorInfo);
  watchStore(
    state => [state.editorInfo],
    ({ currValue: [info] }) => padNote(info),
  );
  watchStore(
    state => [state.insertMenu.show],
    ({ currValue: [show] }) => {
      if (!document.body.classList.contains('framed'))
        document.documentElement.style.overflowY = show ? 'hidden' : 'auto';
    },
  );
  watchStore(
    state => [Boolean(state.bookCover)],
    ({ currValue: [hasCover] }) => (hasCover ? mountBookCover() : unmountBookCover()),
  );
  watchStore(state => [storeSelectors.getAffectLayoutNavBarFolded(state)], makeRoomForSideBars);
  watchStore(
    state => [state.client.defaultFontSize],
    ({ prevValue: [before], currValue: [size] }) => {
      if (before !== null) editor.maybeStyleChangedNotification();
      document.documentElement.style.setProperty('--font-scale', String(size < 16 ? size / 16 : 1));
    },
  );
  watchStore(
    state => [state.client.darkmode],
    ({ currValue: [enabled] }) =>
      editor.view.dispatch(editor.view.state.tr.setMeta(pluginKeys.darkmode, { enabled })),
  );
}
