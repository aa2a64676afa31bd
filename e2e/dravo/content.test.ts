/*
 * Drives the older editor in a real browser and compares its saved markup, or what it hands to its
 * host, with what each action should give. One browser and one page serve the tests: each shows
 * its own note, acts through mouse, keyboard or `exec`, and then reads `saved()`. The expected
 * markup is built by the same small helpers as the note. Points are measured from text on the
 * page, so a note has to be shown before a point is asked for. The last suite sends sample notes
 * through this editor and checks that the newer one reads them as before.
 */
import { readdirSync, readFileSync } from 'node:fs';
import type { Browser } from 'playwright';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { EditorPage } from '../kordo/editorPage.ts';
import { DravoShellPage, lines, note } from './dravoShellPage.ts';

let browser: Browser;
/**
 * Reused from test to test, so a test that changes the page itself puts that back before it ends,
 * as those for zoom and scrolling do.
 */
let dravo: DravoShellPage;

beforeAll(async () => {
  browser = await launch();
});
beforeEach(async () => {
  // If opening throws, nothing is assigned and the next test tries again.
  dravo ??= await DravoShellPage.open(browser);
});
// The `?.` matters when the launch failed: there is no browser to close then, and the launch error
// stays the one reported.
afterAll(() => browser?.close());

type Point = [x: number, y: number];

/**
 * A nested list stands beside the `<li>` it belongs to, as a direct child of the outer list, so
 * the tests join `items('a')` and `<ul>…</ul>` side by side.
 */
const items = (...texts: string[]) => texts.map(text => `<li>${lines(text)}</li>`).join('');
const code = (text: string) => `<div style="-vq-codeblock:true">${lines(text)}</div>`;
const row = (...cells: string[]) => `<tr>${cells.map(cell => `<td>${lines(cell)}</td>`).join('')}</tr>`;
const todo = (text: string) => lines(`<vq-todo checked="false" />${text}`);
/**
 * The hash has to match a key of the resources that the note is shown with; `withPicture` supplies
 * `aa`.
 */
const picture = '<vq-media hash="aa" type="image/png" width="60" />';
const url =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const withPicture = { rte: { resources: { aa: { hash: 'aa', mime: 'image/png', url } } } };

const find = (selector: string) => dravo.page.locator(selector);
/**
 * Matches an element's whole text, so `a` doesn't find `a b`. The locator is strict when it is
 * clicked or measured: a text that occurs twice in the note makes the test fail.
 */
const line = (text: string) => find('vq-note').getByText(text, { exact: true });
const boxOf = async (text: string) => (await line(text).boundingBox())!;
/**
 * Drops what the editor adds to tables, so that the rest can be compared with `row`: column groups
 * and `tbody` tags go, and `<td style="…">` becomes `<td>`. Attributes of other elements stay and
 * count in a comparison.
 */
const saved = async () =>
  (await dravo.saved())
    ?.replace(/<colgroup>.*?<\/colgroup>|<\/?tbody>/g, '')
    .replace(/<(table|td)[^>]*>/g, '<$1>');

async function centre(selector: string): Promise<Point> {
  const { x, y, width, height } = (await find(selector).first().boundingBox())!;
  return [x + width / 2, y + height / 2];
}

/**
 * A point 14 pixels left of the text and level with its middle, where an item has its bullet or
 * number. A drag of an item starts there, not on its words.
 */
async function signOf(text: string): Promise<Point> {
  const { x, y, height } = await boxOf(text);
  return [x - 14, y + height / 2];
}

/**
 * A point 10 pixels under the text. `right` counts from the text's left edge and decides the level
 * of a dropped item: 4 keeps it beside the item above, 40 puts it under that one.
 */
async function below(text: string, right = 4): Promise<Point> {
  const { x, y, height } = await boxOf(text);
  return [x + right, y + height + 10];
}

/**
 * 400 pixels from the left edge is well past the short texts used here, so a press or drop lands
 * behind the last letter.
 */
async function endOf(text: string): Promise<Point> {
  const { x, y, height } = await boxOf(text);
  return [x + 400, y + height / 2];
}

/**
 * Leaves the button down, so the caller can look at the page in the middle of a drag and has to
 * release it. The steps send several moves on the way to each point, as a hand would, instead of a
 * single jump.
 */
