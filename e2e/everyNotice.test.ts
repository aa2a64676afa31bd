/**
 * What the host is told in an ordinary session with each editor, as it stands in `everyNotice/`. Where a change is
 * meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { builtPage, launch } from './browser.ts';

// Some forty steps each, of which a busy machine takes one a second.
vi.setConfig({ testTimeout: 180_000 });

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * `told` holds pairs of a name and its payload as JSON text. The script that `session` installs
 * creates it, while `VQ` comes from the page.
 */
interface HostWindow {
  VQ: Record<string, (...args: unknown[]) => unknown>;
  told: [string, string][];
}

/**
 * The name heads the step's part of the record. It must not begin with a space, because a line
 * without indent is what marks a new step there.
 */
type Step = [name: string, run: (page: Page) => unknown];

/** Keys by their names; what stands in quotes is typed. */
const press =
  (...keys: string[]) =>
  async ({ keyboard }: Page) => {
    // One key at a time, in order. `End` is pressed, while `" four"` in its quotes is typed as a
    // space and four letters.
    for (const key of keys)
      await (key.startsWith('"') ? keyboard.type(key.slice(1, -1)) : keyboard.press(key));
  };
const click =
  (selector: string, options: Parameters<Page['click']>[1] = {}) =>
  (page: Page) =>
    page.locator(selector).first().click(options);
/**
 * Runs in the page, so the arguments must survive being sent there. What the operation returns is
 * dropped; only the notices that it sets off reach the record.
 */
const call =
  (operation: string, ...args: unknown[]) =>
  (page: Page) =>
    page.evaluate(
      ([name, values]) => {
        (window as unknown as HostWindow).VQ[name](...values);
      },
      [operation, args] as const,
    );
const exec = (name: string, value?: unknown) => call('execCommand', name, value);
/**
 * Asks for the content just for the notices that this causes; the content itself isn't looked at.
 */
const save = call('queryCommandValue', 'content');

/** What says something of the page or the day, not of the note. */
const passing = [
  'saveLog',
  'analytics',
  'mindMappingAnalytics',
  'editorSizeChanged',
  'editorScroll',
  'setVersion',
  'onWebViewLoaded',
  // Comes from a page that the editor frames, whenever that is ready.
  'templatemanager.ready',
];
/**
 * Left out by name at whatever depth they stand, together with all that lies beneath them.
 */
const passingFields = ['version', 'left', 'top', 'width', 'height', 'x', 'y', 'rect', 'timestamp'];

/**
 * Turns a payload into paths with JSON values, adding to the map it is given: `{state: {bold:
 * true, left: 3}}` becomes `state.bold` with `true`, and `left` is passed over. Items of an array
 * go by their index, as in `list.0`.
 */
function flatten(value: unknown, path: string, fields: Map<string, string>): Map<string, string> {
  // An empty object or array has no parts that could stand for it, so it is kept as a value, `{}`
  // or `[]`. So is null, which the first test sorts out before `Object.keys` could throw on it.
  if (value && typeof value === 'object' && Object.keys(value).length)
    for (const [name, part] of Object.entries(value)) {
      if (!passingFields.includes(name)) flatten(part, path ? `${path}.${name}` : name, fields);
    }
  else fields.set(path, JSON.stringify(value));
  return fields;
}

/** Each notification's last payload, and of that what is new since the step before. */
function describe(told: [string, string][], known: Map<string, Map<string, string>>) {
  // Works on a copy, because `session` calls this repeatedly in one step with the same `known`.
  // Writing into that would make the news of the first round vanish in the second.
  const now = new Map(known);
  const lines: string[] = [];
  // A map built from the pairs keeps the last payload for a name, so three `styleChanged` in one
  // step count as one.
  for (const [name, info] of new Map(told)) {
    if (passing.includes(name)) continue;
    const fields = flatten(JSON.parse(info), '', new Map());
    const before = known.get(name);
    now.set(name, fields);
    // For a name not told before, `before` is undefined and so all of its fields are news.
    const news = [...fields].filter(([field, value]) => before?.get(field) !== value);
    // A field that has gone is news as well. The words stand without quotes, which tells them from
    // a string value, since that is written as JSON.
    for (const field of before?.keys() ?? []) if (!fields.has(field)) news.push([field, 'no more']);
    // A `styleChanged` that repeats what is known is left out; other names are listed even without
    // news, since their coming is what matters.
    if (name !== 'styleChanged' || news.length)
      lines.push(`  ${name}${news.map(([field, value]) => ` ${field}=${value}`).join('')}`);
  }
  // Sorted, so the record doesn't depend on the order in which notices of one step arrive.
  return { now, text: lines.sort().join('\n') };
}

