/*
 * Checks that pages which change one shared note at the same time end up with the same content,
 * and that nobody's text vanishes or appears twice. The first test lets random edits run against a
 * simulated service: a page's updates go from its outbox into the service document, which puts
 * them into the inboxes of the others. Lines lag, drop updates and reconnect, and once all queues
 * are empty each page is compared with one that opens the note late. The remaining tests play out
 * single conflicts between two pages, where both edit before they are synchronized and a fixed
 * shape is expected afterwards.
 */
import type { Node } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { addColumnAfter, addRowAfter, deleteRow, isInTable } from 'prosemirror-tables';
import { afterEach, expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { block, p, schema, shape } from '../../../base/testing/noteView';
import { AwarenessController } from '../../socket/AwarenessController';
import { AwarenessProtocol } from '../../socket/AwarenessProtocol';
import {
  type Client,
  closeAll,
  contentOf,
  inEitherOrder,
  openShared,
  started,
  synchronize,
} from '../../testing/testClients';

afterEach(closeAll);

/**
 * The same seed gives the same sequence, so the seed named in a fault is enough to draw the same
 * numbers again. The shift by zero keeps the state unsigned; the quotient is therefore at least 0
 * and below 1, and the result runs from 0 to count - 1.
 */
function randomFrom(seed: number) {
  let state = seed * 2654435761;
  return (count: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * count);
  };
}

/** Every letter is written once in a run, so that each can be counted. A date stands for one too. */
function lettersIn(doc: Node): string[] {
  const letters: string[] = [];
  // Spaces are left out since they are not unique, unlike the letters.
  doc.descendants(({ text = '', attrs }) => {
    letters.push(...text.replaceAll(' ', ''), ...(attrs.task ?? ''));
  });
  return letters;
}

const cell = (text: string) => block('td', p(text));
const item = (text: string) => block('li', p(text));

/**
 * An edit changes the transaction in place and its result is ignored. It may also leave the
 * transaction as it is where it doesn't fit the cursor's place.
 */
type Edit = (tr: Transaction, random: (count: number) => number, word: (length: number) => string) => unknown;

/**
 * Within a list or a table this is the whole list or table, not the line with the cursor. The
 * cursor has to be inside some block, as depth 1 doesn't exist otherwise.
 */
const outerBlock = ({ selection: { $from } }: Transaction) => ({
  from: $from.before(1),
  to: $from.after(1),
  node: $from.node(1),
});

const typing: Edit = (tr, random, word) => tr.insertText(`${word(2 + random(4))} `);

/**
 * Typing stands here under three names so that it is drawn three times as often as any other
 * entry.
 */
const edits: Record<string, Edit> = {
  typing,
  moreTyping: typing,
  yetMoreTyping: typing,
  date: (tr, _random, word) => tr.replaceSelectionWith(schema.nodes.date.create({ task: word(1) })),
  backspace(tr) {
    const { pos, parentOffset } = tr.selection.$from;
    // At offset 1 this takes one letter and at offset 0 none, so it stays within its block and
    // never joins two.
    tr.delete(pos - Math.min(parentOffset, 2), pos);
  },
  writeOver: (tr, _random, word) =>
    tr.insertText(word(2), tr.selection.$from.start(), tr.selection.$from.end()),
  emptyLine: tr => tr.delete(tr.selection.$from.start(), tr.selection.$from.end()),
  bold: tr => tr.addMark(tr.selection.$from.start(), tr.selection.from, schema.marks.bold.create()),
  enter(tr) {
    // In a list item both the paragraph and the item are split, which gives a new item; elsewhere
    // only the paragraph is.
    const { $from } = tr.selection;
    tr.split($from.pos, $from.depth > 1 && $from.node(-1).type.name === 'li' ? 2 : 1);
  },
  join(tr) {
    const { from, node } = outerBlock(tr);
    if (node.isTextblock && tr.doc.resolve(from).nodeBefore?.isTextblock) tr.join(from);
  },
  heading(tr) {
    const { from, node } = outerBlock(tr);
    if (node.isTextblock) tr.setNodeMarkup(from, schema.nodes[node.type.name === 'h' ? 'p' : 'h']);
  },
  list(tr) {
    const { from, to, node } = outerBlock(tr);
    // A line becomes a list of one item. A list changes between bullets and numbers, while a
    // table, whose first child is no list item, stays as it is.
    if (node.isTextblock)
      tr.replaceWith(from, to, block('ul', block('li', schema.nodes.p.create(null, node.content))));
    else if (node.firstChild!.type.name === 'li')
      tr.setNodeMarkup(from, schema.nodes[node.type.name === 'ul' ? 'ol' : 'ul']);
  },
  outOfList(tr) {
    const { $from } = tr.selection;
    // Depth 3 is a line directly in an item of an outermost list; lifting it to depth 0 puts it
    // among the top blocks.
    if ($from.depth === 3 && $from.node(2).type.name === 'li') tr.lift($from.blockRange()!, 0);
  },
  drag(tr, random) {
    const { from, to, node } = outerBlock(tr);
    if (tr.doc.childCount < 2) return;
    tr.delete(from, to);
    // The count is taken after the deletion: of five blocks four remain, and an index from 0 to 4
    // is drawn, where 4 is the end of the note.
    tr.insert(tr.doc.resolve(0).posAtIndex(random(tr.doc.childCount + 1)), node);
  },
  deleteLine(tr, random) {
    const { from, to, node } = outerBlock(tr);
    if (node.isTextblock && tr.doc.childCount > 4 && !random(3)) tr.delete(from, to);
  },
};

