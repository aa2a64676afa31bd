/*
 * Checks saving and loading against random input from fast-check. The first half builds documents
 * of the schema from small generators, of marks, lines, paragraphs, lists, tables and whole notes,
 * and expects each to survive a save and a load. The second half builds loose markup as strings
 * and expects its text to stay and its saved form to settle at once. Single cases for text
 * decorations, short table rows and spanned columns follow. The generators build on one another in
 * order, so a change to an early one reaches all that use it.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { describe, expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { createSchema } from '../schema/createSchema';
import { encodeBase64Text } from '../text/base64';
import { fixTables, simplifyForeignContent } from './foreignContent';
import { generateNoteDoc } from './generateNoteDoc';
import { normalizeDoc } from './markupNormalizer';
import { readMarkup } from './readMarkup';
import { VqmlSerializer } from './vqmlSerializer';
import { getVQML } from './vqmlWriter';

const schema = createSchema();
const { nodes, marks } = schema;

/** Markup keeps the first of two spaces as a no-break space. */
const visible = (doc: Node) => doc.textContent.replace(/\u00a0/g, ' ');

const save = (doc: Node) => getVQML(doc, schema);
const load = (markup: string) => generateNoteDoc(markup, schema);
/** As the editor shows a loaded note. */
const open = (markup: string) =>
  simplifyForeignContent(fixTables(EditorState.create({ doc: load(markup) }))).doc;

/** Text with the characters that markup, styles and editors trip over. */
const text = fc
  .array(
    fc.oneof(
      fc.string({ minLength: 1, maxLength: 8 }),
      fc.constantFrom(
        ' ',
        '  ',
        '\u00a0',
        ' \u00a0 ',
        '<b>',
        '&amp;',
        '"',
        "it's",
        ';',
        ' xmlns="x"',
        '中文',
        '😀',
        '\\',
        '}',
        '(',
        'display: none',
      ),
    ),
    { minLength: 1, maxLength: 5 },
  )
  .map(parts => parts.join(''));

const colour = fc.constantFrom('#ff0000', '#123456', '#FFF199');
/**
 * The first address holds an ampersand and quotes, which must be escaped when written into an
 * attribute and come back unchanged.
 */
const address = fc.constantFrom(
  'https://example.com/?a=1&b="2"',
  'mailto:a@example.com',
  'corvanta://note/1',
);

const mark = fc.oneof(
  fc
    .constantFrom('bold', 'italic', 'underline', 'strikethrough', 'subscript', 'code')
    .map(name => marks[name].create()),
  colour.map(color => marks.forecolor.create({ color })),
  colour.map(bgColor => marks.highlight.create({ bgColor })),
  fc.integer({ min: 8, max: 72 }).map(value => marks.fontsize.create({ value, unit: 'px' })),
  address.map(href => marks.link.create({ href, rev: 'vq_rl_none' })),
  fc
    .constantFrom('1.5', '2')
    .map(height => marks.abbr.create({ lang: 'lineHeight', style: `line-height: ${height};` })),
);

/**
 * schema.text refuses an empty string, which the text generator can't produce. The marks are added
 * one by one through addToSet, which keeps them in the schema's order and applies its rules on
 * marks that exclude each other; a plain array could break both.
 */
const textRun = fc.tuple(text, fc.array(mark, { maxLength: 3 })).map(([content, own]) =>
  schema.text(
    content,
    own.reduce((set, one) => one.addToSet(set), schema.text('x').marks),
  ),
);

const inlineAtom = fc.oneof(
  fc
    .integer({ min: 0, max: 2_000_000_000_000 })
    .map(timestamp => nodes.date.create({ timestamp, type: 'datetime' })),
  text.map(name => nodes.membercapsule.create({ name, uuid: 'u1' })),
  text.map(ciphertext => nodes.crypt.create({ ciphertext, hint: 'a "hint"', cipher: 'AES', length: '128' })),
  fc.boolean().map(checked => nodes.todo.create({ checked })),
);

/**
 * Text is drawn four times as often as an atom. The array may be empty, so empty lines are tested
 * too.
 */
