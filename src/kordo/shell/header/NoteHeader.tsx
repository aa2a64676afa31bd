import { type DragEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import { debounce } from '../../../common/timing/debounce';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { isCaretAtInputEnd } from '../../base/page/inputHelpers';
import { setNoteTitle, updateTopMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { sidePaddings } from '../editor/notePadding';
import { AutoSizeTitleInput, type TitleInputHandle } from './AutoSizeTitleInput';
import classes from './noteHeader.module.css';
import { selectDocumentEdge } from './selectDocumentEdge';

const longestTitle = 255;

/** The title belongs to the note that is open when it is sent. */
const sendTitleChanged = debounce((title: string) => HostNotifier.send('titleChanged', { title }), 1000, {
  leading: true,
  maxWait: 1000,
});

noteLives.onEveryEnd(sendTitleChanged.cancel);

function changeTitle(text: string): void {
  const title = text.replaceAll('\n', ' ');
  sendTitleChanged(title.trim());
  dispatchToStore(setNoteTitle(title));
}

function reportFocus(focus: boolean): void {
  const title = editorStore.getState().noteInformation.title ?? '';
  if (focus) {
    pageCommands().execCommand('clearselection');
    pageCommands().execCommand('virtualselection', false);
  } else sendTitleChanged.flush();
  HostNotifier.send('titleFocused', { focus, title, module: 'content' });
  dispatchToStore(updateTopMenu({ titleFocused: focus }));
}

function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const editor = getEditorInstance();
  // An input method takes Enter and the arrows for itself.
  if (!editor?.view || event.nativeEvent.isComposing) return;
  const leaves =
    ['ArrowDown', 'ArrowRight'].includes(event.key) &&
    !event.metaKey &&
    !event.ctrlKey &&
    isCaretAtInputEnd(event.currentTarget);
  if (event.key === 'Tab' || leaves) {
    event.stopPropagation();
    event.preventDefault();
    selectDocumentEdge(editor.view);
  } else if (event.key === 'Enter') {
    event.preventDefault();
    editor.execCommand('insertEmptyBlockToTop');
  }
}

function onDragOver(event: DragEvent): void {
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
}

function onDrop(event: DragEvent): void {
  const value = event.dataTransfer.getData('text/plain');
  const { clientX: x, clientY: y } = event;
  event.preventDefault();
  noteLives.current.setTimeout(() => {
    pageCommands().execCommand('caretlocation', { x, y });
    pageCommands().execCommand('paste', { values: [{ type: 'text/plain', value }] });
  });
}

/** The title of a note that can be changed. */
function TitleField({ title, fontSize }: { title: string; fontSize: number }) {
  const input = useRef<TitleInputHandle>(null);
  const contextKey = useStoreValue(state => state.noteInformation.contextKey);

  // A drop puts the caret into the title before its text arrives as a paste, which may be at once.
  useEffect(() => {
    let { coords } = editorStore.getState().dropCoords;
    return editorStore.subscribe(() => {
      const before = coords;
      ({ coords } = editorStore.getState().dropCoords);
      if (coords && coords !== before) input.current?.placeCaretAt(coords);
    });
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each note's toolbar starts afresh.
  useEffect(() => {
    if (input.current?.hasFocus()) dispatchToStore(updateTopMenu({ titleFocused: true }));
  }, [contextKey]);

  // A field that is taken away hears of no blur.
  useEffect(
    () => () => {
      if (editorStore.getState().topMenu.titleFocused) reportFocus(false);
    },
    [],
  );

  return (
    <AutoSizeTitleInput
      ref={input}
      value={title}
      style={{ fontSize }}
      placeholder={kordoL10n.t('Title')}
      maxLength={longestTitle}
      allowLineBreaks={false}
      onChange={changeTitle}
      onFocus={() => reportFocus(true)}
      onBlur={() => reportFocus(false)}
      onKeyDown={onKeyDown}
      onDragOver={onDragOver}
      onDrop={onDrop}
    />
  );
}

/** The title row above the note. */
export function NoteHeader() {
  const title = useStoreValue(state => state.noteInformation.title);
  const editable = useStoreValue(state => state.noteInformation.editable);
  const fontSize = useStoreValue(state => state.noteInformation.titleFontSize);
  const editorInfo = useStoreValue(state => state.editorInfo);
  // The placeholder is in the page's language.
  useStoreValue(state => state.client.locale);
  if (title === null || title === undefined) return null;
  // Without a note there is none whose title it would be.
  const hasNote = ['loading', 'standing'].includes(noteLives.current.state);
  return (
    <div className={classes.header} style={sidePaddings(editorInfo)}>
      {editable && hasNote ? (
        <TitleField title={title} fontSize={fontSize} />
      ) : (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the host only explains why nothing happens.
        <h1
          className={`${classes.titleInput} ${title ? '' : classes.untitled}`}
          style={{ fontSize }}
          onClick={() => HostNotifier.send('actionDenied', { readOnly: true, noteHeader: true })}
        >
          {title || kordoL10n.t('Title')}
        </h1>
      )}
    </div>
  );
}