async function hold(from: Point, ...way: Point[]): Promise<void> {
  await dravo.page.mouse.move(...from);
  await dravo.page.mouse.down();
  for (const point of way) await dravo.page.mouse.move(...point, { steps: 4 });
}

async function drag(from: Point, ...way: Point[]): Promise<void> {
  await hold(from, ...way);
  await dravo.page.mouse.up();
  // Waits until the marks of a drag or a sweep are gone, so that a read of the note doesn't come
  // before the editor is done.
  await expect.poll(() => find('[class*="vq-dragdrop"], .vq-drop-line, .vq-selecting').count()).toBe(0);
}

/** Selects the word, and gives a point on it. */
async function selectWord(word: string): Promise<Point> {
  return dravo.page.evaluate(wanted => {
    const field = document.querySelector<HTMLElement>('vq-note')!;
    const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
    // The body is empty on purpose: the loop stops at the first text node that has the word. The
    // word must lie within one node; if none has it, `nextNode()` gives null and the access
    // throws, which fails the test.
    while (!walker.nextNode()!.nodeValue!.includes(wanted));
    const at = walker.currentNode.nodeValue!.indexOf(wanted);
    field.focus();
    getSelection()!.setBaseAndExtent(walker.currentNode, at, walker.currentNode, at + wanted.length);
    const { x, y, width, height } = getSelection()!.getRangeAt(0).getBoundingClientRect();
    return [x + width / 2, y + height / 2] as Point;
  }, word);
}

/** Far from the window's upper edge, where a drag scrolls. */
const room = lines(...'1234567');

