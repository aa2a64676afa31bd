/*
 * Checks that pages bound to Yjs documents agree after people have written in them at once. Three
 * fields share one editor, but each has its own Doc and DomBinding, and no network is involved:
 * exchange and hear carry updates between the documents by hand. A change is made in the page's
 * DOM, write() takes it into the document, and draw() brings the document back to the page. Random
 * steps from fast-check look for orders that break this, and the later tests fix single cases. The
 * letters are Chinese or Hangul, so that lettersOf can tell them from all else.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { remoteOrigin } from '../../../common/collab/syncMessages';
import type { Editor } from '../../base/editor/Editor';
import { DomBinding, firstVersionOf } from '../../realtime/DomBinding';
import { startEditor } from '../testing/startEditor';

/**
 * One person's side: the page, the shared document behind it, and the binding between the two.
 */
interface Client {
  field: HTMLElement;
  doc: Doc;
  binding: DomBinding;
}

let editor: Editor;
/**
 * They hang in the document because looksOf asks for computed styles, which detached elements
 * don't have.
 */
let fields: HTMLElement[];

beforeEach(async () => {
  editor = await startEditor();
  fields = [0, 1, 2].map(() => document.body.appendChild(document.createElement('vq-note')));
});
afterEach(() => {
  for (const field of fields) field.remove();
  editor.cleanup();
});

const start =
  '<div>一二三四</div><div>五六<span style="font-weight: bold;">七八</span></div><ul><li><div>九十</div></li><li><div>甲乙</div></li></ul><div>丙丁</div>';

function open(content = start): Client[] {
  const first = document.createElement('div');
  first.innerHTML = content;
  // All three documents begin from this one update. Were each to build the start by itself, Yjs
  // would take the same text for three separate insertions and a merge would show it three times.
  const base = encodeStateAsUpdate(firstVersionOf(editor, [...first.childNodes]));
  return fields.map((field, i) => {
    // Without garbage collection Yjs keeps the content of what is deleted, not just the fact that
    // something was there.
    const doc = new Doc({ gc: false });
    // Yjs settles insertions at the same place by client number. Fixed numbers instead of random
    // ones let a failing run of fast-check be repeated with the same outcome.
    doc.clientID = i + 1;
    applyUpdate(doc, base, remoteOrigin);
    field.innerHTML = content;
    // Only one note is open in a page: its editor reads and draws for all three.
    const binding = new DomBinding(Object.create(editor, { field: { value: field } }), doc);
    // The page, the document and these nodes all hold the same content at this point, so the
    // binding starts with nothing to write.
    binding.start([...first.childNodes]);
    binding.draw();
    return { field, doc, binding };
  });
}

function exchange(a: Client, b: Client): void {
  // Both pages are written before anything is carried, or what was just changed in them would be
  // missing from the updates. Drawing waits until both documents have everything.
  for (const { binding } of [a, b]) binding.write();
  for (const [from, to] of [
    [a, b],
    [b, a],
  ])
    applyUpdate(to.doc, encodeStateAsUpdate(from.doc, encodeStateVector(to.doc)), remoteOrigin);
  for (const { binding } of [a, b]) binding.draw();
}

/** What others have done is in the note, but not yet in the page: somebody composes a word there. */
function hear(a: Client, b: Client): void {
  // Only the sender's page is written. The receiver's page is neither written nor drawn, so its
  // document runs ahead of it until a later step.
  b.binding.write();
  applyUpdate(a.doc, encodeStateAsUpdate(b.doc, encodeStateVector(a.doc)), remoteOrigin);
}

/**
 * Compares by character code: Latin letters, spaces and invisible fillers lie below the limit and
 * drop out.
 */
const lettersOf = (text: string | null) => [...(text ?? '')].filter(letter => letter > '\u3400');

/**
 * A repeated name is drawn more often: write has 3 chances in these 12, and 3 in 14 once undo and
 * redo are added.
 */
const acts = [
  'write',
  'write',
  'write',
  'delete',
  'split',
  'join',
  'bold',
  'list',
  'exchange',
  'exchange',
  'hear',
  'hear',
] as const;
/**
 * The two big numbers are cut down by remainder to what the page holds at that moment, so a step
 * fits whatever the steps before it have left.
 */
const step = fc.record({
  who: fc.nat(2),
  act: fc.constantFrom(...acts, 'undo', 'redo'),
  at: fc.nat(1000),
  offset: fc.nat(1000),
});