const line = fc.array(fc.oneof({ weight: 4, arbitrary: textRun }, inlineAtom), { maxLength: 4 });
/** A list whose items start with check boxes is a check list, so the lines of plain lists don't. */
const listLine = line
  .map(content => (content[0]?.type === nodes.todo ? content.slice(1) : content))
  .filter(content => content[0]?.type !== nodes.todo);

/**
 * Takes the content as a parameter so that ordinary paragraphs and those of list items vary in the
 * same attributes but can differ in what they hold.
 */
const paragraphOf = (content: fc.Arbitrary<Node[]>) =>
  fc
    .tuple(
      fc.record({
        textAlign: fc.constantFrom(null, 'center', 'right'),
        indent: fc.integer({ min: 0, max: 5 }),
        tagName: fc.constantFrom('div', 'p'),
        color: fc.option(colour),
        lineHeight: fc.constantFrom('', '2'),
      }),
      content,
    )
    .map(([attrs, inner]) => nodes.p.create(attrs, inner));
const paragraph = paragraphOf(line);

const heading = fc
  .tuple(fc.integer({ min: 1, max: 6 }), fc.option(fc.string()), line)
  .map(([level, note, content]) =>
    nodes.h.create({ level, otherProps: note === null ? null : { note } }, content),
  );

/**
 * A null stands for an item of a plain list, a boolean for the state of an item in a check list.
 */
const item = (checked: boolean | null) =>
  fc
    .array(paragraphOf(checked === null ? listLine : listLine), { minLength: 1, maxLength: 2 })
    .map(content => nodes.li.create({ checked }, content));

/**
 * The first child is drawn apart from the rest so that a list starts with an item; nested lists
 * come later, as siblings of the items. At the depth limit oneof falls back to its first choice,
 * the item, which ends the recursion.
 */
const list: fc.Arbitrary<Node> = fc.letrec<{ list: Node }>(tie => ({
  list: fc.constantFrom('ul', 'ol', 'todolist').chain(name =>
    fc
      .tuple(
        fc.boolean().chain(checked => item(name === 'todolist' ? checked : null)),
        fc.array(
          fc.oneof(
            { maxDepth: 2 },
            fc.boolean().chain(checked => item(name === 'todolist' ? checked : null)),
            tie('list'),
          ),
          { maxLength: 3 },
        ),
      )
      .map(([first, rest]) => nodes[name].create(null, [first, ...rest])),
  ),
})).list;

/**
 * Without lines the content is null, because a text node can't be empty. Otherwise the lines are
 * joined into one text: "a" and "b" become "a\nb".
 */
const codeBlock = fc
  .tuple(text, fc.array(text))
  .map(([title, lines]) =>
    nodes.codeblock.create(
      { blockId: 'b1', meta: { title, lang: 'Rust', theme: 'default', showLine: true, lineWrap: false } },
      lines.length ? schema.text(lines.join('\n').replace(/\u00a0/g, ' ')) : null,
    ),
  );

const atom = fc.oneof(
  fc.constant(nodes.hr.create()),
  text.map(source => nodes.mathblock.create({ latex: encodeBase64Text(source) })),
  fc.constantFrom('image/png', 'application/pdf', 'audio/mpeg', 'video/mp4').map(mime => {
    // The first half of the type doubles as the name of the node: image/png makes an image node.
    // Only application/pdf needs a mapping, to file.
    const [kind] = mime.split('/');
    return nodes[kind === 'application' ? 'file' : kind].create({
      type: mime,
      mime,
      hash: 'abc123',
      width: '20px',
    });
  }),
  text.map(title =>
    nodes.bookmark.create({ href: 'https://example.com/', title: title.trim(), description: 'b', hash: 'h' }),
  ),
  fc.constant(nodes.onlinevideo.create({ href: 'https://example.com/v' })),
  text.map(name => nodes.wemeet.create({ name, meetingCode: '123', meetingLink: 'https://example.com/m' })),
);

const cell = fc.array(fc.oneof(paragraph, list, atom), { minLength: 1, maxLength: 2 });
/**
 * The number of columns is drawn first because the width, the cols, the heads and the cells of
 * each row must agree on it: three columns give 390px, three cols and three cells a row. The
 * heads' texts, such as "0; with its quote and semicolon, test the escaping of values that are
 * stored inside a style.
 */
