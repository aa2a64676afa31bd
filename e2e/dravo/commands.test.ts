/*
 * Drives a note editor in a real browser and checks what is left after host commands, keys, mouse
 * and touch have met in it. One browser serves the whole run, while a test opens a page of its own
 * and keeps it in the shared `host`, which is closed after the test. A test usually fills the note
 * with `show`, sends commands as the app would with `exec` or `call`, then acts as the user does.
 * The outcome is read from the saved markup, from the page itself or from the messages sent to the
 * host. Typing straight after a command is the usual probe for focus and caret: the letters land
 * where the editor has left them.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { DravoShellPage, type HostCall, lines } from './dravoShellPage.ts';

let browser: Browser;
/**
 * Tests assign this variable rather than a local one, since the hook after each test closes the
 * page through it. That holds as long as the tests run one after another; run side by side, they
 * would overwrite each other's page.
 */
let host: DravoShellPage;

beforeAll(async () => {
  browser = await launch();
});
afterEach(() => host.page.close());
afterAll(() => browser.close());

/**
 * `hasTouch` is what lets `tap()` work at all. With `isMobile` the browser lays out as a phone
 * does, where content that is too wide can enlarge `innerWidth`; the tests on wide notes depend on
 * that.
 */
const phone = { viewport: { width: 390, height: 700 }, hasTouch: true, isMobile: true };

test('a summary and a Word document made on a dark page have the light colours', async () => {
  host = await DravoShellPage.open(browser);
  await host.show(lines('plain', '<span style="color: rgb(0, 0, 200);">blue</span>'));
  await host.typeAfter('plain', '');
  // Breaks the line within its block, which is why the exported document is expected to have
  // `<w:br/>` between the two words.
  await host.page.keyboard.press('Shift+Enter');
  await host.page.keyboard.type('next');
  const word = async () => (await host.query<{ document: string }>('exportWord')).document;
  // Taken before dark mode is turned on, as the measure for the second export, which has to equal
  // it character for character.
  const light = await word();
  expect(light).toMatch(/plain<.*<w:br\/>.*next/);
  await host.exec('darkmode', true);
  expect(await word()).toBe(light);
  await host.exec('summary', { summary: 'short', evaluationLink: 'https://a.b/' });
  const saved = await host.saved();
  // The same grey may be written in either notation, so both are accepted.
  expect(saved).toMatch(/rgb\(247, 247, 247\)|#f7f7f7/);
  expect(saved).toContain('rgb(0, 181, 72)');
  expect(saved).not.toMatch(/inversion|--light/);
  expect(await host.call('queryCommandValue', 'summary')).toContain('short');
  const ground = host.page.locator('vq-note > [style*="--vq-summary"]').first();
  // The page itself is still dark here: the block must be drawn in something other than the light
  // grey that was just found in the saved markup.
  expect(await ground.evaluate(block => getComputedStyle(block).backgroundColor)).not.toContain('247');
});

test('who deletes a letter on a dark page that then turns light writes on in the colour of the text', async () => {
  host = await DravoShellPage.open(browser);
  await host.exec('darkmode', true);
  await host.show(lines('one <span style="color: rgb(200, 0, 0);">red</span>'), { darkmode: true });
  await host.typeAfter('one', '');
  // Three steps to the left pass over "red", so the caret stands between the plain text and the
  // coloured word.
  for (let letter = 0; letter < 3; letter++) await host.page.keyboard.press('ArrowLeft');
  await host.page.keyboard.type('ab');
  await host.page.keyboard.press('Backspace');
  await host.exec('darkmode', false);
  await host.page.keyboard.type('c');
  // "ab" less one letter, then "c", gives "ac". It has to follow "one " directly, with no element
  // around either letter: a colour kept from the dark page would show up as a span here.
  expect(await host.saved()).toMatch(/^<div>one ac<span/);
});

test('on a phone a scroll ticks no task, a tap does, and a picked day is the user’s own', async () => {
  // The zone lies west of UTC, so a picked day that was read as midnight UTC would turn into the
  // day before: 5 March would be shown as 4 March.
  host = await DravoShellPage.open(browser, { ...phone, timezoneId: 'America/Los_Angeles' });
  const list = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
  await host.show(lines('before') + list, { tasks: true, env: { client: 'android' } });
  // 2e12 milliseconds fall in May 2033, which is how the button for the day is found further down.
  await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk', dueDate: 2e12 }] });
  // Two buttons bear the task's title: the first ticks it, the second opens it.
  const [check, open] = [0, 1].map(at => host.page.getByRole('button', { name: 'milk' }).nth(at));
  const { x, y } = (await check.boundingBox())!;
  // Playwright's own touchscreen can tap but not drag, so the scroll is sent as raw touch events
  // through the DevTools protocol, which Chromium alone offers.
  const session = await host.page.context().newCDPSession(host.page);
  // The finger lands on the check box, 5 pixels below its top, and slides down to 90. The last
  // entry has no distance, so `by` is undefined and the list of touch points is empty, as the
  // protocol demands for `touchEnd`.
  for (const [type, by] of [['touchStart', 5], ['touchMove', 40], ['touchMove', 90], ['touchEnd']] as const)
    await session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: by ? [{ x: x + 5, y: y + by }] : [],
    });
  await open.tap();
  await host.page.getByRole('button', { name: /2033/ }).tap();
  await host.page.locator('input[type="date"]').fill('2040-03-05');
  await host.page.getByRole('button', { name: 'OK' }).tap();
  await host.page.getByRole('button', { name: 'Mar 5, 2040' }).waitFor();
  await check.tap();
  // Polled because the messages arrive some time after the taps. An array has to match in length
  // too, so a tick caused by the scroll would fail as one message too many. The first update comes
  // from the picked day and still says unticked; the second comes from the tap.
  await expect
    .poll(() => host.sent('task'))
    .toMatchObject([
      { action: 'get' },
      { action: 'open', data: { id: 'a' } },
      { action: 'update', data: [{ checked: false }] },
      { action: 'update', data: [{ checked: true }] },
    ]);
});