/** What the keys and commands make of the page, or the browser by itself. */
function change({ field }: Client, act: string, at: number, offset: number, letter: string): string[] {
  // Changes the DOM alone and leaves writing to the caller. It returns the letters it has deleted,
  // which is an empty list for every other act and for a delete that is passed over.
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const text = texts[at % texts.length];
  // With no text left the remainder is NaN and nothing is found.
  if (!text) return [];
  // One more than the length, so that the end counts as a place: in a text of 2 letters an offset
  // of 5 gives 5 % 3 = 2, behind the last one.
  const place = offset % (text.length + 1);
  const line = text.parentElement!.closest('div')!;
  if (act === 'write') text.insertData(place, letter);
  else if (act === 'delete') {
    const gone = lettersOf(text.data.slice(place, place + 2));
    // The last letter's line stays open for more.
    if (gone.length < lettersOf(line.textContent).length) {
      text.deleteData(place, 2);
      return gone;
    }
  } else if (act === 'split' && place > 0 && place < text.length) {
    // extractContents clones the elements that the range cuts through. Splitting 七八 in the middle
    // therefore leaves a bold span in both lines.
    const range = document.createRange();
    range.setStart(text, place);
    range.setEndAfter(line.lastChild!);
    const rest = line.cloneNode() as Element;
    rest.append(range.extractContents());
    line.after(rest);
  } else if (act === 'join' && line.nextElementSibling?.localName === 'div') {
    const next = line.nextElementSibling;
    line.append(...next.childNodes);
    next.remove();
  } else if (act === 'bold' && !text.parentElement!.closest('b')) {
    const bold = document.createElement('b');
    text.replaceWith(bold);
    bold.append(text);
  } else if (act === 'list' && line.parentElement === field) {
    // The new list takes the line's place first and the line then moves into it, so the same
    // element lives on instead of a copy.
    const list = document.createElement('ul');
    line.replaceWith(list);
    list.append(document.createElement('li'));
    list.firstElementChild!.append(line);
  }
  return [];
}

const run = (steps: { who: number; act: string; at: number; offset: number }[]) => {
  const clients = open();
  const written = lettersOf(fields[0].textContent);
  const deleted = new Set<string>();
  /** Each page's letters, after each step. */
  const orders: string[][] = [];
  for (const [i, { who, act, at, offset }] of steps.entries()) {
    const client = clients[who];
    // Adds 1 or 2 before the remainder, so nobody is paired with himself: for who 2 and at 3 it is
    // (2 + 1 + 1) % 3 = 1.
    const other = clients[(who + 1 + (at % 2)) % 3];
    if (act === 'exchange') exchange(client, other);
    else if (act === 'hear') hear(client, other);
    else if (act === 'undo' || act === 'redo') {
      // What is still only in the page goes into the document before the history steps, and the
      // result is drawn at once.
      client.binding.write();
      client.binding.history.step(act);
      client.binding.draw();
    } else {
      // Each step has a letter of its own, so a letter that is lost or doubled can be traced to
      // one write.
      const letter = String.fromCharCode(0xac00 + i);
      const before = client.field.textContent;
      for (const gone of change(client, act, at, offset, letter)) deleted.add(gone);
      // A write that found no text has put in nothing and must not be expected later.
      if (client.field.textContent !== before && act === 'write') written.push(letter);
      client.binding.write();
      client.binding.history.endStep();
      orders.push(lettersOf(client.field.textContent));
    }
  }
  // One round already takes every change to all three: 0 and 1 share theirs, 2 gets both, and 0
  // gets the rest from 2. The other rounds carry what pages write after drawing.
  for (let round = 0; round < 3; round++)
    for (const [a, b] of [
      [0, 1],
      [1, 2],
      [2, 0],
    ])
      exchange(clients[a], clients[b]);
  for (const { binding } of clients) binding.settle();
  const shown = clients.map(({ field }) => field.innerHTML);
  for (const { binding } of clients) binding.destroy();
  // Sorted, because only presence is compared here. Order is checked by means of orders.
  return { shown, orders, expected: written.filter(letter => !deleted.has(letter)).sort() };
};

test('whatever three people write, delete and reshape at once: all see the same, each letter once and in its place', {
  timeout: 300_000,
}, () => {
  // Undo and redo are left out, since they can bring back a deleted letter or take away a written
  // one, and the sum of written less deleted would no longer hold.
  const rows = fc.array(
    step.filter(({ act }) => act !== 'undo' && act !== 'redo'),
    { maxLength: 25, size: 'max' },
  );
  fc.assert(
    fc.property(rows, steps => {
      const { shown, orders, expected } = run(steps);
      expect(new Set(shown).size, shown.join('\n')).toBe(1);
      const letters = lettersOf(fields[0].textContent);
      expect([...letters].sort()).toEqual(expected);
      // Whatever comes between them, letters stay in the order in which somebody has seen them.
      for (const order of orders)
        expect(letters.filter(letter => order.includes(letter))).toEqual(
          order.filter(letter => letters.includes(letter)),
        );
    }),
    { numRuns: 25 },
  );
});

