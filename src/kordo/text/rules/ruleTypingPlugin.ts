import type { Node } from 'prosemirror-model';
import { NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { inputMethodKey } from '../../../common/dom/inputMethod';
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

/** Takes the empty line with the caret away, and selects the rule before it again. */
function returnToRule({ state, dispatch }: EditorView): void {
  const { $from } = state.selection;
  const tr = state.tr.delete($from.before(), $from.after());
  dispatch(tr.setSelection(NodeSelection.create(tr.doc, $from.before() - 1)));
}

/** A rule is selected as soon as it is typed: what is typed then comes behind it, and not in its place. */
export function ruleTypingPlugin(): Plugin {
  /** The note as a key without a name has left the rule. */
  let left: Node | undefined;
  return new Plugin({
    props: {
      handleTextInput(view, _from, _to, text) {
        if (!leaveRule(view)) return false;
        view.dispatch(view.state.tr.insertText(text).scrollIntoView());
        return true;
      },
      handleKeyDown(view, event) {
        // An input method needs the line before it begins.
        left = event.keyCode === inputMethodKey && leaveRule(view) ? view.state.doc : undefined;
        return false;
      },
      handleDOMEvents: {
        beforeinput(view, event) {
          // The key was Android's Backspace.
          if (left === view.state.doc && /^delete/.test((event as InputEvent).inputType)) returnToRule(view);
          left = undefined;
          return false;
        },
        // Safari tells of the key only afterwards, and handwriting has none. Android's keyboards may write nothing.
        compositionstart(view) {
          if (view.editable && !platform.getIsAndroid() && leaveRule(view)) keepCaretAtComposition(view);
          return false;
        },
      },
    },
  });
}