test('a task that was due today is late once the day is over', async () => {
  host = await DravoShellPage.open(browser);
  // Months count from zero, so this is 5 January, two minutes before midnight.
  const now = new Date(2026, 0, 5, 23, 58);
  // The clock has to be replaced before the note is shown, so that timers the task starts run on
  // the replaced one.
  await host.page.clock.install({ time: now });
  const list = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
  await host.show(lines('before') + list, { tasks: true });
  const task = { id: 'a', title: 'milk', dueDate: now.getTime() };
  await host.exec('task', { action: 'update', data: [task] });
  await host.page.getByRole('button', { name: 'Today' }).waitFor();
  // Three minutes, not hours: the format is minutes and seconds. 23:58 becomes 00:01 of the next
  // day, and the label has to change without another command or a press.
  await host.page.clock.fastForward('03:00');
  await host.page.getByRole('button', { name: 'Yesterday' }).waitFor();
});

// Both nights precede a change of the clocks in Berlin. The first is 23:30 on 28 March; 24 hours
// later it is 00:30 on the 30th, a day too far. The second is 00:30 on 25 October, a day of 25
// hours; 24 hours later it is 23:30 on that same day. Counting hours instead of days would
// therefore fail in both cases.
test.each([Date.UTC(2026, 2, 28, 22, 30), Date.UTC(2026, 9, 24, 22, 30)])(
  'tomorrow is the next day, also when the clocks change then (%i)',
  async time => {
    host = await DravoShellPage.open(browser, { timezoneId: 'Europe/Berlin' });
    await host.page.clock.install({ time });
    const list = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
    await host.show(lines('before') + list, { tasks: true });
    await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk', dueDate: time }] });
    await host.page.getByRole('button', { name: 'Today' }).click();
    await host.page.getByRole('button', { name: 'Tomorrow' }).click();
    await host.page.locator('[data-overdue]').getByText('Tomorrow').waitFor();
  },
);

