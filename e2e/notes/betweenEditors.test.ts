/*
 * Runs two note editors side by side in one browser and checks that what one saves is still there
 * after the other has loaded, saved or pasted it. Markup goes through `saveInNewer` and
 * `saveInOlder`, and the results are compared not as strings but as the lists that `whatShows` or
 * `whatStays` gives for them in a third, bare page. The three pages are module variables, opened
 * again before each test, so the helpers work on whichever editors are current. Sampled notes try
 * saving in general; notes written out here try the clipboard, edits in a table and a task list.
 */
import { readFileSync } from 'node:fs';
import fc from 'fast-check';
import type { Browser, Page } from 'playwright';
import { transformWithOxc } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { storedNote } from '../../src/common/testing/storedNotes.ts';
import { launch } from '../browser.ts';
import { DravoShellPage, note } from '../dravo/dravoShellPage.ts';
import { EditorPage } from '../kordo/editorPage.ts';

let browser: Browser;
let newer: EditorPage;
let older: DravoShellPage;
/** A page without styles, which shows a note as any browser would. */
let bare: Page;

beforeAll(async () => {
  browser = await launch();
});
beforeEach(async () => {
  newer = await EditorPage.open(browser);
  await newer.initialize();
  older = await DravoShellPage.open(browser);
  await older.show('');
  bare = await browser.newPage();
  const files = ['src/common/testing/whatShows.ts', 'src/kordo/shell/testing/whatStays.ts'];
  // A script tag takes only JavaScript, so the types are stripped first.
  const scripts = files.map(async file => (await transformWithOxc(readFileSync(file, 'utf8'), file)).code);
  // Both helpers become one classic script, which can have neither `export` nor `import`. Their
  // functions then turn into properties of `window`, where `look` finds them by name; one declared
  // with `const` would not. Only an import that fits on one line is removed.
  const content = (await Promise.all(scripts)).join('\n').replace(/^export |^import .*$/gm, '');
  await bare.addScriptTag({ content });
});
// If the launch failed there is no browser, and a second error here would only cover the first.
afterAll(() => browser?.close());

/**
 * Takes the wrapper off: `<vq-note a="1"><div>x</div></vq-note>` gives `<div>x</div>`. Markup
 * without a wrapper comes back as it is, so the helpers accept a bare body as well as a whole
 * saved note.
 */
const inside = (markup: string) => markup.replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/gs, '');

type Look = 'whatShows' | 'whatStays';
const look = (by: Look) => (markup: string) =>
  bare.evaluate(
    ([name, text]) => (window as unknown as Record<string, (markup: string) => string[]>)[name](text),
    [by, inside(markup)],
  );
const whatShows = look('whatShows');
/** The same without what the newer editor has its own way of. */
const whatStays = look('whatStays');

async function saveInNewer(markup: string): Promise<string> {
  await newer.call('cleanup');
  await newer.setup(note(inside(markup)));
  return newer.content();
}

async function saveInOlder(markup: string): Promise<string> {
  await older.exec('content', note(inside(markup)));
  return (await older.query<{ value: string }>('content')).value;
}

/** `SEEDS=7` tries others. Long notes only take longer. */
const notes = fc
  .sample(storedNote, { seed: Number(process.env.SEEDS ?? 1), numRuns: 150 })
  .filter(({ length }) => length < 500)
  .slice(0, 25);

test('the older editor keeps what the newer one has written', async () => {
  for (const stored of notes) {
    const written = await saveInNewer(stored);
    // The second argument is the message of a failure, so it shows the markup that was lost on the
    // way.
    expect(await whatShows(await saveInOlder(written)), written).toEqual(await whatShows(written));
  }
}, 120_000);

test('the newer editor keeps what the older one has made of its note', async () => {
  for (const stored of notes) {
    const written = await saveInNewer(stored);
    const returned = await saveInOlder(written);
    // The comparison is with the first save, not with `stored`: what the newer editor itself
    // changes on loading a note is no loss between the editors.
    expect(await whatStays(await saveInNewer(returned)), returned).toEqual(await whatStays(written));
  }
}, 120_000);

interface Copied {
  html: string;
  plain: string;
  resources: object[];
}

/** Selects all, and hands it over as the app does: from the clipboard. */
async function copyAll(editor: EditorPage | DravoShellPage): Promise<object> {
  // Puts the focus into the note, so that the keys reach the editor. The note must therefore have
  // exactly one line with this text.
  await editor.page.locator('vq-note').getByText('below').click();
  // The first time, the newer editor selects the line.
  for (let press = 0; press < 2; press++) await editor.page.keyboard.press('Control+a');
  const { html, plain, resources }: Copied =
    editor instanceof EditorPage
      ? JSON.parse(await editor.call('execCommand', 'copy'))
      : await editor.query<Copied>('copy', {});
  const values = [
    { type: 'text/html', value: html },
    { type: 'text/plain', value: plain },
  ];
  return { values, resources };
}