/**
 * Only these kinds may take away letters of others. Undo and redo are not among them, so undoing
 * one's own step must spare what others have written.
 */
const deletes = ['backspace', 'writeOver', 'emptyLine', 'deleteLine', 'deleteRow'];
const tableEdits = { addRowAfter, addColumnAfter, deleteRow };
const kinds = [...Object.keys(edits), ...Object.keys(tableEdits), 'undo', 'undo', 'redo'];

/** Pages write into one short note over lines that lag and break. Answers what went wrong. */
async function writeTogether(seed: number, pageCount: number, stepCount: number): Promise<string[]> {
  const random = randomFrom(seed);
  const authors = new Map<string, number>();
  // The letters of the first note belong to -1, which is no page, so every page has to treat them
  // as somebody else's.
  let writer = -1;
  const word = (length: number) =>
    Array.from({ length }, () => {
      // The number of letters so far picks the next one, so none is handed out twice: the first is
      // U+4E00, the second U+4E01.
      const letter = String.fromCharCode(0x4e00 + authors.size);
      authors.set(letter, writer);
      return letter;
    }).join('');
  const words = () => `${word(3)} ${word(4)} ${word(3)}`;
  const note = [
    p(words()),
    p(''),
    block('ul', item(words()), item(word(4)), item(word(4))),
    p(words()),
    block('table', block('tr', cell(word(3)), cell('')), block('tr', cell(''), cell(word(3)))),
  ];
  const pages = Array.from({ length: pageCount }, (_, i) =>
    openShared(i ? [] : note, [], ((i + seed) % pageCount) + 1),
  );
  await started();
  synchronize(...pages);
  // Without garbage collection the service keeps what deleted items held, and can still pass it on
  // to a page that reconnects.
  const service = new Doc({ gc: false });
  applyUpdate(service, encodeStateAsUpdate(pages[0].doc));
  const inboxes = pages.map((): Uint8Array[] => []);
  // The origin is the index of the sending page, which must not get its own update back. The
  // listener is added after the first state has been applied, so that this state isn't queued.
  service.on('update', (update, from) => {
    for (const [i, inbox] of inboxes.entries()) if (i !== from) inbox.push(update);
  });
  const send = (i: number, count: number) => {
    for (const update of pages[i].outbox.splice(0, count)) applyUpdate(service, update, i);
  };
  const receive = (i: number, count: number) => {
    for (const update of inboxes[i].splice(0, count)) applyUpdate(pages[i].doc, update, 'REMOTE');
  };
  const reconnect = (i: number) => {
    const { doc, outbox } = pages[i];
    // Whatever was under way is lost. The exchange of what each side lacks, by state vectors, has
    // to make up for it in both directions.
    inboxes[i].length = outbox.length = 0;
    applyUpdate(doc, encodeStateAsUpdate(service, encodeStateVector(doc)), 'REMOTE');
    applyUpdate(service, encodeStateAsUpdate(doc, encodeStateVector(service)), i);
  };

  const faults: string[] = [];
  const deleted = new Set<string>();
  for (let step = 0; step < stepCount; step++) {
    writer = random(pageCount);
    const { view }: Client = pages[writer];
    const kind = kinds[random(kinds.length)];
    if (!random(2) || !(view.state.selection instanceof TextSelection)) {
      const $pos = view.state.doc.resolve(random(view.state.doc.content.size));
      view.dispatch(view.state.tr.setSelection(Selection.near($pos)));
    }
    const before = lettersIn(view.state.doc);
    // Read after the selection may have been moved, since a transaction has to start from the
    // view's current state.
    const { state } = view;
    const dispatch = (tr: Transaction) => view.dispatch(asUndoStep(tr));
    if (kind === 'undo' || kind === 'redo') pluginKeys.yUndo.getState(state)!.undoManager[kind]();
    else if (kind in tableEdits)
      isInTable(state) && tableEdits[kind as keyof typeof tableEdits](state, dispatch);
    else if (state.selection.empty && state.selection.$from.parent.isTextblock) {
      const { tr } = state;
      edits[kind](tr, random, word);
      dispatch(tr);
    }
    // Throws if the edit has left a document that the schema doesn't allow.
    view.state.doc.check();
    const after = new Set(lettersIn(view.state.doc));
    for (const letter of before.filter(letter => !after.has(letter))) {
      // A page may lose its own letters by any kind of step, and also those that somebody has
      // deleted before, which an undo may have brought back.
      if (!deletes.includes(kind) && authors.get(letter) !== writer && !deleted.has(letter))
        faults.push(`${kind} in step ${step} took ${letter}`);
      // Noted after a fault as well, so that the same letter isn't reported again as lost at the
      // end.
      deleted.add(letter);
    }
    for (let moves = random(4); moves > 0; moves--) {
      // Of twelve numbers, 0 reconnects and 1 drops an update; the other ten are five sends and
      // five receipts, of one to four updates each.
      const [i, what] = [random(pageCount), random(12)];
      if (what === 0) reconnect(i);
      // What follows a lost frame overtakes it.
      else if (what === 1) [pages[i].outbox, inboxes[i]][random(2)].shift();
      else (what % 2 ? send : receive)(i, 1 + random(4));
    }
  }
  // Twice, because a page that reconnects early in the first round can't get what later ones have
  // yet to hand in.
  for (const i of [...pages.keys(), ...pages.keys()]) reconnect(i);
  // Pages may answer what they receive with changes of their own, so the queues are emptied until
  // nothing new comes. Pages that keep answering each other would never finish, hence the limit.
  for (let round = 0; pages.some(({ outbox }, i) => outbox.length || inboxes[i].length); round++) {
    if (round > 20) return ['the pages never come to rest'];
    for (const i of pages.keys()) send(i, Number.POSITIVE_INFINITY);
    for (const i of pages.keys()) receive(i, Number.POSITIVE_INFINITY);
  }

  const late = openShared();
  await started();
  applyUpdate(late.doc, encodeStateAsUpdate(service), 'REMOTE');
  if (!pages.every(page => deepEqual(contentOf(page), contentOf(late)))) faults.push('the pages differ');
  const letters = lettersIn(late.view.state.doc);
  const lost = [...authors.keys()].filter(letter => !deleted.has(letter) && !letters.includes(letter));
  // Every copy after the first is listed, as indexOf finds the first one.
  const doubled = letters.filter((letter, i) => letters.indexOf(letter) !== i);
  if (lost.length) faults.push(`lost ${lost.join('')}`);
  if (doubled.length) faults.push(`doubled ${doubled.join('')} in ${shape(late.view)}`);
  closeAll();
  return faults.map(fault => `seed ${seed}: ${fault}`);
}

