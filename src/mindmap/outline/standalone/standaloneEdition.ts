/*
 * Gathers what the standalone outline plugs into the shared one: its toolbar, its handling of
 * Enter, Delete and paste, and extra hotkeys for a node.
 */
import { Editor, Transforms } from 'slate';
import type { HotkeyHandler } from '../../base/richText/EditorProps';
import type { Edition } from '../Edition';
import { handlePressDelete } from './deleteEdited';
import { pasteFromBrowser } from './pasteHtml';
import { pressEnter } from './pressEnter';
import { Toolbar } from './Toolbar';

function keys(id: string): Record<string, HotkeyHandler> {
  // A name has one line.
  const enter: HotkeyHandler = (event, editor) => {
    event.preventDefault();
    pressEnter(id, editor);
  };
  return {
    'mod+enter': enter,
    'shift+enter': enter,
    escape(event, editor) {
      event.preventDefault();
      // Handlers further up the page do not get this key.
      event.stopPropagation();
      // Any selection collapses to a caret behind the text.
      Transforms.select(editor, Editor.end(editor, []));
    },
  };
}

export const standaloneEdition: Edition = {
  isStandalone: true,
  Tools: Toolbar,
  pressEnter,
  handlePressDelete,
  keys,
  paste: pasteFromBrowser,
};