test('on a phone the current hit stands below the search panel, which fits there, and its marks end with the note', async () => {
  host = await DravoShellPage.open(browser, phone);
  // Sixty lines between the hits put them further apart than the screen is high, so the step to
  // the second one has to scroll.
  const filler = Array.from({ length: 60 }, () => 'text');
  await host.show(lines('cat', ...filler, 'cat', ...filler));
  await host.exec('search', { search: 'cat' });
  for (const _ of [1, 2]) {
    // In one turn: the marks are drawn anew whenever the note's size changes.
    const [hit, panel] = await host.page.evaluate(() =>
      ['.vq-find-result-active', 'vq-search'].map(selector =>
        document.querySelector(selector)!.getBoundingClientRect().toJSON(),
      ),
    );
    // Measured from the panel's lower edge, so the hit must be neither behind the panel nor, by
    // the next line, further down than 400 of the 700 pixels.
    expect(hit.y).toBeGreaterThan(panel.y + panel.height);
    expect(hit.y).toBeLessThan(400);
    await host.page.getByRole('button', { name: 'Next' }).tap();
  }
  await host.page.setViewportSize({ width: 320, height: 568 });
  const close = host.page.getByRole('button', { name: 'Close' });
  // Adds up layout offsets, which tell where the button ends in the panel. On the narrower screen
  // that has to be less than 288, or 320 less twice 16. It is polled as the layout follows the new
  // size.
  const end = () => close.evaluate((button: HTMLElement) => button.offsetLeft + button.offsetWidth);
  await expect.poll(end).toBeLessThan(320 - 2 * 16);
  await host.page.keyboard.press('Escape');
  // A line from the first filler, well away from both hits, stands for what the user is reading.
  const read = host.page.locator('vq-note > div').nth(40);
  await read.evaluate(line => line.scrollIntoView({ block: 'center' }));
  const { y } = (await read.boundingBox())!;
  // Opening and closing the panel without a term must not move the text that is being read. With
  // zero digits, `toBeCloseTo` allows less than half a pixel.
  for (const show of [true, false]) {
    await host.exec('search', { show });
    expect((await read.boundingBox())!.y).toBeCloseTo(y, 0);
  }
  await host.exec('search', { search: 'cat' });
  // Another note is shown while the search is still open, so the marks, the bar and the panel have
  // to go without being closed first.
  await host.show(lines('other'));
  expect(await host.page.locator('.vq-find-result, .vq-highlight-bar, vq-search').count()).toBe(0);
  expect(await host.call('queryCommandEnabled', 'context')).toBe(false);
});

test('hits beyond the edge of a wide table leave a phone’s page as it is, and the others are marked', async () => {
  host = await DravoShellPage.open(browser, phone);
  const { page } = host;
  // Six cells of 150 pixels make 900, so on a screen of 390 the hits from the fourth cell on lie
  // beyond its edge.
  const cells = Array.from({ length: 6 }, (_, i) => `<td style="width: 150px;">cat${i}</td>`);
  await host.show(`<table style="width: 900px;"><tbody><tr>${cells.join('')}</tr></tbody></table>`);
  await host.exec('search', { search: 'cat' });
  // Marks drawn out there could widen the document, and the phone would then zoom out and report a
  // larger `innerWidth`. Both numbers have to stay at the width of the screen.
  expect(await page.evaluate(() => [innerWidth, document.documentElement.scrollWidth])).toEqual([390, 390]);
  // The marks of the search must be gone first, or the count below could not tell them from those
  // that `accentuate` draws.
  await page.keyboard.press('Escape');
  const marks = page.locator('.vq-find-result');
  await expect.poll(() => marks.count()).toBe(0);
  const { items } = await host.query<{ items: object[] }>('find', { value: 'cat' });
  const look = () => page.locator('vq-note td').first().screenshot();
  const before = await look();
  await host.exec('accentuate', { boxes: items });
  // As the toolbar does after each move.
  await host.call('queryCommandValue', 'search');
  expect(await marks.count()).toBe(6);
  // Counting elements does not show that they can be seen, so the picture of the first cell has to
  // differ from the one taken without marks.
  await expect.poll(async () => (await look()).equals(before)).toBe(false);
  expect(await page.evaluate(() => innerWidth)).toBe(390);
});

