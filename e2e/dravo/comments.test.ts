/*
 * Drives comment threads in notes through browser pages, and checks what writers see, what is
 * saved and what the room stores. A test opens a note with share for one or more writers, then
 * acts on a writer's page, as a user would, or through its host, as the app around the note would.
 * Changes reach other writers with a delay, so checks between them poll or wait for settled.
 * Commented words sit in vq-comment elements, whose class gives the state of the thread: active,
 * enabled or none. Later steps build on the text, threads and drafts that earlier ones leave.
 */
import { expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { dravoRooms, patiently, settled, type Writer } from './dravoRooms.ts';
import { lines } from './dravoShellPage.ts';

const { rooms, reopen, join, share } = dravoRooms();

const content = lines(
  '<b>Plans for spring</b>',
  'We meet on Monday at the <i>old mill</i>, and walk along the river.',
  'Bring boots, a map and something to eat.',
  '',
  'The way back is by train.',
);

const cards = ({ page }: Writer) => page.locator('.commentscontainer article');
const button = ({ page }: Writer, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Reads the marks rather than the threads: a comment over two lines gives two strings, so the
 * array also shows how a mark is split.
 */
const marked = ({ page }: Writer, style: string) => page.locator(`vq-comment.${style}`).allTextContents();

/**
 * After posting, the caret is back in the note behind the quoted words, so callers may type on
 * without a click.
 */
async function comment(writer: Writer, quote: string, text: string): Promise<void> {
  await writer.select(quote);
  await button(writer, 'Add a comment').click();
  // Keys go to whatever has the focus. Typing before the new box has it would put the text into
  // the note, over the selected quote.
  await expect
    .poll(() => writer.page.evaluate('document.activeElement.placeholder'))
    .toBe('Add a comment...');
  await writer.page.keyboard.type(text);
  await button(writer, 'Post').click();
}

test('two people discuss a text, and the threads are there when the note is opened again', {
  timeout: 180_000,
}, async () => {
  const { guid, writers } = await share(content);
  const [ana, ben] = writers;
  // Stars have to turn into bold, while the angle brackets must arrive as plain characters and not
  // as an element.
  await comment(ana, 'Monday', 'Is *this* <ok>?');
  await button(ben, 'Show comments').click();
  expect(await cards(ben).innerHTML()).toContain('Is <b>this</b> &lt;ok&gt;?');
  // Ben didn't write this comment, so he gets no menu to edit or delete it.
  expect(await button(ben, 'More actions').count()).toBe(0);
  expect(await marked(ben, 'active')).toEqual(['Monday']);

  // A half-written reply waits while the caret is elsewhere.
  const reply = ben.page.getByPlaceholder('Reply...');
  await reply.click();
  await ben.page.keyboard.type('Yes, @an');
  await ben.page.getByRole('option', { name: 'Ana María' }).waitFor();
  await ben.page.keyboard.press('Enter');
  for (const [command, text] of [
    ['undo', 'Yes, @an'],
    ['redo', 'Yes, \u00a0@anamaría\u00a0 '],
  ])
    expect([await ben.host.exec(command), await reply.inputValue()]).toEqual([true, text]);
  await ben.page.getByText('by train').click();
  await expect.poll(() => marked(ben, 'enabled')).toEqual(['Monday']);
  await ben.page.locator('vq-comment').click();
  expect(await reply.inputValue()).toBe('Yes, \u00a0@anamaría\u00a0 ');
  await reply.press('Control+Enter');
  await cards(ana).getByText('@anamaría').hover();
  await ana.page.getByRole('tooltip').getByText('Ana María').waitFor();

  // An edit and a resolution that cross.
  await Promise.all(writers.map(writer => writer.cut()));
  await button(ana, 'More actions').click();
  await ana.page.getByText('Edit', { exact: true }).click();
  // The box opens with the text as it was typed, stars and brackets included, not with the stored
  // markup. The poll also makes sure that the box has the focus before more is typed.
  await expect.poll(() => ana.page.evaluate('document.activeElement.value')).toBe('Is *this* <ok>?');
  await ana.page.keyboard.type(' Or Friday');
  await button(ana, 'Save Changes').click();
  await button(ben, 'Resolve').click();
  await Promise.all(writers.map(writer => writer.reconnect()));
  // Both changes were made while the writers were cut off, so neither knew of the other's. The
  // resolution holds at Ana's, who has no card left, and her edit isn't lost either: Ben finds 'Or
  // Friday' in the archive.
  await expect.poll(() => marked(ana, 'none'), patiently).toEqual(['Monday']);
  expect(await cards(ana).count()).toBe(0);

  await ben.host.exec('comment', { action: 'openarchive' });
  // The archive asks the host for room with a fullsize message, and the host answers with the
  // bounds. The test plays the host here and again at the closing, where it awaits the second
  // message before it answers.
  await expect.poll(() => ben.host.sent('fullsize')).toMatchObject([{ action: 'open', sender: 'archive' }]);
  await ben.host.exec('fullsize', { action: 'open', bounds: { top: 0, left: 0, width: 1000, height: 800 } });
  await ben.page.getByRole('dialog').getByText('Or Friday').waitFor();
  await button(ben, 'Unresolve').click();
  await button(ben, 'Close').click();
  await expect.poll(() => ben.host.sent('fullsize')).toHaveLength(2);
  await ben.host.exec('fullsize', { action: 'close' });
  await expect.poll(() => cards(ana).count(), patiently).toBe(1);

  await comment(ana, 'boots', 'gone again');
  await cards(ana).filter({ hasText: 'gone again' }).getByRole('button', { name: 'More actions' }).click();
  await ana.page.getByText('Delete', { exact: true }).click();
  await ana.typeAfter('train', ' or bus');
  // The loop needs no body: it runs undo until exec answers with something falsy. That takes ' or
  // bus' back, but it must not bring back the mark of the deleted comment, so one mark, that of
  // 'Monday', is left in what Ben's host saves.
  while (await ana.host.exec('undo'));
  await settled(writers);
  expect((await ben.host.saved())?.match(/-vq-comment/g)).toHaveLength(1);

  const entries = Object.values(rooms.get(guid)!.note.getMap('comments').toJSON());
  // Looks at the record in the room itself, apart from how a page shows it. The content is kept as
  // escaped markup, and the status is open because Ben took the resolution back.
  expect(entries.find(({ selection_string }) => selection_string === 'Monday')).toEqual({
    parent_comment_guid: null,
    status: 'open',
    creator_info: '1',
    content: 'Is <b>this</b> &lt;ok&gt;? Or Friday',
    selection_string: 'Monday',
    created_time: expect.any(Number),
    last_updated_time: expect.any(Number),
    tmpPrettyName: 'Ana María',
    saved: true,
    active: true,
  });
  const stored = (await ana.host.saved())!;
  await Promise.all(writers.map(({ page }) => page.close()));
  // Bea must not simply join a room that is still live, so the test waits until it has gone after
  // both pages closed.
  await expect.poll(() => rooms.has(guid), patiently).toBe(false);
  const bea = await join(guid, 2, stored);
  // Two stands for the comment on 'Monday' and Ben's reply; the deleted one on 'boots' doesn't
  // count.
  await expect.poll(() => button(bea, 'Show comments').getAttribute('data-count')).toBe('2');
  await bea.host.show(lines('another note'));
  expect(await cards(bea).count()).toBe(0);
  expect(await bea.page.locator('body').getAttribute('class')).not.toContain('pr80');
});

test('what sends a comment on the window’s lowest line is in sight', { timeout: 60_000 }, async () => {
  const { writers } = await share(lines(...Array(60).fill('above'), 'last', 'below'));
  const [ana] = writers;
  await ana.select('last');
  await button(ana, 'Add a comment').click();
  await ana.page.getByPlaceholder('Add a comment...').waitFor();
  // Scrolls until the commented line ends five pixels above the lower edge. In a window 720 high
  // with the line's bottom at 400, that is 400 - 720 + 5 = -315, which puts the bottom at 715 and
  // leaves hardly any room below.
  await ana.page
    .locator('vq-comment')
    .evaluate(text => scrollBy(0, text.getBoundingClientRect().bottom - innerHeight + 5));
  // The second text begins with three line breaks, which make the draft longer. The button must
  // still be in the window then, not just while the box is new.
  for (const line of ['Why?', '\n\n\nAnd how?']) {
    await ana.page.keyboard.type(line);
    await expect
      .poll(() => button(ana, 'Post').evaluate(post => post.getBoundingClientRect().bottom <= innerHeight))
      .toBe(true);
  }
});

test('commented text is edited as any other, and keeps its thread', { timeout: 120_000 }, async () => {
  const { writers } = await share(
    lines('one <b>two</b> three', 'four five', '<a href="http://a.test/">six</a>'),
  );
  const [ana, ben] = writers;
  await ana.select('ne ');
  // Keeps the start of the selection at 'ne ' and moves its end behind 'four' in the second line.
  // The comment gets one mark in either line, and the bold word doesn't split the first.
  await ana.page.evaluate(() =>
    getSelection()!.extend(document.querySelector('vq-note')!.children[1].firstChild!, 4),
  );
  await ana.host.exec('comment');
  await ana.page.getByPlaceholder('Add a comment...').waitFor();
  expect(await marked(ana, 'active')).toEqual(['ne two three', 'four']);
  // Leaving a thread that has no comment yet gives it up.
  await ana.select('five', 'after');
  await expect.poll(() => ana.page.locator('vq-comment').count()).toBe(0);

  await comment(ana, 'three', 'why?');
  await expect.poll(() => marked(ben, 'enabled'), patiently).toEqual(['three']);
  // Takes the commented word apart and joins it again: Enter leaves 'Xee' on a line of its own,
  // ArrowLeft goes in front of the X, and Backspace there makes 'thrXee'. The mark has to outlast
  // this as well as the formatting and the list that follow.
  await ben.typeAfter('thr', '\nX');
  await ben.page.keyboard.press('ArrowLeft');
  await ben.page.keyboard.press('Backspace');
  await ben.select('thr');
  await ben.host.exec('italic');
  await ben.host.exec('removeformat');
  await ben.host.exec('insertunorderedlist');
  await ben.typeAfter('ee', '\nnew');
  expect(await settled(writers)).toEqual(['li:one *two| thrXee', 'li:new', 'four five', 'six']);
  for (const { page, host } of writers) {
    // Whether the X belongs to the comment is left open, but the old letters must still be marked,
    // in order, for both writers.
    expect((await page.locator('vq-comment').allTextContents()).join('')).toMatch(/^thrX?ee$/);
    expect(await host.saved()).not.toMatch(/background/);
  }
  await comment(ana, 'six', 'where?');
  await ana.page.keyboard.type('78');
  expect(await ana.lines()).toContain('six78');
  // Others see the comment around the link.
  await expect.poll(() => marked(ben, 'enabled'), patiently).toContain('six');
  // The 9 goes between 'six' and the '78' that Ana typed there. The mark must still read 'six' for
  // Ben, so text added at its end joins neither the comment nor pushes it aside.
  await ben.typeAfter('six', '9');
  expect(await settled(writers)).toContain('six978');
  expect(await marked(ben, 'enabled')).toContain('six');
  await ana.select('ix');
  const resolve = ana.page.getByRole('button', { name: 'Resolve', exact: true });
  await resolve.waitFor();
  // A note that is told it is no longer active closes its open thread, so the collapse after that
  // answers false.
  await ana.host.exec('active', false);
  await resolve.waitFor({ state: 'detached' });
  expect(await ana.host.exec('comment', { action: 'collapse' })).toBe(false);
});

test('one writes over the word that one has pressed twice, though the comments go or open with that', async () => {
  const { writers } = await share(lines('one two three four <b>five</b> six'), 1);
  const [writer] = writers;
  const { page } = writer;
  await writer.select('two');
  await writer.host.exec('comment');
  await page.getByPlaceholder('Add a comment...').and(page.locator(':focus')).waitFor();
  // The first press leaves the empty draft, whose thread then goes, and the delay gives the page
  // time to change before the second. 'five' must be selected all the same, so that the 5 replaces
  // it.
  await page.getByText('five', { exact: true }).dblclick({ delay: 50 });
  await page.keyboard.type('5');
  await page.locator('vq-comment').waitFor({ state: 'detached' });
  await comment(writer, 'two', 'why?');
  await writer.host.exec('comment', { action: 'collapse' });
  // This time the first press opens hidden comments. The 2 replaces the commented word itself, and
  // yet its card is there afterwards.
  await page.locator('vq-comment').dblclick({ delay: 50 });
  await page.keyboard.type('2');
  expect(await writer.lines()).toEqual(['one 2 three four *5| six']);
  await cards(writer).getByText('why?').waitFor();
});

test('the line that one presses stays where it is, though the comments that open make all lines shorter', async () => {
  // Fifty lines of 240 characters stand on either side of the word. They wrap in a window 800
  // wide, so narrower lines make the text above taller and would push the word down if the scroll
  // position stayed as it was.
  const long = Array(50).fill('a long line '.repeat(20));
  const options = { browser: { viewport: { width: 800, height: 800 } } };
  const { writers } = await share(lines(...long, 'word', ...long), 1, options);
  const [writer] = writers;
  await comment(writer, 'word', 'why?');
  await writer.host.exec('comment', { action: 'collapse' });
  const word = writer.page.locator('vq-comment');
  const top = () => word.evaluate(element => element.getBoundingClientRect().top);
  await word.evaluate(element => element.scrollIntoView({ block: 'center' }));
  const before = await top();
  await word.click();
  await cards(writer).getByText('why?').waitFor();
  // A precision of -1 allows a difference of less than 10 / 2 = 5 pixels: with 400 before, 404
  // passes and 406 fails.
  expect(await top()).toBeCloseTo(before, -1);
  await writer.host.exec('comment', { action: 'collapse' });
  expect(await top()).toBeCloseTo(before, -1);
});

test('a comment that is half written waits until its note is opened again', async () => {
  const { guid, writers } = await share(lines('one two three'));
  const [ana, ben] = writers;
  await comment(ana, 'one', 'why?');
  const reply = ana.page.getByPlaceholder('Reply...');
  await reply.click();
  await ana.page.keyboard.type('half a reply');
  await ana.select('three');
  await ana.host.exec('comment');
  await ana.page.getByPlaceholder('Add a comment...').waitFor();
  await ana.page.keyboard.type('half a comment');
  // Two drafts are open when the note ends: a reply in a posted thread, and a first comment in a
  // thread that has none yet. Both texts must be found again after reopening, though the second
  // thread itself goes.
  await ana.host.call('cleanup');
  // The thread that nobody has begun is gone for all.
  await expect.poll(() => ben.page.locator('vq-comment').allTextContents(), patiently).toEqual(['one']);

  await reopen(ana, guid, 0, lines('one two three'));
  await ana.page.locator('vq-comment').click();
  expect(await reply.inputValue()).toBe('half a reply');
  await ana.select('two');
  await ana.host.exec('comment');
  const begun = ana.page.getByPlaceholder('Add a comment...').and(ana.page.locator(':focus'));
  expect(await begun.inputValue()).toBe('half a comment');
  // It can be said of other words.
  await ana.select('three');
  await button(ana, 'Add a comment').click();
  expect(await begun.inputValue()).toBe('half a comment');
  await ana.page.keyboard.press('Control+Enter');
  // 'two' is missing here because its thread was begun but had nothing posted when the draft moved
  // on to 'three'.
  await expect.poll(() => marked(ben, 'enabled'), patiently).toEqual(['one', 'three']);
});

test('what one writes in a thread stays, whatever others do to its text and to the thread', async () => {
  const { writers } = await share(lines('one two three'));
  const [ana, ben] = writers;
  await comment(ben, 'two', 'why?');
  await expect.poll(() => marked(ana, 'enabled'), patiently).toEqual(['two']);
  const threadId = await ben.page.locator('vq-comment').getAttribute('data-vq-comment');
  const reply = ana.page.getByPlaceholder('Reply...');
  const draft = ana.page.getByPlaceholder('Add a comment...');
  // This draft is put aside when Ana opens the thread on 'two'. It must not mix with the replies
  // below, and turns up again in the last check.
  await ana.select('three');
  await ana.host.exec('comment');
  await draft.waitFor();
  await ana.page.keyboard.type('begun');
  // Types without clicking into the box first, so it also proves that the focus has outlived what
  // Ben did in the meantime.
  const write = async (text: string, whole: string) => {
    await ana.page.keyboard.type(text);
    expect(await reply.inputValue()).toBe(whole);
  };
  await ana.page.locator('vq-comment', { hasText: 'two' }).click();
  await reply.click();
  await write('half', 'half');
  await ben.select('two');
  await ben.host.exec('delete');
  expect(await settled(writers)).toEqual(['one three']);
  await write(' a', 'half a');
  await ben.host.exec('undo');
  await ben.host.exec('comment', { action: 'resolve', threadId });
  await expect.poll(() => marked(ana, 'none'), patiently).toEqual(['two']);
  await write(' reply', 'half a reply');
  await ana.page.keyboard.press('Control+Enter');
  // Once the reply is sent, nothing holds the resolved thread open and its card goes. The reply
  // was added nonetheless: it shows when Ben reopens the thread.
  await expect.poll(() => cards(ana).count()).toBe(0);

  await ben.host.exec('comment', { action: 'reopen', threadId });
  await expect.poll(() => marked(ana, 'enabled'), patiently).toEqual(['two']);
  await ana.page.locator('vq-comment').click();
  await ana.page.getByText('half a reply').waitFor();
  await reply.click();
  await write('and more', 'and more');
  // Removes a thread while Ana is replying in it. Her box gives way to one for a first comment,
  // the text is carried over and the keys keep going there: 'and more' and ' words' become 'and
  // more words'.
  const goesOn = async (id: string | null, text: string, whole: string) => {
    await ben.host.exec('comment', { action: 'remove', id });
    await expect.poll(() => draft.count(), patiently).toBe(1);
    await ana.page.keyboard.type(text);
    expect(await draft.inputValue()).toBe(whole);
  };
  // The thread itself is gone: one begins another on the same text.
  await goesOn(threadId, ' words', 'and more words');
  await ana.page.keyboard.press('Control+Enter');
  await expect.poll(() => marked(ben, 'enabled'), patiently).toEqual(['two']);
  await ana.page.getByText('and more words').waitFor();

  await comment(ben, 'one', 'again');
  await expect.poll(() => marked(ana, 'enabled'), patiently).toContain('one');
  await ana.page.locator('vq-comment', { hasText: 'one' }).click();
  await reply.click();
  await write('last', 'last');
  await goesOn(
    await ben.page.locator('vq-comment').first().getAttribute('data-vq-comment'),
    ' one',
    'last one',
  );
  await ana.select('three');
  await draft.waitFor({ state: 'detached' });
  await expect.poll(() => marked(ben, 'enabled'), patiently).toEqual(['two']);
  await ana.host.exec('comment');
  // Two drafts wait by now, the one put aside at the start and the one from the removed thread.
  // They are joined by a line break, the older first, so neither replaces the other.
  expect(await draft.inputValue()).toBe('begun\nlast one');
});

test.each(['Control+Enter', 'Escape'])(
  'who ends a comment by %s whose words another has deleted writes on in their line',
  async key => {
    const { writers } = await share(lines('one', 'two three four', 'five'));
    const [ana, ben] = writers;
    await ana.select('three');
    await ana.host.exec('comment');
    await ana.page.getByPlaceholder('Add a comment...').and(ana.page.locator(':focus')).waitFor();
    // Control+Enter needs some text to post, while Escape gives up a box that is still empty.
    if (key !== 'Escape') await ana.page.keyboard.type('why?');
    await ben.select('three');
    await ben.host.exec('delete');
    await settled(writers);
    await ana.page.keyboard.press(key);
    await ana.page.keyboard.type('!');
    // Index 1 is the middle line. The place within it is left open, but the caret must not jump to
    // 'one' or 'five' because the word it belonged to is gone.
    expect((await settled(writers))[1]).toContain('!');
  },
);

test('who is done with a comment, or gives it up, writes on behind its words', async () => {
  const { writers } = await share(lines('one two three'), 1);
  const [writer] = writers;
  const { page } = writer;
  // A full stop is typed after each of these endings without a click, so three stops behind 'two'
  // prove that the caret came back there. The last ending alone leaves a thread, and the presses
  // below work on that one.
  const ends: [text: string, end: () => Promise<void>][] = [
    ['', () => page.keyboard.press('Escape')],
    ['half', () => button(writer, 'Cancel').click()],
    ['whole', () => page.keyboard.press('Control+Enter')],
  ];
  for (const [text, end] of ends) {
    await writer.select('two');
    await writer.host.exec('comment');
    await page.getByPlaceholder('Add a comment...').and(page.locator(':focus')).waitFor();
    await page.keyboard.type(text);
    await end();
    await page.keyboard.type('.');
  }
  expect(await writer.lines()).toEqual(['one two... three']);

  const edit = async () => {
    await button(writer, 'More actions').click();
    await page.getByText('Edit', { exact: true }).click();
    await page.locator('textarea:focus').waitFor();
  };
  // Lists buttons that are pressed twice in a row, with what must be open before. The second click
  // may meet a page that the first has changed, and must not take the caret elsewhere. Resolve
  // stands last, as it ends the thread that the other entries use.
  const presses: [name: string, begin?: () => Promise<void>][] = [
    ['Cancel', edit],
    ['Save Changes', edit],
    [
      'Post',
      async () => {
        await page.getByPlaceholder('Reply...').fill('half');
        await button(writer, 'Cancel').dblclick({ delay: 40 });
        // The box is empty again, and stays ready.
        await page.keyboard.type('reply');
      },
    ],
    ['Hide comments', () => page.getByPlaceholder('Reply...').fill('half')],
    ['Resolve'],
  ];
  // The caret is set right behind 'two' before each round, so a later digit goes in front of the
  // earlier ones: 'two0', then 'two10', up to 'two43210'.
  for (const [i, [name, begin]] of presses.entries()) {
    await writer.select('two', 'after');
    await begin?.();
    await button(writer, name).dblclick({ delay: 40 });
    await page.keyboard.type(`${i}`);
  }
  expect(await writer.lines()).toEqual(['one two43210... three']);
  // What one writes there isn't commented.
  const commented = () => page.locator('vq-note vq-comment').allTextContents();
  expect(await commented()).toEqual(['two']);
  const keyboard = await page.context().newCDPSession(page);
  // Writes as an input method does: 'ab' is composed as 'a', then as 'ab', and the final insert
  // takes the place of the composition instead of adding to it.
  const compose = async (...words: string[]) => {
    for (const word of words) {
      for (const text of [word[0], word]) await composeWord(keyboard, text);
      await keyboard.send('Input.insertText', { text: word });
    }
  };
  await writer.select('two');
  await writer.host.exec('bold');
  await writer.select('two', 'after');
  // A composition that is emptied again must leave no letter behind, and the x after it must still
  // land behind 'two'.
  for (const text of ['n', '']) await composeWord(keyboard, text);
  await page.keyboard.type('x');
  await compose('ab', 'cd');
  // New text takes on the bold of 'two' but not its comment: the bold part grows to 'twoxabcd'
  // while the mark still holds 'two'.
  expect([await writer.lines(), await commented()]).toEqual([['one *twoxabcd|43210... three'], ['two']]);
  // What one writes over the words is.
  await writer.select('two');
  await compose('ef', 'gh');
  expect(await commented()).toEqual(['efgh']);
  await writer.select('ef');
  await writer.host.exec('underline');
  for (const text of [' a b', 'new']) {
    await page.evaluate(() => getSelection()!.selectAllChildren(document.querySelector('vq-comment')!));
    await page.keyboard.type(text);
    // The join puts a comma between pieces, so this also fails if the underlined 'ef' has left the
    // mark in two.
    expect((await commented()).join().replaceAll('\u00a0', ' ')).toBe(text);
  }

  await comment(writer, 'three', 'first');
  const reply = page.getByPlaceholder('Reply...');
  await reply.click();
  await writer.host.exec('comment', { action: 'collapse' });
  await writer.host.settle();
  expect(await button(writer, 'Show comments').count()).toBe(1);
  await page.keyboard.type('a');
  await writer.host.settle();
  // Writing on doesn't bring them back.
  await button(writer, 'Show comments').click();
  await writer.select('three');
  await reply.click();
  await comment(writer, 'one', 'second');
  await reply.click();
  await cards(writer).last().click();
  await page.keyboard.type('b');
  await writer.select('three', 'after');
  await reply.click();
  await button(writer, 'More actions').last().click();
  await page.getByText('Delete', { exact: true }).click();
  await reply.waitFor({ state: 'detached' });
  await page.keyboard.type('c');
  // Each of the three letters followed another way out of the reply box: hiding the comments,
  // clicking a card, deleting the thread. All went in right behind 'three', the latest nearest to
  // it, hence 'cba'.
  expect(await writer.lines()).toEqual(['one *newxabcd|43210... threecba']);
});