describe('blocks are dragged', () => {
  const list = `<ul>${items('a')}<ul>${items('b')}</ul>${items('c', 'd')}</ul>${lines('e', 'f')}`;

  // Each row has a title, the item to drag, the points to pass and the markup afterwards. The
  // points are functions because they can be measured only once the list is shown.
  test.each<[string, string, () => Promise<Point>[], string]>([
    [
      'an item with what is below it',
      'a',
      () => [below('c')],
      `<ul>${items('c', 'a')}<ul>${items('b')}</ul>${items('d')}</ul>${lines('e', 'f')}`,
    ],
    [
      'an item under another',
      'b',
      () => [below('c'), below('c', 40)],
      `<ul>${items('a', 'c')}<ul>${items('b')}</ul>${items('d')}</ul>${lines('e', 'f')}`,
    ],
    [
      'an item before those below another',
      'd',
      () => [below('a')],
      `<ul>${items('a')}<ul>${items('d', 'b')}</ul>${items('c')}</ul>${lines('e', 'f')}`,
    ],
    [
      'an item out of its list',
      'd',
      () => [below('e')],
      `<ul>${items('a')}<ul>${items('b')}</ul>${items('c')}</ul>${lines('e')}<ul>${items('d')}</ul>${lines('f')}`,
    ],
  ])('%s', async (_, item, way, after) => {
    await dravo.show(list);
    // All points are measured before the button goes down, so they belong to the layout that the
    // drag hasn't changed yet.
    await drag(await signOf(item), ...(await Promise.all(way())));
    expect(await saved()).toBe(after);
    await dravo.exec('undo');
    // A single undo has to bring the list back, which shows that the move of an item with its
    // nested ones is one step.
    expect(await saved()).toBe(list);
    expect(await find('vq-note [class]').count()).toBe(0);
  });

  test('an item that is dropped above a numbered list is its first', async () => {
    const numbered = (...texts: string[]) => `${lines('x', 'y')}<ol>${items(...texts)}</ol>`;
    await dravo.show(numbered('a', 'b', 'c'));
    await drag(await signOf('b'), await below('y'));
    expect(await saved()).toBe(numbered('b', 'a', 'c'));
    // The line that the editor adds behind the list a moment later is no step of its own.
    await expect.poll(saved).toBe(numbered('b', 'a', 'c') + lines(''));
    await dravo.exec('undo');
    expect(await saved()).toBe(numbered('a', 'b', 'c'));
  });

  test('Escape, a click and a switch of the host leave all as it is', async () => {
    await dravo.show(list);
    await hold(await signOf('a'), await below('e'));
    // `a` takes the nested `b` along: the ghost shows both, `b` four spaces further in, and two
    // elements are marked as dragged.
    expect(await find('.vq-dragdrop-ghost').innerText()).toMatch(/^• {4}a\n {4}• {4}b$/);
    expect(await find('.vq-dragdrop-dragged').count()).toBe(2);
    await dravo.page.keyboard.press('Escape');
    // Without further points a drag is a press and a release in place, so these two are plain
    // clicks. The one on the sign of `c` puts the caret at the item's start, which is why `x`
    // gives `xc`.
    await drag(await endOf('f'));
    await drag(await signOf('c'));
    expect(await dravo.query('changes')).toBe(false);
    await dravo.page.keyboard.type('x');
    expect(await saved()).toContain(items('xc'));
    // With either setting the same gesture must do nothing.
    for (const rte of [{ layoutManager: { list: false } }, { active: false }]) {
      await dravo.show(list, { rte });
      await drag(await signOf('d'), await below('e'));
      expect(await saved()).toBe(list);
    }
  });

  test('a line with a check box goes after an item, and not into code', async () => {
    await dravo.show(`${todo('a')}<ul>${items('b')}</ul>${code('c')}${lines('d')}`);
    const start = await centre('.vq-todo');
    // Passes a place that takes the line and ends over one that doesn't. The release over the code
    // then drops the line at the last place that did, after `b`, as a list of its own.
    await hold(start, await below('b'), await below('c'));
    expect(await find('html.vq-dragdrop-prevent .vq-code .vq-dragdrop-frozen').count()).toBe(1);
    await dravo.page.mouse.up();
    expect(await saved()).toContain(`<ul>${items('b')}</ul><ul><li>${todo('a')}</li></ul>`);
    expect(await find('vq-note [contenteditable]').count()).toBe(0);
    // The check box has to work again after the move, so no trace of the drag may keep it from
    // being clicked.
    await find('.vq-todo').click();
    expect(await saved()).toContain('checked="true"');
  });

  test('a table goes by the button in its corner', async () => {
    await dravo.show(`${lines('a')}<table>${row('x', 'y')}</table>${lines('b', 'c')}`);
    await line('x').click();
    await drag(await centre('.vq-table-btn'), await below('c', -6));
    // The table ends up last in the note, and an empty line follows it.
    expect(await saved()).toBe(`${lines('a', 'b', 'c')}<table>${row('x', 'y')}</table>${lines('')}`);
  });

  test('in a zoomed note an item and a table go straight down', async () => {
    const table = `<table>${row('x')}</table>`;
    await dravo.show(`<ul>${items('a', 'b')}</ul>${table}${lines('c', 'd')}`);
    await dravo.exec('zoomscale', 1.5);
    // Takes only the height from the target and keeps the pointer's x. At a zoom of 1.5 a mix-up
    // of page pixels and note pixels would show as a wrong place or a wrong level.
    const straight = async (from: Point, text: string) => drag(from, [from[0], (await below(text))[1]]);
    await straight(await signOf('a'), 'b');
    await line('x').click();
    await straight(await centre('.vq-table-btn'), 'c');
    await dravo.exec('zoomscale', 1);
    expect(await saved()).toBe(`<ul>${items('b', 'a')}</ul>${lines('c')}${table}${lines('d')}`);
  });

  test('the page scrolls while the pointer rests near its lower edge', async () => {
    // Seven lines twenty times, 140 in all, make the note much taller than the window.
    await dravo.show(`<ul>${items('a')}</ul>${room.repeat(20)}`);
    await hold(await signOf('a'), [200, 760]);
    // The pointer no longer moves here, so the scrolling has to go on by itself.
    await expect.poll(() => dravo.page.evaluate(() => scrollY)).toBeGreaterThan(200);
    // Escape comes before the release, so that nothing is dropped; the scroll position is then set
    // back for the next test.
    await dravo.page.keyboard.press('Escape');
    await dravo.page.mouse.up();
    await dravo.page.evaluate(() => scrollTo(0, 0));
  });
});

