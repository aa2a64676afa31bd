import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { testInOpenNote, vq } from '../testing/startPage';

vi.setConfig({ testTimeout: 120_000 });

testInOpenNote();

/** A line of a note: outside of lists, or in an item, which others can go on with. */
interface Line {
  depth: number;
  /** Of a line outside of lists. */
  indent: number;
  kind: string;
  isTicked: boolean;
  goesOn: boolean;
  text: string;
}

const nodes = () => getEditorInstance()!.view.state.schema.nodes;
const paragraph = ({ indent, text }: Line) =>
  nodes().p.create({ indent }, text ? nodes().p.schema.text(text) : null);

/** The lines as blocks; those deeper than the level stand in lists between them. */
function blocksOf(lines: readonly Line[], level: number): Node[] {
  const blocks: Node[] = [];
  for (let i = 0; i < lines.length; ) {
    const line = lines[i];
    let end = i + 1;
    if (line.depth === level) {
      while (lines[end]?.goesOn) end++;
      const text = lines.slice(i, end).map(paragraph);
      const checked = line.kind === 'todolist' ? line.isTicked : null;
      blocks.push(...(level ? [nodes().li.create({ checked }, text)] : text));
    } else {
      let { kind } = line;
      let isOwn = line.depth === level + 1;
      for (; lines[end]?.depth > level; end++) {
        if (lines[end].depth > level + 1) continue;
        if (isOwn && lines[end].kind !== kind) break;
        ({ kind } = lines[end]);
        isOwn = true;
      }
      blocks.push(nodes()[kind].create(null, blocksOf(lines.slice(i, end), level + 1)));
    }
    i = end;
  }
  return blocks;
}

function linesOf(doc: Node): Line[] {
  const lines: Line[] = [];
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return;
    const $pos = doc.resolve(pos);
    const isItem = $pos.parent.type.name === 'li';
    lines.push({
      depth: isItem ? $pos.depth - 1 : 0,
      indent: node.attrs.indent ?? 0,
      kind: isItem ? $pos.node(-1).type.name : '',
      isTicked: !!$pos.parent.attrs.checked,
      goesOn: isItem && $pos.index() > 0,
      text: node.textContent.replaceAll(' ', ''),
    });
  });
  return lines;
}

const show = (lines: readonly Line[]) =>
  lines
    .map(
      ({ depth, indent, kind, isTicked, goesOn, text }) =>
        `${'  '.repeat(depth)}${'>'.repeat(indent)}${goesOn ? '+' : kind}${isTicked ? '!' : ''} ${text}`,
    )
    .join('\n');

const plain = (text: string, indent = 0): Line => ({
  depth: 0,
  indent,
  kind: '',
  isTicked: false,
  goesOn: false,
  text,
});

const line = fc.record({
  depth: fc.integer({ min: 0, max: 3 }),
  indent: fc.constantFrom(0, 0, 1, 2),
  kind: fc.constantFrom('ul', 'ul', 'ol', 'todolist'),
  isTicked: fc.boolean(),
  goesOn: fc.integer({ min: 0, max: 5 }).map(n => n === 0),
  text: fc.constantFrom('', 'ab', 'ab', 'ab', 'ab'),
});
const note = fc.array(line, { minLength: 2, maxLength: 6 }).map(lines => {
  const whole: Line[] = [];
  for (const [i, line] of lines.entries()) {
    const above = whole.at(-1);
    const text = line.text && `${line.text}${i}`;
    if (line.goesOn && above?.depth) whole.push({ ...above, goesOn: true, text });
    else if (line.depth)
      whole.push({
        ...line,
        indent: 0,
        isTicked: line.kind === 'todolist' && line.isTicked,
        goesOn: false,
        text,
      });
    else whole.push(plain(text, line.indent));
  }
  return whole;
});

const press = (key: string, keyCode: number, shiftKey = false) => {
  const { view } = getEditorInstance()!;
  view.dom.dispatchEvent(
    new KeyboardEvent('keydown', { key, keyCode, shiftKey, bubbles: true, cancelable: true }),
  );
};
const keys: Record<string, () => void> = {
  Enter: () => press('Enter', 13),
  Backspace: () => press('Backspace', 8),
  Delete: () => press('Delete', 46),
  Tab: () => press('Tab', 9),
  'Shift Tab': () => press('Tab', 9, true),
  ...Object.fromEntries(
    ['insertunorderedlist', 'insertorderedlist', 'inserttodolist'].map(name => [
      name,
      () => void vq().execCommand(name as never),
    ]),
  ),
};

