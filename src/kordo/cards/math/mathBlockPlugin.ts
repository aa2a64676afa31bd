/*
 * Connects the editor's transactions with the formula dialog in the store. A request set as meta
 * under mathBlockKey makes apply hide the dialog and, unless it only clears, show it again with
 * the given source; a selection that has left hides it too. The plugin's own state stays null, as
 * the store holds what is shown. A double tap on a formula selects it and has the host edit it.
 */
import { NodeSelection, Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { hasLeft } from '../../base/document/selectionRanges';
import { showsShared } from '../../base/editor/sharedMetas';
import { findAncestorElement } from '../../base/page/domNodes';
import type { Gesture } from '../../base/page/touchGestures';
import { hideMathDialog, showMathDialog } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { editByHost, mathBlockKey } from './mathBlockCommand';

interface Request {
  clearSelection?: boolean;
  type?: 'insert' | 'update';
  latex?: string;
}

function answer({ clearSelection, type, latex = '' }: Request): void {
  // With clearSelection the dialog is only hidden, even if a type is given; with neither of them
  // nothing happens.
  if (!clearSelection && !type) return;
  dispatchToStore(hideMathDialog());
  if (!clearSelection) dispatchToStore(showMathDialog({ latexText: latex, type }));
}

/** Has the host edit the formula. */
function doubleTap(view: EditorView, { target }: Gesture): boolean {
  const isFormula = (element: Element) => element.localName === 'vq-mathblock';
  const element = findAncestorElement(target as Node, isFormula, 'VQ-NOTE', true);
  if (!element) return false;
  const pos = view.posAtDOM(element, 0);
  const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  if (node?.type.name !== 'mathblock') return true;
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  // In a note that can't be edited the tap still selects the formula, but the host isn't asked.
  if (view.editable) editByHost(view, pos);
  return true;
}

/** Opens and closes the dialog in which formulas are written. */
export function mathBlockPlugin(): Plugin {
  return new Plugin({
    key: mathBlockKey,
    state: {
      init: () => null,
      apply(tr, _, before, after) {
        if (showsShared(tr)) return null;
        const request: Request | undefined = tr.getMeta(mathBlockKey);
        if (request) answer(request);
        // Asked after the request, so it also sees a dialog that this very transaction has opened.
        if (editorStore.getState().mathDialog.show && hasLeft(tr, before, after))
          dispatchToStore(hideMathDialog());
        return null;
      },
    },
    props: {
      convertButtonClickPosHandler: (view, pos) => view.state.doc.nodeAt(pos)?.type.name === 'mathblock',
      doubleTap,
    },
  });
}
