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
import type { Plugin } from 'prosemirror-state';
import { baseEditKeymap } from './baseEditKeymap';
import { codeBlockArrowKeymap } from './codeBlockArrowKeymap';
import { escapeKeymap } from './escapeKeymap';
import { listKeymap } from './listKeymap';
import { nodeSelectionKeymap } from './nodeSelectionKeymap';
import { paragraphKeymap } from './paragraphKeymap';
import { ruleTypingPlugin } from './ruleTypingPlugin';
import { softKeyboardPlugin } from './softKeyboardPlugin';
import { smartTableKeymap, tableCellKeymap } from './tableKeymaps';

const deleteForward = chainCommands(deleteSelection, joinTextblockForward, joinForward, selectNodeForward);

/** What is left for the framework. Its Enter takes a paragraph for code. */
const frameworkKeymap = () => {
  const { Enter, ...rest } = baseKeymap;
  return { ...rest, Delete: deleteForward, 'Mod-Delete': deleteForward, 'Shift-Enter': splitBlock };
};

/** The keys of the note, from the special to the general: the first map that handles a key has it. */
export const keymapPlugins = (): Plugin[] => [
  softKeyboardPlugin(),
  ruleTypingPlugin(),
  ...[
    escapeKeymap(),
    nodeSelectionKeymap(),
    smartTableKeymap(),
    listKeymap(),
    tableCellKeymap(),
    codeBlockArrowKeymap(),
    paragraphKeymap(),
    baseEditKeymap(),
    frameworkKeymap(),
  ].map(keymap),
];