test('whatever three people write, undo and redo at once: all see the same', { timeout: 300_000 }, () => {
  fc.assert(
    fc.property(fc.array(step, { maxLength: 25, size: 'max' }), steps => {
      const { shown } = run(steps);
      expect(new Set(shown).size, shown.join('\n')).toBe(1);
      const letters = lettersOf(fields[0].textContent);
      // Which letters remain depends on the undos, so only doubling is ruled out.
      expect(letters).toHaveLength(new Set(letters).size);
    }),
    { numRuns: 15 },
  );
});

/**
 * Assigning a string to style works because the browser passes it on to cssText.
 */
const formats: (() => HTMLElement)[] = [
  () => document.createElement('b'),
  () => Object.assign(document.createElement('span'), { style: 'color: rgb(200, 0, 0);' }),
  () => Object.assign(document.createElement('a'), { href: 'https://a.example/' }),
];

/** Each letter with how it looks, and in what it stands. */
function looksOf(field: HTMLElement): string[] {
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  const found: string[] = [];
  while (walker.nextNode()) {
    const parent = walker.currentNode.parentElement!;
    // Computed values make a b element and a span with bold style count as equal, since others
    // need only see the same look.
    const { fontWeight, color } = getComputedStyle(parent);
    const link = parent.closest('a')?.getAttribute('href');
    // contains() also holds for the element itself, so this is the depth: 1 for 一 in a plain line,
    // 3 for 九 in a list, its item and its line.
    const lists = [...field.querySelectorAll('ul, li, div')].filter(each => each.contains(parent)).length;
    for (const letter of lettersOf(walker.currentNode.nodeValue))
      found.push([letter, fontWeight, color, link, lists].join(' '));
  }
  return found;
}

test('what one writes and formats, in whatever order, others see as it looks there', {
  timeout: 300_000,
}, () => {
  const own = fc.record({
    act: fc.constantFrom('write', 'write', 'delete', 'split', 'join', 'list', 'format', 'format', 'exchange'),
    at: fc.nat(1000),
    offset: fc.nat(1000),
  });
  fc.assert(
    fc.property(fc.array(own, { minLength: 5, maxLength: 20, size: 'max' }), steps => {
      const clients = open();
      const [writer, reader] = clients;
      // The added exchange makes every run end with a comparison.
      for (const [i, { act, at, offset }] of [...steps, { act: 'exchange', at: 0, offset: 0 }].entries()) {
        if (act === 'exchange') {
          // Taken before the exchange: the reader must come to look like this, and the writer's
          // own page must not be altered by it.
          const wanted = looksOf(writer.field);
          exchange(writer, reader);
          expect(looksOf(reader.field)).toEqual(wanted);
          expect(looksOf(writer.field)).toEqual(wanted);
        } else if (act === 'format') {
          // Only text directly in a line is taken, so a format is not put inside another one.
          const texts = [...writer.field.querySelectorAll('div')].flatMap(line =>
            [...line.childNodes].filter(node => node instanceof Text && node.length > 1),
          ) as Text[];
          const text = texts[at % texts.length];
          if (!text) continue;
          // Cuts out a piece that has at least one letter. For 一二三四 with offset 5 and at 4, 5 % 4
          // = 1 leaves 二三四, then 1 + 4 % 2 = 1 leaves 二, and 5 % 3 = 2 picks the link.
          const part = text.splitText(offset % text.length);
          if (part.length > 1) part.splitText(1 + (at % (part.length - 1)));
          const format = formats[offset % formats.length]();
          part.replaceWith(format);
          format.append(part);
        } else change(writer, act, at, offset, String.fromCharCode(0xac00 + i));
        writer.binding.write();
      }
      for (const { binding } of clients) binding.destroy();
    }),
    { numRuns: 25 },
  );
});

