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
import { type Command, type Plugin, Selection } from 'prosemirror-state';
import { baseEditKeymap } from './baseEditKeymap';
import { codeBlockArrowKeymap } from './codeBlockArrowKeymap';
import { escapeKeymap } from './escapeKeymap';
import { farMoveKeymap } from './farMoveKeymap';
import { lineEdgeKeymap } from './lineEdgeKeymap';
import { listKeymap } from './listKeymap';
import { nodeSelectionKeymap } from './nodeSelectionKeymap';
import { paragraphKeymap } from './paragraphKeymap';
import { caretIn } from './places';
import { ruleTypingPlugin } from './ruleTypingPlugin';
import { softKeyboardPlugin } from './softKeyboardPlugin';
import { smartTableKeymap, tableCellKeymap } from './tableKeymaps';
import { typeOverBlocksPlugin } from './typeOverBlocksPlugin';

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

/** The keys of the note, from the special to the general: the first map that handles a key has it. */
export const keymapPlugins = (): Plugin[] => [
  softKeyboardPlugin(),
  ruleTypingPlugin(),
  typeOverBlocksPlugin(),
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
