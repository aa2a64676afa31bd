import { Editor, type Element, Range, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import type { HotkeyHandler } from '../../base/richText/EditorProps';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isAtEmptyText, removeMarks } from '../../base/richText/richTextCommands';
import type { Edition } from '../Edition';
import { editNode, selectAllNodes } from '../store/actions';
import { appStore } from '../store/appStore';
import { elementOfNode, getNextNodeBasedOn, getPreviousNodeBasedOn } from '../tree/shownNodes';
import { isAtEdgeLine, isTextEmpty } from './caretPlaces';
import { increaseIndent, outdent, reportStatus, stepThroughHistory } from './nodeChanges';

const { dispatch } = appStore;

/** A change of the text is taken back first; then come the changes of the tree. */
const stepBack =
  (step: 'undo' | 'redo'): HotkeyHandler =>
  (event, editor) => {
    event.preventDefault();
    event.stopPropagation();
    if (editor.history[step === 'undo' ? 'undos' : 'redos'].length) editor[step]();
    else stepThroughHistory(step);
  };

/** The editor hears of a moved caret late: a key pressed right after must find it where it is. */
function readCaret(editor: RichTextEditor): void {
  const selection = document.getSelection();
  if (!selection?.rangeCount || !ReactEditor.hasDOMNode(editor, selection.anchorNode as Node)) return;
  const range = ReactEditor.toSlateRange(editor, selection, { exactMatch: false, suppressThrow: true });
  if (range && !(editor.selection && Range.equals(range, editor.selection))) Transforms.select(editor, range);
}

/** The keyboards of phones change the text without telling the keys: the same rules hold for them. */
export function takeOverInput(id: string, editor: RichTextEditor, edition: Edition): void {
  const { deleteBackward } = editor;
  editor.insertBreak = () => edition.pressEnter(id, editor);
  editor.deleteBackward = unit => {
    if (!edition.pressBackspace(id, editor)) deleteBackward(unit);
  };
}

/** What the keys do while a node's text is written. */
export function itemKeys(id: string, edition: Edition): Record<string, HotkeyHandler> {
  return Object.fromEntries(
    Object.entries(keysOf(id, edition)).map(([key, handle]) => [
      key,
      (event, editor) => {
        readCaret(editor);
        handle(event, editor);
      },
    ]),
  );
}

function keysOf(id: string, edition: Edition): Record<string, HotkeyHandler> {
  let isTextSelected = false;

  const breakLine: HotkeyHandler = (event, editor) => {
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
      const element = elementOfNode(id);
      if (!isAtEdgeLine(editor, event.currentTarget, edge)) return;
      const target = edge === 'top' ? getPreviousNodeBasedOn(element) : getNextNodeBasedOn(element);
      if (!target) return;
      event.preventDefault();
      dispatch(editNode(target.id));
    };

  return {
    enter(event, editor) {
      event.preventDefault();
      edition.pressEnter(id, editor);
    },
    'mod+enter': breakLine,
    'shift+enter': breakLine,
    backspace(event, editor) {
      if (edition.pressBackspace(id, editor)) event.preventDefault();
    },
    tab(event) {
      event.preventDefault();
      if (increaseIndent(id)) setTimeout(() => reportStatus(id));
    },
    'shift+tab'(event) {
      event.preventDefault();
      outdent(id);
    },
    'mod+a'(event, editor) {
      event.preventDefault();
      const isWhole =
        isTextSelected && Editor.string(editor, editor.selection ?? []) === Editor.string(editor, []);
      if (isTextEmpty(editor) || isWhole) {
        isTextSelected = false;
        document.getSelection()?.removeAllRanges();
        dispatch(selectAllNodes());
      } else {
        Transforms.select(editor, []);
        isTextSelected = true;
      }
    },
    'mod+z': stepBack('undo'),
    'shift+mod+z': stepBack('redo'),
    'mod+y': stepBack('redo'),
    arrowup: move('top'),
    arrowdown: move('bottom'),
  };
}
