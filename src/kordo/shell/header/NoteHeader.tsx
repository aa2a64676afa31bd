import { type DragEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import { debounce } from '../../../common/timing/debounce';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { setNoteTitle, updateTopMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { isCaretAtInputEnd } from '../../base/utils/inputHelpers';
import { AutoSizeTitleInput, type TitleInputHandle } from './AutoSizeTitleInput';
import classes from './noteHeader.module.css';
import { selectDocumentEdge } from './selectDocumentEdge';

const longestTitle = 255;

/** The title belongs to the note that is open when it is sent. */
const sendTitleChanged = debounce((title: string) => HostNotifier.send('titleChanged', { title }), 1000, {
  leading: true,
  maxWait: 1000,
});

function changeTitle(text: string): void {
  const title = text.replaceAll('\n', ' ');
  sendTitleChanged(title.trim());
  dispatchToStore(setNoteTitle(title));
}

function reportFocus(focus: boolean, title: string): void {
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
  setTimeout(() => {
    pageCommands().execCommand('caretlocation', { x, y });
    pageCommands().execCommand('paste', { values: [{ type: 'text/plain', value }] });
  });
}

/** A drop puts the caret into the title before the dropped text arrives there as a paste. */
function useCaretAtDrop() {
  const input = useRef<TitleInputHandle>(null);
  const placed = useRef(false);
  const coords = useStoreValue(state => state.dropCoords.coords);
  useEffect(() => {
    if (!coords) placed.current = false;
    else if (!placed.current) placed.current = input.current?.placeCaretAt(coords) ?? false;
  }, [coords]);
  return input;
}

/** The title row above the note. */
export function NoteHeader() {
  const title = useStoreValue(state => state.noteInformation.title);
  const editable = useStoreValue(state => state.noteInformation.editable);
  const fontSize = useStoreValue(state => state.noteInformation.titleFontSize);
  const guid = useStoreValue(state => state.noteInformation.guid);
  const { paddingLeft, paddingRight, marginRight } = useStoreValue(state => state.editorInfo);
  // The placeholder is in the page's language.
  useStoreValue(state => state.client.locale);
  const input = useCaretAtDrop();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another note must not get this one's title.
  useEffect(() => sendTitleChanged.cancel, [guid]);

  if (title === null || title === undefined) return null;
  // A phone's note has the same margins whatever the host says.
  const side = platform.getIsMobile() ? 20 : undefined;
  const style = {
    paddingLeft: side ?? paddingLeft ?? 0,
    paddingRight: side ?? paddingRight ?? 0,
    marginRight: marginRight ?? 0,
  };
  const placeholder = kordoL10n.t('Title');
  return (
    <div className={classes.header} style={style}>
      {editable ? (
        <AutoSizeTitleInput
          ref={input}
          value={title}
          style={{ fontSize }}
          placeholder={placeholder}
          maxLength={longestTitle}
          allowLineBreaks={false}
          onChange={changeTitle}
          onFocus={() => reportFocus(true, title)}
          onBlur={() => reportFocus(false, title)}
          onKeyDown={onKeyDown}
          onDragOver={onDragOver}
          onDrop={onDrop}
        />
      ) : (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the host only explains why nothing happens.
        // biome-ignore lint/a11y/noNoninteractiveElementInteractions: as above.
        <h1
          className={`${classes.titleInput} ${title ? '' : classes.untitled}`}
          style={{ fontSize }}
          onClick={() => HostNotifier.send('actionDenied', { readOnly: true, noteHeader: true })}
        >
          {title || placeholder}
        </h1>
      )}
    </div>
  );
}
