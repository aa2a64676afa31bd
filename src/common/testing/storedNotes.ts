/*
 * Composes random markup of notes for property tests. The lists of start tags and of finished
 * pieces are the raw material, and the generators after them nest it: words and objects become
 * runs of formatted text, runs become lines, and lines, boxes, lists and tables become blocks,
 * which can hold blocks again. `storedNote` joins one to three groups of such blocks, and
 * `forRandomNotes` hands 100 of these notes to a check, which reports a failure by throwing.
 * Everything is joined as plain strings, so each piece has to be well-formed and escaped by
 * itself.
 */
import fc from 'fast-check';

/**
 * What a stored note can hold, as old and new clients, both editors among them, have written it. Tests of both
 * editors draw their random notes from this one list: what a note learns to hold belongs here.
 *
 * A start tag stands for an element with content, without its angle brackets.
 */

const data = (value: object) => JSON.stringify(value).replaceAll('"', '&quot;');

/** Around text. */
export const textFormats = [
  ...'b strong i em u s strike sub sup code'.split(' '),
  'font color="#cc3300"',
  'font size="5"',
  'font face="Georgia"',
  'font color="#0033cc" size="2"',
  'span style="color: rgb(200, 0, 0);"',
  'span style="color:#336699"',
  'span style="background-color: rgb(255, 241, 153);"',
  'span style="background-color: rgba(120, 200, 255, 0.5);"',
  'span style="font-size: 24px;"',
  'span style="font-size: 18pt;"',
  'span style="font-family: Georgia;"',
  'span style="font-weight: bold;"',
  'span style="font-weight:700; font-style: italic"',
  'span style="font-weight: normal;"',
  'span style="font-style: normal;"',
  'span style="text-decoration: underline;"',
  'span style="text-decoration: line-through;"',
  'span style="text-decoration: underline line-through;"',
  'span style="text-decoration: none;"',
  'span style="vertical-align: super;"',
  'span style="vertical-align: sub;"',
  'span style="color: rgb(0, 120, 0); font-size: 20px; font-weight: bold;"',
  'span',
  'abbr style="line-height: 2;" lang="lineHeight"',
  'a href="https://example.com/?a=1&amp;b=2"',
  'a href="https://example.com/" style="background-color: rgb(255, 241, 153);"',
  'a href="https://example.com/" rev="vq_rl_none"',
];

/** They stand in a line like a letter. */
export const inlineObjects = [
  '<vq-todo checked="true"/>',
  '<vq-todo checked="false"/>',
  '<vq-media hash="aa11aa11aa11aa11aa11aa11aa11aa11" type="image/png" width="40"/>',
  '<vq-media hash="bb22bb22bb22bb22bb22bb22bb22bb22" type="application/pdf"/>',
  '<vq-crypt hint="a hint" cipher="AES" length="128">U2VjcmV0</vq-crypt>',
  '<span style="--vq-timestamp: 1700000016148; --vq-type: datetime;">2023/11/14 22:13</span>',
  '<span style="--vq-name: Ann; --vq-uuid: u1; --vq-memberCapsule: true;">Ann</span>',
  '<span style="--vq-title: Done; --vq-color: #D9001B; --vq-backgroundColor: #FFECEC; --vq-capsuletext: true;">Done</span>',
  '<span style="display: none;">hidden</span>',
  '<br/>',
];

/** Around a line of text. */
export const lineBlocks = [
  ...Array<string>(4).fill('div'),
  ...'p h1 h2 h3 h6'.split(' '),
  'div style="text-align: center;"',
  'div align="right"',
  'div style="padding-left: 30px;"',
  'div style="margin-left: 40px;"',
  'div style="line-height: 2;"',
  'div style="color: rgb(200, 0, 0);"',
  'div style="font-size: 20px; font-weight: bold;"',
  'div style="background-color: rgb(230, 240, 250);"',
  'h2 style="text-align: center;"',
  'p style="text-align: right; margin-top: 0px;"',
  'div style="display: none;"',
];

