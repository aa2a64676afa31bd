/** A form's code is fetched when it is first asked for. What is typed on the way there is meant for the form. */
import { afterAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';
import { media, resources } from './kordoMedia.ts';

const browser = await launch();
afterAll(() => browser.close());

/** A page with a word selected, on which no further code arrives before `deliver`. */
async function open(more = '') {
  // Every call opens its own page, so the changed `head` of one test can't reach the next. The
  // tests close their page themselves.
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1400, height: 800 } });
  const { page } = editor;
  // The handler neither connects to a server nor answers, so the socket to the rooms stays open
  // and silent. It stands before `initialize` because Playwright routes only the sockets that are
  // created after this call.
  await page.routeWebSocket(/rooms/, () => {});
  await editor.initialize({
    rte: { active: true, aiConfig: { helpMeWriteEnabled: true, clientEnabled: true } },
    realtime: { url: 'ws://127.0.0.1:1/rooms' },
  });
  await editor.setup(`<vq-note><div>top</div><div>word</div><div>end</div>${more}</vq-note>`, {
    editable: true,
    realtime: { convertToRTE: true },
    resources: [resources.picture],
  });
  // The toolbar has to be there before `head` is changed below, since whatever is appended to it
  // afterwards is held back.
  await page.locator('[data-cmd=searchAndReplace]').waitFor();
  // The double click selects "word". A letter that strays into the note would replace it, which is
  // why the tests look for an unchanged "top word end".
  await page.getByText('word', { exact: true }).dblclick();
  await page.evaluate(() => {
    const { head } = document;
    const held: Node[] = [];
    // An own property hides the inherited method on this one element. A script that is only kept
    // in `held` doesn't begin to load, and the node is returned as callers of `appendChild`
    // expect.
    head.appendChild = node => {
      held.push(node);
      return node;
    };
    const deliver = () => {
      // Removing the own property uncovers the inherited method, so code that is asked for from
      // here on loads as usual.
      Reflect.deleteProperty(head, 'appendChild');
      // The listeners are added before the nodes go in, so no `load` event is missed. With nothing
      // held, the promise resolves at once.
      const arrived = held.map(piece => new Promise(done => piece.addEventListener('load', done)));
      // `append` is a different method from the replaced one and inserts the nodes in the order in
      // which they were asked for.
      head.append(...held);
      return Promise.all(arrived);
    };
    Object.assign(window, { deliver });
  });
  return {
    editor,
    page,
    form: page.locator(':is([role=dialog], search, aside)'),
    // The empty `then` drops the list of load events, which would otherwise be sent back from the
    // page as the result.
    deliver: () => page.evaluate(() => (window as any).deliver().then(() => {})),
    // Each tag becomes a space and runs of spaces shrink to one, so
    // `<div>top</div><div>word</div>` reads "top word".
    text: async () =>
      (await editor.content())
        .replace(/<[^>]*>/g, ' ')
        .replace(/\s+/g, ' ')
        .trim(),
  };
}

const run =
  (...command: unknown[]) =>
  (editor: EditorPage) =>
    editor.call('execCommand', ...command);
/**
 * The keys are test titles as well as names that later tests look up, so a key that changes here
 * must change there too.
 */
const forms: Record<string, (editor: EditorPage) => Promise<unknown>> = {
  'a link': run('createlink'),
  'a pass phrase': run('crypt'),
  'a formula': run('mathblock'),
  'a web page': run('bookmark'),
  'a video': run('onlinevideo'),
  'a place on the map': run('baidumap'),
  'a search': ({ page }) => page.locator('[data-cmd=searchAndReplace]').click(),
  'a comment': run('triggerThreadEditor', {}),
  'the assistant': run('ai'),
  // This one needs a picture in the note, and its menu is reached by hovering over the picture
  // first.
  async 'a picture’s link'({ page }) {
    await page.locator('.vq-media-image').hover();
    await page.locator('.hoverMenu').getByRole('button', { name: 'Link' }).click();
  },
};