function open(lines: readonly Line[], from: [number, number], to: [number, number]) {
  const { view } = getEditorInstance()!;
  const doc = nodes().doc.create(null, blocksOf(lines, 0));
  doc.check();
  const starts: number[] = [];
  doc.descendants((node, pos) => void (node.isTextblock && starts.push(pos + 1)));
  const at = ([i, offset]: [number, number]) => starts[i] + offset;
  view.updateState(
    EditorState.create({
      doc,
      plugins: view.state.plugins,
      selection: TextSelection.create(doc, at(from), at(to)),
    }),
  );
  view.focus();
  return view;
}

type Place = [line: number, offset: number];

/** Where the item of a line begins and ends. */
function itemAt(lines: readonly Line[], i: number): [number, number] {
  let [start, end] = [i, i + 1];
  while (lines[start].goesOn) start--;
  while (lines[end]?.goesOn) end++;
  return [start, end];
}

/** Whether a line is of the items that a selection reaches into. */
function selected(lines: readonly Line[], [i]: Place, [j]: Place): (line: number) => boolean {
  const [start] = itemAt(lines, i);
  const [, end] = itemAt(lines, j);
  return line => line >= start && line < end;
}

/** Whole items go up or down by one level. What kind they are above ("?") is up to the list there. */
function moved(lines: readonly Line[], from: Place, to: Place, by: 1 | -1): Line[] {
  const isMeant = selected(lines, from, to);
  return lines.map((line, i) => {
    const depth = line.depth + by;
    if (!isMeant(i)) return line;
    if (!line.depth) return { ...line, indent: Math.max(line.indent + by, 0) };
    if (!depth) return plain(line.text);
    return by < 0 ? { ...line, depth, kind: '?' } : { ...line, depth };
  });
}

/** All that are selected become items of one kind, or none if they are that already. */
const listed = (kind: string) => (lines: readonly Line[], from: Place, to: Place) => {
  const isMeant = selected(lines, from, to);
  const ends = lines.every((line, i) => !isMeant(i) || line.kind === kind);
  return [
    lines.map((line, i) => {
      // The whole list around an item is of one kind. What had ticks can get them back.
      if (!isMeant(i)) return line.depth ? { ...line, kind: '*' } : line;
      if (ends) return plain(line.text, line.goesOn ? 0 : line.depth - 1);
      return {
        ...line,
        depth: line.depth || line.indent + 1,
        indent: 0,
        kind,
        isTicked: kind === 'todolist' && line.isTicked,
      };
    }),
  ];
};

/** What went on below a line that goes is an item by itself. */
function without(lines: readonly Line[], i: number): Line[] {
  const rest = lines.toSpliced(i, 1);
  if (rest[i]?.goesOn && !lines[i].goesOn) rest[i] = { ...rest[i], goesOn: false };
  return rest;
}

/** The lines without the text from one place to another. */
function cut(lines: readonly Line[], [i, start]: Place, [j, end]: Place): Line[] {
  let rest = [...lines];
  for (let k = j; k > i; k--) rest = without(rest, k);
  rest[i] = { ...lines[i], text: lines[i].text.slice(0, start) + lines[j].text.slice(end) };
  return rest;
}

/** Enter begins an item that is still to do, with all that follows in the old one. */
function split(lines: readonly Line[], i: number, at: number): Line[] {
  const line = lines[i];
  const [, end] = itemAt(lines, i);
  const isRoomAbove = at === 0 && !line.goesOn;
  const tail = lines.slice(i + 1, end);
  const below = [{ ...line, goesOn: false, text: line.text.slice(at) }, ...tail];
  const above = { ...line, text: line.text.slice(0, at), isTicked: !isRoomAbove && line.isTicked };
  const isTicked = isRoomAbove && line.isTicked;
  return [...lines.slice(0, i), above, ...below.map(line => ({ ...line, isTicked })), ...lines.slice(end)];
}

/** What is left of the last item is one by itself, or goes on in the first. */
function deleted(lines: readonly Line[], from: Place, to: Place): Line[][] {
  const rest = cut(lines, from, to);
  const [i] = from;
  const end = i + itemAt(lines, to[0])[1] - to[0];
  const { depth, indent, kind, isTicked } = rest[i];
  const joined = rest.map((line, k) =>
    k > i && k < end ? { depth, indent, kind, isTicked, goesOn: depth > 0, text: line.text } : line,
  );
  const last = lines[to[0]];
  // Of a line that goes from its start on, not even the indent stays.
  const isFirstGone = !from[1] && !depth && !last.depth;
  return [rest, joined, ...(isFirstGone ? [rest.with(i, { ...rest[i], indent: last.indent })] : [])];
}

/** Where the first line goes whole, what is left of the last stays what it was. */
function withoutRange(lines: readonly Line[], from: Place, to: Place): Line[][] {
  const [i, start] = from;
  const [j, end] = to;
  if (start || end === lines[j].text.length) return deleted(lines, from, to);
  let rest = [...lines];
  for (let k = j - 1; k >= i; k--) rest = without(rest, k);
  return [rest.with(i, { ...rest[i], text: lines[j].text.slice(end) })];
}

