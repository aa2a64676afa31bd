/*
 * Lets several writers edit one shared note and checks that all end with the same text, whatever
 * crosses on the way. `dravoRooms` supplies the service and the writers; a step is written as an
 * `Act`, which can be handed to whichever writer shall do it. Steps run live, or offline through
 * `crossing`, and `settled` then gives the common lines, with `li:` and `td:` before items and
 * cells and signs such as `*` and `/` for bold and italic. Where lines say too little, the saved
 * markup or the service's own Yjs document is compared.
 */
import { expect, test } from 'vitest';
import * as Y from 'yjs';
import { composeWord } from '../browser.ts';
import { dravoRooms, patiently, settled, type Writer } from './dravoRooms.ts';
import { lines } from './dravoShellPage.ts';

const { rooms, expired, create, open, join, share, url } = dravoRooms();
// A page opened with this token gets no contact until it is handed another one, which is how tests
// below bring about writing before the first contact.
expired.add('OLD');

/**
 * Each inner array is a row and each string a cell. An empty string gives a cell with one empty
 * line, which `settled` shows as 'td:'.
 */
const table = (...rows: string[][]) =>
  `<table>${rows.map(row => `<tr>${row.map(cell => `<td>${lines(cell)}</td>`).join('')}</tr>`).join('')}</table>`;
const items = (...texts: string[]) => `<ul>${texts.map(text => `<li>${lines(text)}</li>`).join('')}</ul>`;

/**
 * What an act resolves to is ignored, so a failure has to show as a rejection.
 */
type Act = (writer: Writer) => Promise<unknown>;

const types =
  (word: string, text: string): Act =>
  writer =>
    writer.typeAfter(word, text);
/**
 * The word is selected once and the commands follow on whatever the one before has left selected:
 * runs('twice', 'delete', 'undo') deletes the word and brings it back. A command that does not
 * answer true fails the test under its own name.
 */
const runs =
  (word: string, ...commands: string[]): Act =>
  async writer => {
    await writer.select(word);
    for (const command of commands) expect(await writer.host.exec(command), command).toBe(true);
  };

/**
 * Typed over the selection with keys, so the page has to handle the replacing itself, as it does
 * for a person.
 */
const replaces =
  (word: string, text: string): Act =>
  async writer => {
    await writer.select(word);
    await writer.page.keyboard.type(text);
  };
/**
 * Joins two lines only if the word begins its line; elsewhere the key would delete the letter
 * before it.
 */
const joins =
  (word: string): Act =>
  async writer => {
    await writer.select(word, 'before');
    await writer.page.keyboard.press('Backspace');
  };
/**
 * The comment command opens the box, and Control+Enter sends it. The text names the word, as in
 * 'on two'.
 */
const comments =
  (word: string): Act =>
  async writer => {
    await runs(word, 'comment')(writer);
    await writer.page.getByPlaceholder('Add a comment...').fill(`on ${word}`);
    await writer.page.keyboard.press('Control+Enter');
  };
/** Of a word, or of what is selected. */
const placeOf = async (writer: Writer, word?: string) => {
  if (word) await writer.select(word);
  // A DOMRect does not come through `evaluate` as plain data, so it is turned into an object
  // inside the page.
  return writer.page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().toJSON());
};
const dragsWord =
  (word: string, behind: string): Act =>
  async writer => {
    const { mouse } = writer.page;
    // The target is measured first because measuring selects. The dragged word has to be the one
    // still selected when the button goes down, or the mouse would start a new selection instead
    // of a drag.
    const to = await placeOf(writer, behind);
    const from = await placeOf(writer, word);
    await mouse.move(from.x + from.width / 2, from.y + from.height / 2);
    await mouse.down();
    // One pixel inside the right edge, so the drop falls behind the last letter of the word. The
    // steps give the page several moves to follow before the button is let go.
    await mouse.move(to.right - 1, to.y + to.height / 2, { steps: 4 });
    await mouse.up();
  };

/** Each does its part before it hears of the other's. */
async function crossing(writers: Writer[], ...acts: Act[]): Promise<string[]> {
  // All are offline before the first act starts, so none can build on another's change. The acts
  // then run one by one, act i by writer i, which means there may not be more acts than writers.
  // What crosses is the merging, not the typing.
  await Promise.all(writers.map(writer => writer.cut()));
  for (const [i, act] of acts.entries()) await act(writers[i]);
  await Promise.all(writers.map(writer => writer.reconnect()));
  return settled(writers);
}

/** Down to the markup: hosts compare their copies. */
async function areCopiesEqual(writers: Writer[]): Promise<void> {
  // Stricter than comparing lines: two copies can show the same text and still differ in elements,
  // styles or their order.
  const [first, ...others] = await Promise.all(writers.map(({ host }) => host.saved()));
  for (const other of others) expect(other).toBe(first);
}

test('changes that cross both hold', { timeout: 180_000 }, async () => {
  // A row holds the starting content, what the first and the second writer do to it, and the lines
  // both must end with. The positions matter, as the acts are picked by index 1 and 2 below.
  const cases: [content: string, first: Act, second: Act, result: string[]][] = [
    [lines('one'), runs('one', 'insertunorderedlist'), types('one', ' BBB'), ['li:one BBB']],
    [lines('two'), runs('two', 'insertunorderedlist'), runs('two', 'insertorderedlist'), ['li:two']],
    [
      items('ay', 'bee', 'cee'),
      runs('bee', 'insertunorderedlist'),
      types('cee', ' BBB'),
      ['li:ay', 'bee', 'li:cee BBB'],
    ],
    [
      `<ul><li>${lines('ay')}</li><li>${lines('bee')}</li><ul><li>${lines('sub')}</li></ul></ul>`,
      async writer => {
        // One indents the item while the other takes it out of the list. It has to end as one
        // item, neither doubled nor lost.
        await writer.select('bee');
        await writer.page.keyboard.press('Tab');
      },
      runs('bee', 'insertunorderedlist'),
      ['li:ay', 'li:bee', 'li:sub'],
    ],
    [lines('left right'), types('left', '\n'), types('right', ' BBB'), ['left', 'right BBB']],
    [lines('word'), runs('word', 'bold'), runs('word', 'italic'), ['*/word']],
    // The new words begin with a letter of the old ones.
    [
      lines('an omega', 'a delta'),
      async writer => {
        // Both writers replace one word and write behind the other, in mirrored roles. So the
        // result must hold whichever of the two changes the merge puts first.
        await replaces('omega', 'area')(writer);
        await types('delta', ' AAA')(writer);
      },
      async writer => {
        await types('omega', ' BBB')(writer);
        await replaces('delta', 'area')(writer);
      },
      ['an area BBB', 'a area AAA'],
    ],
    [
      lines('<b>bold text</b>', 'plain'),
      runs('bold text', 'bold'),
      types('bold', '\n'),
      ['bold', 'text', 'plain'],
    ],
    [lines('doomed'), runs('doomed', 'delete'), types('doomed', ' BBB'), ['BBB']],
    [
      items('ay', 'removed', 'cee'),
      async writer => {
        // The first Delete removes the word, the second the item that is now empty. What the other
        // wrote in it must still stand as an item of its own, 'li:BBB', and not slip into a
        // neighbour.
        await writer.select('removed');
        for (const key of ['Delete', 'Delete']) await writer.page.keyboard.press(key);
      },
      types('removed', ' BBB'),
      ['li:ay', 'li:BBB', 'li:cee'],
    ],
    [
      items('item') + lines('joined'),
      async writer => {
        // Both join the same line to the item above. The text may stand there only once, with '
        // more' still behind it.
        await types('joined', ' more')(writer);
        await joins('joined')(writer);
      },
      joins('joined'),
      ['li:itemjoined more'],
    ],
    [lines('twice'), runs('twice', 'delete', 'undo'), runs('twice', 'delete', 'undo'), ['twice']],
    [
      lines('code') + table(['cell', 'next']),
      async writer => {
        // Changing the block before the table must not disturb the cells, in which both write at
        // the same time.
        await runs('code', 'codeblock')(writer);
        await types('cell', ' AAA')(writer);
      },
      types('next', ' BBB'),
      ['code', 'td:cell AAA', 'td:next BBB'],
    ],
  ];
  // All cases live in one note, each followed by a line with '-'. That line keeps a case from
  // joining or selecting into the next one, and shows in the result where a case ends.
  const { writers } = await share(cases.map(([content]) => content + lines('-')).join(''));
  const result = await crossing(
    writers,
    ...[1, 2].map(side => async (writer: Writer) => {
      // A writer does its part of all the cases before anybody reconnects, so they cross in one
      // merge, and each has to hold next to the others.
      for (const each of cases) await (each[side] as Act)(writer);
    }),
  );
  // The expected lines are strung together with the '-' of each case: the first gives 'li:one
  // BBB', '-', and the next goes on with 'li:two', '-'.
  expect(result).toEqual(cases.flatMap(([, , , expected]) => [...expected, '-']));
  await areCopiesEqual(writers);
});

test('what two write in what a third deletes or drags stays where it belongs, also once that is undone', {
  timeout: 120_000,
}, async () => {
  const { writers } = await share(
    lines('doomed', 'a dragged word', 'target') + table(['aa', 'bb'], ['cc', 'dd']) + lines('end'),
    3,
  );
  const result = await crossing(
    writers,
    async writer => {
      // Two keys again: one for the word and one for its line, so the other two write in a line
      // that is gone altogether.
      await writer.select('doomed');
      for (const key of ['Delete', 'Delete']) await writer.page.keyboard.press(key);
      await dragsWord('dragged', 'target')(writer);
      // The table goes with text of the others in two of its cells. These texts must stay as plain
      // lines, 'BBB' and 'CCC', in the place of the table.
      await runs('aa', 'deletetable')(writer);
    },
    async writer => {
      // 'drag' is only the beginning of the word that is dragged, so this text lies inside it and
      // has to travel along: 'targetdragBBBged'.
      for (const word of ['doomed', 'drag', 'bb']) await types(word, 'BBB')(writer);
    },
    async writer => {
      for (const word of ['doomed', 'cc']) await types(word, 'CCC')(writer);
    },
  );
  // The last five lines are fixed. What comes before them is from the deleted first line, where
  // two writers wrote, and may be one line or two.
  const [start, rest] = [result.slice(0, -5), result.slice(-5)];
  // Each has a line of their own, or both share one: that depends on who is heard first.
  expect(start.join('').match(/.{3}/g)?.sort()).toEqual(['BBB', 'CCC']);
  expect(rest).toEqual(['a word', 'targetdragBBBged', 'BBB', 'CCC', 'end']);
  // One undo brings back the table alone, the last thing this writer did. The others' texts return
  // from their plain lines into their cells, as in 'td:bbBBB'.
  await writers[0].host.exec('undo');
  expect((await settled(writers)).slice(-5)).toEqual(['td:aa', 'td:bbBBB', 'td:ccCCC', 'td:dd', 'end']);
  await areCopiesEqual(writers);
});

