/*
 * Offers two commands for the node at a given position: one selects and copies it, the other
 * returns its text as HTML.
 */
import { NodeSelection } from 'prosemirror-state';
import { inertDocument } from '../../../common/dom/inertDocument';
import type { CommandModule } from '../../base/commands/commandModule';
import { getLogger } from '../../base/log/logging';
import { copyByPlatform } from '../../base/utils/browserUtils';

const log = getLogger('clipboard');

/** Copies the whole block at a position, as if the user had selected it. */
export const copyCodeBlockCommand: CommandModule = {
  execCommand(_name, value: { pos: number }, state, dispatch) {
    try {
      if (!state.doc.nodeAt(value.pos)) return false;
      // Without `dispatch` this is just a question whether the command can run, so nothing is
      // selected or copied.
      if (!dispatch) return true;
      // Must come before the copy, which is given no position.
      dispatch(state.tr.setSelection(NodeSelection.create(state.doc, value.pos)));
      copyByPlatform();
      return true;
    } catch (error) {
      log.error('execCommand("copyCodeblock") 失败', error);
      return false;
    }
  },
};

/** The block's text as markup. */
export const codeblockContentCommand: CommandModule = {
  // Gives null when no node is there, but false after an error.
  queryCommandValue(_name, value: { pos: number }, state) {
    try {
      const node = state.doc.nodeAt(value.pos);
      if (!node) return null;
      const span = inertDocument.createElement('span');
      // Set as text, so markup in the code is escaped: `a < b` comes out as `a &lt; b`.
      span.textContent = node.textContent;
      return span.outerHTML;
    } catch (error) {
      log.error('queryCommandValue("codeBlockContent") 失败', error);
      return false;
    }
  },
};