// Pages, steps and seeds: both rows come to 1200 steps, once with few pages and short runs, once
// with many pages and long ones.
test.each([
  [2, 30, 40],
  [5, 80, 15],
])(
  '%i pages that type, reshape and undo at once lose and double no letter',
  async (pageCount, stepCount, runs) => {
    // Catches errors that are only logged, and so wouldn't make the test fail by themselves.
    const errors = vi.spyOn(console, 'error');
    const faults: string[] = [];
    for (let seed = 1; seed <= runs; seed++)
      faults.push(...(await writeTogether(seed, pageCount, stepCount)));
    expect(faults).toEqual([]);
    expect(errors).not.toHaveBeenCalled();
  },
  300_000,
);

test.each([0, 1])(
  'a list item that one makes a heading is one, though another takes it out of its list: %d',
  async who => {
    const clients = [openShared([block('ul', item('one')), p('end')]), openShared()];
    await started();
    synchronize(clients[0], clients[1]);
    // Both replace the whole list before hearing of each other. With 0 the first client makes the
    // paragraph and the second the heading; with 1 it is the other way round.
    for (const [i, name] of (['p', 'h'] as const).entries()) {
      const { view } = clients[(who + i) % 2];
      const { content } = view.state.doc.child(0).firstChild!.firstChild!;
      const line = schema.nodes[name].create(null, content);
      view.dispatch(asUndoStep(view.state.tr.replaceWith(0, view.state.doc.child(0).nodeSize, line)));
    }
    synchronize(clients[0], clients[1]);
    for (const { view } of clients) expect(shape(view).replaceAll('|', '')).toBe('h(one) p(end)');
  },
);