/** What is left of the two lines stays as it was. */
function parted(lines: readonly Line[], [i, start]: Place, [j, end]: Place): Line[] {
  let rest = [...lines];
  for (let k = j - 1; k > i; k--) rest = without(rest, k);
  const isRoom = start === 0 && !lines[i].goesOn;
  rest[i] = { ...lines[i], text: lines[i].text.slice(0, start), isTicked: !isRoom && lines[i].isTicked };
  return rest.with(i + 1, { ...rest[i + 1], text: lines[j].text.slice(end) });
}

const outcomes: Record<string, (lines: readonly Line[], from: Place, to: Place) => Line[][]> = {
  Enter(lines, from, to) {
    const [i, at] = from;
    const isPart = to[0] >= itemAt(lines, i)[1] && to[1] < lines[to[0]].text.length;
    if (isPart) return [parted(lines, from, to)];
    const isRange = to[0] > i;
    return (isRange ? withoutRange : deleted)(lines, from, to).flatMap(rest => {
      const all = [split(rest, i, at)];
      if (!rest[i].text)
        all.push(
          moved(rest, from, from, -1),
          rest.map((line, k) => (k === i ? { ...line, goesOn: false, isTicked: false } : line)),
        );
      return all;
    });
  },
  Backspace(lines, from, to) {
    if (`${from}` !== `${to}`) return withoutRange(lines, from, to);
    const [i] = from;
    const all = [moved(lines, from, to, -1)];
    if (i) all.push(...deleted(lines, [i - 1, lines[i - 1].text.length], [i, 0]), without(lines, i - 1));
    else if (!lines[0].text) all.push(without(lines, 0));
    return all;
  },
  Delete(lines, from, to) {
    if (`${from}` !== `${to}`) return withoutRange(lines, from, to);
    const [i] = from;
    if (i === lines.length - 1) return [[...lines]];
    return [...deleted(lines, from, [i + 1, 0]), ...(lines[i].text ? [] : [without(lines, i)])];
  },
  Tab: (lines, from, to) => [moved(lines, from, to, 1)],
  'Shift Tab': (lines, from, to) => [moved(lines, from, to, -1)],
  insertunorderedlist: listed('ul'),
  insertorderedlist: listed('ol'),
  inserttodolist: listed('todolist'),
};

const isAs = (lines: readonly Line[], expected: readonly Line[]) =>
  show(lines) ===
  show(
    expected.map((line, i) => {
      const { kind, isTicked } = lines[i] ?? line;
      if (line.kind === '*') return { ...line, kind, isTicked };
      return line.kind === '?' ? { ...line, kind, isTicked: kind === 'todolist' && line.isTicked } : line;
    }),
  );

const step = fc.record({
  name: fc.constantFrom(...Object.keys(keys)),
  isRange: fc.boolean(),
  lines: fc.tuple(fc.nat(5), fc.nat(5)),
  offsets: fc.tuple(fc.nat(3), fc.nat(3)),
});

/** Where a step is tried: at the edge that the key is about, or in texts that it reaches into. */
function placesFor(
  lines: readonly Line[],
  { name, isRange, ...at }: typeof step extends fc.Arbitrary<infer T> ? T : never,
): [Place, Place] {
  const [i, j] = at.lines.map(line => line % lines.length).sort();
  const [first, last] = [lines[i].text.length, lines[j].text.length];
  if (isRange && i < j && first && last)
    return [
      [i, at.offsets[0] % first],
      [j, 1 + (at.offsets[1] % last)],
    ];
  const offset = { Backspace: 0, Delete: first, Tab: 0 }[name] ?? at.offsets[0] % (first + 1);
  return [
    [i, offset],
    [i, offset],
  ];
}

/** How many lists stand right behind one of their kind: their numbers would begin anew. */
function partedLists(doc: Node): number {
  let count = 0;
  doc.descendants((node, _pos, parent, index) => {
    if (node.type.isInGroup('list') && parent?.maybeChild(index - 1)?.type === node.type) count++;
  });
  return count;
}

test('a key or command for lists makes of its lines what it should, and leaves all others as they are', () =>
  fc.assert(
    fc.property(note, step, (lines, step) => {
      const [from, to] = placesFor(lines, step);
      const view = open(lines, from, to);
      keys[step.name]();
      view.state.doc.check();
      const after = linesOf(view.state.doc);
      expect(partedLists(view.state.doc)).toBe(0);
      const wanted = outcomes[step.name](lines, from, to);
      const isWanted = wanted.some(expected => isAs(after, expected));
      if (!isWanted)
        throw new Error(
          `${step.name} from ${from} to ${to} in\n${show(lines)}\nmakes\n${show(after)}\nnot\n${show(wanted[0])}`,
        );
    }),
    { numRuns: 200 },
  ));