test('a box before the words of a line reaches one whose caret rests there', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('top', 'one two', 'end'));
  const [a, b] = writers;
  // The caret of B waits behind 'two' while A puts a box at the start of the same line. If
  // redrawing the line moved that caret, ' three' would land elsewhere.
  await b.select('two', 'after');
  await a.select('one');
  await a.host.exec('inserttodo');
  await settled(writers);
  await b.page.keyboard.type(' three');
  expect(await settled(writers)).toEqual(['top', 'one two three', 'end']);
  for (const { host } of writers) expect(await host.saved()).toContain('<vq-todo checked="false" />one two');
});

test('two people put one box before a line, and an undo passes over what others have left nothing of', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one', 'doomed', 'end'));
  const [a, b] = writers;
  // Both writers run this, so the same box comes twice to the same line.
  const box = async (writer: Writer) => {
    await writer.select('one');
    await writer.host.exec('inserttodo');
  };
  await crossing(
    writers,
    async writer => {
      await box(writer);
      await writer.select('doomed');
      for (const key of ['Delete', 'Delete']) await writer.page.keyboard.press(key);
    },
    async writer => {
      await box(writer);
      await types('doomed', ' BBB')(writer);
    },
  );
  // Two boxes put there independently have to become one, in both copies.
  for (const { host } of writers) expect((await host.saved())?.match(/<vq-todo/g)).toHaveLength(1);
  // A deleted the word and then its line, but B's text kept that line. A single undo must
  // therefore bring 'doomed' back, and not be spent on a step that no longer shows.
  await a.host.exec('undo');
  expect(await settled(writers)).toEqual(['one', 'doomed BBB', 'end']);
  await b.typeAfter('one', '!');
  expect(await settled(writers)).toEqual(['one!', 'doomed BBB', 'end']);
});

test('all see the same rules, though another has joined the lines between which one was put, and undoes that', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one', 'two'));
  // Puts a rule between the two lines while the other writer joins them, so the place of the rule
  // is gone by the time the changes meet.
  const rules: Act = async writer => {
    await writer.select('one', 'after');
    await writer.host.exec('inserthorizontalrule');
  };
  // Two rounds, so that each of the two is once the first to undo. The second round relies on the
  // first having restored both lines.
  for (const order of [writers, [...writers].reverse()]) {
    await crossing(writers, rules, joins('two'));
    for (const { host } of order) {
      // The copies are compared after each single undo, not only at the end: the state in between,
      // with one change taken back and the other still there, has to be the same for both as well.
      await host.exec('undo');
      await settled(writers);
      await areCopiesEqual(writers);
    }
    expect(await settled(writers)).toEqual(['one', 'two']);
  }
});

test('who takes back a word has the old one whole, though another has deleted the new one and brought it back', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one two three', 'end'));
  const [a, b] = writers;
  await replaces('three', 'XYZ')(a);
  await settled(writers);
  // Deleting and undoing puts 'XYZ' back by the hand of B. The undo of A must still take it for
  // the word A wrote, or the line would hold both 'XYZ' and 'three'.
  await runs('XYZ', 'delete', 'undo')(b);
  expect(await settled(writers)).toEqual(['one two XYZ', 'end']);
  await a.host.exec('undo');
  expect(await settled(writers)).toEqual(['one two three', 'end']);
});

test('who takes back a word has the old one whole, though others have written behind the new one or over it', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one three two', 'four five'));
  const [a, b] = writers;
  // Letters that were written amid the word later stay in their places, too.
  await types('four f', '-')(b);
  await settled(writers);
  // First, B writes behind the new word, and the undo gives 'three more'. Then B writes ' new'
  // over the new word itself: the old 'f-ive' comes back and the text of B stays behind it. In
  // both rounds the undo belongs to A.
  for (const [old, act] of [
    ['three', types('XYZ', ' more')],
    ['f-ive', replaces('XYZ', ' new')],
  ] as const) {
    await replaces(old, 'XYZ')(a);
    await settled(writers);
    await act(b);
    await settled(writers);
    await a.host.exec('undo');
  }
  expect(await settled(writers)).toEqual(['one three more two', 'four f-ive new']);
});

test('a word that was written over comes back as it was, whatever else was done to it and is taken back, too', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('three', 'end'));
  const [a, b] = writers;
  // Markup, not lines, so that a leftover format shows up too. Each case has to return to it,
  // which also makes it the starting point of the next case.
  const start = await a.host.saved();
  // Does not check the answer, unlike `runs`.
  const undo: Act = async ({ host }) => void (await host.exec('undo'));
  // Each case lists who does what, in order. After 'h' is deleted the word reads 'tree', which is
  // why that is what gets replaced. The cases differ in who undoes first: in the first, B brings
  // back the 'h' while the word around it is still written over.
  const steps: [Writer, Act][][] = [
    [
      [b, runs('h', 'delete')],
      [a, replaces('tree', 'XYZ')],
      [b, undo],
      [a, undo],
    ],
    [
      [b, runs('h', 'delete')],
      [a, replaces('tree', 'XYZ')],
      [b, types('XYZ', '!')],
      [a, undo],
      [b, undo],
      [b, undo],
    ],
    [
      [a, runs('three', 'bold')],
      [a, replaces('three', 'XYZ')],
      [b, types('XYZ', '!')],
      [a, undo],
      [a, undo],
      [b, undo],
    ],
  ];
  for (const [i, each] of steps.entries()) {
    for (const [writer, act] of each) {
      await act(writer);
      // Waiting after each act makes these steps follow one another. Here nothing crosses; what is
      // tried is the undo of one upon the later work of the other.
      await settled(writers);
    }
    expect(await a.host.saved(), `case ${i}`).toBe(start);
  }
});

test('no line is left over when writing over a new break and more lines is done again', {
  timeout: 60_000,
}, async () => {
  const start = ['one two', 'six', 'end'];
  const { writers } = await share(lines(...start));
  // The words are of whoever came first.
  for (const writer of writers) {
    const { page, host } = writer;
    await writer.typeAfter('one', '\n');
    // The break has made the lines 'one', ' two', 'six' and 'end'. From behind 'on', two lines
    // down are selected, into 'six', and 'Y' replaces all of that, with the fresh break in it.
    await writer.select('on', 'after');
    for (const key of ['Shift+ArrowDown', 'Shift+ArrowDown', 'Y']) await page.keyboard.press(key);
    const written = await settled(writers);
    // Only the number of lines is fixed: how much of 'six' is selected depends on where the caret
    // lands in it. What was written is kept, to be compared after the redo.
    expect(written).toHaveLength(2);
    // Two steps, the writing over and the break before it. Undo, redo and undo again must pass
    // through the same two states, and the last undo leaves the note ready for the other writer.
    for (const command of ['undo', 'undo']) await host.exec(command);
    expect(await settled(writers)).toEqual(start);
    for (const command of ['redo', 'redo']) await host.exec(command);
    expect(await settled(writers)).toEqual(written);
    for (const command of ['undo', 'undo']) await host.exec(command);
    expect(await settled(writers)).toEqual(start);
  }
});

test('who writes over a word behind which another parts the line takes that back whole', {
  timeout: 60_000,
}, async () => {
  const start = ['ay -', 'bee -'];
  const { writers } = await share(lines(...start));
  // Whose change comes first at one place differs from time to time: each does both.
  await crossing(
    writers,
    async writer => {
      await replaces('ay', 'XX')(writer);
      await types('bee', '\n')(writer);
    },
    async writer => {
      await types('ay', '\n')(writer);
      await replaces('bee', 'XX')(writer);
    },
  );
  expect(await settled(writers)).toEqual(['XX', '-', 'XX', '-']);
  // Undoes until the command no longer answers true, first for one writer and then for the other.
  // With the work of both taken back, the two lines have to be as they were at the start.
  for (const { host } of writers) while (await host.exec('undo'));
  expect(await settled(writers)).toEqual(start);
});

test('a box that two people tick at once stays, whoever takes that back', { timeout: 60_000 }, async () => {
  const { writers } = await share(`<div><vq-todo />one</div>`);
  // The click toggles. Two of them at once must neither cancel nor remove the box.
  const tick: Act = ({ page }) => page.locator('vq-note .vq-todo').click();
  for (const writer of writers) {
    await crossing(writers, tick, tick);
    await writer.host.exec('undo');
    await settled(writers);
    // Only the presence of the box before 'one' is asked for, not its state. The second round
    // starts from what the first has left.
    for (const { host } of writers) expect(await host.saved()).toMatch(/<vq-todo.*one/);
  }
});

test('who opens a shared note later has no old date in a smart table for one that was written over', async () => {
  // The cell holds its date twice, as text and as a value in its style, and the two must not come
  // to disagree.
  const cell = '<td style="--vq-cellValue:1767225600000;"><div>2026-01-01</div></td>';
  const { guid, writers } = await share(
    `<table style="--vq-type:smarttable;"><tbody><tr>${cell}</tr></tbody></table>${lines('end')}`,
    1,
  );
  // Typed behind '2026-01-0', this makes the text '2026-01-061', which no longer fits the stored
  // value.
  await writers[0].typeAfter('2026-01-0', '6');
  await settled(writers);
  // The newcomer brings only 'end' as its own copy, so the table it shows can come from the shared
  // note alone.
  const late = await join(guid, 1, lines('end'));
  // The lookahead rejects a cellValue anywhere behind the opening of the cell, while the text must
  // be the changed one.
  expect(await late.host.saved()).toMatch(/<td(?!.*cellValue).*2026-01-061/);
});

