/** Language models answer in Markdown, and guess well what the lines are that they got as plain text. */
import fc from 'fast-check';
import { history } from 'prosemirror-history';
import { Fragment, type Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { parseAIMarkdownResult } from '../../ai/answer/parseAIMarkdownResult';
import { AIWriter } from '../../ai/gateway/AIWriter';
import { anyNote } from '../../ai/testing/anyNote';
import { editorConfig } from '../../base/config/editorConfig';
import { isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { openNote } from '../../base/testing/noteView';
import { ClipboardParser } from '../../clipboard/ClipboardParser';
import { clipboardFeature } from '../../clipboard/clipboardFeature';
import { codeBlockFeature } from '../../code/codeBlockFeature';

vi.setConfig({ testTimeout: 120_000 });
editorConfig.init({ rte: {}, env: { client: 'mac' } } as never);

/**
 * Inner block ends and leaves count as a space and runs of white space shrink to one, because a
 * line break left in would start a new Markdown line.
 */
const textOf = ({ content }: Node) =>
  content.textBetween(0, content.size, ' ', ' ').replace(/\s+/g, ' ').trim();

/** Tasks have their boxes in some answers, and are bullets in others. */
function toMarkdown(node: Node, hasBoxes: boolean, indent = ''): string {
  const { firstChild, children, attrs, isAtom } = node;
  const { name } = node.type;
  const boxOf = ({ attrs }: Node) => (hasBoxes ? `[${attrs.checked ? 'x' : ' '}] ` : '');
  if (hasRole(node, 'code')) return `~~~\n${node.textContent}\n~~~`;
  if (name === 'h') return `${'#'.repeat(attrs.level)} ${textOf(node)}`;
  if (firstChild?.type.name === 'todo') return `- ${boxOf(firstChild)}${textOf(node)}`;
  if (node.isTextblock) return textOf(node);
  if (isList(node)) {
    const sign = name === 'ol' ? '1. ' : '- ';
    // A nested list is a child of the list itself, not of an item. It goes three spaces further
    // in, the width of `1. `, which puts it inside the item above for either sign.
    const itemOf = (item: Node) =>
      isList(item)
        ? toMarkdown(item, hasBoxes, `${indent}   `)
        : `${indent}${sign}${name === 'todolist' ? boxOf(item) : ''}${textOf(item)}`;
    return children.map(itemOf).join('\n');
  }
  // The bare `>` keeps two lines apart; without it Markdown would read them as one paragraph.
  if (name === 'blockquote') return children.map(line => `> ${textOf(line)}`).join('\n>\n');
  if (name === 'table') {
    const [head, ...rows] = children.map(row => `| ${row.children.map(textOf).join(' | ')} |`);
    return [head, `|${' - |'.repeat(firstChild!.childCount)}`, ...rows].join('\n');
  }
  return isAtom ? '' : children.map(child => toMarkdown(child, hasBoxes)).join('\n\n');
}

/** All lines, pictures and the like, each with what it stands in. A task is one with either kind of box. */
function blocksIn(doc: Node): string[] {
  const found: string[] = [];
  doc.descendants((node, pos) => {
    const isUnread = node.type.name === 'smarttable' || (node.isBlock && node.isAtom);
    if (!node.isTextblock && !isUnread) return true;
    const $pos = doc.resolve(pos);
    const around = Array.from({ length: $pos.depth }, (_, i) => $pos.node(i + 1));
    const [box, ...words] = node.children;
    const isDone = box?.attrs.checked || $pos.parent.attrs.checked;
    const isTask = box?.type.name === 'todo' || around.at(-2)?.type.name === 'todolist';
    const names = around.map(({ type }) => type.name).filter(name => !['todolist', 'li'].includes(name));
    const content = box?.type.name === 'todo' ? words : node.children;
    const look = ({ text, type, marks }: Node) =>
      `${text ?? type.name}${marks.map(({ type }) => `<${type.name}>`).join('')}`;
    const task = isTask ? (isDone ? 'done ' : 'task ') : '';
    // Blank lines are left out, so notes that differ only in empty paragraphs count as equal.
    if (node.textContent.trim() || isUnread)
      found.push(`${names.join(' ')} ${task}${node.type.name} ${content.map(look).join('')}`);
    return false;
  });
  return found;
}

/** Markdown has no lists in cells, and a smart table is more than its words. */
function canBeMarkdown(node: Node): boolean {
  const names: string[] = [node.type.name];
  node.descendants(({ type }) => {
    names.push(type.name);
  });
  return !names.includes('smarttable') && !(names.includes('table') && names.includes('li'));
}

/** Text right below a list, without an empty line, is in some answers, too. A table or quote would take it in. */
const joinTight = (parts: readonly string[]) =>
  parts.reduce((above, part) => {
    // Looks at the last line above and the start of the part below: `> a` and `b` get an empty
    // line between them, `- a` and `b` don't.
    const isLoose = [above.split('\n').at(-1)!, part].some(line => /^[>|]/.test(line));
    return `${above}${isLoose ? '\n\n' : '\n'}${part}`;
  });

/** Puts an answer in place of some of a note's blocks. */
function replace(note: readonly Node[], first: number, last: number, answer: string) {
  const { nodeViews: _, ...code } = codeBlockFeature;
  const view = openNote([clipboardFeature, code], note, [history()]);
  const { doc, tr, schema } = view.state;
  view.setProps({ clipboardParser: ClipboardParser.fromSchema(schema) });
  // Positions between top-level blocks are sums of the sizes before them. With blocks of size 5, 7
  // and 4, `first` and `last` both 1 give 5 and 12. `TextSelection.between` then moves both ends
  // inward to the nearest text.
  const sizeOf = (nodes: readonly Node[]) => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);
  const from = sizeOf(doc.children.slice(0, first));
  const to = sizeOf(doc.children.slice(0, last + 1));
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))));
  const writer = new AIWriter(view);
  writer.replace(parseAIMarkdownResult(answer, { requestId: 'r' }));
  const after = view.state.doc;
  writer.stop();
  view.destroy();
  return { doc, after };
}