/**
 * The page's clock stands still: each step ends when all that it has set off is over, however slow the machine is.
 */
async function session(file: string, name: string, steps: Step[]): Promise<void> {
  const record = path.join(import.meta.dirname, `everyNotice/${name}.txt`);
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  // Installed before the page loads, so that its scripts get this clock from the start. It still
  // runs on while they load.
  await page.clock.install({ time: new Date('2026-01-02T03:04:05Z') });
  page.setDefaultTimeout(20_000);
  // Runs before the page's own scripts, so notices sent during loading are caught too. Nothing
  // empties the list before the first step, so they count towards that one.
  await page.addInitScript(() => {
    const told: unknown[] = [];
    Object.assign(window, {
      told,
      noteEditor: {
        handlePageEvent: (name: string, info: string) => told.push([name, info]),
        onWebViewLoaded() {},
        onWebViewResized() {},
        setVersion() {},
      },
    });
  });
  await page.goto(builtPage(file));
  // A pause can only lie ahead of the clock, and almost an hour of its time is left for loading.
  // From here on time passes only by `fastForward`.
  await page.clock.pauseAt(new Date('2026-01-02T04:00:00Z'));
  // Cuts before each line that doesn't begin with a space, so an entry is a step's name with its
  // indented lines. Without a record the list is empty and no step matches.
  const recorded = existsSync(record) ? readFileSync(record, 'utf8').split(/^(?=\S)/m) : [];
  const lines: string[] = [];
  let known = new Map<string, Map<string, string>>();
  // Turns false at the first step that differs and stays so. Later steps then get 4 rounds instead
  // of 60, since waiting for a match would probably be in vain.
  let isAsRecorded = true;
  for (const [step, run] of steps) {
    await run(page);
    let text = '';
    let now = known;
    // Each round lets a second of the page's time pass and describes anew all that was told since
    // the step began. A step that differs from the record uses up its rounds before it is taken as
    // it is.
    for (let round = 0; round < (isAsRecorded ? 60 : 4); round++) {
      await page.clock.fastForward(1000);
      const told = await page.evaluate(() => (window as unknown as HostWindow).told);
      ({ now, text } = describe(told, known));
      text = `${step}\n${text ? `${text}\n` : ''}`;
      // Even a match has to last into the third round, so a notice that comes a little later than
      // the recorded ones is still noticed.
      if (round > 1 && text === recorded[lines.length]) break;
      // Real time, for what the page's clock doesn't govern, such as loading. The waits grow by 10
      // ms: 4 rounds come to 60 ms, 60 rounds to 17.7 seconds.
      await new Promise(resolve => setTimeout(resolve, 10 * round));
    }
    // Must come before the push, as `lines.length` is this step's index in the record only until
    // then.
    isAsRecorded &&= text === recorded[lines.length];
    lines.push(text);
    // Moves on only after the last round, so that all rounds of a step are compared with the state
    // at the end of the step before.
    known = now;
    // Empties the array in place. The page's handler holds on to this very array, so a new one in
    // `told` would stay empty while notices went on into the old.
    await page.evaluate(() => (window as unknown as HostWindow).told.splice(0));
  }
  // Closed before the comparison, since a failing one throws and would leave the page open.
  await page.close();
  await expect(lines.join('')).toMatchFileSnapshot(record);
}

const picture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * The notes name these hashes and `resources` lists them, which is how a picture or file in a note
 * finds its data.
 */
const [image, file] = ['a', 'b'].map(letter => letter.repeat(32));
const resources = [
  { hash: image, mime: 'image/png', url: picture, reference: 'ra', state: 'loaded', metaexist: true },
  { hash: file, mime: 'application/zip', url: 'file:///b.zip', filename: 'b.zip', reference: 'rb' },
];
const user = { userID: '1', displayName: 'Writer' };