test('several people write in one task list, and no task is lost, in the note or by the host', {
  timeout: 120_000,
}, async () => {
  // The list is a picture in the markup, whose style names its tasks by id. Titles are not in
  // there; the host has to deliver them.
  const list = '<div><img src="x.png" style="-vq-tasks: a,b;" /></div>';
  const { writers } = await share(lines('one') + list + lines('end'), 2, { config: { tasks: true } });
  const [a, b] = writers;
  // Titles stand in text boxes laid out for the note, so they are read from their values and not
  // from the note's text.
  const titlesOf = ({ page }: Writer) =>
    page
      .locator('textarea[data-of-note]')
      .evaluateAll(boxes => boxes.map(box => (box as HTMLTextAreaElement).value));
  // Flattens what the page has told its host in all reports with this action. For 'update' and
  // 'create' the entries are tasks, for 'remove' they are bare ids.
  const told = async ({ host }: Writer, action: string) =>
    (await host.sent('task')).flatMap(each => (each.action === action ? (each.data as unknown[]) : []));
  const deliver = ({ host }: Writer, data: unknown) => host.exec('task', { action: 'update', data });
  /** A page tells its host a moment after each letter. */
  const passOn = async (from: Writer, to: Writer, title: string) => {
    const latest = async () => (await told(from, 'update')).slice(-1);
    await expect.poll(latest, patiently).toMatchObject([{ title }]);
    // Plays the two hosts: the newest task that one page reported is handed to the other page. It
    // is read again here, after the poll has seen the right title.
    await deliver(to, await latest());
  };
  // Enter at the end of a title opens a new task behind that row, and the typing goes into it.
  const addBehind = async ({ page }: Writer, row: number, title: string) => {
    await page.locator('textarea[data-of-note]').nth(row).click();
    for (const key of ['End', 'Enter']) await page.keyboard.press(key);
    await page.keyboard.type(title);
  };
  // Both pages must know the two tasks first, since the note itself only names the ids.
  for (const writer of writers)
    await deliver(
      writer,
      ['a', 'b'].map(id => ({ id, title: id, created: 1, updated: 1 })),
    );
  // A adds behind 'b' and B behind 'a', both offline, so the ids of the list are changed at two
  // places at once. The order must become a, by B, b, by A.
  await crossing(
    writers,
    writer => addBehind(writer, 1, 'by A'),
    writer => addBehind(writer, 0, 'by B'),
  );
  // Goes on typing with no new click: the caret has to be still in A's own title after the merge
  // has changed the list around it.
  await a.page.keyboard.type(' goes');
  await passOn(b, a, 'by B');
  await passOn(a, b, 'by A goes');
  await a.page.keyboard.type(' on');
  await passOn(a, b, 'by A goes on');
  const all = ['a', 'by B', 'b', 'by A goes on'];
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual(all);

  // Selects from behind the text of the first line up to the start of the last one. Delete then
  // takes the list and also joins 'one' and 'end' into one line.
  const deleteList = async ({ page }: Writer) => {
    await page.evaluate(() => {
      const field = document.querySelector<HTMLElement>('vq-note')!;
      field.focus({ preventScroll: true });
      getSelection()!.setBaseAndExtent(field.firstChild!, 1, field.lastChild!, 0);
    });
    await page.keyboard.press('Delete');
  };
  await deleteList(a);
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual([]);
  // Who was in a title goes on in the note.
  await b.page.keyboard.type(' here');
  for (const writer of writers) await expect.poll(() => writer.lines(), patiently).toEqual(['oneend here']);
  // Four ids, the two first tasks and the two added ones, though B wrote one of them. The page
  // that deletes the list reports all of them.
  await expect.poll(() => told(a, 'remove'), patiently).toHaveLength(4);
  await deliver(
    b,
    (await told(a, 'remove')).map(id => ({ id, removed: true })),
  );
  await a.host.exec('undo');
  // The last four, because the new task of A was reported as created long before the undo.
  const created = async () => (await told(a, 'create')).slice(-4);
  await expect.poll(created, patiently).toMatchObject(all.map(title => ({ title })));
  // Its host hears later of the tasks that are back.
  await settled(writers);
  await deliver(b, await created());
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual(all);
  // B only heard of the deletion. If its page reported a removal too, its host would drop tasks
  // that the undo has brought back.
  expect(await told(b, 'remove')).toEqual([]);

  await deleteList(a);
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual([]);
  await a.host.exec('undo');
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual(all);
  // Answers of the host that come too late, the removal first and then the creation. By now the
  // undo has brought the list back in the note, so 'removed' must not take the tasks away again.
  const gone = (await told(a, 'remove')).slice(-4).map(id => ({ id, removed: true }));
  for (const writer of writers) for (const late of [gone, await created()]) await deliver(writer, late);
  await settled(writers);
  for (const writer of writers) expect(await titlesOf(writer)).toEqual(all);

  // The list is deleted while a task is being added to it. The new one must survive, alone in its
  // list, and the four old ones must not return with it.
  await crossing(writers, deleteList, writer => addBehind(writer, 3, 'of its own'));
  await passOn(b, a, 'of its own');
  for (const writer of writers) await expect.poll(() => titlesOf(writer), patiently).toEqual(['of its own']);
  await settled(writers);
  await areCopiesEqual(writers);
});

test('who takes back a new task list, or the parting of one, leaves the tasks that others have added there', {
  timeout: 60_000,
}, async () => {
  const list = '<div><img src="x.png" style="-vq-tasks: a,b;" /></div>';
  const { writers } = await share(lines('one') + list + lines('two'), 2, { config: { tasks: true } });
  const [a, b] = writers;
  const data = ['a', 'b'].map(id => ({ id, title: id }));
  for (const { host } of writers) await host.exec('task', { action: 'update', data });
  // Reads the ids out of the style of each list in the markup: 'a,b;' becomes ['a', 'b'], one
  // array for each list.
  const listsOf = async ({ host }: Writer) =>
    Array.from((await host.saved())!.matchAll(/-vq-tasks: ([^;]*)/g), ([, ids]) => ids.split(','));
  const told = async ({ host }: Writer, action: string) =>
    (await host.sent('task')).flatMap(each => (each.action === action ? (each.data as any[]) : []));
  const press = async ({ page }: Writer, title: string, keys: string[]) => {
    await page.locator('textarea[data-of-note]').getByText(title).click();
    for (const key of ['End', ...keys]) await page.keyboard.press(key);
  };
  // The first Enter makes a new task behind 'a'. The second, in that still empty task, parts the
  // list there, and the empty task goes. Its id is the one called `passing` below.
  await press(a, 'a', ['Enter', 'Enter']);
  await a.select('two', 'after');
  // Makes a new list behind 'two', with one task, whose id is `own`.
  await a.host.exec('task', { action: 'init' });
  await settled(writers);
  const [{ id: passing }, { id: own }] = await told(a, 'create');
  // B finds the task by its title, so its page must get one first.
  await b.host.exec('task', { action: 'update', data: [{ id: own, title: 'own' }] });
  for (const title of ['b', 'own']) await press(b, title, ['Enter']);
  await settled(writers);
  const theirs = (await told(b, 'create')).map(({ id }) => id);
  // Before the undo there are three lists: 'a' alone, 'b' with a task of B, and A's new list with
  // another task of B.
  for (const writer of writers)
    expect(await listsOf(writer)).toEqual([['a'], ['b', theirs[0]], [own, theirs[1]]]);
  while (await a.host.exec('undo'));
  await settled(writers);
  // The parted list is whole again, and both tasks of B stay, each now in a list of its own. For
  // the new list this means that it remains, though the one who made it has taken it back.
  for (const writer of writers) expect(await listsOf(writer)).toEqual([['a', 'b'], [theirs[0]], [theirs[1]]]);
  // A reports as removed only the tasks it made itself. Sets are compared, so neither order nor
  // repeats matter.
  expect(new Set(await told(a, 'remove'))).toEqual(new Set([passing, own]));
});

test('a comment stays on its word, in code of the newer editor and while somebody drags the word', {
  timeout: 60_000,
}, async () => {
  // A code block as one div with a line break in its text, unlike the older form, where each line
  // of code is a div of its own. Its text has to come back with the break still in it.
  const newerCode = '<div style="--vq-codeblock: true;">let it = be;\nnext</div>';
  const { writers } = await share(newerCode + lines('one two three', 'four five'));
  const [a, b] = writers;
  const commented = ({ page }: Writer) => page.locator('vq-note vq-comment').allTextContents();
  await comments('it')(a);
  await settled(writers);
  await b.typeAfter('be', ' or not');
  // One drags the word away while the other comments on it. The comment has to move along, to
  // 'fourtwo five', and not stay at the old place.
  await crossing(writers, dragsWord('two', 'four'), comments('two'));
  for (const writer of writers) await expect.poll(() => commented(writer), patiently).toEqual(['it', 'two']);
  expect(await a.host.saved()).toContain('let it = be or not;\nnext');
  expect(await settled(writers)).toContain('fourtwo five');
});

test('a row and a column that cross make one table, which stays as it is', { timeout: 120_000 }, async () => {
  const { writers } = await share(lines('top') + table(['aa', 'bb'], ['cc', 'dd']) + lines('end'));
  const inCell =
    (word: string, command: string): Act =>
    async writer => {
      await writer.select(word, 'after');
      // The second argument says on which side of the caret's cell the row or column goes.
      expect(await writer.host.exec(command, 'after')).toBe(true);
    };
  // One adds a row and the other a column from the same cell. Two by two has to become three by
  // three, with a cell where the new row and the new column meet.
  await crossing(writers, inCell('bb', 'inserttablerow'), inCell('bb', 'inserttablecol'));
  await crossing(writers, types('aa', '1'), types('dd', '2'));
  await crossing(writers, types('cc', '3'), async ({ page }) => {
    // The third cell of the second row, where the row of one meets the column of the other.
    // Neither writer made that cell alone, so writing in it shows whether it is a real cell for
    // both.
    await page.locator('tr').nth(1).locator('td').nth(2).click();
    await page.keyboard.type('filler');
  });
  // Row by row: 'aa1', 'bb' and the new column's empty cell, then the new row with 'filler' at its
  // end, then 'cc3', 'dd2' and again an empty cell.
  const cells = ['aa1', 'bb', '', '', '', 'filler', 'cc3', 'dd2', ''].map(text => `td:${text}`);
  expect(await settled(writers)).toEqual(['top', ...cells, 'end']);
});