/**
 * The first test tells added blocks from old ones by these words alone, so they mustn't occur in a
 * generated note.
 */
const news = 'mountain ocean';
/** What models say more than they were asked. */
const additions: Record<string, (parts: string[], at: number) => string[]> = {
  // `at` runs from 1 to the number of parts, so the added paragraph never comes first. An added
  // item copies the sign and box of the one before it: `- [x] one` is followed by `- [x] mountain
  // ocean`.
  nothing: parts => parts,
  'a sentence before it': parts => [`${news}:`, ...parts],
  'a title': parts => [`# ${news}`, ...parts],
  titles: parts => parts.flatMap(part => [`# ${news}`, part]),
  'a paragraph': (parts, at) => [...parts.slice(0, at), news, ...parts.slice(at)],
  'an item': parts => parts.map(part => part.replace(/^(- (?:\[.\] )?|1\. )(.*)$/m, `$&\n$1${news}`)),
};

test('an answer that repeats what is selected leaves it as it is, whatever it adds', () => {
  fc.assert(
    fc.property(
      anyNote,
      fc.nat(99),
      fc.nat(99),
      fc.boolean(),
      fc.boolean(),
      fc.constantFrom(...Object.keys(additions)),
      (note, a, b, hasBoxes, isTight, added) => {
        // The remainders bring any two numbers into the note: with four blocks, 7 and 1 give 3 and
        // 1, sorted to blocks 1 to 3.
        const [first, last] = [a % note.length, b % note.length].sort((a, b) => a - b);
        const selected = note.slice(first, last + 1);
        // Runs that fail here are dropped. The ends of the selection move to the nearest text, so
        // an outer block without any could end up outside it.
        fc.pre(selected.every(canBeMarkdown) && !!selected[0].textContent && !!selected.at(-1)!.textContent);
        // A block atom gives an empty string and is missing from the answer, yet the comparison
        // below counts it, so it has to survive the replacement.
        const parts = selected.map(node => toMarkdown(node, hasBoxes)).filter(Boolean);
        const said = additions[added](parts, 1 + (a % parts.length));
        const answer = isTight ? joinTight(said) : said.join('\n\n');
        // Of few lines nobody can tell what was added.
        fc.pre(added === 'nothing' || answer.match(/[a-z].*$/gm)!.length > 3);

        const { doc, after } = replace(note, first, last, answer);
        after.check();
        const blocks = blocksIn(after);
        const old = blocks.filter(block => !block.includes(news));
        expect(old, `${answer}\n\n${doc}\n\n${after}`).toEqual(blocksIn(doc));
        expect(after.textContent.split(news).length - 1, answer).toBe(answer.split(news).length - 1);
        // A block's string begins with its outermost container, so this finds added words that
        // ended up in a quote.
        expect(
          blocks.filter(block => block.includes(news) && block.startsWith('blockquote')),
          answer,
        ).toEqual([]);
      },
    ),
    { numRuns: 500 },
  );
});

/** No word is like the old one. */
const translate = (text: string) =>
  text.replace(/[a-z]/g, letter => String.fromCodePoint(letter.codePointAt(0)! + 0x3d0));

/**
 * Letters move from Latin to Cyrillic one for one: `a`, 0x61, becomes `б`, 0x431. Text nodes are
 * made anew without marks, so bold words join their neighbours; other nodes keep their type and
 * attributes.
 */
function translated(node: Node): Node {
  if (node.isText) return node.type.schema.text(translate(node.text!));
  return node.isLeaf ? node : node.copy(Fragment.from(node.children.map(translated)));
}

/** Nobody can tell which words of another language were bold, or stood before a date. */
const withoutLooks = (blocks: readonly string[]) =>
  blocks.map(block => block.replace(/<\w+>|date|crypt|\s/g, ''));

test('an answer in another language leaves all lines what they are, whatever it says above and below', () => {
  fc.assert(
    fc.property(anyNote, fc.nat(99), fc.nat(99), fc.boolean(), (note, a, b, isTight) => {
      const [first, last] = [a % note.length, b % note.length].sort((a, b) => a - b);
      const selected = note.slice(first, last + 1);
      const isPlain = !selected.some(({ type }) => ['codeblock', 'smarttable'].includes(type.name));
      fc.pre(isPlain && !!selected[0].textContent && !!selected.at(-1)!.textContent);
      const lines: string[] = [];
      // Each textblock with words gives one line without any Markdown sign, so a list of three
      // short items arrives as three bare lines, and its shape has to come from the old blocks.
      Fragment.from(selected.map(translated)).descendants(line => {
        if (line.isTextblock && line.textContent.trim()) lines.push(textOf(line));
      });
      const text = lines.join(isTight ? '\n' : '\n\n');
      const answer = `Here is the translation:\n\n${text}\n\nLet me know if you need more.`;
      const { doc, after } = replace(note, first, last, answer);

      const expected = doc.children.map((node, i) => (i < first || i > last ? node : translated(node)));
      // Translated lines have no small Latin letters left, so this can't take one away. Whether
      // the two sentences get into the note isn't checked.
      const blocks = blocksIn(after).filter(block => !/Here is|Let me/.test(block));
      expect(withoutLooks(blocks), `${answer}\n\n${doc}\n\n${after}`).toEqual(
        withoutLooks(blocksIn(doc.copy(Fragment.from(expected)))),
      );
    }),
    { numRuns: 300 },
  );
});
