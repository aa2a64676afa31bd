import { Fragment, Mark, type Node } from 'prosemirror-model';

/** A line, letter by letter. */
const lettersOf = (line: Node): Node[] =>
  line.children.flatMap(node =>
    node.isText ? Array.from({ length: node.nodeSize }, (_, i) => node.cut(i, i + 1)) : node,
  );

const isSame = (a?: Node, b?: Node) => !!a && !!b && a.type === b.type && a.text === b.text;

/**
 * What somebody has formatted in a growing line is no text that was typed there. Gives those formats to the line as it
 * was written, and to the new one where that has left the letters as they were.
 */
export function lendFormats(written: Node, known: Node, fresh: Node): [written: Node, fresh: Node] {
  if (written.content.eq(known.content)) return [written, fresh];
  const [before, now, after] = [written, known, fresh].map(lettersOf);
  const lend = (i: number, { marks }: Node) => {
    const old = before[i];
    if (Mark.sameSet(old.marks, marks)) return;
    before[i] = old.mark(marks);
    if (isSame(after[i], old) && Mark.sameSet(after[i].marks, old.marks)) after[i] = after[i].mark(marks);
  };
  const most = Math.min(before.length, now.length);
  let start = 0;
  for (; start < most && isSame(before[start], now[start]); start++) lend(start, now[start]);
  for (let end = 1; end <= most - start && isSame(before.at(-end), now.at(-end)); end++)
    lend(before.length - end, now.at(-end)!);
  return [written.copy(Fragment.fromArray(before)), fresh.copy(Fragment.fromArray(after))];
}