// The steps build on each other: one starts with the caret, selection and text that the last has
// left, and records only what is new since. A step put in or moved therefore also changes the
// record of those after it.
test('Kordo', async () => {
  const vqml =
    '<vq-note><h1>Plan</h1><div>one two three</div><div><a href="https://a.example/">link</a> end</div>' +
    '<ul style="--vq-todo:true;"><li style="--vq-checked:false;">task</li></ul><div style="--vq-codeblock:true">code</div>' +
    `<vq-media type="image/png" hash="${image}" width="200" height="100"></vq-media>` +
    `<vq-media type="application/zip" hash="${file}"></vq-media><div>last</div></vq-note>`;
  const note = { title: 'Note', contentClass: '', source: '', editable: true };
  const rte = { locale: 'en', imageConfig: { preview: true } };
  await session('kordo-win', 'kordo', [
    [
      'initialize',
      call('initializeKordo', { rte, env: { client: 'win' }, user, clipboard: { intercept: true } }),
    ],
    ['setup', call('setup', { ...note, guid: 'n1', vqml, resources })],
    ['click', click('text=one two three')],
    ['write', press('End', '" four"')],
    ['save', save],
    ['select', press('Control+Shift+ArrowLeft')],
    ['bold', exec('bold')],
    ['copy key', press('Control+c')],
    ['cut key', press('Control+x')],
    ['cut', exec('cut')],
    ['paste key', press('Control+v')],
    ['paste', exec('paste', { values: [{ type: 'text/html', value: '<i>five</i>' }] })],
    ['undo', exec('undo')],
    ['redo', exec('redo')],
    ['heading', exec('heading', 'h2')],
    ['Enter', press('Enter')],
    ['insert menu', press('"/"')],
    ['Escape', press('Escape')],
    ['Backspace', press('Backspace', 'Backspace')],
    ['link', click('vq-note a', { modifiers: ['Control'] })],
    ['code', click('.cm-line')],
    ['write code', press('"x"')],
    ['task', click('.list-prefix')],
    ['picture', click('vq-note img')],
    ['preview', press('Space')],
    ['file', click('text=b.zip')],
    ['open file', page => page.locator('text=b.zip').first().dblclick()],
    ['delete file', press('Delete')],
    ['title', click('textarea[class*=titleInput]')],
    ['write title', press('End', '"!"')],
    ['leave title', press('Enter')],
    ['table', exec('inserttable', { rows: 2, columns: 2 })],
    ['blur', exec('blur')],
    ['read-only', exec('active', false)],
    ['click in vain', click('text=one two three')],
    ['writable', exec('active', true)],
    ['click below', click('text=last')],
    ['write at last', press('End', '"!"')],
    ['another note', call('setup', { ...note, guid: 'n2', vqml: '<vq-note><div>b</div></vq-note>' })],
  ]);
});

test('Dravo', async () => {
  const vqml =
    '<vq-note><h1>Plan</h1><div>one two three</div><div><a href="https://a.example/">link</a> end</div>' +
    '<div><vq-todo checked="false"/>task</div><ul><li><div>item</div></li></ul>' +
    `<div><vq-media type="image/png" hash="${image}" width="200" height="100"/></div>` +
    `<div><vq-media type="application/zip" hash="${file}"/></div><div>last</div></vq-note>`;
  const events = { imageClickEvents: true, annotate: true, preview: true, rotate: true };
  // Gives in a single call what the other editor gets from two, and lists the resources by hash
  // instead of in an array. It is made anew for each note, so only the guid and the text differ.
  const setup = (guid: string, text: string) => ({
    ...{ preferredEditor: 'dravo', env: { client: 'win' }, user, clipboard: { intercept: true } },
    note: { guid, title: 'Note', contentClass: '' },
    rte: {
      ...{ vqml: text, locale: 'en', active: true, ...events },
      resources: Object.fromEntries(resources.map(each => [each.hash, each])),
    },
  });
  await session('dravo-win', 'dravo', [
    ['setup', call('setup', setup('n1', vqml))],
    ['click', click('text=one two three')],
    ['write', press('End', '" four"')],
    ['save', save],
    ['select', press('Control+Shift+ArrowLeft')],
    ['bold', exec('bold')],
    ['copy key', press('Control+c')],
    ['cut key', press('Control+x')],
    ['paste key', press('Control+v')],
    ['paste', exec('paste', { type: 'html', value: '<i>five</i>' })],
    ['undo', exec('undo')],
    ['redo', exec('redo')],
    ['Enter', press('Enter')],
    ['Backspace', press('Backspace')],
    ['link', click('vq-note a')],
    ['task', click('.vq-todo')],
    ['picture', click('.vq-media-image')],
    ['open picture', page => page.locator('.vq-media-image').dblclick()],
    ['file', click('.vq-media-file')],
    ['open file', page => page.locator('.vq-media-file').dblclick()],
    ['last line', click('text=last')],
    ['table', exec('inserttable', { rows: 2, columns: 2 })],
    ['read-only', exec('active', false)],
    ['click in vain', click('text=one two three')],
    ['writable', exec('active', true)],
    [
      'write at last',
      async page => {
        // Both actions belong to one step, so their notices are described together under its name.
        await click('text=last')(page);
        await press('"!"')(page);
      },
    ],
    ['another note', call('setup', setup('n2', '<vq-note><div>b</div></vq-note>'))],
    ['cleanup', call('cleanup')],
  ]);
});

