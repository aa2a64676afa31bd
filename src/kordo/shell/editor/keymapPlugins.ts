import {
  baseKeymap,
  chainCommands,
  deleteSelection,
  joinForward,
  joinTextblockForward,
  selectNodeForward,
  splitBlock,
} from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import { type Command, NodeSelection, Plugin, Selection } from 'prosemirror-state';
import { isHeld } from '../../base/commands/throttledKey';
import { caretIn } from '../../base/document/places';
import { codeBlockArrowKeymap } from '../../code/codeBlockArrowKeymap';
import { smartTableKeymap, tableCellKeymap } from '../../tables/keys/tableKeymaps';
import { baseEditKeymap } from '../../text/keys/baseEditKeymap';
import { composedOverFormatsPlugin } from '../../text/keys/composedOverFormatsPlugin';
import { escapeKeymap } from '../../text/keys/escapeKeymap';
import { farMoveKeymap } from '../../text/keys/farMoveKeymap';
import { lineEdgeKeymap } from '../../text/keys/lineEdgeKeymap';
import { listKeymap } from '../../text/keys/listKeymap';
import { nodeSelectionKeymap } from '../../text/keys/nodeSelectionKeymap';
import { paragraphKeymap } from '../../text/keys/paragraphKeymap';
import { resumedWordPlugin } from '../../text/keys/resumedWordPlugin';
import { rowColumnPlugin } from '../../text/keys/rowColumnPlugin';
import { softKeyboardPlugin } from '../../text/keys/softKeyboardPlugin';
import { typeOverBlocksPlugin } from '../../text/keys/typeOverBlocksPlugin';

/** Code never becomes text by the way. */
const joinNextLine: Command = (state, dispatch) => {
  const $caret = caretIn(state.selection);
  const next = $caret?.depth ? Selection.findFrom(state.doc.resolve($caret.after()), 1, true) : null;
  return !next?.$from.parent.type.spec.isolating && joinTextblockForward(state, dispatch);
};

const deleteForward = chainCommands(deleteSelection, joinNextLine, joinForward, selectNodeForward);

/** What is left for the framework. Its Enter takes a paragraph for code. */
const frameworkKeymap = () => {
  const { Enter, ...rest } = baseKeymap;
  return { ...rest, Delete: deleteForward, 'Shift-Enter': splitBlock };
};

/** Held down, the key that has selected a block would delete it, and go on above or below it. */
const keepSelectedBlock = () =>
  new Plugin({
    props: {
      handleKeyDown: ({ state: { selection } }, { key }) =>
        /^(?:Backspace|Delete)$/.test(key) &&
        selection instanceof NodeSelection &&
        selection.node.isBlock &&
        isHeld(),
    },
  });

/** The keys of the note, from the special to the general: the first map that handles a key has it. */
export const keymapPlugins = (): Plugin[] => [
  keepSelectedBlock(),
  softKeyboardPlugin(),
  rowColumnPlugin(),
  typeOverBlocksPlugin(),
  resumedWordPlugin(),
  composedOverFormatsPlugin(),
  ...[
    escapeKeymap(),
    nodeSelectionKeymap(),
    smartTableKeymap(),
    listKeymap(),
    tableCellKeymap(),
    codeBlockArrowKeymap(),
    lineEdgeKeymap,
    farMoveKeymap,
    paragraphKeymap(),
    baseEditKeymap(),
    frameworkKeymap(),
  ].map(keymap),
];