test.each(Object.keys(forms))('the form for %s gets what is typed before it is there', async name => {
  const { editor, page, form, deliver, text } = await open(media('picture'));
  await forms[name](editor);
  await page.keyboard.type('sec');
  expect(await text()).toBe('top word end');
  // No form may exist yet, or the test would show nothing about early typing.
  expect(await form.count()).toBe(0);
  await deliver();
  const field = form.locator(':is(input, textarea):focus');
  await field.waitFor();
  // "sec" came before the form and "ret" comes after it. Only if the early letters arrive in
  // order, with the caret behind them, does the field read "secret".
  await page.keyboard.type('ret');
  expect(await field.inputValue()).toBe('secret');
  expect(await text()).toBe('top word end');
  await page.close();
});

// Each row holds a key of `forms`, the keys pressed before the form is there, and the markup
// expected at the end. In each, " and" follows the Enter that sends the form.
test.each<[string, string[], RegExp]>([
  ['a link', ['https://a.test/', 'Enter', ' and'], /<a [^>]*a\.test[^>]*>word<\/a> and more</],
  ['a pass phrase', ['secret', 'Tab', 'secret', 'Enter', ' and'], /<\/vq-crypt> and more</],
  ['a comment', ['why', 'Enter', ' and'], />word<\/span> and more</],
])('who sends the form for %s before it is there writes on in the note', async (name, keys, written) => {
  const { editor, page, deliver } = await open();
  await forms[name](editor);
  // "Enter" and "Tab" are pressed as keys; any other entry is typed letter by letter.
  for (const key of keys)
    await (['Enter', 'Tab'].includes(key) ? page.keyboard.press(key) : page.keyboard.type(key));
  await deliver();
  // The early keys may still be at work when `deliver` resolves. " more" has to wait until " and"
  // stands in the note, or the two could mix.
  await expect.poll(() => editor.content()).toContain(' and<');
  await page.keyboard.type(' more');
  expect(await editor.content()).toMatch(written);
  await page.close();
});

test('a word that is being composed goes whole into the form', async () => {
  const { editor, page, form, deliver, text } = await open();
  // Composition is driven through the browser's own protocol, as Playwright's keyboard has no call
  // for it.
  const keyboard = await page.context().newCDPSession(page);
  await forms['a link'](editor);
  await composeWord(keyboard, 'ni');
  await deliver();
  // The word is committed only after the form has arrived, so the composition spans the change.
  // The field must then hold "你" alone, without the "ni" it was composed from.
  await keyboard.send('Input.insertText', { text: '你' });
  expect(await form.locator('input:focus').inputValue()).toBe('你');
  expect(await text()).toBe('top word end');
  await page.close();
});

test.each(['a pass phrase', 'a search', 'the assistant'])(
  'who gives up the form for %s before it is there writes on in the note',
  async name => {
    const { editor, page, form, deliver, text } = await open();
    await forms[name](editor);
    await page.keyboard.type('sec');
    await page.keyboard.press('Escape');
    await deliver();
    await expect.poll(() => form.locator(':focus').count()).toBe(0);
    // "word" is still selected, so "new" replaces it. The result "top new end" also shows that
    // "sec" was dropped.
    await page.keyboard.type('new');
    expect(await text()).toBe('top new end');
    await page.close();
  },
);

/** A table of one cell. */
function tableOf(type: string): string {
  // The JSON goes into an attribute in double quotes, so its own quotes are escaped:
  // `{"type":"date"` becomes `{&quot;type&quot;:&quot;date&quot;`.
  const info = JSON.stringify({ type, data: {} }).replaceAll('"', '&quot;');
  return `<table style="--vq-type:smarttable;"><colgroup><col style="width: 130px;"/></colgroup><tbody><tr><td style="--vq-typeInfo:${info};"><p></p></td></tr></tbody></table>`;
}

test.each(['singleSelect', 'member'])(
  "a cell's picker gets what is typed before it is there: %s",
  async type => {
    const { page, deliver, text } = await open(tableOf(type));
    await page.locator('vq-note td').click();
    await page.keyboard.type('sec');
    expect(await text()).toBe('top word end');
    await deliver();
    const field = page.getByRole('dialog').locator('input:focus');
    await field.waitFor();
    await page.keyboard.type('ret');
    expect(await field.inputValue()).toBe('secret');
    expect(await text()).toBe('top word end');
    await page.close();
  },
);

