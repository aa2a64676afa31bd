import { NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { keepCaretAtComposition } from '../../base/page/keepCaretAtComposition';

/** Begins a line behind a selected rule. */
function leaveRule({ state, dispatch }: EditorView): boolean {
  const { selection, schema, tr } = state;
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'hr') return false;
  tr.insert(selection.to, schema.nodes.p.create());
  dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.to + 1)));
  return true;
}

const inputMethodKey = 229;

/** A rule is selected as soon as it is typed: what is typed then comes behind it, and not in its place. */
export const ruleTypingPlugin = () =>
  new Plugin({
    props: {
      handleTextInput(view, _from, _to, text) {
        if (!leaveRule(view)) return false;
        view.dispatch(view.state.tr.insertText(text).scrollIntoView());
        return true;
      },
      handleKeyDown(view, event) {
        // An input method needs the line before it begins.
        if (event.keyCode === inputMethodKey) leaveRule(view);
        return false;
      },
      handleDOMEvents: {
        // Safari tells of the key only afterwards, and handwriting has none. Android's keyboards may write nothing.
        compositionstart(view) {
          if (view.editable && !platform.getIsAndroid() && leaveRule(view)) keepCaretAtComposition(view);
          return false;
        },
      },
    },
  });