/**
 * Has one node of each kind that the steps click on: `a` with a child, `b` with a link and `c`
 * with a picture. A child repeats the id of the node it hangs under in `parent`.
 */
const tree = {
  id: '1',
  name: 'Tea',
  children: [
    { id: 'a', name: 'Green', parent: '1', children: [{ id: 'a1', name: 'Mild', parent: 'a' }] },
    {
      id: 'b',
      name: 'Black',
      parent: '1',
      relatedUrl: { type: 'link', url: 'https://a.example/', title: 'A' },
    },
    {
      id: 'c',
      name: 'White',
      parent: '1',
      relatedImage: { hash: image, url: picture, width: 60, height: 30 },
    },
  ],
};
/**
 * The tree travels as JSON in a hidden element of the note. It is put there unescaped, so names in
 * `tree` must do without `<` and `&`. The flag decides whether the same page opens as an outline
 * or as a mind map.
 */
const map = (guid: string, outlineModeEnabled: boolean) => ({
  ...{ note: { guid }, outlineModeEnabled },
  rte: {
    ...{ locale: 'en', platform: 'zentova', resources },
    vqml: `<vq-note><center style="display:none;">${JSON.stringify(tree)}</center></vq-note>`,
  },
});
const copied = { html: '', plain: 'x\ny', plaintext: 'x\ny' };

test('mind map', async () => {
  // Points at the text inside a node, so that a click lands on that and not on its link or
  // picture.
  const node = (id: string) => `.node--${id} .node__content-text`;
  await session('mindmap/index', 'map', [
    ['setup', call('setup', map('n1', false))],
    ['click', click(node('a'))],
    ['open', page => page.locator(node('a')).dblclick()],
    ['write', press('End', '" x"')],
    ['Escape', press('Escape')],
    ['Enter', press('Enter')],
    ['write the next', press('"new"', 'Enter')],
    ['Tab', press('Tab')],
    ['write a child', press('"child"')],
    ['bold', press('Control+a', 'Control+b')],
    ['save', save],
    ['root', click(node('1'))],
    ['undo', exec('undo')],
    ['redo', exec('redo')],
    ['click a link', click('.node__link-icon')],
    ['paste', exec('paste', copied)],
    ['click a picture', click('.node__image')],
    ['click beside it', click(node('a1'))],
    ['Delete', press('Delete')],
    ['read-only', exec('content.active', false)],
    ['click in vain', click(node('a'))],
    ['writable', exec('content.active', true)],
    ['outline', exec('switchmode', 'outline')],
    ['another note', call('setup', map('n2', false))],
  ]);
});

// Loads the same page and tree as the mind map, but has a record of its own, as the name given to
// `session` is also that of the file.
test('outline', async () => {
  // The `>` holds to the item directly in the node, so that a part of some other node nested
  // further down isn't matched. `part` picks something else than the text, such as the link of
  // `b`.
  const row = (id: string, part = '.outline__node-content') =>
    `.outline__node[id="${id}"] > .outline__item ${part}`;
  await session('mindmap/index', 'outline', [
    ['setup', call('setup', map('n1', true))],
    ['click', click(row('a1'))],
    ['write', press('End', '" x"')],
    ['Enter', press('Enter')],
    ['write the next', press('"new"')],
    ['Tab', press('Tab')],
    ['Shift+Tab', press('Shift+Tab')],
    ['bold', press('Shift+Home', 'Control+b')],
    ['save', save],
    ['undo', press('Control+z')],
    ['redo', press('Control+y')],
    ['paste', exec('paste', copied)],
    ['click a link', click(row('b', '[class*=link]'))],
    ['click a picture', click('.outline__image')],
    ['click below', click(row('c'))],
    ['Backspace', press('Control+a', 'Backspace')],
    ['read-only', exec('content.active', false)],
    ['click in vain', click(row('a'))],
    ['writable', exec('content.active', true)],
    ['map', exec('switchmode', 'mindmap')],
    ['another note', call('setup', map('n2', true))],
  ]);
});
