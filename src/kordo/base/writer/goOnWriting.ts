import { Selection, TextSelection } from 'prosemirror-state';
import { platform } from '../config/platform';
import { stayInCell } from '../tables/stayInCell';
import { type BlockPlace, blockAt } from '../views/blockActions';
import { isUnplaced } from './beginAt';

/**
 * What had the focus in a block is gone, and the writer hasn't turned to anything else. The next keys go where the
 * note's caret is. If that is in the block, if a block is selected, or if nobody has put the caret anywhere yet, they go
 * to the next line of text: nothing may be written unseen or replaced.
 */
export function goOnWriting(place: BlockPlace): void {
  const { view } = place;
  if (!view.editable) return;
  const { selection, tr, doc } = view.state;
  const found = blockAt(place);
  const start = found?.pos ?? selection.from;
  const end = found ? start + found.node.nodeSize : selection.to;
  const isInBlock = selection.from < end && selection.to > start;
  if (isInBlock || isUnplaced(view.state) || !(selection instanceof TextSelection)) {
    const line =
      Selection.findFrom(doc.resolve(end), 1, true) ?? Selection.findFrom(doc.resolve(start), -1, true);
    if (!line) return;
    view.dispatch(stayInCell(tr.setSelection(line), view.state));
  }
  // On a phone the focus would bring the keyboard back up. A real one gives it to the note with its next key.
  if (!platform.getIsMobile()) view.focus();
}
