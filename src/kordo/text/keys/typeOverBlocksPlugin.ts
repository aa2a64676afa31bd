import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { isCodeblock } from '../../base/blocks/codeBlocks';
import { platform } from '../../base/config/platform';
import { clearBetween } from '../../base/document/deleteText';
import { findFirstDescendant } from '../../base/document/findNodes';
import { besideBox, isInOneTextblock } from '../../base/document/places';
import { canWrite } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { keepCaretAtComposition } from '../../base/page/keepCaretAtComposition';
import { hasRole } from '../../base/schema/nodeRoles';
import { spareBlock } from '../../base/views/blockActions';
import { writeBelowBlock } from '../../base/writer/placeBelow';
import { roomInLines, spareBox } from '../../base/writer/spareBox';
import { typeText } from '../../base/writer/typeText';
import { runCommand } from './runCommand';

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    chosenBlock: boolean;
  }
}

/** A caret beside words, or letters of one format: the web view writes there by itself. */
function isPlain(selection: Selection): boolean {
  const { $from, from, to, empty } = selection;
  if (!isInOneTextblock(selection)) return false;
  if (empty) return besideBox(selection) === selection;
  const piece = $from.nodeAfter!;
  // What is written at the end of a link doesn't stay in it.
  const last = piece.marks.some(({ type }) => type.spec.inclusive === false) ? 1 : 0;
  return piece.isText && to <= from + piece.nodeSize - last;
}

/** A field within a selected block, for its name or a memo, has the focus itself and keeps its own text. */
const needsHelp = (view: EditorView): boolean =>
  view.editable && view.hasFocus() && !isPlain(view.state.selection);

/**
 * Whether the word would go on in code, whose editor gets the focus only now: it would take the first letter twice, or
 * nothing behind it. From code into text this concerns Android alone.
 */
function movesIntoCode({ $from, $to }: Selection, room: Transaction): boolean {
  if (!isCodeblock(room.selection.$from.parent)) return false;
  return !isCodeblock($from.parent) || (platform.getIsAndroid() && !isCodeblock($to.parent));
}

/** Deletes the selection, but leaves the line at its end outside the code, with the caret. */
function makeRoomBesideCode({ tr, schema, selection }: EditorState): Transaction {
  const { $from, $to } = selection;
  clearBetween(tr, $from, $to);
  const $line = isCodeblock($from.parent) ? $to : $from;
  const place = tr.mapping.map($line.pos, -1);
  // It ends at a table, which goes whole.
  if (!$line.parent.isTextblock) tr.insert(place, schema.nodes.p.create());
  return tr.setSelection(Selection.near(tr.doc.resolve(place)));
}

/** Leaves the caret where a typed letter would stand: to delete the selection may leave no line there. */
function makeRoom(view: EditorView): void {
  if (writeBelowBlock(view)) return;
  const room = roomInLines(view.state);
  if (room && movesIntoCode(view.state.selection, room)) {
    view.dispatch(makeRoomBesideCode(view.state));
    return;
  }
  if (!room && spareBox(view) && view.state.selection.empty) return;
  const tr = (room ?? view.state.tr).insertText(' ');
  const { from, $from } = tr.selection;
  if ($from.nodeBefore?.isText) view.dispatch(tr.delete(from - 1, from).ensureMarks($from.nodeBefore.marks));
}

const hasLine = (doc: Node): boolean => findFirstDescendant(doc, node => hasRole(node, 'line')) !== null;

/**
 * Text that comes without a key (from an input method, a keyboard on the screen, dictation) over a selection of
 * blocks, chips or several formats. Left to the web view, it would land beside the selection, or tear tables apart.
 */
export function typeOverBlocksPlugin(): Plugin<boolean> {
  let pressed: KeyboardEvent | null = null;
  const noteKey = (_view: EditorView, event: Event) => {
    pressed = event.type === 'keydown' ? (event as KeyboardEvent) : null;
    return false;
  };
  return new Plugin<boolean>({
    key: pluginKeys.chosenBlock,
    state: {
      init: () => false,
      // Only a press and an arrow key choose a block. Whatever else selects or changes one doesn't ask for it to be
      // replaced.
      apply(tr, isChosen, { selection: before }, { selection }) {
        if (!(selection instanceof NodeSelection) || !canWrite()) return false;
        if (tr.selectionSet)
          return !!(
            tr.getMeta('pointer') ||
            tr.getMeta(pluginKeys.chosenBlock) ||
            pressed?.key.startsWith('Arrow')
          );
        return (
          tr.getMeta(pluginKeys.chosenBlock) ??
          (isChosen && selection.node === (before as NodeSelection).node)
        );
      },
    },
    props: {
      handleTextInput(view, _from, _to, text) {
        const room = roomInLines(view.state);
        if (!room && !writeBelowBlock(view) && !spareBox(view)) return false;
        view.dispatch((room ?? view.state.tr).insertText(text).scrollIntoView());
        return true;
      },
      handleDOMEvents: {
        keydown(view, event) {
          noteKey(view, event);
          // With Control a key changes the input method's mode.
          const begins = isInputMethodKey(event) && !event.ctrlKey && /^(?:Key|Digit)/.test(event.code);
          // No web view begins a word where a note has no line at all, or code alone.
          if (begins && needsHelp(view) && !hasLine(view.state.doc)) makeRoom(view);
          return false;
        },
        keyup: noteKey,
        blur: noteKey,
        // Who plays a selected recording, or saves a file, doesn't ask for it to be replaced either.
        pointerdown(view, { target }) {
          const isUsed = (target as Element).closest('button, video, [role=slider]');
          if (isUsed) spareBlock(view);
          return false;
        },
        compositionstart(view) {
          // Android's keyboards also begin one around a word that is there, without a key: that writes nothing.
          const writes = pressed !== null || !platform.getIsAndroid();
          if (!writes || !needsHelp(view)) return false;
          makeRoom(view);
          keepCaretAtComposition(view);
          return false;
        },
        // For WebKit nobody writes where a picture, a rule or code begins the selection: it tells no more than this.
        textInput(view, event) {
          const { data } = event as TextEvent;
          if (!data || view.composing || !needsHelp(view)) return false;
          event.preventDefault();
          typeText(view, data);
          return true;
        },
        beforeinput(view, event) {
          const { inputType, data } = event as InputEvent;
          // WebKit deletes before it tells that a composition starts.
          if (inputType === 'deleteByComposition' && needsHelp(view)) {
            event.preventDefault();
            makeRoom(view);
          }
          if (inputType !== 'insertText' || !data || !view.editable) return false;
          // From a keyboard's own clipboard, or dictated. The web view writes lines one within the other.
          if (/[\r\n]/.test(data)) {
            event.preventDefault();
            const lines = { type: 'plain', value: data, matchStyle: true };
            return runCommand('paste', view.state, view.dispatch, lines);
          }
          if (!needsHelp(view)) return false;
          event.preventDefault();
          typeText(view, data);
          return true;
        },
      },
    },
  });
}
