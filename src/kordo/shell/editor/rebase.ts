import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { Mapping, StepMap } from 'prosemirror-transform';
import { metaOf } from '../../base/editor/frameworkInternals';

function difference(before: Node, after: Node): StepMap[] {
  const start = before.content.findDiffStart(after.content);
  const ends = before.content.findDiffEnd(after.content);
  if (start === null || !ends) return [];
  // Where one of two equal letters went, both ends reach over the start.
  const overlap = Math.max(0, start - Math.min(ends.a, ends.b));
  return [new StepMap([start, ends.a + overlap - start, ends.b + overlap - start])];
}

/** The same change, on top of what has come into the note since the transaction was begun. */
export function rebase(tr: Transaction, { doc, tr: next }: EditorState): Transaction {
  const { steps } = tr;
  const undone = tr.mapping.maps.map(map => map.invert()).reverse();
  const mapping = new Mapping([...undone, ...difference(tr.before, doc)]);
  for (const [i, step] of steps.entries()) {
    const own = steps.length - i;
    const mapped = step.map(mapping.slice(own));
    if (mapped && !next.maybeStep(mapped).failed) mapping.appendMap(mapped.getMap(), own - 1);
  }
  return withRest(next, tr, mapping);
}

/** What a transaction does besides changing the document. */
function withRest(next: Transaction, tr: Transaction, mapping: Mapping): Transaction {
  if (tr.selectionSet) next.setSelection(tr.selection.map(next.doc, mapping));
  if (tr.storedMarksSet) next.setStoredMarks(tr.storedMarks);
  if (tr.scrolledIntoView) next.scrollIntoView();
  Object.assign(metaOf(next), metaOf(tr));
  return next;
}

/** A change that ends in the same document, without its steps: nothing loses its place by them. */
export const withoutSteps = (tr: Transaction, state: EditorState): Transaction =>
  withRest(state.tr.setSelection(tr.selection.map(state.doc, new Mapping())), tr, new Mapping());
