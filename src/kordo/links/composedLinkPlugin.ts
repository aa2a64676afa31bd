import type { Mark, Node } from 'prosemirror-model';
import { Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../base/commands/undoSteps';
import { keepMarkWhileComposing, takeInTypedText, unobserved } from '../base/editor/frameworkInternals';

/** The link, and the comments, that a text has from its first letter to its last: what is written behind has them not. */
function endingMarks(doc: Node, from: number, to: number): readonly Mark[] {
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  const last = $from.sameParent($to) ? $to.nodeBefore : null;
  if (from === to || !last) return [];
  return ($from.nodeAfter?.marks ?? []).filter(
    mark => mark.type.spec.inclusive === false && mark.isInSet(last.marks),
  );
}

/** How far behind a place the caret is: a Mac corrects a word once one has written a blank behind it. */
function caretBehind(view: EditorView, pos: number): number {
  const { focusNode, focusOffset } = getSelection()!;
  return view.dom.contains(focusNode) ? Math.max(0, view.posAtDOM(focusNode!, focusOffset) - pos) : 0;
}

/** What takes the place of a link's last word, browsers write behind the link, and one without any word is gone. */
function correctInLink(view: EditorView, event: InputEvent): boolean {
  const text = event.data ?? event.dataTransfer?.getData('text/plain');
  const [range] = event.getTargetRanges();
  if (!text || !range || !view.editable) return false;
  // That blank may have come this very moment.
  takeInTypedText(view);
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  const { tr, schema, doc } = view.state;
  // A phone's tools also write whole sentences and lines anew, of which only the first word may be linked.
  if (/[\r\n]/.test(text) || !endingMarks(doc, from, to).length) return false;
  event.preventDefault();
  const caret = from + text.length + caretBehind(view, to);
  tr.replaceWith(from, to, schema.text(text, doc.resolve(from).nodeAfter!.marks));
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, caret))));
  return true;
}

/**
 * What an input method composes at a link's end, browsers write behind the link, and so each letter but the first
 * of a word that belongs to it. An element without an address isn't a link to them: it has none until the word ends.
 */
export function composedLinkPlugin(): Plugin {
  const addresses = new Map<Element, string>();
  return new Plugin({
    props: {
      /** Android's keyboards compose a word anew that they correct. Its last letters stay in the link, too. */
      handleTextInput(view, from, to, text, write) {
        const marks = endingMarks(view.state.doc, from, to);
        const tr = marks.length ? write() : null;
        if (!tr?.getMeta('composition')) return false;
        for (const mark of marks) tr.addMark(from, from + text.length, mark);
        view.dispatch(tr);
        return true;
      },
      handleDOMEvents: {
        beforeinput(view, event) {
          const { inputType } = event;
          if (inputType === 'insertReplacementText') return correctInLink(view, event);
          const place = getSelection()?.focusNode;
          const link = place?.parentElement?.closest('a[href]');
          if (!view.composing || !link || !view.dom.contains(link)) return false;
          if (!/Composition/.test(inputType)) return false;
          // Read anew, a colour in the link would be written in another way, and the next letter stand beside both.
          for (let within = place!; within !== link; within = within.parentElement!)
            keepMarkWhileComposing(within);
          keepMarkWhileComposing(link);
          addresses.set(link, link.getAttribute('href')!);
          unobserved(view, () => link.removeAttribute('href'));
          return false;
        },
        compositionend(view) {
          unobserved(view, () => {
            for (const [link, address] of addresses) link.setAttribute('href', address);
          });
          addresses.clear();
          return false;
        },
      },
    },
  });
}