const table = fc
  .tuple(fc.constantFrom('table', 'smarttable'), fc.integer({ min: 1, max: 3 }))
  .chain(([name, columns]) =>
    fc
      .array(fc.array(cell, { minLength: columns, maxLength: columns }), { minLength: 1, maxLength: 2 })
      .map(rows =>
        nodes[name].create(
          {
            width: `${columns * 130}px`,
            cols: Array.from({ length: columns }, () => ({ width: 130 })),
            ...(name === 'smarttable' && {
              headInfos: Array.from({ length: columns }, (_, i) => ({
                text: `"${i};`,
                style: {},
                cellStyle: {},
                countType: 'count',
              })),
            }),
          },
          rows.map(cells =>
            nodes.tr.create(
              null,
              cells.map(content => nodes.td.create({ colwidth: [130] }, content)),
            ),
          ),
        ),
      ),
  );

const quote = fc
  .array(paragraph, { minLength: 1, maxLength: 3 })
  .chain(content =>
    fc.constantFrom(
      nodes.blockquote.create(null, content),
      nodes.callout.create({ bgColorId: '3' }, content),
    ),
  );

/**
 * Paragraphs have a weight of four against one for each of the six other kinds, so about four
 * blocks in ten are paragraphs.
 */
const note = fc
  .array(fc.oneof({ weight: 4, arbitrary: paragraph }, heading, list, codeBlock, atom, table, quote), {
    minLength: 1,
    maxLength: 5,
  })
  .map(blocks => nodes.doc.create(null, blocks));

describe('any document of the schema', () => {
  test('comes back with its text, and is saved the same again', () => {
    fc.assert(
      fc.property(note, doc => {
        // create doesn't validate content, so this tells a mistake in the generators from one in
        // saving or loading.
        doc.check();
        const saved = save(doc);
        const loaded = load(saved);
        loaded.check();
        expect(visible(loaded)).toBe(visible(doc));
        // Comparing saved forms covers structure and attributes, which the text above does not
        // show. Nodes that differ but are saved alike still pass.
        expect(save(loaded)).toBe(saved);
      }),
      { numRuns: 300 },
    );
  });

  test('has the same elements as text and as a tree, but for the boxes of check lists', () => {
    // Lists each element below the root with its text, in document order. Only printable ASCII
    // other than the space counts, so differences in spaces or no-break spaces don't matter. The
    // root itself is left out, which lets a document element be compared with a bare fragment.
    const outline = (root: ParentNode) =>
      Array.from(root.querySelectorAll(':not(vq-todo)'), ({ localName, textContent }) => [
        localName,
        textContent.replace(/[^!-~]/g, ''),
      ]);
    fc.assert(
      fc.property(note, doc => {
        // The XML parser is strict: if the saved text isn't well formed, it yields an error
        // document, whose outline then fails to match the tree.
        const text = new DOMParser().parseFromString(getVQML(doc, schema), 'application/xml');
        const tree = VqmlSerializer.fromSchema(schema).serializeFragment(doc.content);
        expect(outline(text.documentElement)).toEqual(outline(tree));
      }),
    );
  });
});

const style = fc.constantFrom(
  '',
  'color: red',
  'display: block',
  'display:inline',
  'float: left; margin: 0 10px',
  'text-decoration: underline line-through; font: bold 12px Arial',
  'white-space: pre-wrap',
  '-vq-codeblock:true',
  '--vq-blockquote:true;',
  '--vq-todo: 1',
  'position:absolute',
);

/**
 * div and li stand here twice and are drawn twice as often as the others.
 */
const tags =
  'div div p span b i u a h2 ul ol li li pre br img table tr td blockquote center font section vq-media abbr hr';

/**
 * Any tag may hold any other, so items without lists and cells without tables do occur. Plain
 * words come first because oneof falls back to them at the depth limit.
 */
