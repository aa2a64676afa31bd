import { Fragment, type Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';

/** What is new at every reading stays as the note has it, where the rest is the same. */
const localAttributes = ['blockId', 'guid'];

function keepIdentity(known: Fragment, fresh: Fragment): Fragment {
  return Fragment.fromArray(
    fresh.content.map((node, i) => {
      const old = known.maybeChild(i);
      if (!old || old.type !== node.type || node.isText) return node;
      const attrs = { ...node.attrs };
      for (const name of localAttributes) if (old.attrs[name]) attrs[name] = old.attrs[name];
      return node.type.create(attrs, keepIdentity(old.content, node.content), node.marks);
    }),
  );
}

/**
 * Puts blocks in place of others and changes only where they differ, so that views, carets and peers see no
 * more than what is new. Answers where the new blocks end.
 */
export function replaceDifference(tr: Transaction, from: number, to: number, nodes: readonly Node[]): number {
  const known = tr.doc.slice(from, to).content;
  const fresh = keepIdentity(known, Fragment.fromArray([...nodes]));
  let start = known.findDiffStart(fresh);
  const end = from + fresh.size;
  if (start === null) return end;
  // What only follows the known blocks goes in together with the last of them: to undo what made the place
  // for them then takes the new ones away, too.
  if (start === known.size && known.lastChild) start -= known.lastChild.nodeSize;
  const difference = known.findDiffEnd(fresh)!;
  const overlap = Math.max(0, start - Math.min(difference.a, difference.b));
  const slice = tr.doc.type.create(null, fresh).slice(start, difference.b + overlap);
  const step = new ReplaceStep(from + start, from + difference.a + overlap, slice);
  if (tr.maybeStep(step).failed) tr.replaceWith(from, to, fresh);
  return end;
}
