/*
 * Generates random note contents for property tests with fast-check. `block` yields either a
 * nested list or the name of another kind of block, and `write` turns an array of these into
 * markup whose letters show the order of the texts.
 */
import fc from 'fast-check';

type Item = { lines: number; below: List | null };
export type List = { kind: 'ul' | 'ol'; items: Item[] };

/**
 * Each level passes on `depth - 1`, and at 0 `below` is fixed to null, so `list(2)` nests at most
 * three lists.
 */
const list = (depth: number): fc.Arbitrary<List> =>
  fc.record({
    kind: fc.constantFrom('ul', 'ol'),
    items: fc.array(
      fc.record({
        lines: fc.constantFrom(1, 1, 1, 2),
        below: depth ? fc.option(list(depth - 1), { freq: 2 }) : fc.constant(null),
      }),
      { minLength: 1, maxLength: 3 },
    ),
  });
/** A list, or the name of what else stands in a note. */
export const block = fc.oneof(list(2), fc.constantFrom('line', 'heading', 'cells'));

/** Each text is one letter, in the order of the alphabet. */
export function write(blocks: (List | string)[]): string {
  let letter = 0;
  const next = () => String.fromCodePoint(0x4e00 + letter++);
  // A nested list goes after its item's closing `li`, as a sibling. The item's own lines take
  // their letters first.
  const writeList = ({ kind, items }: List): string =>
    `<${kind}>${items
      .map(({ lines, below }) => {
        const content = Array.from({ length: lines }, () => `<div>${next()}</div>`).join('');
        return `<li>${content}</li>${below ? writeList(below) : ''}`;
      })
      .join('')}</${kind}>`;
  return blocks
    .map(each => {
      if (typeof each === 'object') return writeList(each);
      if (each === 'cells')
        return `<table><tr><td><div>${next()}</div></td><td><div>${next()}</div></td></tr></table>`;
      if (each === 'task') return `<div><vq-todo checked="false"/>${next()}</div>`;
      return each === 'line' ? `<div>${next()}</div>` : `<h2>${next()}</h2>`;
    })
    .join('');
}