// Enter writes a day that depends on when the test runs, so only the start of its year is checked.
test.each<[string, RegExp]>([
  ['Escape', /^top word end$/],
  ['Enter', /^top word end 20\d\d/],
])('%s closes the picker of a date, also before it is there', async (key, written) => {
  for (const isEarly of [true, false]) {
    const { page, deliver, text } = await open(tableOf('date'));
    const picker = page.getByRole('dialog');
    await page.locator('vq-note td').click();
    if (isEarly) await page.keyboard.press(key);
    await deliver();
    // In the late case the key must wait until the picker holds the focus.
    if (!isEarly) {
      await picker.locator(':focus').waitFor();
      await page.keyboard.press(key);
    }
    await expect.poll(text).toMatch(written);
    // After Escape the text is the same as at the start, so only this check proves that the picker
    // has closed.
    await expect.poll(() => picker.count()).toBe(0);
    await page.close();
  }
});

test('who picks by keys before the picker is there writes on in the next cell', async () => {
  // The pattern runs from the first `<td` to the last `td>` and so cuts the bare cell out of its
  // table.
  const number = tableOf('number').match(/<td.*td>/)![0];
  // "new" and Enter fill the first cell and Escape leaves its picker; for a date Enter alone does
  // both. Tab and "7" follow, which gives "top word end new 7".
  for (const [type, keys, written] of [
    ['singleSelect', ['new', 'Enter', 'Escape'], / end new 7$/],
    ['date', ['Enter'], / end 20.+ 7$/],
  ] as const) {
    const { page, deliver, text } = await open(tableOf(type).replace('</tr>', `${number}</tr>`));
    await page.locator('vq-note td').first().click();
    for (const key of [...keys, 'Tab', '7'])
      await (/^[A-Z]/.test(key) ? page.keyboard.press(key) : page.keyboard.type(key));
    await deliver();
    await expect.poll(text).toMatch(written);
    await page.close();
  }
});

test('Enter takes the day that was clicked, also in Safari, where a click gives a button no focus', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(`<vq-note>${tableOf('date')}</vq-note>`, { editable: true });
  await page.locator('vq-note td').click();
  await page.getByRole('dialog').getByRole('button', { name: '15', exact: true }).click();
  await page.keyboard.press('Enter');
  // The month is that of the test run, so only the day is fixed. `\D` on both sides keeps 15 from
  // matching inside a longer number.
  await expect.poll(() => editor.content()).toMatch(/>20\d\d[^<]*\D15\D/);
  await page.close();
});

const day = '<div>On <span style="--vq-timestamp:1700000000000;--vq-type:date;">2023-11-14</span></div>';

// The first column serves only the title. A row without "15" has its text filled into the picker's
// field instead of clicking a day.
test.each([
  ['day that was clicked for a date', day, 'vq-date', '15', />2023-11-15</],
  ['day that was clicked for a cell', tableOf('date'), 'vq-note td', '15', />20\d\d[^<]*\D15\D/],
  ['time that was typed for a date', day, 'vq-date', '7:30', />2023-11-14 07:30</],
  ['name that was typed for a cell', tableOf('member'), 'vq-note td', 'Anna', />Anna</],
])('a %s is kept when the app ends the writing', async (_, block, place, text, expected) => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(`<vq-note>${block}</vq-note>`, { editable: true });
  await page.locator(place).click();
  const picker = page.getByRole('dialog');
  if (text === '15') await picker.getByRole('button', { name: text, exact: true }).click();
  else await picker.getByRole('textbox').fill(text);
  // No Enter comes before this, so the choice is still pending in the picker when the command
  // runs.
  await editor.call('execCommand', 'active', false);
  // The content is read once, without polling: the choice must be in it as soon as the command has
  // returned.
  expect(await editor.content()).toMatch(expected);
  await page.close();
});