const element = fc.letrec<{ node: string }>(tie => ({
  node: fc.oneof(
    { maxDepth: 6, depthSize: 'medium' },
    fc.constantFrom('word', 'two words', ' ', '\n', 'a  b', 'x &lt; y'),
    fc
      .tuple(fc.constantFrom(...tags.split(' ')), style, fc.array(tie('node'), { maxLength: 4 }))
      .map(([tag, anyStyle, children]) => {
        // The code block style is kept on div elements only; on other tags the whole style is
        // dropped.
        const css = tag !== 'div' && anyStyle.includes('codeblock') ? '' : anyStyle;
        const attributes = `${css && ` style="${css}"`}${tag === 'a' ? ' href="https://example.com/"' : ''}${tag === 'img' ? ' src="data:image/png;base64,AA=="' : ''}`;
        return /^(?:br|img|hr)$/.test(tag)
          ? `<${tag}${attributes}/>`
          : `<${tag}${attributes}>${children.join('')}</${tag}>`;
      }),
  ),
})).node;

/** All that a reader sees, but for the addresses that stand for linked images. */
const words = (markup: string) =>
  parseInert(markup).textContent!.replace(/[\s\u00a0]+|https:\/\/example\.com\//g, '');

test('any markup keeps its text, and settles with the first save', () => {
  fc.assert(
    fc.property(fc.array(element, { minLength: 1, maxLength: 4 }), parts => {
      const markup = `<vq-note>${parts.join('')}</vq-note>`;
      const saved = save(open(markup));
      expect(words(saved)).toBe(words(markup));
      // Opening the first save and saving it again must change nothing, or a note would drift each
      // time it is opened.
      expect(save(open(saved))).toBe(saved);
      // Blocks that skip the normaliser would come out of it the same.
      const elements = parseInert(saved.replace(/<(vq-[a-z]+)([^<>]*) \/>/g, '<$1$2></$1>'));
      // Here the whole note passes through the normaliser, with the flags that
      // normalizeIrregularBlocks uses; the two calls must stay in step for the comparison to hold.
      // The self-closed vq- elements were given end tags first, as HTML doesn't let them close
      // themselves.
      expect(save(readMarkup(elements, schema, doc => normalizeDoc(doc, false, false)))).toBe(saved);
    }),
    { numRuns: 500 },
  );
});

test('lines under and through a text are read however a browser wrote them', () => {
  const line = (style: string) => open(`<vq-note><div><span style="${style}">x</span></div></vq-note>`);
  const usual = line('text-decoration: underline line-through').toJSON();
  // Makes sure that both marks were read, since the comparison below would also pass if neither
  // form gave any. Their order is left open.
  expect(JSON.stringify(usual)).toMatch(/underline.*strikethrough|strikethrough.*underline/);
  expect(line('text-decoration-line: underline line-through').toJSON()).toEqual(usual);
});

test.each([
  ['plain', ''],
  ['smart', '--vq-type:smarttable;--vq-headInfos:[{&quot;text&quot;:&quot;T&quot;}];'],
])('what the short rows of a stored %s table lack comes behind their cells', (_kind, style) => {
  const cells = (row: string) => `<tr>${[...row].map(cell => `<td><div>${cell}</div></td>`).join('')}</tr>`;
  const rows = ['', 'a', 'b', 'cde', 'fg'].map(cells).join('');
  const [table] = open(`<vq-note><table style="${style}"><tbody>${rows}</tbody></table></vq-note>`).children;
  // A cell without text is shown as a dash, so added cells can be seen and counted. The widest
  // row, cde, has three cells, hence fg becomes fg- and the row without cells becomes three
  // dashes.
  expect(table.children.map(row => row.children.map(cell => cell.textContent || '-').join(''))).toEqual([
    '---',
    'a--',
    'b--',
    'cde',
    'fg-',
  ]);
  table.check();
});

// The second col spans two columns, so two elements must yield three widths, 64, 90 and 90, one
// for each cell of the row.
test('columns that are named together have a width each', () => {
  const columns = '<colgroup><col style="width:64px"/><col span="2" style="width:90px"/></colgroup>';
  const row = '<tr><td>a</td><td>b</td><td>c</td></tr>';
  const [table] = open(`<vq-note><table>${columns}<tbody>${row}</tbody></table></vq-note>`).children;
  expect(table.attrs.cols).toEqual([{ width: 64 }, { width: 90 }, { width: 90 }]);
});