test('a letter stands where it was written, whatever another has done there that the page doesn’t show yet', () => {
  const wrong: string[] = [];
  const textIn = ({ field }: Client, index: number) => {
    const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
    for (let i = 0; i <= index; i++) walker.nextNode();
    return walker.currentNode as Text;
  };
  /** `over`: so many letters give way to the new one. */
  const write = (index: number, at: number, over: number, others: (text: Text) => void) => {
    // The writer's letter is only in the page when hear brings the other's change into the
    // document beneath it. The following exchange then has to write a page that is older than its
    // document.
    const clients = open();
    const [writer, other] = clients;
    const before = lettersOf(writer.field.textContent);
    textIn(writer, index).replaceData(at, over, '字');
    const own = lettersOf(writer.field.textContent);
    others(textIn(other, index));
    const theirs = lettersOf(other.field.textContent);
    hear(writer, other);
    exchange(writer, other);
    // The new letter stays whatever happens, an old one only if neither has removed it. With 二
    // written over by 字 and 三四 deleted by the other, 一字 remains of the first line.
    const kept = own.filter(letter => !before.includes(letter) || theirs.includes(letter));
    if (theirs.includes('新')) kept.splice(kept.indexOf('字'), 0, '新');
    for (const { field } of [writer, other]) {
      const letters = lettersOf(field.textContent).join('');
      if (letters !== kept.join('')) wrong.push(`${own.join('')} and ${theirs.join('')}: ${letters}`);
    }
    for (const { binding } of clients) binding.destroy();
  };
  // The numbers are the lengths of the first three texts: 一二三四, 五六 and 七八. Every place, with and
  // without a letter written over, meets every deletion in the same text: 90 + 15 + 15 = 120
  // cases.
  for (const [index, length] of [4, 2, 2].entries())
    for (let at = 0; at <= length; at++)
      for (let over = 0; over <= Math.min(1, length - at); over++)
        for (let from = 0; from < length; from++)
          for (let to = from + 1; to <= length; to++)
            write(index, at, over, text => text.deleteData(from, to - from));
  // The other puts a whole line before the one at whose start the letter is written, so 新 is
  // expected right before 字.
  write(1, 0, 0, text => {
    const line = document.createElement('div');
    line.textContent = '新';
    text.parentElement!.before(line);
  });
  expect(wrong).toEqual([]);
});

test('a date moves with the words that are written over it, though a save comes in between', () => {
  const clients = open(
    '<div><span data-date="2026-03-05 15:00" style="--vq-timestamp: 1772722800000;">2026-03-05 15:00</span></div>',
  );
  const [{ field, binding }] = clients;
  // The first words are a time that is only half written, and settling stands for the save at that
  // moment. The stamp must still follow afterwards: 15:00 to 16:30 is 90 minutes, or 5400000 more.
  for (const words of ['2026-03-05 16:3', '2026-03-05 16:30']) {
    field.querySelector('span')!.firstChild!.nodeValue = words;
    binding.write();
    binding.settle();
  }
  expect(field.innerHTML).toContain('--vq-timestamp: 1772728200000;');
  for (const each of clients) each.binding.destroy();
});

const linesIn = ({ field }: Client) => [...field.querySelectorAll('div')].map(line => line.textContent);

/** Until what each page makes of the other's changes has come, too. */
function settle(a: Client, b: Client): string[][] {
  for (let round = 0; round < 3; round++) exchange(a, b);
  // Read before the bindings are destroyed, and for these two only. A third client takes no part.
  const shown = [a, b].map(linesIn) as string[][];
  for (const { binding } of [a, b]) binding.destroy();
  return shown;
}

test.each([
  [0, 1],
  [1, 0],
])(
  'what one writes at a line’s start stays there when another puts a line before that: %i, %i',
  (one, two) => {
    // Both rows do the same with the roles swapped, because the client numbers 1 and 2 decide ties
    // in Yjs and the result must not hang on who has the lower one.
    const clients = open();
    const [writer, other] = [clients[one], clients[two]];
    writer.field.children[1].firstChild!.before('字');
    const line = document.createElement('div');
    line.textContent = '新';
    other.field.children[1].before(line);
    const expected = ['一二三四', '新', '字五六七八', '九十', '甲乙', '丙丁'];
    expect(settle(writer, other)).toEqual([expected, expected]);
  },
);

test('a line that comes back is whole, with what another has written within it meanwhile', () => {
  const [a, b] = open();
  a.field.firstElementChild!.remove();
  // Goes into the line that the other has just removed, before either knows of it. The removal
  // wins at first, and the letter must come back with the line.
  (b.field.firstElementChild!.firstChild as Text).insertData(2, '字');
  for (let round = 0; round < 2; round++) exchange(a, b);
  a.binding.history.step('undo');
  const expected = ['一二字三四', '五六七八', '九十', '甲乙', '丙丁'];
  expect(settle(a, b)).toEqual([expected, expected]);
});

test('lines that were joined are joined again by a redo', () => {
  const [a, b] = open();
  change(a, 'join', 0, 0, '');
  exchange(a, b);
  // Neither step is drawn here. The exchanges in settle write the page first and draw it
  // afterwards.
  for (const direction of ['undo', 'redo'] as const) a.binding.history.step(direction);
  const expected = ['一二三四五六七八', '九十', '甲乙', '丙丁'];
  expect(settle(a, b)).toEqual([expected, expected]);
});