test('a new table or column stays whole when its maker takes it back while others write in it', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one two') + table(['aa', 'bb'], ['cc', 'dd']) + lines('end'));
  const [a, b] = writers;
  // The index counts the cells of the whole note. Settling first makes sure that B has the new
  // cells, and settling again that A has the text in them before A undoes.
  const fill = async (cell: number, text: string) => {
    await settled(writers);
    await b.page.locator('vq-note td').nth(cell).click();
    await b.page.keyboard.type(text);
    await settled(writers);
    await a.host.exec('undo');
  };
  await a.select('aa', 'after');
  await a.host.exec('inserttablecol', 'after');
  // Cell 1 is the new one between 'aa' and 'bb'. With text of B in it, the undo must leave the
  // whole column, the empty cell beside 'cc' included, or the rows would differ in length.
  await fill(1, 'BBB');
  const cells = ['aa', 'BBB', 'bb', 'cc', '', 'dd'].map(text => `td:${text}`);
  expect(await settled(writers)).toEqual(['one two', ...cells, 'end']);

  await a.select('one', 'after');
  // The caret is amid 'one two', so the new table parts that line. The undo may not join the line
  // again while the text of B stands in the table.
  await a.host.exec('inserttable', { rows: 1, columns: 2 });
  await fill(0, 'CCC');
  expect(await settled(writers)).toEqual(['one', 'td:CCC', 'td:', 'two', ...cells, 'end']);
});

test('selected rows stay the selected ones while the host saves and others add rows', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(
    lines('top') + table(['aa', 'bb'], ['cc', 'dd'], ['ee', 'ff']) + lines('end'),
  );
  const [a, b] = writers;
  // Read from the class that the page gives to selected cells.
  const selected = () => a.page.locator('td.selected').allTextContents();
  await a.typeAfter('cc', '1');
  // The row handles are clicked only after hovering the table. The second handle belongs to the
  // row of 'cc1'.
  await a.page.getByText('cc1').hover();
  await a.page.locator('.rows .handle').nth(1).click();
  await expect.poll(selected).toEqual(['cc1', 'dd']);
  await settled(writers);
  await a.host.saved();
  // Gives work that the save may have left for a timer the chance to run before the selection is
  // looked at.
  await a.host.settle();
  expect(await selected(), 'saved').toEqual(['cc1', 'dd']);
  await b.select('aa', 'after');
  await b.host.exec('inserttablerow', 'before');
  await b.typeAfter('ff', '2');
  // B typed this after adding the row, so when it is visible the new row has arrived as well.
  await a.page.getByText('ff2').waitFor();
  await a.host.settle();
  expect(await selected(), 'with a new row above').toEqual(['cc1', 'dd']);
  expect(await a.host.exec('deletetablerow')).toBe(true);
  // The row of 'cc1' and 'dd' is the one that went. Had the selection kept its index and not its
  // row, 'aa' and 'bb' would be missing here.
  const cells = ['', '', 'aa', 'bb', 'ee', 'ff2'].map(text => `td:${text}`);
  expect(await settled(writers)).toEqual(['top', ...cells, 'end']);

  await a.page.getByText('aa').hover();
  // The same index as before now means the row of 'aa', because the empty row of B stands above
  // it.
  await a.page.locator('.rows .handle').nth(1).click();
  await expect.poll(selected).toEqual(['aa', 'bb']);
  await b.select('aa', 'after');
  await b.host.exec('deletetablerow');
  await expect.poll(selected).toEqual([]);
  // Nothing is selected any more, as B has deleted that row. Neither the command nor the key may
  // now take the row that moved up into its place.
  await a.host.exec('deletetablerow');
  await a.page.keyboard.press('Delete');
  expect(await settled(writers), 'deleted by both').toEqual(['top', ...cells.toSpliced(2, 2), 'end']);
});

test('a line that somebody adds while an iPhone handles an Enter in a list stays', {
  timeout: 60_000,
}, async () => {
  const guid = await create();
  const content = items('item') + lines('end');
  // The page is told that it runs on an iPhone, for the first writer only.
  const browser = { userAgent: 'Mozilla/5.0 (iPhone)' };
  const writers = await Promise.all([join(guid, 0, content, { browser }), join(guid, 1, content)]);
  const [a, b] = writers;
  await a.select('item', 'after');
  // An ordinary key press sends down, letter and up at once. Through the protocol they are sent
  // singly, so a change of the other writer can arrive between them.
  const keyboard = await a.page.context().newCDPSession(a.page);
  const press = (type: 'rawKeyDown' | 'char' | 'keyUp', text?: string) =>
    keyboard.send('Input.dispatchKeyEvent', { type, text, key: 'Enter', windowsVirtualKeyCode: 13 });
  await press('rawKeyDown');
  await b.typeAfter('end', '\nnew');
  // The line of B must be with the service, and then have had time to reach A, before A's Enter
  // goes on. Otherwise nothing would come into the gap.
  await expect.poll(() => b.isSaved(), patiently).toBe(true);
  await a.host.settle();
  await press('char', '\r');
  await press('keyUp');
  await a.page.keyboard.type('next');
  expect(await settled(writers)).toEqual(['li:item', 'li:next', 'end', 'new']);
});

test('the host hears of each writer what that one can take back, and do again', async () => {
  const config = { rte: { trackStateChanges: ['undo', 'redo'] } };
  const { writers } = await share(lines('one', 'two'), 2, { config });
  const [ana, ben] = writers;
  // The latest report decides. Before the first one both values are undefined, which the polls
  // below simply wait out.
  const can = async ({ host }: Writer) => {
    const { undo, redo } = ((await host.sent('styleChanged')).at(-1)?.state ?? {}) as Record<string, boolean>;
    return { undo, redo };
  };
  // Puts a caret into Ben's note, so that his page has a state to report.
  await ben.page.getByText('two').click();
  await ana.typeAfter('one', '!');
  await expect.poll(() => can(ana), patiently).toEqual({ undo: true, redo: false });
  expect(await settled(writers)).toEqual(['one!', 'two']);
  await ana.host.exec('undo');
  await expect.poll(() => can(ana), patiently).toEqual({ undo: false, redo: true });
  expect(await settled(writers)).toEqual(['one', 'two']);
  // Ben has seen the change and its undo but did neither, so nothing is his to take back or do
  // again.
  expect(await can(ben)).toEqual({ undo: false, redo: false });
});

test('what one writes is taken back at once, though another makes the line anew meanwhile', async () => {
  const { writers } = await share(lines('one two', 'end'));
  const [a, b] = writers;
  await a.select('one', 'after');
  await b.select('two');
  await a.page.keyboard.type('a');
  // Turning the line into an item makes its element anew between the two letters that A types.
  await b.host.exec('insertunorderedlist');
  await expect.poll(() => a.lines(), patiently).toContain('li:onea two');
  await a.page.keyboard.type('b');
  // One undo has to take both letters, 'a' and 'b', and leave the item that B made. The remote
  // change in between must not part the typing into two steps.
  await a.host.exec('undo');
  expect(await settled(writers)).toEqual(['li:one two', 'end']);
});

test('what a key deletes in a row is taken back at once', async () => {
  const { writers } = await share(lines('one two', 'end'));
  const [a] = writers;
  await a.select('two', 'after');
  // Five keys take 'e two' off 'one two' and leave 'on'. The one undo below must restore all five
  // letters, not only the last.
  for (let i = 0; i < 5; i++) await a.page.keyboard.press('Backspace');
  expect(await settled(writers)).toEqual(['on', 'end']);
  await a.host.exec('undo');
  expect(await settled(writers)).toEqual(['one two', 'end']);
});

test('undo takes back only one’s own work, and the caret and a composition stay', {
  timeout: 120_000,
}, async () => {
  const { writers } = await share(lines('first', 'last'));
  const [a, b] = writers;
  await a.typeAfter('first', '\nmine');
  await settled(writers);
  await b.typeAfter('mine', ' THEIRS');
  await settled(writers);
  // Runs until nothing of A's is left to undo. The line that A made remains, because the text of B
  // stands in it.
  while ((await a.host.exec('undo')) === true);
  expect(await settled(writers)).toEqual(['first', 'THEIRS', 'last']);
  while ((await a.host.exec('redo')) === true);
  expect(await settled(writers)).toEqual(['first', 'mine THEIRS', 'last']);

  await a.typeAfter('first', 'xy');
  // Selects 'xy' and types over it. That is a step of its own: the first undo brings 'xy' back and
  // the second takes it away.
  for (const key of ['Shift+ArrowLeft', 'Shift+ArrowLeft', 'z']) await a.page.keyboard.press(key);
  expect(await settled(writers)).toContain('firstz');
  await a.host.exec('undo');
  expect(await settled(writers), 'what was written over').toContain('firstxy');
  await a.host.exec('undo');

  await b.select('last', 'after');
  // A parts the line in which the caret of B stands into 'la' and 'st', and makes another line an
  // item. B's caret must follow into 'st', where 'ly ' is typed next.
  await types('la', '\n')(a);
  await runs('first', 'insertunorderedlist')(a);
  await settled(writers);
  await b.page.keyboard.type('ly ');
  const keyboard = await b.page.context().newCDPSession(b.page);
  const compose = (text: string) => composeWord(keyboard, text);
  // The word stays half composed while A writes in the same line and in another one.
  await compose('ni');
  await settled(writers);
  await a.typeAfter('stl', 'A');
  await a.typeAfter('first', '!');
  // Waits for the other line only; the one being composed is checked after the word is finished.
  await expect.poll(() => b.lines(), patiently).toContain('li:first!');
  await compose('nihao');
  // Ends the composition with the chosen word. It must replace 'nihao' and stand behind the 'A'
  // that came into the line meanwhile.
  await keyboard.send('Input.insertText', { text: '你好' });
  await b.page.keyboard.type('.');
  await expect.poll(() => b.lines(), patiently).toContain('stlAy 你好.');
  const result = ['li:first!', 'mine THEIRS', 'la', 'stlAy 你好.'];
  expect(await settled(writers)).toEqual(result);

  await a.typeAfter('la', '\nnew');
  await settled(writers);
  // Stops by the number of lines, not by the command's answer, so that only the last addition is
  // undone and the earlier work of A stays.
  const undoes: Act = async writer => {
    while ((await writer.lines()).length > result.length) await writer.host.exec('undo');
  };
  // A takes back the line 'new' while B writes in it offline. The word of A goes, and ' KEPT'
  // holds the line, at index 3, right behind 'la'.
  expect(await crossing(writers, undoes, types('new', ' KEPT'))).toEqual(result.toSpliced(3, 0, 'KEPT'));
});

