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

/** Takes along what somebody has typed since the blocks were written: in its place, or at the block's end. */
function keepTyping(written: Node, known: Node, fresh: Node): Node {
  const start = written.content.findDiffStart(known.content);
  if (start === null) return fresh;
  const isSameKind = (child: Node, i: number) =>
    child.type === written.child(i).type && child.type === fresh.maybeChild(i)?.type;
  if (!known.inlineContent && known.childCount === written.childCount && known.children.every(isSameKind)) {
    // The caret goes along with the answer: one word may stand in several blocks.
    const merged = fresh.children.map((child, i) =>
      i < known.childCount ? keepTyping(written.child(i), known.child(i), child) : child,
    );
    return fresh.copy(Fragment.fromArray(merged));
  }
  const end = written.content.findDiffEnd(known.content)!;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  const $start = known.resolve(start);
  const $end = known.resolve(end.b + overlap);
  if (start === $end.pos || !$start.parent.isTextblock || !$start.sameParent($end)) return fresh;
  const typed = known.slice(start, $end.pos);
  const grown = new Transform(fresh);
  const isBeforeNews =
    end.a + overlap < (written.content.findDiffStart(fresh.content) ?? written.content.size);
  const at = Selection.atEnd(grown.doc).to;
  return grown.replace(isBeforeNews ? start : at, isBeforeNews ? end.a + overlap : at, typed).doc;
}

/** A line that the writer has made between the blocks; kinds that can't carry the id are the answer's. */
const isWriters = ({ attrs }: Node) => attrs.aiBlockId === '';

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
  const own = written ? known.content.filter(isWriters) : [];
  const answer = Fragment.fromArray(known.content.filter(node => !own.includes(node)));
  let fresh = keepAttributes(answer, Fragment.fromArray([...nodes]), localAttributes);
  if (written) {
    const note = (content: Fragment) => tr.doc.type.create(null, content);
    const before = keepAttributes(answer, Fragment.fromArray([...written]));
    const merged = [...keepTyping(note(before), note(answer), note(fresh)).children];
    for (const node of own) merged.splice(known.content.indexOf(node), 0, node);
    fresh = Fragment.fromArray(merged);
  }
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
