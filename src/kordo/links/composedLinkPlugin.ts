import { Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../base/commands/undoSteps';
import { keepMarkWhileComposing, unobserved } from '../base/editor/frameworkInternals';

/** What takes the place of a link's last word, browsers write behind the link, and one without any word is gone. */
function correctInLink(view: EditorView, event: InputEvent): boolean {
  const text = event.data ?? event.dataTransfer?.getData('text/plain');
  const [range] = event.getTargetRanges();
  if (!text || !range || !view.editable) return false;
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  const { tr, schema, doc } = view.state;
  const word = doc.resolve(from).nodeAfter;
  if (!word || !schema.marks.link.isInSet(word.marks)) return false;
  event.preventDefault();
  tr.replaceWith(from, to, schema.text(text, word.marks));
  view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, from + text.length))));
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
