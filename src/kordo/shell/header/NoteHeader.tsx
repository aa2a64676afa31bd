import { type DragEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { ChangeNotice } from '../../../common/note/ChangeNotice';
import { useOpenEdit } from '../../../common/note/useNote';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { isCaretAtInputEnd } from '../../base/page/textFields';
import { setNoteTitle, updateTopMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { sidePaddings } from '../editor/notePadding';
import { AutoSizeTitleInput, type TitleInputHandle } from './AutoSizeTitleInput';
import classes from './noteHeader.module.css';
import { selectDocumentEdge } from './selectDocumentEdge';

const longestTitle = 255;

const titleOf = () => editorStore.getState().noteInformation.title ?? '';

const titleNotice = new ChangeNotice(
  noteLives,
  () => HostNotifier.send('titleChanged', { title: titleOf().trim() }),
  { wait: 1000, maxWait: 1000, leading: true },
);

function changeTitle(text: string): void {
  const title = text.replaceAll('\n', ' ');
  if (title === titleOf()) return;
  dispatchToStore(setNoteTitle(title));
  titleNotice.note(undefined);
}

function reportFocus(focus: boolean): void {
  if (focus) {
    pageCommands().execCommand('clearselection');
    pageCommands().execCommand('virtualselection', false);
  } else titleNotice.flush();
  HostNotifier.send('titleFocused', { focus, title: titleOf(), module: 'content' });
  dispatchToStore(updateTopMenu({ titleFocused: focus }));
}

function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const editor = getEditorInstance();
  // An input method takes Enter and the arrows for itself.
  if (!editor?.view || isInputMethodKey(event.nativeEvent)) return;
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

  // A drop puts the caret into the title before its text arrives as a paste, which may be at once.
  useEffect(() => {
    let { coords } = editorStore.getState().dropCoords;
    return editorStore.subscribe(() => {
      const before = coords;
      ({ coords } = editorStore.getState().dropCoords);
      if (coords && coords !== before) input.current?.placeCaretAt(coords);
    });
  }, []);

  const leave = () => {
    if (editorStore.getState().topMenu.titleFocused) reportFocus(false);
  };
  // The field outlasts a lock for a moment, but takes nothing then.
  const change = (text: string) => {
    if (canWrite()) changeTitle(text);
  };
  const write = () => {
    const text = input.current?.composed();
    if (text !== undefined) change(text);
  };
  useOpenEdit(noteLives, { write, close: leave });
  // A field that is taken away hears of no blur.
  // biome-ignore lint/correctness/useExhaustiveDependencies: at the end only
  useEffect(() => leave, []);

  return (
    <AutoSizeTitleInput
      ref={input}
      value={title}
      style={{ fontSize }}
      placeholder={kordoL10n.t('Title')}
      maxLength={longestTitle}
      allowLineBreaks={false}
      onChange={change}
      onFocus={() => reportFocus(true)}
      onBlur={() => {
        // In Safari's engine a word can still be composed.
        write();
        reportFocus(false);
      }}
      onKeyDown={onKeyDown}
      onDragOver={onDragOver}
      onDrop={onDrop}
    />
  );
}

/** Somebody wants to write in a title that can only be read. One that is still opening will let them. */
function refuse(): void {
  const { state, access } = noteLives.current;
  if (state !== 'loading' || !access.opensForWriting)
    HostNotifier.send('actionDenied', { readOnly: true, noteHeader: true });
}

/** The title row above the note. */
export function NoteHeader() {
  const title = useStoreValue(state => state.noteInformation.title);
  const contextKey = useStoreValue(state => state.noteInformation.contextKey);
  const editable = useCanWrite();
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
        <TitleField key={contextKey} title={title} fontSize={fontSize} />
      ) : (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the host only explains why nothing happens.
        <h1
          className={`${classes.titleInput} ${title ? '' : classes.untitled}`}
          style={{ fontSize }}
          onClick={refuse}
        >
          {title || kordoL10n.t('Title')}
        </h1>
      )}
    </div>
  );
}