describe('what the browser carries', () => {
  test.each([picture, `<img src="${url}" width="60" />`])(
    'a picture moves as it is, and stays when the place refuses it: %#',
    async shown => {
      await dravo.show(`${lines(shown)}${code('a')}${lines('b')}`, withPicture);
      const before = await saved();
      // The code block refuses the picture, so the note must be the same as before.
      await drag(await centre('vq-note img'), await endOf('a'));
      expect(await saved()).toBe(before);
      await drag(await centre('vq-note img'), await endOf('b'));
      // Derives the result from the earlier markup: the line that the picture left keeps a `<br
      // />`, and the picture follows `b`.
      expect(await saved()).toBe(before!.replace(shown, '<br />').replace('>b<', `>b${shown}<`));
    },
  );

  test('a word moves with its own formatting alone, in one step', async () => {
    await dravo.show(lines('one <b>two</b> three', 'four'));
    const before = await saved();
    await drag(await selectWord('two'), await endOf('four'));
    // The bold comes along as a style on a span, while `four` stays plain. How many spaces remain
    // between `one` and `three` is left open.
    expect(await saved()).toMatch(
      /^<div>one +three<\/div><div>four<span style="font-weight: bold;">two<\/span><\/div>$/,
    );
    await dravo.exec('undo');
    expect(await saved()).toBe(before);
  });

  test('a link that is dragged to the end of another leads where it did', async () => {
    const [one, two] = ['one', 'two'].map(name => `<a href="https://${name}.example/">${name}</a>`);
    await dravo.show(lines(`see ${one} now`, two));
    await drag(await selectWord('one'), await endOf('two'));
    // The moved link has to stand behind the other as a sibling with its own address, neither
    // nested in it nor merged with it.
    expect(await saved()).toMatch(new RegExp(`^<div>see +now</div><div>${two}${one}</div>$`));
  });

  test('a picture is no part of the link at whose edge it is dropped or inserted', async () => {
    const link = '<a href="https://a.example/">page</a>';
    await dravo.show(lines(`a${picture}`, link), withPicture);
    await drag(await centre('vq-note img'), await endOf('page'));
    expect(await saved()).toBe(lines('a', link + picture));
    await line('page').click();
    // Home puts the caret at the link's very start, where an insertion could go inside or before
    // it; the check demands before.
    await dravo.page.keyboard.press('Home');
    await dravo.exec('resources', { action: 'insert', hash: 'bb', mime: 'application/zip' });
    expect(await saved()).toMatch(new RegExp(`<vq-media hash="bb"[^>]*/>${link}${picture}</div>$`));
  });

  test('words of a link amid which a linked picture is dropped lead where they did', async () => {
    const link = (name: string, content = name) => `<a href="https://${name}.example/">${content}</a>`;
    await dravo.show(lines(link('shop', picture), link('page')), withPicture);
    await drag(await centre('vq-note img'), await centre('vq-note div:last-child a'));
    // Cuts the saved note at the moved picture and takes the first worded link of each half. Where
    // the drop splits `page` doesn't matter: `pa` and `ge` would pass, as long as both parts keep
    // the address and join to the whole word.
    const words = (await saved())!
      .split(link('shop', picture))
      .map(half => /<a href="(.*?)">(\w+)</.exec(half));
    expect(words.map(half => half?.[1])).toEqual(Array(2).fill('https://page.example/'));
    expect(words.map(half => half?.[2]).join('')).toBe('page');
  });

  test('a link that is dragged into code before anybody writes in the note keeps its words', async () => {
    await dravo.show(`${lines('see <a href="https://a.example/">the page</a>')}${code('a')}${lines('b')}`, {
      stayInEditMode: false,
    });
    await drag(await centre('vq-note a'), await endOf('a'));
    // In code the words arrive without their link, right behind the `a`.
    expect(await saved()).toContain('<div>athe page</div>');
  });

  test('a line that is selected to the start of the next one stays when one sweeps from there', async () => {
    await dravo.show(lines('one', 'two', 'three'));
    await line('one').click();
    await dravo.page.keyboard.press('Home');
    // Selects the first line up to the start of `two`. The press that follows is one pixel into
    // `two`, at the selection's edge, and has to begin a new selection instead of dragging the
    // selected line.
    await dravo.page.keyboard.press('Shift+ArrowDown');
    const { x, y, height } = await boxOf('two');
    await drag([x + 1, y + height / 2], await endOf('three'));
    expect(await saved()).toBe(lines('one', 'two', 'three'));
  });

  test('on Windows a picture that is dragged out is a download', async () => {
    const resources = {
      aa: { hash: 'aa', mime: 'text/plain', url: 'vq-resource://database/a', filename: 'a:b.txt' },
    };
    await dravo.show(lines('<vq-media hash="aa" type="text/plain" />'), {
      env: { client: 'win' },
      rte: { resources },
    });
    // Dispatches the drag events by hand with a `DataTransfer` of its own, since that can be read
    // afterwards. `dragend` follows so that the editor isn't left amid a drag.
    const offered = await find('.vq-media').evaluate(slug => {
      const dataTransfer = new DataTransfer();
      for (const type of ['dragstart', 'dragend'])
        slug.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true }));
      return dataTransfer.getData('DownloadURL');
    });
    // The format is type, file name and address, parted by colons. A colon in the name would shift
    // the parts, hence `a:b.txt` becomes `a-b.txt`.
    expect(offered).toBe('application/octet-stream:a-b.txt:vq-resource://raw/a');
  });

  test('a secret doesn’t leave its section', async () => {
    await dravo.show(lines('<vq-crypt>x1</vq-crypt>', 'four'));
    await dravo.exec('crypt', { decrypt: { cryptInfo: { id: 'crypt-1' }, plainText: 'my secret word' } });
    await drag(await selectWord('secret'), await endOf('four'));
    // The section is saved with its encrypted text `x1` as before, and the second line has gained
    // nothing.
    expect(await saved()).toBe(lines('<vq-crypt cipher="AES" length="128" hint="">x1</vq-crypt>', 'four'));
  });

  test.each([
    [
      'win',
      [
        ['a%20b.txt', '1 of 2', undefined],
        ['c.txt', '2 of 2', 'true'],
      ],
    ],
    ['mac', []],
  ])('files from outside go to the host on %s: %j', async (client, expected) => {
    await dravo.show(lines('a'), { env: { client } });
    const posted = await dravo.page.evaluate(
      async ([clientX, clientY]) => {
        const requests: Record<string, string>[] = [];
        // Records the headers of each request and answers with an empty response, so nothing
        // leaves the page.
        window.fetch = async (_, options) => {
          requests.push(options!.headers as Record<string, string>);
          return new Response();
        };
        const dataTransfer = new DataTransfer();
        for (const name of ['a b.txt', 'c.txt']) dataTransfer.items.add(new File(['x'], name));
        const field = document.querySelector('vq-note')!;
        for (const type of ['dragenter', 'dragover', 'drop'])
          field.dispatchEvent(
            new DragEvent(type, { dataTransfer, clientX, clientY, bubbles: true, cancelable: true }),
          );
        // Keeps the list on `window`, because the requests come after this call has returned: the
        // count is still 0 here, and the poll below reads the list later.
        return Object.assign(window, { requests }).requests.length;
      },
      await endOf('a'),
    );
    expect(posted).toBe(0);
    const requests = () =>
      dravo.page.evaluate(() => (window as unknown as { requests: Record<string, string>[] }).requests);
    // Sorted, because the order in which the files are sent isn't part of the check. Names are
    // percent-encoded, and just the last file of the series is marked as final.
    await expect
      .poll(async () =>
        (await requests())
          .map(each => [each['X-Content-Filename'], each['X-File-Sequence'], each['X-File-Final']])
          .sort(),
      )
      .toEqual(expected);
  });
});