test('on a phone hits are marked all over a clipped page that is wider than the window', async () => {
  host = await DravoShellPage.open(browser, phone);
  // Aligned to the right in 900 pixels, the word lies wholly outside a window of 390.
  await host.show('<div style="width: 900px; text-align: right;">cat</div>');
  await host.exec('search', { search: 'cat' });
  // Returns the right edges of the mark and of the element that holds it. The holder must reach at
  // least as far as the mark, or it could cut the mark off.
  const edges = (mark: Element) =>
    [mark, mark.parentElement!].map(element => element.getBoundingClientRect().right);
  const [mark, room] = await host.page.locator('.vq-find-result').evaluate(edges);
  expect(mark).toBeGreaterThan(800);
  expect(room).toBeGreaterThanOrEqual(mark);
});

// The second entry is the whole call to the host, spread into `host.call` below, so another way of
// ending needs just another row.
test.each<[string, HostCall]>([
  ['the app ends the writing', ['execCommand', 'active', false]],
  ['another note comes', ['cleanup']],
])('a day that was typed for a task is kept when %s', async (_, end) => {
  host = await DravoShellPage.open(browser);
  await host.show('<div><img src="x.png" style="-vq-tasks: a;" /></div>', { tasks: true });
  await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk' }] });
  await host.page.getByRole('button', { name: 'Due date', exact: true }).click();
  // The day is typed but not confirmed: no OK, no Enter. The call that follows is all that can
  // make the editor keep it.
  await host.page.locator('input[type="date"]').fill('2040-03-05');
  await host.call(...end);
  // A day is sent as noon in local time. No time zone is set for the page, so the test and the
  // browser both use that of the machine.
  const data = [{ id: 'a', dueDate: new Date(2040, 2, 5, 12).getTime() }];
  await expect.poll(async () => (await host.sent('task')).at(-1)).toMatchObject({ data });
});

test('who picks a task’s day by a double click writes on in its title, and the task below stays', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show('<div><img src="x.png" style="-vq-tasks: a,b;" /></div>', { tasks: true });
  const data = ['milk', 'bread'].map((title, i) => ({ id: 'ab'[i], title }));
  await host.exec('task', { action: 'update', data });
  const titles = page.locator('vq-components textarea');
  await titles.first().click();
  await page.keyboard.press('End');
  await page.getByRole('button', { name: 'Due date' }).first().click();
  // The first click picks the day, which may take the panel away from under the pointer before the
  // second one. If that second click reached the task below, the "!" would end up in "bread".
  await page.getByRole('button', { name: 'Tomorrow' }).dblclick({ delay: 50 });
  await page.keyboard.type('!');
  const written = () => titles.evaluateAll(all => all.map(title => (title as HTMLTextAreaElement).value));
  expect(await written()).toEqual(['milk!', 'bread']);
});

