import { Selection, TextSelection } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';

/** Enter in the title: writing goes on in an empty paragraph at the note's top. */
export const insertEmptyBlockToTop: CommandModule = {
  execCommand({ state, dispatch, view }) {
    if (!view?.editable || !dispatch) return false;
    const { doc, schema } = state;
    if (doc.nodeSize > 4) {
      // Undo leads back to where the caret was: in a note that nobody has written in yet, that is its end.
      const top = Selection.findFrom(doc.resolve(0), 1, true);
      if (top) dispatch(state.tr.setSelection(top));
      const { tr } = view.state;
      tr.insert(0, schema.nodes.p.create());
      dispatch(tr.setSelection(TextSelection.create(tr.doc, 1)));
    }
    try {
      view.focus();
    } catch (error) {
      getLogger('noteStart').error('insertEmptyBlockToTop: 聚焦编辑器失败', error);
    }
    return view.hasFocus();
  },
};