test('what others write during a drag is neither lost nor doubled', { timeout: 120_000 }, async () => {
  const code = `<div style="-vq-codeblock:true">${lines('code')}</div>`;
  const { guid, writers } = await share(items('ay', 'bee', 'cee') + code + lines('one two three', 'four'));
  const [a, b] = writers;
  const { mouse } = a.page;
  const boxOf = async (text: string) => (await a.page.getByText(text).first().boundingBox())!;
  const moveBelow = async (text: string) => {
    const { x, y, height } = await boxOf(text);
    await mouse.move(x + 4, y + height + 10, { steps: 4 });
  };

  const item = await boxOf('ay');
  // A little to the left of the text, where an item can be grabbed by its bullet.
  await mouse.move(item.x - 14, item.y + item.height / 2);
  await mouse.down();
  // The way leads over the code block and back, so the dragged line is for a moment shown in a
  // place where it does not stay.
  await moveBelow('code');
  await moveBelow('cee');
  // While the button is down, B writes in the dragged item, adds an item after its neighbour and
  // writes in the block that was passed. None of this may be lost when the line is dropped.
  await b.typeAfter('ay', ' BBB');
  await b.typeAfter('bee', '\nnew');
  await b.typeAfter('code', 'd');
  await settled(writers);
  await moveBelow('cee');
  await mouse.up();
  const list = ['li:bee', 'li:new', 'li:cee', 'li:ay BBB', 'coded'];
  expect(await settled(writers)).toEqual([...list, 'one two three', 'four']);
  // Looks into the service's own document: the marks that the page puts on elements during a drag
  // are its own affair and must not be shared.
  expect(JSON.stringify(rooms.get(guid)!.note.getMap('blocks'))).not.toMatch(/drag|contenteditable/);

  await a.select('two');
  const word = await a.page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().toJSON());
  const last = await boxOf('four');
  await mouse.move(word.x + word.width / 2, word.y + word.height / 2);
  await mouse.down();
  // Far to the right of 'four', so the word is dropped at the end of that line.
  await mouse.move(last.x + 400, last.y + last.height / 2, { steps: 4 });
  // Written inside the dragged word before the drop. It has to travel along, giving 'twXo', and
  // not stay behind at the old place.
  await b.typeAfter('tw', 'X');
  await expect.poll(() => b.isSaved(), patiently).toBe(true);
  await a.host.settle();
  await mouse.up();
  expect(await settled(writers)).toEqual([...list, 'one three', 'fourtwXo']);
});

test('a dragged line stands once, and takes along what others write in it', {
  timeout: 120_000,
}, async () => {
  const { writers } = await share(items('<vq-todo checked="false" />ay', 'bee', 'cee', 'dee') + lines('end'));
  const [a, b] = writers;
  const drags =
    (word: string, below: string): Act =>
    async ({ page }) => {
      // Both places are measured before the button goes down, since lines shift as soon as the
      // drag moves over them.
      const [from, to] = await Promise.all([word, below].map(text => page.getByText(text).boundingBox()));
      await page.mouse.move(from!.x - 14, from!.y + from!.height / 2);
      await page.mouse.down();
      await page.mouse.move(to!.x + 4, to!.y + to!.height + 10, { steps: 4 });
      await page.mouse.up();
    };
  const list = (...texts: string[]) => [...texts.map(text => `li:${text}`), 'end'];

  // Changes the dragged line in three ways while it is away: the box, the text at its start and
  // the text behind the word.
  const writes: Act = async writer => {
    await writer.page.locator('.vq-todo').click();
    await writer.select('ay', 'before');
    await writer.page.keyboard.type('0');
    await writer.typeAfter('ay', ' one');
  };
  await crossing(writers, drags('ay', 'dee'), writes);
  await expect.poll(() => settled(writers), patiently).toEqual(list('bee', 'cee', 'dee', '0ay one'));
  for (const { host } of writers) expect(await host.saved()).toContain('checked="true"');
  // No new click: the caret of B must have moved with the line to its new place.
  await b.page.keyboard.type(' two');
  expect(await settled(writers)).toEqual(list('bee', 'cee', 'dee', '0ay one two'));
  // A takes back the move only. The line returns to the top with all that B wrote in it.
  await a.host.exec('undo');
  await expect.poll(() => settled(writers), patiently).toEqual(list('0ay one two', 'bee', 'cee', 'dee'));

  await a.host.exec('redo');
  expect(await settled(writers)).toEqual(list('bee', 'cee', 'dee', '0ay one two'));
  // Slow keys make more than one step.
  const stepsTo = async (command: string, line: string) => {
    // Each try of the poll gives the command once more and then looks at the lines. So it may take
    // several steps to reach the wanted state, and a step that jumps over it makes the poll time
    // out.
    const next = async () => {
      await b.host.exec(command);
      return settled(writers);
    };
    await expect.poll(next, patiently).toEqual(list('bee', 'cee', 'dee', line));
  };
  await stepsTo('undo', '0ay');
  await stepsTo('redo', '0ay one two');
  await a.host.exec('undo');
  await expect.poll(() => settled(writers), patiently).toEqual(list('0ay one two', 'bee', 'cee', 'dee'));

  // Both drag the same line, to different places. It may end at only one of them, here behind
  // 'cee', and not stand twice.
  await crossing(writers, drags('0ay', 'cee'), drags('0ay', 'dee'));
  await expect.poll(() => settled(writers), patiently).toEqual(list('bee', 'cee', '0ay one two', 'dee'));
});

test('a line that two people drag above another comes there once', { timeout: 60_000 }, async () => {
  const { writers } = await share(lines('one two', 'three four', 'end'));
  const drags: Act = async writer => {
    const { keyboard, mouse } = writer.page;
    const to = await placeOf(writer, 'one');
    await writer.select('three', 'before');
    // Selects from the start of 'three' to the start of the next line, so the end of the line
    // belongs to what is dragged.
    await keyboard.press('Shift+ArrowDown');
    const from = await placeOf(writer);
    // Just inside the upper left corner of the selection, for the drag has to begin on selected
    // text.
    await mouse.move(from.x + 6, from.y + 8);
    await mouse.down();
    await mouse.move(to.x + 1, to.y + to.height / 2, { steps: 4 });
    await mouse.up();
  };
  // Of the line's end both may bring one along.
  const all = await crossing(writers, drags, drags);
  // Empty lines are left out of the comparison, as they may come from the doubled line end. Each
  // line with text must be there once.
  expect(all.filter(Boolean)).toEqual(['three four', 'one two', 'end']);
});

test('a key within a long block reads and draws only its line', { timeout: 120_000 }, async () => {
  // Filler for each long block. The word 'other' must not turn up in what is read when a key is
  // typed beside it.
  const rest = Array.from({ length: 20 }, (_, i) => `other ${i}`);
  const { writers } = await share(
    `<blockquote>${lines('clipped', ...rest)}</blockquote>${items('item', ...rest)}${table(['cell', ...rest])}${lines('end')}`,
  );
  for (const { page } of writers)
    await page.evaluate(`{
      const { plugins } = VQ.getEditor('dravo');
      const clean = plugins.cleanContents.bind(plugins);
      window.read = [];
      plugins.cleanContents = (copy, format) => (read.push(copy.textContent), clean(copy, format));
    }`);
  for (const word of ['clipped', 'item', 'cell']) {
    await writers[0].select(word, 'after');
    // Lets work that comes from moving the caret run out before the record is emptied, so that
    // only the typing is recorded.
    await writers[0].host.settle();
    for (const { page } of writers) await page.evaluate('read.length = 0');
    await writers[0].page.keyboard.type(' on');
    await writers[1].page.getByText(`${word} on`).waitFor();
    // Checked for both pages: the one that typed must read only its own line, and so must the one
    // that draws the change.
    for (const { page } of writers) expect(await page.evaluate('read.join()'), word).not.toContain('other');
  }
  expect(await settled(writers)).toEqual(expect.arrayContaining(['clipped on', 'li:item on', 'td:cell on']));
});

/**
 * Gives the same row of numbers for the same seed, so a failing run can be tried again. The seed
 * may not be 0, or the state would stay 0. With 7002, the state becomes 337993542 and the first
 * call with 12 gives 6. The products stay below 2 to the 47th, so they are exact.
 */