test('who closes a panel writes on where they were, or at what they had searched for', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  const list = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
  await host.show(lines('one two', 'three') + list, { tasks: true, lookup: 1 });
  await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk' }] });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const title = page.locator('vq-components textarea');
  // Ways to open a panel and leave it again. They run in order from the text and, for the first
  // three, once more from the task's title, so each has to leave the task without a day: the
  // button is looked up by the name "Due date".
  const panels = [
    async () => {
      await button('Due date').click();
      // Past the days that have a button.
      for (let i = 0; i < 5; i++) await page.keyboard.press('Tab');
      // The date field takes the digits as month, day and year, so this is 5 March 2040.
      await page.keyboard.type('03052040');
      await page.keyboard.press('Enter');
      // The button now bears the day as its name. Clearing it brings back "Due date", which the
      // next entry looks for.
      await button('Mar 5, 2040').click();
      await button('Clear').click();
    },
    async () => {
      await button('Due date').click();
      await page.keyboard.press('Escape');
    },
    async () => {
      await button('Due date').click();
      await button('Add assignee').click();
      // Waits until the new field has the focus; an Escape sent earlier could reach the panel for
      // the day instead.
      await page.getByPlaceholder('Add assignee').and(page.locator(':focus')).waitFor();
      await page.keyboard.press('Escape');
    },
    async () => {
      await host.exec('search', { search: 'nowhere' });
      await page.keyboard.press('Escape');
    },
    // The end of one line and the start of the next: nobody means to write over both.
    async () => {
      await host.exec('search', { search: '2three' });
      await page.keyboard.press('Escape');
    },
  ];
  await host.typeAfter('one two', '');
  // Nothing is clicked between a panel and its digit. The digits line up as "01234" behind "one
  // two" if the caret comes back after each panel.
  for (const [number, use] of panels.entries()) {
    await use();
    await page.keyboard.type(`${number}`);
  }
  await title.click();
  await page.keyboard.press('End');
  for (const use of panels.slice(0, 3)) {
    await use();
    await page.keyboard.type('!');
  }
  expect(await title.inputValue()).toBe('milk!!!');
  // Who turns back to the text has chosen a day, or none.
  for (const day of ['2040-03-06', '']) {
    await page.locator('vq-note').getByText('one two').click();
    await button(day ? 'Due date' : 'Mar 6, 2040').click();
    if (day) await page.locator('input[type="date"]').fill(day);
    await page.locator('vq-note').getByText('one two').click();
    // The panel must be gone before the next round, which would otherwise find the old date field.
    await page.locator('input[type="date"]').waitFor({ state: 'detached' });
  }
  await button('Mar 6, 2040').click();
  await page.locator('input[type="date"]').fill('2040-03-07');
  // Going from the date straight to another panel keeps the day as well, with no OK in between.
  await button('Add assignee').click();
  await button('Mar 7, 2040').waitFor();
  await page.keyboard.press('Escape');
  await button('Mar 7, 2040').click();
  await page.locator('input[type="date"]').fill('2040-03-08');
  // Focused, not pressed: Tab then leads out of the panel, and leaving it has to be enough to keep
  // the day.
  await button('OK').focus();
  // The first leads out of the page, which knows of nothing yet.
  for (const _ of [1, 2]) await page.keyboard.press('Tab');
  await button('Mar 8, 2040').waitFor();
  await host.exec('search', { search: 'three' });
  await page.getByPlaceholder('Replace with').fill('five');
  await button('Replace').click();
  await page.keyboard.press('Escape');
  expect(await page.locator('vq-search').count()).toBe(0);
  // Closing the panel leaves the found word selected, so the typed "four" takes the place of
  // "five" and does not come after it.
  await host.exec('search', { search: 'five' });
  await button('Close').click();
  await page.keyboard.type('four');
  expect(await host.saved()).toContain(lines('one two01234', 'four'));
  await host.exec('search');
  // The caret is put into the text while the panel is open. A search without a hit must then lead
  // back to that place, so the "5" follows "01234".
  await host.typeAfter('one two', '');
  await page.getByPlaceholder('Find text in note').click();
  await page.keyboard.type('nowhere');
  await page.keyboard.press('Escape');
  await page.keyboard.type('5');
  expect(await host.saved()).toContain(lines('one two012345', 'four'));
});

