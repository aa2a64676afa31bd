import { type Attrs, Fragment, type Node } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { ReplaceStep, Transform } from 'prosemirror-transform';

/** What is new at every reading stays as the note has it, where the rest is the same. */
const localAttributes = ['blockId', 'guid'];

function keepAttributes(known: Fragment, fresh: Fragment, names?: readonly string[]): Fragment {
  return Fragment.fromArray(
    fresh.content.map((node, i) => {
      const old = known.maybeChild(i);
      if (!old || old.type !== node.type || node.isText) return node;
      const attrs: Record<string, unknown> = { ...(names ? node.attrs : old.attrs) };
      for (const name of names ?? []) if (old.attrs[name]) attrs[name] = old.attrs[name];
      return node.type.create(attrs as Attrs, keepAttributes(old.content, node.content, names), node.marks);
    }),
  );
}

/** Takes along what somebody has typed into the blocks since they were written: in its place, or at the end. */
function keepTyping(doc: Node, written: Fragment, known: Fragment, fresh: Fragment): Fragment {
  const start = written.findDiffStart(known);
  if (start === null) return fresh;
  const end = written.findDiffEnd(known)!;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  const present = doc.type.create(null, known);
  const $start = present.resolve(start);
  const $end = present.resolve(end.b + overlap);
  if (start === $end.pos || !$start.parent.isTextblock || !$start.sameParent($end)) return fresh;
  const typed = present.slice(start, $end.pos);
  const grown = new Transform(doc.type.create(null, fresh));
  const isBeforeNews = end.a + overlap < (written.findDiffStart(fresh) ?? written.size);
  const at = Selection.atEnd(grown.doc).to;
  return grown.replace(isBeforeNews ? start : at, isBeforeNews ? end.a + overlap : at, typed).doc.content;
}

/**
 * Puts blocks in place of others and changes only where they differ, so that views, carets and peers see no
 * more than what is new. `written` is what the old ones were at first. Answers where the new blocks end.
 */
export function replaceDifference(
  tr: Transaction,
  from: number,
  to: number,
  nodes: readonly Node[],
  written?: readonly Node[],
): number {
  const known = tr.doc.slice(from, to).content;
  let fresh = keepAttributes(known, Fragment.fromArray([...nodes]), localAttributes);
  if (written)
    fresh = keepTyping(tr.doc, keepAttributes(known, Fragment.fromArray([...written])), known, fresh);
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