/** Around blocks. */
export const boxes = [
  'div',
  'div style="text-align: center;"',
  'div style="padding-left: 30px;"',
  'div style="color: rgb(85, 85, 85);"',
  'div style="font-size: 18px;"',
  'div style="background-color: rgb(240, 240, 220);"',
  'center',
  'blockquote',
  'div style="--vq-callout: true; --vq-bgColorId: 2;"',
  'div style="--vq-blockquote: true;"',
];

/**
 * A tag that is listed twice is drawn twice as often: plain `ul` and plain `ol` come up in two of
 * nine draws each, every other kind in one.
 */
export const listKinds = [
  ...['ul', 'ul', 'ol', 'ol'],
  'ul type="square"',
  'ul style="list-style-type: square;"',
  'ol type="a"',
  'ol style="list-style-type: lower-alpha;"',
  'ol start="3"',
];

export const tableKinds = [
  'table',
  'table width="100%"',
  'table border="1" cellpadding="2" cellspacing="0" width="100%"',
  'table style="border-collapse: collapse; min-width: 100%;"',
  'table style="width: 400px;"',
  'table bgcolor="#eeeeff"',
];
/**
 * Three of the five entries are plain, so most rows have no attributes of their own.
 */
export const rowKinds = ['tr', 'tr', 'tr', 'tr style="background-color: #ccffcc"', 'tr align="center"'];
/**
 * Plain `td` fills three of twelve entries, a quarter of the draws. Adding kinds here makes plain
 * cells rarer unless `td` is repeated more often too.
 */
export const cellKinds = [
  ...['td', 'td', 'td', 'th'],
  'td style="width: 200px; padding: 10px;"',
  'td width="150"',
  'td bgcolor="#ffcccc"',
  'td style="background-color: rgb(20, 20, 60); color: rgb(255, 255, 255);"',
  'td style="vertical-align: middle;"',
  'td valign="bottom"',
  'td align="right"',
  'td style="border-color: rgb(200, 0, 0);"',
];

/** Stand by themselves. */
export const wholeBlocks = [
  '<hr/>',
  '<div><br/></div>',
  '<div style="-vq-codeblock: true;"><div>let a = 1;</div><div>  b();</div></div>',
  `<div style="--vq-codeblock: true; --vq-meta: ${data({ title: 'Code', lang: 'Rust' })};">fn main() {\n\n  }</div>`,
  '<div><vq-media hash="aa11aa11aa11aa11aa11aa11aa11aa11" type="image/png"/></div>',
  '<vq-media style="--vq-filename: a.zip;" hash="cc33cc33cc33cc33cc33cc33cc33cc33" type="application/zip"/>',
];

/**
 * Each entry of the list has the same chance, so repeating an entry is how the lists above give it
 * more weight. The list must not be empty, since `fc.constantFrom` needs something to choose from.
 */
const pick = (list: readonly string[]) => fc.constantFrom(...list);

/**
 * `tag` may carry attributes, and the end tag keeps only the name before the first space: `font
 * size="5"` closes with `</font>`. The content is inserted as it is, so it has to be escaped
 * already.
 */
const within = (tag: string, content: string) => `<${tag}>${content}</${tag.split(' ')[0]}>`;

const words =
  'one two three four five six seven eight nine ten red green blue sun moon star rain snow tree leaf'.split(
    ' ',
  );

/**
 * Eight of nine draws give a simple word. The rest are the awkward ones: escaped signs, a
 * character outside the basic plane, blanks at either edge. The no-break space is written as a
 * number because XML has no `&nbsp;`.
 */
const word = fc.oneof(
  { weight: 8, arbitrary: pick(words) },
  pick(['two words', 'a &lt;b&gt; &amp;', '中文', '😀', 'one&#160;two', ' ahead', 'behind ', '1.5"']),
);