test('a line that a press has made a task is one again by undo, and a selected task can be copied', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('top', '<vq-todo checked="false" />milk', 'end'), { tasks: true });
  await host.typeAfter('milk', '');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('or tea');
  // Saved before the press, because a single undo has to bring back exactly this markup, line
  // break included.
  const content = await host.saved();
  const { x, y } = (await page.getByText('milk').boundingBox())!;
  // The pointer goes over the line first and then to its left, as a hand would, before it presses
  // in the margin beside the words.
  await page.mouse.move(x + 30, y + 12);
  await page.mouse.move(x - 10, y + 12);
  await page.mouse.click(x - 10, y + 12);
  const titles = () =>
    page.locator('textarea').evaluateAll(all => all.map(title => (title as HTMLTextAreaElement).value));
  await expect.poll(titles).toEqual(['milk\nor tea']);
  await page.keyboard.press('Control+z');
  expect(await host.saved()).toBe(content);
  await host.exec('redo');
  await page.locator('textarea').click();
  // Puts the copied text into the page's title, where the test can read it without permission for
  // the clipboard.
  await page.evaluate(() =>
    document.addEventListener('copy', ({ clipboardData }) => {
      document.title = clipboardData!.getData('text/plain');
    }),
  );
  // The first Ctrl+A is pressed within the title, the second goes on to the task as a whole. Hence
  // the copy starts with "- [ ] ", and the line break in the title has become a space.
  for (const key of ['a', 'a', 'c']) await page.keyboard.press(`Control+${key}`);
  expect(await page.title()).toBe('- [ ] milk or tea');
});

test('the marks of a search stay on their words when the note is enlarged or a picture comes', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('one cat', '<img src="x.png" />', 'cat two'));
  await host.exec('search', { search: 'cat' });
  // Measures how far the last mark is from its word. The range covers the first three letters of
  // the last line, "cat", and the result is the rounded distance between the two upper left
  // corners.
  const distance = () =>
    page.evaluate(() => {
      const word = document.createRange();
      word.selectNodeContents(document.querySelector('vq-note')!.lastElementChild!);
      word.setEnd(word.startContainer.firstChild!, 3);
      const mark = [...document.querySelectorAll('.vq-find-result')].at(-1)!.getBoundingClientRect();
      const { left, top } = word.getBoundingClientRect();
      return Math.round(Math.hypot(mark.left - left, mark.top - top));
    });
  // A picture of 200 by 200 pixels that needs no network; once it replaces the other source, the
  // line below it moves down.
  const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200"/>')}`;
  // The changes add up, as none is taken back: the zoom still applies when the picture comes, and
  // both do when the header is shown.
  for (const change of [
    () => host.exec('zoomscale', 1.5),
    () => page.locator('vq-note img').evaluate((image, url) => image.setAttribute('src', url), picture),
    () => host.exec('noteheader', { title: 'Title', visible: true }),
  ]) {
    await change();
    await expect.poll(distance).toBeLessThan(3);
  }
});

test('by keyboard one searches, replaces and writes on; Tab leads to the panel’s buttons', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('tea', 'end'));
  await host.typeAfter('end', '');
  await host.exec('search');
  for (const text of ['tea', 'milk']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  const button = page.getByRole('button', { name: 'Replace', exact: true });
  // Tabs on until the button has the focus, five times at most, so the test does not depend on how
  // many controls come before it.
  for (let i = 0; i < 5 && !(await button.and(page.locator(':focus')).count()); i++)
    await page.keyboard.press('Tab');
  // Enter presses the focused button and Escape closes the panel. The "!" must then follow "end",
  // where the caret stood before the search.
  for (const key of ['Enter', 'Escape']) await page.keyboard.press(key);
  await page.keyboard.type('!');
  expect(await host.saved()).toBe(lines('milk', 'end!'));
});

