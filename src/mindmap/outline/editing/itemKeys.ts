import { Editor, type Element, Transforms } from 'slate';
import type { HotkeyHandler } from '../../base/richText/EditorProps';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isAtEmptyText, removeMarks } from '../../base/richText/richTextCommands';
import { catchUpSelection } from '../../base/richText/typing/catchUpSelection';
import type { Edition } from '../Edition';
import { editNode, redo, selectAllNodes } from '../store/actions';
import { appStore } from '../store/appStore';
import { reportStatus } from '../store/report';
import { getNextNodeBasedOn, getPreviousNodeBasedOn } from '../tree/shownNodes';
import { isAtEdgeLine, isTextEmpty } from './caretPlaces';
import { handleDecreaseIndent, handleIncreaseIndent, undoTree } from './nodeChanges';

const { dispatch, getState } = appStore;

/** A change of the text is taken back first; then come the changes of the tree. */
function takeOverHistory(editor: RichTextEditor): void {
  const { undo: undoText, redo: redoText } = editor;
  editor.undo = () => {
    if (editor.history.undos.length) undoText();
    else if (getState().past.length) undoTree();
  };
  editor.redo = () => {
    if (editor.history.redos.length) redoText();
    else dispatch(redo());
  };
}

const stepBack =
  (step: 'undo' | 'redo'): HotkeyHandler =>
  (event, editor) => {
    event.preventDefault();
    event.stopPropagation();
    editor[step]();
  };

/**
 * Phones' keyboards, their gestures for undo and the browser's paste change the text without a key: the same rules
 * hold for them.
 */
export function takeOverInput(id: string, editor: RichTextEditor, edition: Edition): void {
  takeOverHistory(editor);
  const { deleteBackward } = editor;
  editor.insertData = data => {
    catchUpSelection(editor);
    edition.paste(editor, data);
  };
  editor.insertBreak = () => edition.pressEnter(id, editor);
  editor.deleteBackward = unit => {
    if (!edition.handlePressDelete(id, editor)) deleteBackward(unit);
  };
}

/** First the whole text of the node being written, then every node. */
export function handleSelectAll(editor: RichTextEditor): void {
  const selected = editor.selection && Editor.string(editor, editor.selection);
  if (isTextEmpty(editor) || selected === Editor.string(editor, [])) {
    document.getSelection()?.removeAllRanges();
    dispatch(selectAllNodes());
  } else Transforms.select(editor, []);
}

/** What the keys do while a node's text is written. */
export const itemKeys = (id: string, edition: Edition): Record<string, HotkeyHandler> => ({
  ...keysOf(id, edition),
  ...edition.keys?.(id),
});

function keysOf(id: string, edition: Edition): Record<string, HotkeyHandler> {
  const indent =
    (change: (id: string) => boolean): HotkeyHandler =>
    event => {
      event.preventDefault();
      if (change(id)) reportStatus(id);
    };

  const handleCreateNewLine: HotkeyHandler = (event, editor) => {
    event.preventDefault();
    if (isAtEmptyText(editor)) {
      const [item] = Editor.nodes(editor, { match: node => (node as Element).type === 'list-item' });
      removeMarks(editor);
      // An empty item leaves its list instead.
      if (item) return;
    }
    Transforms.splitNodes(editor, { always: true });
  };

  const move =
    (edge: 'top' | 'bottom'): HotkeyHandler =>
    (event, editor) => {
      if (!isAtEdgeLine(editor, event.currentTarget, edge)) return;
      const target = (edge === 'top' ? getPreviousNodeBasedOn : getNextNodeBasedOn)(getState().data, id);
      if (!target) return;
      event.preventDefault();
      dispatch(editNode(target.id));
    };

  return {
    enter(event, editor) {
      event.preventDefault();
      edition.pressEnter(id, editor);
    },
    'mod+enter': handleCreateNewLine,
    'shift+enter': handleCreateNewLine,
    // At a text's start, Safari tells only of the key, also when a whole word is to go.
    'alt?+mod?+backspace'(event, editor) {
      if (edition.handlePressDelete(id, editor)) event.preventDefault();
    },
    tab: indent(handleIncreaseIndent),
    'shift+tab': indent(handleDecreaseIndent),
    'mod+a'(event, editor) {
      event.preventDefault();
      handleSelectAll(editor);
    },
    'mod+z': stepBack('undo'),
    'shift+mod+z': stepBack('redo'),
    'mod+y': stepBack('redo'),
    arrowup: move('top'),
    arrowdown: move('bottom'),
  };
}