test('who has just begun a list item writes on in it, though another makes a numbered list of the list', async () => {
  for await (const [a, b] of inEitherOrder(block('ul', item('one'), item('two')), p('end'))) {
    const { tr } = b.view.state;
    // Position 13 is the end of "two". Splitting paragraph and item there adds four tokens, so 17
    // is inside the new, empty item.
    tr.split(13, 2);
    b.view.dispatch(asUndoStep(tr.setSelection(TextSelection.create(tr.doc, 17))));
    a.view.dispatch(asUndoStep(a.view.state.tr.setNodeMarkup(0, schema.nodes.ol)));
    synchronize(a, b);
    // Without a position the text goes to the cursor, which must still be in the new item after
    // the other's change has arrived.
    b.view.dispatch(b.view.state.tr.insertText('new'));
    synchronize(a, b);
    expect(shape(b.view)).toBe('ol(li(p(one)) li(p(two)) li(p(new|))) p(end)');
    expect(contentOf(a)).toEqual(contentOf(b));
  }
});

test.each([
  ['above', 0],
  ['below', 5],
])('who takes back a heading finds it where it was, though another has written %s it', async (_side, pos) => {
  // The other's line reaches the first page either before the undo or only after it.
  for (const isHeard of [true, false])
    for await (const [a, b] of inEitherOrder(p('one'), p('end'))) {
      a.view.dispatch(asUndoStep(a.view.state.tr.setNodeMarkup(0, schema.nodes.h)));
      synchronize(a, b);
      b.view.dispatch(b.view.state.tr.insert(pos, p('new')));
      if (isHeard) synchronize(a, b);
      pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
      synchronize(a, b);
      for (const { view } of [a, b])
        expect(shape(view).replace('|', '')).toBe(pos ? 'p(one) p(new) p(end)' : 'p(new) p(one) p(end)');
    }
});

test.each([
  ['above', 5, true],
  ['above', 5, false],
  ['below', 10, true],
  ['below', 10, false],
])(
  'what one adds %s a line stays there, though another makes a heading of that meanwhile: %i, connected %s',
  async (_side, pos, isConnected) => {
    for await (const [a, b] of inEitherOrder(p('one'), p('two'), p('end'))) {
      const awareness = new AwarenessProtocol(a.doc, false);
      const room = awareness.awarenessController;
      // Who has opened the note before, and left, has no say.
      const left = [3, 4].map(id => ({ id, clock: 1, state: {} }));
      room.receive([{ id: b.doc.clientID, clock: 1, state: {} }, ...left]);
      // The higher clock makes the null state replace the earlier one, which leaves only the other
      // client present.
      room.receive(left.map(({ id }) => ({ id, clock: 2, state: null })));
      if (!isConnected) awareness.onClose();
      a.view.dispatch(asUndoStep(a.view.state.tr.setNodeMarkup(5, schema.nodes.h)));
      b.view.dispatch(b.view.state.tr.insert(pos, p('new')));
      synchronize(a, b);
      const expected = pos === 5 ? 'p(one) p(new) h(two) p(end)' : 'p(one) h(two) p(new) p(end)';
      for (const { view } of [a, b]) expect(shape(view).replace('|', '')).toBe(expected);
      awareness.destroy();
    }
    AwarenessController.clearInstance();
  },
);