/**
 * The JSON stands in a `style` attribute in double quotes, hence the entities. The semicolon in
 * the first title would end the declaration if the quotes around it were overlooked.
 */
const titles = '[{"text":"Price; net"},{"text":"Who"}]'.replaceAll('"', '&quot;');

/**
 * A string is encoded as it is, anything else as JSON. `[{ time: 1 }]` becomes
 * `%5B%7B%22time%22%3A1%7D%5D`, with no quote or semicolon to end the attribute or the declaration
 * early.
 */
const marks = (value: unknown) =>
  `style="--vq-marks:${encodeURIComponent(typeof value === 'string' ? value : JSON.stringify(value))};"`;

test.each([
  [
    'a smart table has its columns’ titles',
    `<table style="--vq-headInfos:${titles}; --vq-type:smarttable;"><colgroup><col style="width: 90px;"/><col style="width: 70px;"/></colgroup>` +
      '<tbody><tr><td><div>a</div></td><td><div>b</div></td></tr></tbody></table>',
  ],
  [
    'a picture has its size',
    '<vq-media hash="aa11aa11aa11aa11aa11aa11aa11aa11" type="image/png" width="40"/>',
  ],
  [
    'a picture leads where it did, and a mind map and the marks in a recording are there',
    `<vq-media hash="aa11aa11aa11aa11aa11aa11aa11aa11" type="image/png" alt="Cat" ${marks({ link: 'https://a.test/' })}/>` +
      `<vq-media hash="aa11aa11aa11aa11aa11aa11aa11aa11" type="image/png" ${marks('<vq-note><center>{}</center></vq-note>')}/>` +
      `<vq-media hash="bb22bb22bb22bb22bb22bb22bb22bb22" type="audio/wav" ${marks([{ time: 1, text: 'here' }])}/>`,
  ],
  ['code has its lines and indents', '<div style="--vq-codeblock:true;">if (a) {\n    b( );\n}</div>'],
])('copied in one editor and pasted in the other, %s', async (_, content) => {
  const stored = await saveInNewer(`${content}<div>below</div>`);
  await saveInOlder(stored);
  // Both copies are made before the loop begins, while both editors still hold the original; the
  // pastes below replace it.
  for (const copied of [await copyAll(newer), await copyAll(older)]) {
    await saveInNewer('');
    await newer.call('execCommand', 'paste', copied);
    const inNewer = await newer.content();
    await older.exec('content', note(''));
    await older.exec('paste', copied);
    const inOlder = (await older.query<{ value: string }>('content')).value;
    for (const pasted of [inNewer, inOlder]) {
      expect(await whatStays(pasted)).toEqual(await whatStays(stored));
      // Loaded and saved once more, since a paste may look right and still lose something then.
      expect(await whatStays(await saveInNewer(pasted))).toEqual(await whatStays(stored));
    }
  }
});

test('what is changed in the older editor, in a smart table, is there in the newer one', async () => {
  const date = '{"type":"date","data":{}}'.replaceAll('"', '&quot;');
  // The value is the same day as the text, in milliseconds: 1767225600000 is the start of
  // 2026-01-01 in UTC.
  const cells = `<td style="--vq-typeInfo:${date}; --vq-cellValue:1767225600000;"><div>2026-01-01</div></td><td><div>b</div></td>`;
  const written = await saveInNewer(
    `<table style="--vq-headInfos:${titles}; --vq-type:smarttable;"><colgroup><col style="width: 90px;"/><col style="width: 70px;"/></colgroup>` +
      `<tbody><tr>${cells}</tr></tbody></table><div>below</div>`,
  );
  await saveInOlder(written);
  await older.typeAfter('Who', 'se');
  await older.typeAfter('2026', 'noon');
  const { value } = await older.query<{ value: string }>('content');
  const kept = await saveInNewer(value);
  expect(kept).toContain('&quot;text&quot;:&quot;Whose&quot;');
  expect(kept).toContain('noon');
  // The text is no longer that date, so the value behind it must have gone too.
  expect(kept).not.toContain('1767225600000');
});

test('a task list of the older editor is one again after the newer one has saved the note', async () => {
  await older.show('<div>a</div><div><img src="x.png" style="-vq-tasks: a,b;"/></div>', { tasks: true });
  const { value } = await older.query<{ value: string }>('content');
  // The property must come back with its single dash. `[^-]` keeps `--vq-tasks`, a custom
  // property, from passing for it.
  expect(await saveInOlder(await saveInNewer(value))).toMatch(/[^-]-vq-tasks: ?a,b/);
});