describe('with cells selected', () => {
  const grid = `${lines('top')}<table>${row('a', 'b', 'c')}${row('d', 'e', 'f')}</table>${lines('end')}`;
  const selectCells = async () => {
    await dravo.show(grid, { clipboard: { intercept: true } });
    await line('a').click();
    await line('e').click({ modifiers: ['Shift'] });
    // From `a` to `e` is a rectangle of two rows and two columns: `a`, `b`, `d` and `e`.
    await expect.poll(() => find('td.selected').count()).toBe(4);
  };

  test('a cut gives them as a table, and a paste goes into the first', async () => {
    await selectCells();
    const { html, plain } = await dravo.query<{ html: string; plain: string }>('cut');
    expect(plain).toBe('a\nb\nd\ne');
    // Compares the opening tags alone: two columns, then two rows of two cells each, so `c` and
    // `f` aren't in it.
    expect(html.match(/<(?:tr|td|col)\b/g)!.join('')).toBe('<col<col<tr<td<td<tr<td<td');
    // Shows the grid afresh, so that the paste doesn't depend on what the cut left.
    await selectCells();
    await dravo.exec('paste', 'x');
    expect(await saved()).toBe(grid.replace('>a<', '>x<'));
    expect(await find('td.selected').count()).toBe(0);
  });

  test('a load ends their selection', async () => {
    await selectCells();
    await dravo.exec('content', note(lines('one two')));
    await selectWord('two');
    // If the cells still counted as selected after the load, the delete could act on them instead
    // of the word.
    await dravo.exec('delete');
    expect(await saved()).toBe(lines('one '));
  });
});