test('a host’s command is for the field that one writes in, and leaves the note as it is', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  const list = '<div><img src="x.png" style="-vq-tasks: a;" /></div>';
  await host.show(lines('<b>one</b> two') + list, { tasks: true });
  await host.exec('task', { action: 'update', data: [{ id: 'a', title: 'milk' }] });
  await host.exec('search');
  // The title ends up as "tea", yet the saved note has to equal this: the markup names a task by
  // its id and does not hold its title.
  const before = await host.saved();
  for (const field of [page.locator('vq-components textarea'), page.getByPlaceholder('Replace with')]) {
    await field.fill('eggs');
    // None of these may touch the field's text, its focus or its caret. If one did, the "!" would
    // not come right after "eggs".
    for (const name of ['removeformat', 'simpletext', 'plaintext', 'cut', 'prepaste']) await host.exec(name);
    await page.keyboard.type('!');
    expect(await field.inputValue()).toBe('eggs!');
    // Has to select the field's text and no more, so that "tea" replaces it while the note stays
    // whole.
    await host.exec('selectall');
    await page.keyboard.type('tea');
    expect(await field.inputValue()).toBe('tea');
  }
  // A task that is selected as a row stays too.
  await page.locator('vq-components textarea').click({ modifiers: ['Meta'] });
  await page.getByPlaceholder('Replace with').click();
  // The focus is in the panel's field, so the command must not take away the row that was selected
  // before.
  await host.exec('delete');
  expect(await host.saved()).toBe(before);
});

test('who links words in the app, prints, or presses a card beside the note writes on', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  await host.show(lines('one'));
  await page.locator('vq-note').click();
  await page.keyboard.press('Home');
  await page.keyboard.press('Shift+End');
  await host.exec('createlink', { url: 'https://a.example/' });
  // Linking leaves the caret behind the words. One Backspace therefore takes the last letter,
  // "one" becoming "on", where a remaining selection would have been deleted whole.
  await page.keyboard.press('Backspace');
  expect(await page.locator('vq-note a').textContent()).toBe('on');
  await host.exec('undo');
  await page.keyboard.type('two');
  expect(await page.locator('vq-note a').textContent()).toBe('one');
  // The browser would leave the hidden note only later, and an early key would lose the caret.
  const answers = await host.calls(['execCommand', 'printpreview', {}, {}], ['queryCommandValue', 'focus']);
  expect(answers).toEqual([true, 'false']);
  await page.keyboard.press('PageDown');
  // Ends the preview. The caret has to be back without a click, so that "three" follows "two".
  await host.call('execCommand', 'printpreview', {}, { disable: true });
  await page.keyboard.type('three');
  await host.exec('context', { visible: true, expanded: true, items: [{ kind: 'note', title: 'Tom' }] });
  await page.getByText('Tom').click();
  await page.keyboard.type('four');
  expect(await page.locator('vq-note').innerText()).toBe('onetwothreefour');
});

test('what the app does to a line, or puts in, right after it has linked words there keeps them', async () => {
  host = await DravoShellPage.open(browser);
  for (const command of ['inserttodo', 'inserthorizontalrule']) {
    await host.show(lines('one'));
    // A double click near the corner of the line selects its one word, which is then linked.
    await host.page.getByText('one').dblclick({ position: { x: 5, y: 5 } });
    await host.exec('createlink', { url: 'https://a.example/' });
    // Sent with no key or click since the link was made. A command that replaced the linked words
    // would lose them, so the pattern asks for the link first and "two" after it.
    await host.exec(command);
    await host.page.keyboard.type('two');
    expect(await host.saved()).toMatch(/>one<\/a>.*two/);
  }
});

test('who selects anew what has only stayed selected, or up to a rule, replaces it', async () => {
  host = await DravoShellPage.open(browser);
  const selectAll = () => host.page.keyboard.press('Control+a');
  const selectWord = () => host.page.getByText('one').dblclick({ position: { x: 5, y: 5 } });
  // Keys, mouse and a command from the host, since each can select the very words that are
  // selected already. Typing must then replace them, link included, and not go on behind them.
  for (const select of [selectAll, selectWord, () => host.exec('selectall')]) {
    await host.show(lines('one'));
    await selectWord();
    await host.exec('createlink', { url: 'https://a.example/' });
    await select();
    await host.page.keyboard.type('two');
    expect(await host.saved()).toBe(lines('two'));
  }
  await host.show(`${lines('one')}<hr />${lines('three')}`);
  await host.typeAfter('one', '');
  await host.page.keyboard.press('Home');
  // Extends the selection from the start of the line to the rule. The typed word replaces the
  // line, but the rule at its end has to stay.
  await host.page.locator('vq-note hr').click({ modifiers: ['Shift'] });
  await host.page.keyboard.type('two');
  expect(await host.saved()).toBe(`${lines('two')}<hr />${lines('three')}`);
});

