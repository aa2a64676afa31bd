/** Ordinary notes in which no letter and no file stands twice: after a change one can tell what has become of each. */
import fc from 'fast-check';

/**
 * Markup that still waits for its letters. Each call of `next` hands out an unused one, so the
 * order of the calls decides which letter stands where.
 */
type Write = (next: () => string) => string;

/**
 * The end tag takes only what precedes the first space: `a href="…"` closes with `</a>`.
 */
const element = (tag: string, content: string) => `<${tag}>${content}</${tag.split(' ')[0]}>`;

const formats = [
  ...['b', 'i', 'u', 'a href="https://example.com/"'],
  ...['span style="color: rgb(200, 0, 0);"', 'span style="background-color: rgb(255, 241, 153);"'],
];
const run = fc.oneof(
  fc.constantFrom<Write>(
    next => next() + next(),
    next => `${next()} ${next()}`,
  ),
  fc.constantFrom(...formats).map<Write>(tag => next => element(tag, next() + next())),
);
const join = (parts: Write[]) => (next: () => string) => parts.map(write => write(next)).join('');
const text = fc.array(run, { minLength: 1, maxLength: 3 }).map(join);
const line = (tag: string) => text.map<Write>(write => next => element(tag, write(next)));

/**
 * `depth` counts the levels still allowed below this one; at 0 no item gets a list. A list below
 * is written after its `li`, as a sibling, not inside it.
 */
const list = (depth: number): fc.Arbitrary<Write> =>
  fc
    .tuple(
      fc.constantFrom('ul', 'ol', 'ul style="--vq-todo:true;"'),
      fc.array(fc.tuple(line('div'), depth ? fc.option(list(depth - 1), { freq: 2 }) : fc.constant(null)), {
        minLength: 1,
        maxLength: 3,
      }),
    )
    .map(([kind, items]) => next => {
      // The item is written before the list below it, so letters rise in the order of the
      // document.
      const parts = items.map(([item, below]) => element('li', item(next)) + (below?.(next) ?? ''));
      return element(kind, parts.join(''));
    });

const cell = fc
  .oneof(line('div'), list(1), fc.array(line('div'), { minLength: 2, maxLength: 2 }).map(join))
  .map<Write>(write => next => element('td', write(next)));
const row = fc
  .array(cell, { minLength: 2, maxLength: 2 })
  .map<Write>(cells => next => element('tr', join(cells)(next)));

/**
 * Takes no letter, so `lettersIn` reports nothing for it.
 */
const empty: Write = () => '<div><br/></div>';
const task = text.map<Write>(write => next => `<div><vq-todo checked="false"/>${write(next)}</div>`);
export const lines = fc.oneof(
  line('div'),
  line('div'),
  line('h2'),
  task,
  list(2),
  list(2),
  fc.constant(empty),
);
/**
 * A file's hash is drawn from the same supply as the text, so a file can be followed through a
 * change like a letter.
 */
export const anyBlocks = fc.oneof(
  lines,
  lines,
  fc
    .array(row, { minLength: 1, maxLength: 2 })
    .map<Write>(rows => next => element('table', join(rows)(next))),
  fc.constantFrom<Write>(
    next => `<div style="-vq-codeblock: true;"><div>${next()}</div><div>${next()}</div></div>`,
    next => `<div><vq-media hash="${next()}" type="image/png" width="20" height="20"/></div>`,
    next => `<div><vq-media hash="${next()}" type="application/zip"/></div>`,
  ),
);

/** The letters of several notes begin apart. */
export function writeNote(blocks: readonly Write[], first = 0x4e00): string {
  // `lettersIn` finds letters in text from U+4E00 to U+6FFF, 8704 in all. Notes that are compared
  // need values of `first` further apart than the letters each one uses.
  let letter = first;
  return join([...blocks])(() => String.fromCodePoint(letter++));
}

/**
 * A look counts if an element matches the tags or its style matches the pattern. `(?!)` matches
 * nothing, so only the tag tells a link. The pattern for red refuses a hyphen before `color`, or
 * `background-color: rgb(200, …)` would count as red.
 */
const looks: [name: string, tags: string, style: RegExp][] = [
  ['bold', 'b, strong', /font-weight: ?bold/],
  ['italic', 'i, em', /font-style: ?italic/],
  ['underlined', 'u', /underline/],
  ['linked', 'a', /(?!)/],
  ['red', 'font', /(?:^|[^-])color: ?rgb\(200/],
  ['marked', 'mark', /background-color: ?(?:rgb\(255, 241|#fff199)/],
];

interface Letter {
  letter: string;
  /** Its looks, and the list, heading or cell that it stands in. */
  look: string;
  place: string;
}

/**
 * The markup is parsed as XML, which doesn't know `&nbsp;`, hence the replacement. The namespace
 * makes the parsed elements XHTML ones.
 */
export function lettersIn(markup: string): Letter[] {
  const xml = `<vq-note xmlns="http://www.w3.org/1999/xhtml">${markup.replaceAll('&nbsp;', '\u00a0')}</vq-note>`;
  const root = new DOMParser().parseFromString(xml, 'application/xhtml+xml').documentElement;
  const letters: Letter[] = [];
  const visit = (element: Element, around: Element[]) => {
    // A file is reported by its hash alone, with empty look and place.
    const file = element.localName === 'vq-media' && element.getAttribute('hash');
    if (file) letters.push({ letter: file, look: '', place: '' });
    for (const child of element.childNodes) {
      if (child instanceof Element) visit(child, [...around, child]);
      if (!(child instanceof Text)) continue;
      const has = ([, tags, style]: (typeof looks)[number]) =>
        around.some(each => each.matches(tags) || style.test(each.getAttribute('style') ?? ' '));
      const look = looks
        .filter(has)
        .map(([name]) => name)
        .join();
      // The innermost one wins: in a list within a cell the place is `ul` or `ol`, not `td`.
      const place = around.findLast(each => each.matches('ul, ol, h2, td'))?.localName ?? '';
      for (const letter of child.data.match(/[\u4e00-\u6fff]/g) ?? []) letters.push({ letter, look, place });
    }
  };
  visit(root, []);
  return letters;
}