test('the host hears which keys asked for a paste', async () => {
  await dravo.show(lines('a'), { clipboard: { intercept: true } });
  await line('a').click();
  await dravo.page.keyboard.press('Control+Shift+V');
  await dravo.page.keyboard.press('Control+V');
  await expect.poll(() => dravo.sent('pasteRequested')).toMatchObject([{ plain: true }, { plain: false }]);
});

// Each row has the keys pressed while the paste is pending, the host's late answer and the final
// lines. In the first, `one ` gets `x`, Enter and `y`; `P` then lands where Control+v was pressed,
// which gives `one Px` and `y`.
test.each<[keys: string[], answer: [string, unknown], expected: string]>([
  [['Control+v', 'x', 'Enter', 'y'], ['paste', 'P'], lines('one Px', 'yZ', 'end')],
  [['Control+v', 'x'], ['paste', '<div>P</div><div>Q</div>'], lines('one P', 'QxZ', 'end')],
  [['ArrowLeft', 'Control+v', 'x', 'Home'], ['paste', 'P'], lines('ZonePx ', 'end')],
  [['Control+v', 'Home', 'x', 'y'], ['paste', 'P'], lines('xyZone P', 'end')],
  [['Control+v', 'Backspace', 'Backspace'], ['paste', 'P'], lines('onPZ', 'end')],
])('who writes on before the app pastes does so behind that: %s', async (keys, answer, expected) => {
  await dravo.show(lines('one', 'end'), { clipboard: { intercept: true } });
  await dravo.typeAfter('one', ' ');
  for (const key of keys) await dravo.page.keyboard.press(key);
  const written = await dravo.saved();
  await dravo.exec(...answer);
  // Undo takes back the paste alone and leaves what was written meanwhile. The `Z` typed after the
  // redo shows where the caret is.
  await dravo.exec('undo');
  expect(await dravo.saved()).toBe(written);
  await dravo.exec('redo');
  await dravo.page.keyboard.press('Z');
  expect(await dravo.saved()).toBe(expected);
});

describe('a note of the newer editor is the same to it after a stay in the older', () => {
  let kordo: EditorPage;
  beforeAll(async () => {
    kordo = await EditorPage.open(browser);
    await kordo.initialize();
  });

  // Read while the tests are collected, since `test.each` needs its rows before any hook runs. The
  // path is relative to the working directory.
  const samples = readdirSync('host/samples')
    .filter(name => name.endsWith('.json'))
    .map(name => ({ name, ...JSON.parse(readFileSync(`host/samples/${name}`, 'utf8')) }))
    .filter(({ contentClass }) => !contentClass);

  test.each(samples)('$name', async ({ vqml, resources }) => {
    const read = async (markup: string) => {
      // The same page of the newer editor reads three times per sample, so the previous note is
      // cleared first.
      await kordo.call('cleanup');
      await kordo.setup(markup, { resources });
      return kordo.content();
    };
    const written = await read(vqml);
    await dravo.show('', { rte: { vqml: written, resources } });
    const { value } = await dravo.query<{ value: string }>('content');
    // The older editor writes bold as a style, which the newer one shows and keeps.
    const shape = (markup: string) =>
      markup.replace(/<span style="font-weight: bold;">(.*?)<\/span>/g, '<b>$1</b>').replaceAll('><', '>\n<');
    // `written` is read once more too, so that both sides have passed through the newer editor and
    // its own rewriting can't count as a difference. The line breaks that `shape` puts between
    // tags make a failure readable.
    expect(shape(await read(value))).toBe(shape(await read(written)));
  });
});