function seeded(seed: number): (below: number) => number {
  let state = seed;
  return below => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

test.each([2, 5])('%i who write at once end with every word once', { timeout: 280_000 }, async count => {
  const content =
    lines('alpha beta', '') + items('gamma', 'delta') + lines('omega') + table(['cell', '']) + lines('end');
  const { guid, writers } = await share(content, count);
  const typed: string[] = [];
  // Hides the function of the same name further up for the rest of this test.
  const comments: string[] = [];

  /** Selects a whole word, or goes behind one: nobody writes within another's. */
  const goToWord = ({ page }: Writer, nth: number, selects: boolean) =>
    page.evaluate(
      ([nth, selects]) => {
        const field = document.querySelector<HTMLElement>('vq-note')!;
        // Goes through the text nodes, so a word is found only where it lies whole in one of them.
        const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
        const words: [Node, number, number][] = [];
        while (walker.nextNode())
          for (const { index, 0: word } of walker.currentNode.textContent!.matchAll(
            /w\d+x|alpha|gamma|omega|cell/g,
          ))
            words.push([walker.currentNode, index, index + word.length]);
        // The number is folded into the count of words that this page shows at the moment, so it
        // fits though the pages may differ. The words beta, delta and end are not in the pattern
        // and so are not chosen.
        const [text, start, end] = words[Number(nth) % words.length];
        field.focus();
        // Without `selects` both ends are the same point, which makes a caret behind the word.
        getSelection()!.setBaseAndExtent(text, selects ? start : end, text, end);
      },
      [nth, selects],
    );

  async function write(writer: Writer, number: number): Promise<void> {
    // Each writer gets a row of its own, and SEED changes them all. For the first of two, with the
    // default, the seed is 7 * 1000 + 0 + 2 = 7002. The choices repeat; how the writers' changes
    // interleave does not.
    const random = seeded(Number(process.env.SEED ?? 7) * 1000 + number + count);
    const { host, page } = writer;
    let isCut = false;
    // Counting from 10 keeps the turn at two digits. Writer 0 starts with 'w010x' and writer 1
    // with 'w110x', so no word is written twice.
    for (let turn = 10; turn < 34; turn++) {
      const word = `w${number}${turn}x`;
      const choice = random(12);
      // Choices 0, 1 and 2 need a selected word, for bold, italic and a comment; the others start
      // from a caret.
      await goToWord(writer, random(1000), choice < 3);
      if (choice < 2) await host.exec(['bold', 'italic'][choice]);
      else if (choice === 2) {
        await host.exec('comment');
        await page.getByPlaceholder('Add a comment...').fill(word);
        await page.keyboard.press('Control+Enter');
        comments.push(word);
      } else if (choice === 3) await host.exec('insertunorderedlist');
      else if (choice === 4) {
        // Goes offline or comes back, so stretches of several turns can cross.
        await (isCut ? writer.reconnect() : writer.cut());
        isCut = !isCut;
      } else if (choice === 5) {
        // Written and taken back at once. A 'Z' that stays, or an undo that takes more than it,
        // shows in the list of words at the end.
        await host.exec('inserttext', 'Z');
        await host.exec('undo');
      } else {
        await page.keyboard.type(`${choice === 6 ? '\n' : ' '}${word}`);
        typed.push(word);
      }
    }
    // Whoever ends offline has to come back, or its last words would be missing from the others.
    if (isCut) await writer.reconnect();
  }

  // All write at the same time; the index from `map` becomes the writer's number.
  await Promise.all(writers.map(write));
  const result = await settled(writers);
  // Strips the marks of cells, items and formats, then cuts the text into words, also where one
  // was typed directly behind another. Order and lines are left open, since chance decides them;
  // the sorted lists must be equal, so a lost or doubled word fails.
  const words = result
    .join(' ')
    .replace(/td:|li:|[*/|]/g, '')
    .match(/w\d+x|\S+?(?=w\d|\s|$)/g);
  expect(words?.sort()).toEqual([...typed, ...'alpha beta gamma delta omega cell end'.split(' ')].sort());
  await areCopiesEqual(writers);
  // Someone who joins afterwards must see the same lines as those who were there, and the same
  // number of comments.
  const late = await join(guid, 0, content);
  expect(await late.lines()).toEqual(result);
  for (const { page } of [...writers, late])
    await expect
      .poll(() => page.locator('.commentscontainer article').count(), patiently)
      .toBe(comments.length);
});

test('shutdown says success only once the service has stored the last change', {
  timeout: 120_000,
}, async () => {
  const { guid, writers } = await share(lines('text'));
  const [a, b] = writers;
  expect(await a.host.call('getVersion')).toBe('WJ 76.0.13159 relay 1');
  expect(await a.host.query('connection')).toEqual({ connected: true });
  // From here the page's time moves only when the test moves it. A shutdown that merely waits out
  // a period could not come to an end by itself.
  await a.page.clock.install();
  await a.page.clock.pauseAt(Date.now() + 1000);
  await a.select('text', 'after');
  // Asked in the same turn: a moment later the service may have stored it.
  const isSaved = await a.page.evaluate(`
    VQ.execCommand('inserttext', ' kept');
    VQ.execCommand('shutdown');
    VQ.getEditor('dravo').context.realtime.saved
  `);
  expect(isSaved).toBe(false);
  const report = async () => {
    // Each try lets one millisecond of page time pass, enough for timers that are due but little
    // for a period to run out. The success therefore has to come from the service's answer.
    await a.page.clock.runFor(1);
    return a.host.sent('shutdownComplete');
  };
  const syncMetadata = { revision: expect.any(Number), savedAt: expect.any(Number) };
  await expect.poll(report, patiently).toMatchObject([{ code: 'success', syncMetadata }]);

  // The other way to end: offline, the last change cannot be stored, and the host must be told
  // 'timeout' and not success.
  await b.cut();
  await b.typeAfter('text', ' late');
  await b.host.exec('shutdown');
  await expect.poll(() => b.host.sent('shutdownComplete'), patiently).toMatchObject([{ code: 'timeout' }]);
  expect(await b.host.sent('realtimeConnectStateChanged')).toMatchObject([
    { connected: true },
    { connected: false },
  ]);
  await a.page.close();
  // With both writers gone the service drops the room, so the join below has to read the note from
  // what was stored. ' kept' is in it; ' late' was written offline and is not.
  await expect.poll(() => rooms.has(guid), patiently).toBe(false);
  expect(await (await join(guid, 2, lines('text'))).lines()).toEqual(['text kept']);
});

test('what is written before the first contact joins the note, and an old copy harms nothing', {
  timeout: 120_000,
}, async () => {
  const content = lines('one', 'two', 'three', 'four');
  const { guid, writers } = await share(content, 1);
  const [a] = writers;
  // The first delete takes the word and the second its line.
  await runs('two', 'delete', 'delete')(a);
  await runs('three', 'insertunorderedlist')(a);
  await settled(writers);
  // B starts with the content from before those changes and with a token that gives no contact.
  const b = await open(guid, 1, content, { token: 'OLD' });
  expect(await b.host.query('active')).toBe(false);
  // Without contact the page stays read-only until the host asks for it to be active.
  await b.host.exec('active', true);
  await b.typeAfter('one', ' early');
  expect(await b.host.exec('updatetoken', 'FRESH')).toBe(true);
  // The new token brings the contact. ' early' joins the note, while the old copy of B does not
  // bring back 'two' or undo the list.
  expect(await settled([a, b])).toEqual(['one early', 'li:three', 'four']);
  // Neither the old nor the new token may appear in what the host can read as logs.
  expect(await b.host.call('getLogs')).not.toMatch(/OLD|FRESH/);

  // One deletes the note, and the page of the other hears of it, tells its host and stops being
  // editable.
  await b.host.exec('deletenote');
  await expect
    .poll(() => a.host.sent('realtimeErrorHandler'), patiently)
    .toMatchObject([{ code: 'deleted' }]);
  expect(await a.host.query('active')).toBe(false);
});

test('a picture that is looked at before the first contact leaves the note to be written in', {
  timeout: 60_000,
}, async () => {
  const hash = '0123456789abcdef0123456789abcdef';
  const url =
    'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><rect width="90" height="90"/></svg>';
  const { host, page } = await open(
    await create(),
    0,
    lines('text', `<vq-media hash="${hash}" type="image/png" width="90" />`),
    { token: 'OLD', config: { rte: { resources: { [hash]: { hash, mime: 'image/png', url } } } } },
  );
  // A click on the picture only asks the host; the command below opens the view, and Escape is
  // again a request that the host answers by closing it.
  await page.locator('vq-note .vq-media').click();
  await expect.poll(() => host.sent('fullsize')).toHaveLength(1);
  const bounds = { top: 0, left: 0, width: 1000, height: 800 };
  expect(await host.exec('fullsize', { action: 'open', bounds })).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => host.sent('fullsize')).toHaveLength(2);
  expect(await host.exec('fullsize', { action: 'close' })).toBe(true);
  expect(await host.exec('updatetoken', 'FRESH')).toBe(true);
  // Having looked at the picture must not leave the note read-only once the contact is there.
  await expect.poll(() => host.query('active'), patiently).toBe(true);
});

test('what is written offline outlives the page, also where it never reached the service', {
  timeout: 120_000,
}, async () => {
  const { guid, writers } = await share(lines('one', 'two', 'three'));
  const [a, b] = writers;
  await a.cut();
  await a.select('one', 'after');
  // Makes the page believe that it is being hidden, which is when it must put unsent work into
  // localStorage. Reading the storage in the same script shows that this happens at once. Deleting
  // the property afterwards uncovers the browser's own `hidden` again.
  const kept = await a.page.evaluate(`{
    VQ.execCommand('inserttext', ' first');
    Object.defineProperty(document, 'hidden', { value: true, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
    delete document.hidden;
    Object.entries(localStorage).flatMap(([key, value]) => (/unsent/.test(key) ? JSON.parse(value).update : []));
  }`);
  // What was kept is a Yjs update in base64. Its items are taken apart to see that the letters
  // themselves are in it.
  const { structs } = Y.decodeUpdate(Buffer.from(String(kept), 'base64'));
  const letters = structs.flatMap(each => (each instanceof Y.Item ? each.content.getContent() : []));
  expect(letters.join('')).toContain('first');
  await b.typeAfter('two', ' theirs');
  // Cleans up and sets up again within the same page. The localStorage stays, so whatever was not
  // sent has to come back from there.
  const reopen = async (address: string) => {
    const content = (await a.host.saved())!;
    await a.host.show(content, {
      note: { guid },
      realtime: { enabled: true, url: address },
      user: { userID: 1, shardID: 's1', authToken: 'SECRET' },
    });
  };
  for (const [word, text] of [
    ['two', ' second'],
    ['three', ' third'],
  ]) {
    // Swaps the number before '/rooms' for 9, an address where the service is not. Twice the note
    // is opened and written in without contact, so the kept work has to grow from one opening to
    // the next.
    await reopen(url().replace(/\d+\/rooms/, '9/rooms'));
    await a.host.exec('active', true);
    await a.typeAfter(word, text);
  }
  // Now with the right address: the texts of all three offline stretches arrive, next to what B
  // wrote in the meantime.
  await reopen(url());
  const all = ['one first', 'two second theirs', 'three third'];
  await expect.poll(() => b.lines(), patiently).toEqual(all);
  expect(await settled(writers)).toEqual(all);
  // Opened once more, the same work must not be sent a second time and double the words. After
  // that nothing unsent may be left in the storage.
  await reopen(url());
  expect(await settled(writers)).toEqual(all);
  expect(await a.page.evaluate(() => Object.keys(localStorage).filter(key => /unsent/.test(key)))).toEqual(
    [],
  );
});