test('what the app cuts from the search comes into an empty note', async () => {
  host = await DravoShellPage.open(browser);
  await host.show(lines(''), { clipboard: { intercept: true } });
  await host.exec('search');
  await host.page.getByPlaceholder('Find text in note').fill('milk');
  await host.exec('selectall');
  await host.exec('cut');
  await host.page.locator('vq-note').click();
  // The content comes with the command itself, so the result does not hang on what the system's
  // clipboard holds.
  await host.exec('paste', { type: 'html', value: 'milk' });
  expect(await host.saved()).toBe(lines('milk'));
});

test('keys that copy and cut with nothing selected leave the clipboard as it is', async () => {
  // Without these permissions the page could neither fill the clipboard nor read it back.
  host = await DravoShellPage.open(browser, { permissions: ['clipboard-read', 'clipboard-write'] });
  const { page } = host;
  await host.show(lines('one'), { clipboard: { intercept: true } });
  // A plain click sets the caret and selects nothing, so neither key has anything to copy.
  await page.getByText('one').click();
  await page.evaluate("navigator.clipboard.writeText('milk')");
  for (const key of ['Control+c', 'Control+x']) {
    await page.keyboard.press(key);
    expect(await page.evaluate('navigator.clipboard.readText()')).toBe('milk');
  }
});

test('who drags a picture, if only back to its place, and writes on keeps it', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  const url = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="50"/>')}`;
  // The hash ties the element to the entry among the resources, whose state and address let the
  // picture be drawn and measured.
  await host.show(lines('<vq-media hash="a1" type="image/png" width="200" />'), {
    rte: { resources: { a1: { hash: 'a1', mime: 'image/png', state: 'loaded', url } } },
  });
  const { x, y } = (await page.locator('vq-note img').boundingBox())!;
  await page.mouse.move(x + 50, y + 20);
  await page.mouse.down();
  // Goes out to 90 and back to 60, ten pixels from where the button was pressed. The steps send
  // moves in between, so the browser sees a drag and not a jump.
  for (const by of [90, 60]) await page.mouse.move(x + by, y + 25, { steps: 4 });
  await page.mouse.up();
  await page.keyboard.type('ab');
  // The letters have to stand behind the picture at the end of the line. Had it stayed selected,
  // typing could have replaced it.
  expect(await host.saved()).toMatch(/<vq-media [^>]*\/>ab<\/div>$/);
});

test('who selects a word, presses a card, a check box or a file elsewhere, and writes on keeps the word', async () => {
  host = await DravoShellPage.open(browser);
  const { page } = host;
  const address = 'https://docs.google.com/document/d/abc/edit';
  // A row holds the client, what the second line contains, the text that is still selected after
  // the press, and what is saved after "!". Pressing the card ends the selection of the word, so
  // the "!" goes behind the card's link; in the other two rows "two" stays selected.
  const pressed = [
    // The next key is meant for the card.
    ['web', `<a href="${address}" rev="vq_rl_small">${address}</a>`, '', /one two<.*<\/a>!/],
    ['web', '<vq-todo checked="false"/>milk', 'two', /one two!/],
    ['ios', '<vq-media hash="a1" type="application/zip" />', 'two', /one two!/],
  ] as const;
  for (const [client, content, selected, written] of pressed) {
    await host.show(lines('one two', content), { env: { client }, rte: { richLinks: true } });
    // 40 pixels from the left lies the second word, "two".
    await page.getByText('one two').dblclick({ position: { x: 40, y: 5 } });
    await page.locator('vq-note img').click();
    expect(await page.evaluate(() => String(getSelection()))).toBe(selected);
    // Although "two" is still selected in two of the rows, the key must be added behind it: "one
    // two!" and not "one !".
    await page.keyboard.type('!');
    expect(await host.saved()).toMatch(written);
  }
});