/** A tag within itself says nothing new, and a link can't hold another. */
const runs: fc.Arbitrary<string> = fc.letrec<{ run: string; runs: string }>(tie => ({
  run: fc.oneof(
    { maxDepth: 4, depthSize: 'small' },
    { weight: 5, arbitrary: word },
    { weight: 1, arbitrary: pick(inlineObjects) },
    {
      weight: 4,
      arbitrary: fc
        .tuple(pick(textFormats), tie('runs'))
        .map(([tag, content]) =>
          tag.startsWith('a ') && content.includes('<a ') ? content : within(tag, content),
        ),
    },
  ),
  runs: fc.array(tie('run'), { minLength: 1, maxLength: 3 }).map(pieces => pieces.join('')),
})).runs;

/**
 * Plain `div` is four of the twenty entries in `lineBlocks`, so about one line in five has no
 * looks or alignment of its own.
 */
const line = fc.tuple(pick(lineBlocks), runs).map(([tag, content]) => within(tag, content));

/**
 * Blocks, lists and tables refer to each other, so they are tied together by name. Once `maxDepth`
 * is reached, `fc.oneof` takes only its first entry; in `block` that has to stay `line`, which
 * leads back to none of the others.
 */
const blocks: fc.Arbitrary<string> = fc.letrec<{
  block: string;
  blocks: string;
  list: string;
  table: string;
}>(tie => {
  // An item holds bare text, one line or several blocks, and through those blocks even a table or
  // a further list. The last choice has no `li` around it and so becomes a sibling of the items.
  const item = fc.oneof(
    runs.map(content => within('li', content)),
    line.map(content => within('li', content)),
    tie('blocks').map(content => within('li', content)),
    // The editors write a list within a list beside its items.
    tie('list'),
  );
  // Keeps tables out of tables. The finished content is searched, so a table is found however deep
  // it lies in boxes or lists. Only the content is exchanged, and the cell stays, so the row keeps
  // its number of columns.
  const cell = fc
    .tuple(pick(cellKinds), fc.oneof(runs, line, tie('blocks')))
    .map(([tag, content]) => within(tag, content.includes('<table') ? '<div>x</div>' : content));
  // Equal minimum and maximum fix the number of cells. The table draws `columns` first and passes
  // it to all its rows: with 2, it has one to three rows of two cells each.
  const row = (columns: number) =>
    fc
      .tuple(pick(rowKinds), fc.array(cell, { minLength: columns, maxLength: columns }))
      .map(([tag, cells]) => within(tag, cells.join('')));
  // In `list` the first item is made apart from the others, from text and objects alone. So a list
  // is never empty, even when `items` is, and never opens with a list that has no item before it.
  return {
    block: fc.oneof(
      { maxDepth: 3, depthSize: 'small' },
      { weight: 8, arbitrary: line },
      { weight: 2, arbitrary: pick(wholeBlocks) },
      { weight: 2, arbitrary: tie('list') },
      { weight: 1, arbitrary: tie('table') },
      {
        weight: 2,
        arbitrary: fc.tuple(pick(boxes), tie('blocks')).map(([tag, content]) => within(tag, content)),
      },
    ),
    blocks: fc.array(tie('block'), { minLength: 1, maxLength: 3 }).map(all => all.join('')),
    list: fc
      .tuple(pick(listKinds), runs, fc.array(item, { maxLength: 3 }))
      .map(([tag, first, items]) => within(tag, within('li', first) + items.join(''))),
    table: fc
      .tuple(
        pick(tableKinds),
        fc
          .integer({ min: 1, max: 3 })
          .chain(columns => fc.array(row(columns), { minLength: 1, maxLength: 3 })),
      )
      .map(([tag, rows]) => within(tag, within('tbody', rows.join('')))),
  };
}).blocks;

/** The content of a note, without the element around all. */
export const storedNote: fc.Arbitrary<string> = fc
  .array(blocks, { minLength: 1, maxLength: 3 })
  .map(parts => parts.join(''));

/** `VITE_SEED` tries others. */
export const forRandomNotes = (check: (note: string) => void) =>
  fc.assert(fc.property(storedNote, check), { numRuns: 100 });
