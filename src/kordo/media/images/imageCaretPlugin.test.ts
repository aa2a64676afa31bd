/*
 * Checks on a small note which class the plugin puts beside a picture.
 */
import { TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { block, openNote, p } from '../../base/testing/noteView';
import { imageCaretPlugin } from './imageCaretPlugin';

test('a caret directly beside a picture marks that side of it, and one in a line marks nothing', () => {
  const view = openNote([], [p('a'), block('image', { url: 'data:image/png,' })], [imageCaretPlugin()]);
  const sideAt = (pos: number) => {
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, pos)));
    return /image-caret-(\w+)/.exec(view.dom.innerHTML)?.[1];
  };
  // The paragraph fills 0 to 3 and the picture 3 to 4, so 3 and 4 touch it while 2 follows the
  // letter.
  expect([3, 4, 2].map(sideAt)).toEqual(['before', 'after', undefined]);
});
