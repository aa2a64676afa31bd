import { baseKeymap } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import type { Command, Plugin } from 'prosemirror-state';
import { isAtEnd, isAtStart, leavesLine } from '../../base/document/places';
import { backspace, del, type Key, pressKey } from './pressKey';

const asPlain =
  (key: Key, isAtEdge: typeof isAtStart): Command =>
  ({ selection }, _dispatch, view) => {
    if (!view || !leavesLine(selection, isAtEdge)) return false;
    pressKey(view, key);
    return true;
  };

/** The platform's other keys that delete in the same direction, by word say. Apple's with Control the framework lacks. */
const variantsOf = (name: 'Backspace' | 'Delete', command: Command) =>
  Object.keys(baseKeymap)
    .filter(other => other !== name && baseKeymap[other] === baseKeymap[name])
    .concat(`Ctrl-${name}`)
    .map(other => [other, command]);

/** Between blocks there is no word to delete: every key that deletes does there what the plain one does. */
export const edgeDeletionPlugin = (): Plugin =>
  keymap(
    Object.fromEntries([
      ...variantsOf('Backspace', asPlain(backspace, isAtStart)),
      ...variantsOf('Delete', asPlain(del, isAtEnd)),
    ]),
  );