test('a note that the newer editor shares is read-only, and says so', async () => {
  const guid = await create();
  // Gets no contact with its token. It is needed only as a page from which a socket to the service
  // can be opened by hand.
  const first = await open(guid, 0, lines('text'), { token: 'OLD' });
  const doc = new Y.Doc();
  // Puts content under the name by which the newer editor shares its notes.
  doc.getXmlFragment('prosemirror').push([new Y.XmlElement('p')]);
  await first.page.evaluate(
    ([address, update]) =>
      new Promise(resolve => {
        const socket = new WebSocket(address as string);
        // The length goes into a single byte, which is enough for this document of one element.
        // The first message in return resolves the promise, so the next writer opens the note
        // after the service has answered.
        socket.onopen = () => socket.send(new Uint8Array([4, 1, update.length, ...(update as number[])]));
        socket.onmessage = resolve;
      }),
    [`${url()}/${guid}/s1/t?`, [...Y.encodeStateAsUpdate(doc)]],
  );
  const { host, page } = await open(guid, 1, lines('text'));
  await page.getByText('shared in the newer editor').waitFor();
  expect(await host.exec('active', true)).toBe(false);
  expect(await host.sent('realtimeErrorHandler')).toMatchObject([{ code: 'otherEditor' }]);
  // The older editor keeps its text in 'lines'. That must stay empty, or two editors would write
  // one note in two forms.
  expect(rooms.get(guid)!.note.getArray('lines')).toHaveLength(0);
});

test('nothing that a peer sends runs, or stops the page', { timeout: 60_000 }, async () => {
  const { guid, writers } = await share(lines('text'), 1);
  const [a] = writers;
  // Writes straight into the service's document, past the checks of an editor page, and so brings
  // in values that no editor would send.
  const { note } = rooms.get(guid)!;
  const map = (values: object) => new Y.Map(Object.entries(values));
  const handler = 'window.ran = true';
  // One transaction, so that the page gets all of it in a single update.
  note.transact(() => {
    note
      .getMap('blocks')
      .set('b', JSON.stringify({ onclick: handler, style: 'position: fixed; inset: 0', 'a b': 1 }));
    // The names and values here are JSON texts that should describe formats: a link that would run
    // code, a script element and a color that is a number.
    note.getMap('formats').set(
      'f',
      JSON.stringify({
        'element a': '{"href":"javascript:ran=1"}',
        'element script': '{}',
        'style color': 5,
      }),
    );
    // Entries of wrong types and shapes, mixed with a few letters. Only 'x', 'y' and 'z' may come
    // out as text, in the lines 'xy' and 'z', and none of the markup may become an element that
    // runs.
    note
      .getArray('lines')
      .push([
        ...[7, null, { a: 1 }, 'too long', ['x', 'f'], ['y', 9], new Y.Text('t')],
        map({ markup: `<img src="x:" onerror="${handler}">` }),
        map({ markup: '<script>ran=1</script>' }),
        map({ markup: 3 }),
        map({ path: ['script s', 'div b', 4, '<img onerror=x> i'] }),
        'z',
        map({ path: 'td' }),
      ]);
    // The range is 2 to the 50th long. A reader that went through it one by one would not come to
    // an end.
    note.getArray('formatChanges').push([1, { units: [[1, 0, 2 ** 50], 'x'], change: '[' }]);
    note.getArray('returns').push([[[1, 2, 3], 4], 5]);
    const comment = { saved: true, active: true, created_time: 'never', tmpPrettyName: {} };
    // With a plain object as its store, a page would set the prototype through this name and not
    // an entry.
    note.getMap('comments').set('__proto__', map(comment));
    note.getMap('comments').set('c', 'no map');
  });
  await expect.poll(() => a.lines(), patiently).toEqual(['text', 'xy', 'z']);
  // The page must not only survive but go on sharing: a later text arrives at a writer who reads
  // all of these values from the start.
  await a.typeAfter('z', ' on');
  expect(await settled([a, await join(guid, 1, lines('text'))])).toEqual(['text', 'xy', 'z on']);
  expect(await a.page.locator('vq-note').innerHTML()).not.toMatch(/script|onerror|onclick|fixed/);
  // Each handler would set this variable, so it shows whether one has run, even if its element is
  // gone again.
  expect(await a.page.evaluate('window.ran')).toBeUndefined();
});

test('all that a note can hold reaches the others, and looking at it changes nothing', {
  timeout: 120_000,
}, async () => {
  const picture = '<vq-media hash="0123456789abcdef0123456789abcdef" type="image/png" width="40" />';
  const content = [
    '<h1>Title</h1>',
    lines(
      '<a href="https://example.com/" style="color: rgb(200, 0, 0);">link</a> x<sup>2</sup> <span style="color: rgb(0, 90, 0);">green</span>',
    ),
    lines('<vq-todo checked="false" />box', picture, 'a&#160; b'),
    '<hr /><div style="text-align: center;">middle</div>',
    '<div style="-vq-codeblock: true;"><div>code</div></div>',
    lines('<vq-crypt cipher="AES" length="128" hint="h">c2VjcmV0</vq-crypt>'),
    table(['aa', 'bb']),
    lines('end'),
  ].join('');
  const { guid, writers } = await share(content, 1);
  const [a] = writers;
  // Joins with empty content, so whatever it shows came through the shared note.
  const b = await join(guid, 1, '');
  expect(await b.host.saved()).toBe(await a.host.saved());
  expect(await b.host.sent('resourceNeedsUpdate')).toMatchObject([{ props: { type: 'image/png' } }]);

  // A snapshot names all that was inserted and all that was deleted. If it stays the same, not
  // even an invisible change has been sent.
  const state = () => Y.encodeSnapshot(Y.snapshot(rooms.get(guid)!.note)).join();
  const before = state();
  // What a reader does: clicking in a cell, switching colors, marking a word and being saved. Each
  // touches the page, but none may touch the shared note.
  await b.page.locator('td').first().click();
  await b.host.calls(['execCommand', 'darkmode', true], ['execCommand', 'accentuate', { value: 'green' }]);
  await b.host.query('content', { saveSelection: true });
  await settled([a, b]);
  expect(state()).toBe(before);

  // Holds on to the element of the picture. It must still be in the page after others have changed
  // the lines around it, for a new one would have to be loaded again.
  await b.page.evaluate("window.slug = document.querySelector('.vq-media')");
  await a.page.locator('.vq-todo').click();
  await a.select('green');
  await a.host.exec('bold');
  await a.typeAfter('code', '\nmore');
  await a.typeAfter('aa', ' cell');
  await settled([a, b]);
  expect(await b.host.saved()).toContain('checked="true"');
  expect(await b.host.saved()).toContain('color: rgb(0, 90, 0)');
  expect(await b.page.evaluate('slug.isConnected')).toBe(true);
});

test('a key replaces what is selected, and nothing that others have written beside it since', async () => {
  const { writers } = await share(lines('one two three', 'next'));
  const [a, b] = writers;
  await a.select('two');
  // B writes close to both edges of what A has selected. The selection must not grow over 'big '
  // or ' more'.
  await b.select('two', 'before');
  await b.page.keyboard.type('big ');
  await b.typeAfter('two', ' more');
  await a.page.getByText('one big two more three').waitFor();
  await a.page.keyboard.type('2');
  expect(await settled(writers)).toEqual(['one big 2 more three', 'next']);
  // As the browser selects a whole line: up to the start of the next one.
  await a.page.evaluate(() => {
    const [line, next] = document.querySelectorAll('vq-note > div');
    // Set backwards, from the start of the second line to the start of the first, as if dragged
    // upwards.
    getSelection()!.setBaseAndExtent(next, 0, line, 0);
  });
  await b.select('next', 'before');
  // Goes in exactly where A's selection ends. Delete must take the first line and leave 'the '.
  await b.page.keyboard.type('the ');
  await a.page.getByText('the next').waitFor();
  await a.page.keyboard.press('Delete');
  // Joined, because it is left open whether an empty line remains.
  expect((await settled(writers)).join('')).toBe('the next');
});

