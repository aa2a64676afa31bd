/*
 * Puts a rich text editor into the row of the node being written and connects it to the store.
 * When the editor mounts, it takes over the input, gets its first selection, is handed to openText
 * and is focused, in that order. The selection comes from the editor that was open before, or else
 * from the store's editFocus. When the note's open edit has to close, a phone cancels the editing,
 * while elsewhere the writing is interrupted with its place passed along.
 */
import { useMemo } from 'react';
import { useSelector } from 'react-redux';
import { type Point, type Range, Editor as Slates } from 'slate';
import { ReactEditor } from 'slate-react';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { useOpenEdit } from '../../../common/note/useNote';
import { aiDialog } from '../../base/ai/promptClipboard';
import { noteLives } from '../../base/noteLives';
import { isMobile } from '../../base/platform';
import { chosenMarks } from '../../base/richText/caretFormat';
import { Editor } from '../../base/richText/Editor';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { allLetters, lengthOf, offsetOf, pointAt } from '../../base/richText/textOffsets';
import { catchUpSelection } from '../../base/richText/typing/catchUpSelection';
import { chooseMarks, placeOf, selectedIn } from '../../base/richText/writingPlace';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { NODE_CONTENT_CLASSNAME } from '../constants';
import { itemKeys, takeOverInput } from '../editing/itemKeys';
import { openText } from '../editing/openText';
import { i18n } from '../i18n';
import { elementOfNode } from '../nodeElements';
import { cancelEditNode, interruptWriting } from '../store/actions';
import { appStore, openEditor } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { aiConfigSelector, themeSelector } from '../store/selectors';
import { isDarkTheme } from '../themeFor';
import { markupOf } from '../tree/nodeText';
import { handleEditorMenuClick } from './handleEditorMenuClick';
import { useSettings } from './settings';

/**
 * Tries the former editor's selection first, then the start, then a place given in letters. What
 * remains is counted from the end of the text, and without any such count the caret goes to the
 * very end.
 */
function firstSelection(editor: RichTextEditor): Range {
  const { editFocus, text } = appStore.getState();
  const former = text?.editor;
  // A row that changes its level gets a new editor: the writing goes on where it was.
  if (former?.selection) {
    // Points are carried over as offsets, since a Slate path belongs to the content of its own
    // editor.
    const carry = (point: Point) => pointAt(editor, offsetOf(former, point));
    return { anchor: carry(former.selection.anchor), focus: carry(former.selection.focus) };
  }
  if (editFocus === 'start') return Slates.range(editor, pointAt(editor, 0));
  if (typeof editFocus === 'object' && 'letters' in editFocus) {
    const { anchor, focus } = selectedIn(allLetters(editor.children), editFocus);
    return { anchor: pointAt(editor, anchor), focus: pointAt(editor, focus) };
  }
  const { anchor, focus } = typeof editFocus === 'object' ? editFocus.lettersBehind : { anchor: 0, focus: 0 };
  // Counts backwards: in a text of length 10, 4 behind gives offset 6, and 0 behind gives 10, the
  // end.
  const before = (behind: number) => pointAt(editor, lengthOf(editor) - behind);
  return { anchor: before(anchor), focus: before(focus) };
}

/** Without formats: names are plain texts. */
function copyWords(editor: RichTextEditor): void {
  // Replaces Slate's own method on this one editor, so calls to addMark leave no format behind.
  editor.addMark = () => {};
  // Copying fills in plain text alone. Slate's own fragment, which would bring formats along on
  // pasting, is not written.
  editor.setFragmentData = data => {
    // Comes first, because the next line reads editor.selection to know what to copy.
    catchUpSelection(editor);
    if (editor.selection) data.setData('text/plain', Slates.string(editor, editor.selection));
  };
}

/** Edits a node's text in its row. */
export function NodeEditor({ data }: { data: MindMapNode }) {
  const { platform, edition } = useSettings();
  const { id } = data;
  // Without a configuration this is false, not undefined.
  const hasAI = useSelector(aiConfigSelector)?.helpMeWriteEnabled === true;
  const isDark = isDarkTheme(useSelector(themeSelector));
  // Serves as the editor's key below: when it changes, React throws the editor away and mounts a
  // new one, which starts from the node's current text and runs onMountEditor again.
  const closedTexts = useSelector((state: OutlineState) => state.closedTexts);
  // Read without subscribing; it merely picks the placeholder.
  const isRoot = appStore.getState().data.id === id;
  // A save has the text without this: it is the note's own.
  useOpenEdit(noteLives, {
    // On a phone, the keyboard goes with the text: no letters follow.
    close: () =>
      appStore.dispatch(isMobile(platform) ? cancelEditNode() : interruptWriting(placeOf(openEditor()))),
  });
  // Kept between renders, so that the hotkeys and the mount handler stay the same objects while
  // the node and the edition do.
  const options = useMemo(
    () => ({
      customHotkeys: itemKeys(id, edition),
      onMountEditor(editor: RichTextEditor) {
        // The former text is read here, before openText is called with the new editor, because its
        // marks are still needed further down.
        const { editNodeId, editFocus, text: former } = appStore.getState();
        // By the time the editor mounts, the store may be editing another node. This one must then
        // not take over the input or the focus.
        if (editNodeId !== id) return;
        takeOverInput(id, editor, edition);
        if (edition.isStandalone) copyWords(editor);
        // Must precede openText: firstSelection looks up the former editor in the store's text.
        editor.selection = firstSelection(editor);
        openText(editor);
        // At once, so that no key typed meanwhile gets lost. Who writes to the assistant goes on there.
        const isElsewhere = fieldInUse() || aiDialog()?.contains(document.activeElement);
        // The selection is set in either case; only the focus is left where it is when another
        // field or the assistant's dialog has it.
        if (!isElsewhere) ReactEditor.focus(editor);
        // Marks chosen for the next letters aren't part of the text, so they are handed over
        // separately. The former editor's come before those in editFocus.
        if (former) chooseMarks(editor, chosenMarks(former.editor));
        else if (typeof editFocus === 'object' && 'letters' in editFocus)
          chooseMarks(editor, editFocus.marks);
        // The first child is the node's own row. The whole element would include its children and
        // could be taller than the window.
        elementOfNode(id)?.firstElementChild?.scrollIntoView({ block: 'nearest' });
      },
    }),
    [id, edition],
  );
  return (
    <div id="outline__textarea" className={NODE_CONTENT_CLASSNAME}>
      <Editor
        key={closedTexts}
        initialValue={markupOf(data, edition.isStandalone)}
        placeholder={
          edition.isStandalone ? '' : i18n.getString(isRoot ? 'Node.centralTopic' : 'Node.newNode')
        }
        noteMode="outline"
        theme={isDark ? 'dark' : 'light'}
        platform={platform}
        showHoverMenu={!isMobile(platform) && !edition.isStandalone}
        onMenuClick={handleEditorMenuClick}
        showAI={hasAI}
        {...options}
      />
    </div>
  );
}
