import {
  Children,
  cloneElement,
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { flushSync } from 'react-dom';
import { type Descendant, Path, type Range, Editor as Slates } from 'slate';
import { EDITOR_TO_PENDING_SELECTION, IS_ANDROID, IS_COMPOSING } from 'slate-dom';
import {
  Editable,
  ReactEditor,
  type RenderElementProps,
  type RenderLeafProps,
  type RenderPlaceholderProps,
  Slate,
  useSlateStatic,
} from 'slate-react';
import { inputMethodKey, isInputMethodKey } from '../../../common/dom/inputMethod';
import { blockTags, getNodeStyle, isContainer } from './blocks';
import { chosenMarks, settleSoon } from './caretFormat';
import type { EditorProps } from './EditorProps';
import { isHotkey } from './hotkeys';
import { isMark, marks } from './marks';
import { SelectionMenu } from './menus/SelectionMenu';
import type { RichTextEditor } from './RichTextEditor';
import { toggleMark } from './richTextCommands';
import { catchUpSelection } from './typing/catchUpSelection';
import { beginWord, endWord } from './typing/composedSteps';
import { deleteWord } from './typing/deleteWord';
import { finishComposing, takeInLastWord, takeInLetters } from './typing/finishComposing';
import { insertLetters } from './typing/insertLetters';
import { resumedWord } from './typing/resumedWord';
import { takeCorrection } from './typing/takeCorrection';
import { takeInUntold, watchPage } from './typing/takeInUntold';
import { chooseMarks } from './writingPlace';

function Block({ element, attributes, children }: RenderElementProps) {
  const Tag = (blockTags[element.type ?? ''] ?? 'p') as 'p';
  const style = isContainer(element.type)
    ? { textAlign: element.align as 'left' }
    : { margin: 0, ...getNodeStyle(element) };
  return (
    <Tag {...attributes} style={style}>
      {children}
    </Tag>
  );
}

function Leaf({ leaf, attributes, children }: RenderLeafProps) {
  const { color, fontSize } = leaf;
  const content = Object.entries(leaf).reduce(
    (inner, [name, value]) =>
      value && isMark(name) && marks[name].render ? marks[name].render(inner, value) : inner,
    children,
  );
  return (
    <span {...attributes} style={{ color, fontSize }}>
      {content}
    </span>
  );
}

const hotkeys = { 'mod+b': 'bold', 'mod+i': 'italic', 'mod+s': 'strikethrough' };

const deletions: Record<string, ['deleteBackward' | 'deleteForward', 'character' | 'word']> = {
  deleteContentBackward: ['deleteBackward', 'character'],
  deleteContentForward: ['deleteForward', 'character'],
  deleteWordBackward: ['deleteBackward', 'word'],
  deleteWordForward: ['deleteForward', 'word'],
};

/** Before the keyboard writes on, the editor has its last word, and the caret where the browser has it. */
function catchUpWriting(editor: RichTextEditor): void {
  // A word that has just ended, or begins, counts as being composed: the editor wouldn't ask where the caret is.
  IS_COMPOSING.set(editor, false);
  if (ReactEditor.androidPendingDiffs(editor)?.length) takeInLastWord(editor);
  // It would lead back to that word's end.
  EDITOR_TO_PENDING_SELECTION.delete(editor);
  catchUpSelection(editor);
}

/**
 * Android keyboards change text without telling the keys: what they insert and delete goes through the editor.
 * Its own way would do that a moment later, once the browser has changed the page: the letters typed until then
 * would get lost, and a new row would never come.
 */
function takeOverInput(editor: RichTextEditor, event: InputEvent): boolean {
  if (event.isComposing) return false;
  catchUpWriting(editor);
  endWord(editor);
  if (event.inputType === 'insertText' && event.data) insertLetters(editor, event.data);
  else if (event.inputType === 'insertFromPaste' && event.dataTransfer) editor.insertData(event.dataTransfer);
  else if (event.inputType === 'insertParagraph') editor.insertBreak();
  else if (event.inputType === 'insertLineBreak') editor.insertSoftBreak();
  else if (Object.hasOwn(deletions, event.inputType)) {
    const [deletion, unit] = deletions[event.inputType];
    const { selection } = editor;
    if (selection && Slates.string(editor, selection)) editor.deleteFragment();
    else if (!deleteWord(editor, event)) editor[deletion](unit);
  } else return takeCorrection(editor, event);
  event.stopPropagation();
  event.preventDefault();
  return true;
}

/** Whether the selection takes in a text as a whole, or ends in another than it begins in. */
function isBeyondPart(editor: RichTextEditor, { anchor, focus }: Range): boolean {
  if (!Path.equals(anchor.path, focus.path)) return true;
  // A format chosen for the next letters would be that of a corrected word too.
  if (chosenMarks(editor)) return false;
  const { length } = Slates.string(editor, anchor.path);
  return length > 0 && Math.abs(anchor.offset - focus.offset) === length;
}

/**
 * On Android the browser itself composes over what is selected. Over several lines its page and the editor's
 * would part, and over a whole text they would as soon as a second word comes (dictation): these go before the
 * first letter comes.
 */
function makeRoom(editor: RichTextEditor): void {
  catchUpWriting(editor);
  const { selection } = editor;
  if (!selection || !isBeyondPart(editor, selection)) {
    IS_COMPOSING.set(editor, true);
    return;
  }
  // While one composes, the editor leaves the letters around the caret as the browser shows them.
  const format = Slates.marks(editor);
  flushSync(() => {
    editor.deleteFragment();
    chooseMarks(editor, format);
    editor.onChange();
  });
  IS_COMPOSING.set(editor, true);
  // The browser has already worked out how many letters the caret will come behind. An empty text has one without
  // width: behind that one, the caret would stand before the word's last letter.
  document.getSelection()?.collapse(...ReactEditor.toDOMPoint(editor, editor.selection!.anchor));
}

/**
 * A format chosen for the next letters has a place of its own in the page. Who selects from there would select
 * that place first, and not the letter beside it.
 */
function dropCaretFormat(editor: RichTextEditor): void {
  if (!editor.marks) return;
  editor.marks = null;
  flushSync(() => editor.onChange());
}

/** On Android the editor takes itself for empty until the first word has been composed. */
function coverPlaceholder(editor: RichTextEditor, field: Element): void {
  const placeholder = field.querySelector<HTMLElement>('[data-slate-placeholder]');
  if (placeholder) placeholder.style.visibility = editor.serializing().plain ? 'hidden' : '';
}

/** It may also come anew while a word is composed. */
function Placeholder({ attributes, children }: RenderPlaceholderProps) {
  const editor = useSlateStatic();
  useLayoutEffect(() => {
    if (ReactEditor.isMounted(editor)) coverPlaceholder(editor, ReactEditor.toDOMNode(editor, editor));
  });
  return (
    <span {...attributes}>
      {children}
      {IS_ANDROID && <br />}
    </span>
  );
}

/** Always the same function: a text that is drawn anew loses the word that is being composed in it. */
const renderPlaceholder = (props: RenderPlaceholderProps) => <Placeholder {...props} />;

export interface EditingViewProps extends Omit<EditorProps, 'initialValue'> {
  initialValue: Descendant[];
  customEditor: RichTextEditor;
}

export function EditingView({ customEditor: editor, initialValue, ...props }: EditingViewProps) {
  const { noteMode, customHotkeys = {}, onMountEditor, showHoverMenu = true } = props;

  useEffect(() => {
    onMountEditor?.(editor);
  }, [editor, onMountEditor]);

  const word = useMemo(() => resumedWord(editor), [editor]);
  /** What the browser has said that it will write. */
  const announced = useRef<InputEvent>(undefined);
  const changes = useRef<MutationObserver>(undefined);

  useEffect(() => {
    changes.current = watchPage(editor);
    return () => changes.current?.disconnect();
  }, [editor]);

  const isDrawn = useRef(false);
  useEffect(() => {
    // Keys that wait already come before it.
    const timer = setTimeout(() => {
      isDrawn.current = true;
    });
    return () => clearTimeout(timer);
  }, []);

  // The same function as long as it can be: with another, the editor listens anew.
  const onBeforeInput = useCallback(
    (event: InputEvent) => {
      announced.current = event;
      if (!/Composition/.test(event.inputType)) word.end();
      if (IS_ANDROID) return takeOverInput(editor, event);
      // After a letter at a caret that it doesn't know of yet, the editor goes back to where it believed it.
      catchUpSelection(editor, event);
      return deleteWord(editor, event) || takeCorrection(editor, event);
    },
    [editor, word],
  );

  const onKeyDown = (event: KeyboardEvent) => {
    // A held key may open text after text. Where it is faster than the page, it waits for that: else it would go on
    // when it is let go, and after fifty texts the page would give up drawing them.
    if (event.repeat && !isDrawn.current) {
      event.preventDefault();
      return;
    }
    if (noteMode === 'flowchart' && !isHotkey('shift?+cmd+z', event)) event.stopPropagation();
    // A keyboard that lets Tab through is done with its word.
    if (event.key === 'Tab' && event.keyCode !== inputMethodKey) finishComposing(editor);
    else if (isInputMethodKey(event.nativeEvent)) return;
    // The editor may take these steps itself, from where it believes the caret to be.
    if (/^(ArrowLeft|ArrowRight|Backspace|Delete)$/.test(event.key)) catchUpSelection(editor);
    if (event.shiftKey && event.key.startsWith('Arrow')) dropCaretFormat(editor);
    const custom = Object.keys(customHotkeys).find(expression => isHotkey(expression, event));
    if (custom) {
      catchUpSelection(editor);
      customHotkeys[custom](event, editor);
      return;
    }
    for (const [expression, mark] of Object.entries(hotkeys)) {
      if (!isHotkey(expression, event)) continue;
      event.preventDefault();
      catchUpSelection(editor);
      toggleMark(editor, mark);
    }
  };

  const children = useMemo(
    () => Children.map(props.children, child => child && cloneElement(child, { editor })),
    [props.children, editor],
  );

  return (
    <Slate editor={editor} initialValue={initialValue}>
      {showHoverMenu && <SelectionMenu {...props} />}
      {children}
      <Editable
        id="qz-editor-core"
        style={{
          width: '100%',
          outline: 'none',
          writingMode: props.writingMode === 'vertical' ? 'vertical-lr' : 'initial',
          ...props.customEditorStyles,
        }}
        renderElement={Block}
        renderLeaf={Leaf}
        renderPlaceholder={renderPlaceholder}
        placeholder={props.placeholder ?? '新增主题'}
        spellCheck={false}
        onBlur={event => props.onBlur?.(event, editor)}
        onPaste={event => {
          props.onPaste?.(event);
          return event.isDefaultPrevented();
        }}
        onDOMBeforeInput={onBeforeInput}
        onCompositionStart={() => {
          // Right after it has put the caret itself, the editor doesn't ask where it is.
          if (!IS_ANDROID) return catchUpSelection(editor);
          makeRoom(editor);
          beginWord(editor);
          word.start();
        }}
        onCompositionUpdate={word.update}
        onCompositionEnd={() => {
          word.end();
          settleSoon(editor);
        }}
        onInput={event => {
          const isTold = announced.current?.defaultPrevented === false;
          announced.current = undefined;
          if (!isTold && !IS_ANDROID && changes.current) takeInUntold(editor, changes.current);
          takeInLetters(editor);
          coverPlaceholder(editor, event.currentTarget);
        }}
        onKeyDown={onKeyDown}
      />
    </Slate>
  );
}