test('what one writes next is bold by key, though others write before that first', async () => {
  const { writers } = await share(lines('one two three'));
  const [a, b] = writers;
  await a.typeAfter('two', '!');
  // With nothing selected, the key only sets the format for the next letter. It must last though
  // the line is redrawn for B's text.
  await a.page.keyboard.press('Control+b');
  await b.select('one', 'before');
  await b.page.keyboard.type('big ');
  await a.page.getByText('big one two! three').waitFor();
  await a.page.keyboard.type('X');
  await settled(writers);
  // Accepts both forms of bold, the element and the style.
  expect(await a.host.saved()).toMatch(/(?:<b>|bold;?">)X</);
});

test('Enter parts a line where one writes, though others have written before that since', async () => {
  const { writers } = await share(lines('one two three'));
  const [a, b] = writers;
  await a.typeAfter('two', ' AAA');
  await settled(writers);
  await b.select('one', 'before');
  await b.page.keyboard.type('big ');
  await a.page.getByText('big one two AAA three').waitFor();
  // The caret of A has moved four letters to the right since. The line must part behind 'AAA' and
  // not at the old offset.
  await a.page.keyboard.type('\nBBB');
  expect(await settled(writers)).toEqual(['big one two AAA', 'BBB three']);
});

test('who writes on behind a word over which another types a new one stays behind that, and in that line', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(lines('one two three', 'four five'));
  const [a, b] = writers;
  // The lines as A sees them, joined with '|', so that one text also says where the lines part.
  const shows = (text: string) => expect.poll(async () => (await a.lines()).join('|'), patiently).toBe(text);
  // This caret is not touched again until A types, while the word before it is replaced twice.
  await a.select('two', 'after');
  for (const [old, word] of [
    ['two', 'kitten'],
    ['kitten', 'dog'],
  ]) {
    await b.select(old);
    // One letter at a time, each awaited on A's page. The first one deletes the word at which the
    // caret of A stood, so the caret has to be placed anew each time.
    for (let i = 0; i < word.length; i++) {
      await b.page.keyboard.type(word[i]);
      await shows(`one ${word.slice(0, i + 1)} three|four five`);
    }
  }
  await a.page.keyboard.type(' AAA');
  expect(await settled(writers)).toEqual(['one dog AAA three', 'four five']);

  await a.select('five', 'after');
  await b.select('five');
  // The new text holds a line break. The caret of A stood behind 'five' in that line and has to
  // stay behind 'six', not go along to 'seven'.
  for (const [typed, shown] of [
    ['s', 's'],
    ['ix', 'six'],
    ['\ns', 'six|s'],
    ['even', 'six|seven'],
  ]) {
    await b.page.keyboard.type(typed);
    await shows(`one dog AAA three|four ${shown}`);
  }
  await a.page.keyboard.type(' AAA');
  expect(await settled(writers)).toEqual(['one dog AAA three', 'four six AAA', 'seven']);

  // Where both begin a line.
  for (const writer of writers) await writer.select('seven', 'before');
  for (const shown of ['n', 'ne', 'new']) {
    await b.page.keyboard.type(shown.at(-1)!);
    await shows(`one dog AAA three|four six AAA|${shown}seven`);
  }
  // One's letters are on their way while the other begins.
  await b.cut();
  await b.page.keyboard.type('er');
  // Both write at the same point, B while offline. The caret of A is still before 'new', so its
  // letters come first: 'AAAnewerseven'.
  await a.page.keyboard.type('AAA');
  await b.reconnect();
  expect((await settled(writers)).at(-1)).toBe('AAAnewerseven');

  // Over the first letter of a line, while the host keeps the place.
  await a.select('AAAnewerseven', 'before');
  await a.page.keyboard.type('\na ');
  await settled(writers);
  for (const writer of writers) await writer.select('a AAAnewerseven', 'before');
  // A now stands behind the 'a', and B writes 't' over that very letter.
  await a.page.keyboard.press('ArrowRight');
  await b.page.keyboard.press('Shift+ArrowRight');
  await b.page.keyboard.type('t');
  await settled(writers);
  // Asked for after the letter at the caret has been replaced. More of the new word follows before
  // the selection is given back, and it must then be behind the whole of 'the'.
  const selection = await a.host.query('selection');
  await b.page.keyboard.type('he');
  await settled(writers);
  await a.select('one', 'after');
  await a.host.exec('selection', selection);
  await a.page.keyboard.type('AAA');
  expect((await settled(writers)).at(-1)).toBe('theAAA AAAnewerseven');
});

test('a save while a word is composed changes neither the word nor what stands before it', {
  timeout: 120_000,
}, async () => {
  // Each row does something directly before the composition that the save could disturb: spaces at
  // the end, a format that was just ended, one that was just chosen, a fresh line and a fresh
  // item.
  const rows: [before: Act, result: string[]][] = [
    [({ page }) => page.keyboard.type('a  '), ['line0a 你好.']],
    [
      async ({ host, page }) => {
        await host.exec('bold');
        await page.keyboard.type('b');
        await host.exec('bold');
      },
      ['line1*b|你好.'],
    ],
    [({ host }) => host.exec('italic'), ['line2/你好.']],
    [({ page }) => page.keyboard.type('\n'), ['line3', '你好.']],
    [({ host }) => host.exec('insertunorderedlist'), ['li:line4你好.']],
  ];
  const { writers } = await share(lines(...rows.map((_, i) => `line${i}`)), 1);
  const [writer] = writers;
  const keyboard = await writer.page.context().newCDPSession(writer.page);
  for (const [i, [write]] of rows.entries()) {
    await writer.select(`line${i}`, 'after');
    await write(writer);
    // Two stages of the same word, with a save after each. The save must neither end the
    // composition nor write its half into the text twice.
    for (const text of ['n', 'nihao']) {
      await composeWord(keyboard, text);
      await writer.host.saved();
    }
    await keyboard.send('Input.insertText', { text: '你好' });
    await writer.page.keyboard.type('.');
  }
  expect(await writer.lines()).toEqual(rows.flatMap(([, result]) => result));
});

test('who takes back a half composed word sees again what others write in that line', async () => {
  const { writers } = await share(lines('one two'));
  const [phone, other] = writers;
  await phone.select('two', 'after');
  const keyboard = await phone.page.context().newCDPSession(phone.page);
  await composeWord(keyboard, 'o');
  // Takes back the only composed letter, which leaves nothing to compose. The page must then show
  // changes in that line again.
  await phone.page.keyboard.press('Backspace');
  await other.typeAfter('one', ' and');
  await phone.page.getByText('one and two', { exact: true }).waitFor();
});

test('a word is bold to its end, though it was half composed when another made its line bold', async () => {
  const { writers } = await share(lines('one two'));
  const [phone, other] = writers;
  await phone.select('one', 'after');
  const keyboard = await phone.page.context().newCDPSession(phone.page);
  await composeWord(keyboard, 'w');
  // The other page sees the half composed letter, so its bold covers that as well.
  await expect.poll(() => other.lines(), patiently).toEqual(['onew two']);
  await other.host.exec('selectall');
  await other.host.exec('bold');
  // Asks the phone's own copy of the shared document. The word may only be finished once the
  // change of format has arrived there, or nothing would cross.
  const isTold = () =>
    phone.page.evaluate("VQ.getEditor('dravo').realtime.doc.getArray('formatChanges').length");
  await expect.poll(isTold, patiently).toBeGreaterThan(0);
  // Replaces the composed 'w'. All four letters have to be bold, not just what was there when the
  // format came.
  await keyboard.send('Input.insertText', { text: 'word' });
  expect(await settled(writers)).toEqual(['*oneword two']);
});

test('a selection that is told to end beyond its text, as in WebKit, does not stop the note', async () => {
  const { writers } = await share(lines('one two'));
  // Makes the browser report an end of 99, far beyond the seven letters of this line. An offset
  // taken as it is would be out of range.
  await writers[0].page.evaluate(() =>
    Object.defineProperty(Selection.prototype, 'focusOffset', { value: 99 }),
  );
  await writers[0].typeAfter('two', ' three');
  expect(await settled(writers)).toEqual(['one two three']);
});

test('the host gives back the selection on the same words, though others have written before them', async () => {
  const { writers } = await share(lines('top', 'one two three', 'end'));
  const [a, b] = writers;
  await a.select('two');
  // The host keeps this and gives it back later. It has to mean the words and not their positions,
  // as a line is added above and a letter before 'two'.
  const selection = await a.host.query('selection');
  await b.typeAfter('top', '\nnew');
  await b.typeAfter('on', 'c');
  await a.page.getByText('once two').waitFor();
  // Moves the selection away first, so that only the restored one can explain the result.
  await a.select('end', 'after');
  expect(await a.host.exec('selection', selection)).toBe(true);
  await a.page.keyboard.type('2');
  expect(await settled(writers)).toEqual(['top', 'new', 'once 2 three', 'end']);

  // For as long as the host's menu opens.
  await a.select('three');
  // Keeps the selection for the given time. The text of B arrives within it and must not change
  // what is selected.
  await a.host.exec('restoreSelection', { time: 1000 });
  await b.typeAfter('new', 's');
  await a.page.getByText('news').waitFor();
  await expect.poll(() => a.page.evaluate(() => String(getSelection()))).toBe('three');
});

test('a format that is chosen for the next letter stays while others write in that line', async () => {
  const { writers } = await share(lines('one two'));
  const [a, b] = writers;
  await a.select('two', 'after');
  await a.host.exec('bold');
  await b.select('one', 'before');
  // Redraws the line in which A has chosen bold but not yet typed, so the choice has nothing in
  // the text to rest on.
  await b.page.keyboard.type('x');
  await a.page.getByText('xone two').waitFor();
  await a.page.keyboard.type('!');
  expect(await settled(writers)).toEqual(['xone two*!']);
});

test('what is cut in a shared note comes back whole, unless others have written', {
  timeout: 60_000,
}, async () => {
  const { writers } = await share(
    `${lines('one')}${items('two', 'three')}${table(['four', 'five'])}${lines('six')}`,
  );
  const [a, b] = writers;
  const before = await settled(writers);
  // Selects from the start of the first item to the end of the second, cuts that and returns the
  // function that pastes it. So a test can put something between the cut and the paste.
  const cut = async () => {
    await a.select('two');
    for (const key of ['Home', 'Shift+ArrowDown', 'Shift+End']) await a.page.keyboard.press(key);
    const { html, plain } = JSON.parse(String(await a.host.call('queryCommandValue', 'cut')));
    const values = [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ];
    return () => a.host.exec('paste', { values });
  };
  // Pasted at once, with nothing in between: the lines must be exactly those from before the cut.
  await (await cut())();
  expect(await settled(writers)).toEqual(before);
  const paste = await cut();
  await settled(writers);
  await b.typeAfter('one', '!');
  await settled(writers);
  await paste();
  // After another has written, only the order of the words is asked for, not that each is an item
  // again.
  expect((await settled(writers)).join()).toMatch(/^one!.*two.*three.*four.*five.*six$/);
});
