/** Safari's engine on a page that takes itself to be on an iPhone: libraries leave keys to the web view there. */
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';
import { formula } from '../kordo/kordoBlocks.ts';
import { media, resources } from '../kordo/kordoMedia.ts';

let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
afterAll(() => browser?.close());

const page = fileURLToPath(builtPage('kordo-ios'));
/**
 * The altered page lies beside the built one, so its relative addresses still lead to the same
 * files.
 */
const onIPhone = page.replace('.html', '.iPhone.html');

async function open(vqml: string, files: object[] = Object.values(resources)): Promise<void> {
  const look = "<script>Object.defineProperty(navigator, 'maxTouchPoints', { get: () => 5 })</script>";
  // The script goes right behind the head's opening tag and so runs before the page's own scripts
  // can ask for the number of touch points.
  writeFileSync(
    onIPhone,
    readFileSync(page, 'utf8').replace(/<head[^>]*>/, head => head + look),
  );
  await browser.goto(pathToFileURL(onIPhone).href);
  await browser.run(
    (content, files) => {
      const host = Object.assign(window as any, {
        noteEditor: {
          onWebViewLoaded() {},
          handlePageEvent(name: string, info: string) {
            // The latest title is kept on the window, where a test can read what the host was
            // told.
            if (name === 'titleChanged') host.title = JSON.parse(info).title;
          },
        },
      });
      host.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'ios' }, user: {} });
      const note = { guid: 'n', title: 'Note', vqml: `<vq-note>${content}</vq-note>`, resources: files };
      host.VQ.setup({ ...note, editable: true });
    },
    vqml,
    files,
  );
}

/** Puts the caret into the first such line, or presses the first such thing, once it shows. */
async function writeIn(field: string, line: string): Promise<void> {
  const place = () =>
    browser.run(selector => {
      // An element without height counts as not there yet. The point lies 4 pixels from the left
      // edge and halfway down, so in a line of text the caret lands near its beginning.
      const box = document.querySelector(selector)?.getBoundingClientRect();
      return box?.height ? [box.x + 4, box.y + box.height / 2] : null;
    }, line);
  await expect.poll(place).toBeTruthy();
  // Measures and presses anew at each try, since the layout may still move, and stops only when
  // the expected field has the focus. A single press could fall on a place that the line has just
  // left.
  const isThere = async () => {
    const [x, y] = (await place())!;
    await browser.point(x, y);
    return browser.run(selector => document.activeElement!.matches(selector), field);
  };
  await expect.poll(isThere).toBe(true);
}

/** The note as the host saves it. */
const stored = () =>
  browser.run(() => JSON.parse((window as any).VQ.queryCommandValue('content')).value as string);

/** Its lines. */
const saved = () =>
  browser.run(() => {
    // Only the note's direct children count as lines, and just their text: formats are lost here,
    // so tests that need them read the stored markup.
    const { value } = JSON.parse((window as any).VQ.queryCommandValue('content'));
    const note = new DOMParser().parseFromString(value, 'text/html').querySelector('vq-note')!;
    return Array.from(note.children, line => line.textContent!);
  });

test.each([
  ['Home', 'Backspace', 'ab1xyef'],
  ['End', 'Delete', 'abxy1ef'],
])('%s and %s in code leave the text around it whole, and the next letter', async (...keys) => {
  await open('<div>ab</div><div style="--vq-codeblock:true;">xy</div><div>ef</div>');
  await writeIn('.cm-content', '.cm-line');
  // The last entry is the expected text and must be taken off before the others are pressed as
  // keys. For "Home", "Backspace" the 1 then stands before "xy", and "ab" and "ef" on both sides
  // are still complete: "ab1xyef".
  const text = keys.pop();
  await browser.press(...keys, '"1"');
  expect((await saved()).join('')).toBe(text);
});

test('Enter right behind the first letter of a line begins the next one', async () => {
  await open('<div>ab</div>');
  await writeIn('vq-note', '.p-content');
  await browser.press('End', 'Enter', '"c"', 'Enter', '"d"');
  expect(await saved()).toEqual(['ab', 'c', 'd']);
  // Apple's keyboards delete with Control, too.
  await browser.press('Shift+ArrowUp', 'Control+Backspace');
  expect(await saved()).toEqual(['ab', 'c']);
});

test('Enter right behind a word composed in code leaves the word', async () => {
  await open('<div>ab</div><div style="--vq-codeblock:true;"><br/></div>');
  await writeIn('.cm-content', '.cm-line');
  // A busy phone draws late.
  await browser.run(() => {
    // Each frame now comes two seconds late, so Enter arrives while what the code editor wanted to
    // draw is still waiting.
    window.requestAnimationFrame = draw => setTimeout(draw, 2000);
  });
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  // The word has to stand in the line before Enter follows. Otherwise the test would press into a
  // composition that isn't finished.
  await expect.poll(() => browser.run(() => document.querySelector('.cm-line')!.textContent)).toBe('你');
  await browser.press('Enter', '"c"');
  await expect.poll(async () => (await saved()).join('')).toMatch(/^ab你\s+c/);
});

test('a line break that is selected in code gives way to Enter', async () => {
  await open('<div style="--vq-codeblock:true;"><div>xy</div><div>zw</div></div>');
  await writeIn('.cm-content', '.cm-line');
  // The selection is the break between "xy" and "zw". Enter puts one break in its place, so the 1
  // stands directly before "zw"; an added break would part them.
  await browser.press('End', 'Shift+ArrowRight', 'Enter', '"1"');
  await expect.poll(async () => (await saved()).join('')).toMatch(/^xy\s1zw\s*$/);
});

test('with a real keyboard, a column whose head was tapped keeps its text, and one writes on in its cell', async () => {
  const cell = '<td style="--vq-typeInfo:{&quot;type&quot;:&quot;text&quot;,&quot;data&quot;:{}};">ab</td>';
  await open(`<table style="--vq-headInfos:[{},{}];--vq-type:smarttable;"><tr>${cell}${cell}</tr></table>`);
  await writeIn('vq-note', 'vq-note td');
  await browser.press('End');
  // The tap on the column's head takes the focus from the cell, yet the caret was behind "ab".
  // Backspace then removes one letter and "cd" follows: "acd", while the neighbouring cell keeps
  // "ab".
  await writeIn('body', '[data-column="0"]');
  await browser.press('Backspace', '"cd"');
  const cells = () =>
    browser.run(() => Array.from(document.querySelectorAll('vq-note td'), td => td.textContent));
  await expect.poll(cells).toEqual(['acd', 'ab']);
});

test('a word composed after a column’s menu stands in the cell that was tapped, far to the right', async () => {
  // Eight columns of 200 pixels make the table far wider than a phone, so its last cell has to be
  // scrolled to.
  const cells = Array.from('abcdefgh', letter => `<td>${letter}</td>`).join('');
  const cols = '<col style="width: 200px;"/>'.repeat(8);
  await open(
    `<table style="--vq-headInfos:[{},{}];--vq-type:smarttable;"><colgroup>${cols}</colgroup><tr>${cells}</tr></table>`,
  );
  await writeIn('vq-note', 'vq-note td');
  await writeIn('body', '[data-column="0"]');
  // The sheet is still on its way up.
  const close = () =>
    browser.run(() => {
      document.querySelector<HTMLElement>('.bottom-sheet header button')?.click();
      return !!document.querySelector('.sheet-mask');
    });
  await expect.poll(close).toBe(true);
  await expect.poll(close).toBe(false);
  const [x, y] = await browser.run(name => {
    const cell = document.querySelector(name)!;
    // Scrolling comes before measuring, as the point would otherwise belong to the old position.
    cell.scrollIntoView({ block: 'nearest' });
    const box = cell.getBoundingClientRect();
    return [box.x + box.width / 2, box.y + box.height / 2];
  }, 'vq-note td:last-child');
  await browser.point(x, y);
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  // The tap falls on the middle of the cell, so the caret may stand on either side of its letter.
  await expect.poll(stored).toMatch(/你h|h你/);
});

test.each([
  ['a line', 'vq-note', '.p-content'],
  ['the title', 'textarea', 'textarea'],
  ['code', '.cm-content', '.cm-line'],
])(
  'with a real keyboard, a picture that was tapped while writing in %s gives way to Backspace',
  async (_, ...place) => {
    // All three places are in one note, so the expectation is the same wherever the caret was: the
    // picture goes, and the 1 follows the "ab" before it.
    await open(`<div>ab</div>${media('picture')}<div>cd</div><div style="--vq-codeblock:true;">xy</div>`);
    await writeIn(...(place as [string, string]));
    await writeIn('body', 'vq-note img');
    await browser.press('Backspace', '"1"');
    await expect.poll(async () => (await saved()).join('')).toMatch(/^ab1cdxy\s*$/);
  },
);

test('a date stays one when the first word of its line is deleted', async () => {
  await open(
    '<div>ab cd <span style="--vq-timestamp:1700000000000; --vq-type:datetime;">2023/11/14 22:13</span></div>',
  );
  await writeIn('vq-note', '.p-content');
  // Two steps to the right put the caret behind "ab", and the shortcut deletes that word. The
  // blank before "cd" may stay or go, but the date must keep its timestamp.
  await browser.press('Home', 'ArrowRight', 'ArrowRight', 'Control+Backspace');
  await expect.poll(stored).toMatch(/> ?cd <span[^>]*--vq-timestamp/);
});

test('with a real keyboard, what is typed after a memo goes on below its recording', async () => {
  await open(`${media('audio', [{ time: 1, text: 'memo' }])}<div>cd</div>`);
  await writeIn('.audio-marks input', '.audio-marks button.text');
  await browser.press('End', '"1"', 'Enter', '"2"');
  // The 1 belongs to the memo's text. After Enter the 2 stands at the beginning of the line below,
  // not in a new memo.
  await expect.poll(stored).toMatch(/memo1.*>2cd</);
});

test('who has looked at a date goes on writing where the caret was', async () => {
  await open('<div>ab <span style="--vq-timestamp:1700000000000; --vq-type:date;">2023/11/14</span></div>');
  await writeIn('vq-note', '.p-content');
  await browser.press('Home', 'ArrowRight');
  // The rounds build on each other: the caret starts between "a" and "b", the first round writes 1
  // there, and the second goes on behind it with "a12b".
  for (const [button, letter, text] of [
    ['Cancel', '1', 'a1b'],
    ['OK', '2', 'a12b'],
  ]) {
    await writeIn('body', 'vq-date');
    const place = () =>
      browser.run(name => {
        // Looks only in a sheet that has been raised and finds the button by its exact text.
        const buttons = Array.from(document.querySelectorAll('.bottom-sheet.raised header button'));
        const box = buttons.find(({ textContent }) => textContent === name)?.getBoundingClientRect();
        return box && [box.x + 4, box.y + 4];
      }, button);
    await expect.poll(place).toBeTruthy();
    // Presses the button wherever it is now, for as long as it is shown, and is done once the note
    // itself has the focus again. The letter typed next shows whether the caret came back, too.
    const isBack = async () => {
      const at = await place();
      if (at) await browser.point(at[0], at[1]);
      return browser.run(() => document.activeElement!.matches('vq-note'));
    };
    await expect.poll(isBack).toBe(true);
    await browser.press(`"${letter}"`);
    await expect.poll(async () => (await saved())[0]).toContain(text);
  }
});

test('a word composed over two formats leaves the rest of its line as it was, without a highlight', async () => {
  const red = 'color: rgb(200, 0, 0)';
  await open(`<div><b>abc</b><span style="${red}; font-weight: bold;">def</span></div>`);
  await writeIn('vq-note', '.p-content');
  // Five steps select "abc" and "de" across two formats and leave the "f". The composed word takes
  // the bold of the beginning, while the rest keeps its own colour.
  await browser.press('Home', ...Array<string>(5).fill('Shift+ArrowRight'));
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(async () => (await saved())[0]).toBe('你f');
  expect(await stored()).toMatch(`<b>你</b><span style="${red};`);
  // Selections can be drawn with a background while composing, and nothing of that may be saved.
  expect(await stored()).not.toMatch(/background|#/);
});

test.each<[command: string, value?: object]>([
  ['blur'],
  ['unselect'],
  ['resources', { action: 'insert', hash: '9'.repeat(32), mime: 'image/png' }],
  ['forecolor', { color: '#ff0000', info: { category: 'systemPalette' } }],
])(
  'a word that the app’s “%s” has left half composed stays, and the next one stands where one taps',
  async (...call) => {
    await open('<div>ab</div><div>cd</div>');
    await writeIn('vq-note', '.p-content');
    // No Enter follows, so the composition is still open when the app's command comes.
    await browser.press('End', 'Control+Shift+u', '"4f60"');
    await browser.run(given => void (window as any).VQ.execCommand(...given), call);
    await writeIn('vq-note', '.p:last-child .p-content');
    await browser.press('End', 'Control+Shift+u', '"4f60"', 'Enter');
    // The open word stays as the letters it showed, "u4f60", and the next one is written into the
    // second line: "ab", "u4f60", "cd" and "你".
    await expect.poll(async () => (await saved()).join('')).toBe('abu4f60cd你');
  },
);

const places: Record<string, [field: string, line: string]> = {
  'a line': ['vq-note', '.p-content'],
  'a cell': ['vq-note', 'vq-note td'],
  'the title': ['textarea', 'textarea'],
  code: ['.cm-content', '.cm-line'],
};

/** All lines, and the title. */
const written = async () => {
  // The title comes last and runs of white space shrink to one blank, so a single string covers
  // the table, the code and the title: before any typing it would be "ab xy Note".
  const title = await browser.run(() => (window as any).VQ.queryCommandValue('title') as string);
  return [...(await saved()), title].join(' ').replace(/\s+/g, ' ');
};

test.each([
  ['a cell', 'a cell', 'abu4f60你 xy Note'],
  ['a cell', 'the title', 'abu4f60 xy Note你'],
  ['the title', 'the title', 'ab xy Noteu4f60你'],
  ['the title', 'code', 'ab xy你 Noteu4f60'],
  ['code', 'code', 'ab xyu4f60你 Note'],
  ['code', 'a cell', 'ab你 xyu4f60 Note'],
])(
  'what is half composed in %s stays there while the next word is composed in %s',
  async (from, to, text) => {
    await open('<table><tr><td>ab</td></tr></table><div style="--vq-codeblock:true;">xy</div>');
    // In the row from the title to code, "u4f60" stays behind "Note" while 你 goes behind "xy",
    // which gives "ab xy你 Noteu4f60".
    await writeIn(...places[from]);
    await browser.press('End', 'Control+Shift+u', '"4f60"');
    await browser.run(() => void (window as any).VQ.execCommand('blur'));
    await writeIn(...places[to]);
    await browser.press('End', 'Control+Shift+u', '"4f60"', 'Enter');
    await expect.poll(written).toBe(text);
  },
);

test.each([
  ['a line has become a heading', 'a line', ['heading', 'h1'], 'abu4f60 xy Note你'],
  ['one in code was taken back', 'code', ['undo'], 'ab xy Note你'],
])(
  'after %s with a half composed word in it, and no keyboard, the next word stays',
  async (_, from, call, text) => {
    await open('<div>ab</div><div style="--vq-codeblock:true;">xy</div>');
    await writeIn(...places[from]);
    await browser.press('End', 'Control+Shift+u', '"4f60"');
    // The blur comes first, so the heading or the undo meets a word whose composition has lost its
    // field. The heading keeps "u4f60" in the line, whereas undo removes it from the code.
    for (const given of [['blur'], call])
      await browser.run(given => void (window as any).VQ.execCommand(...given), given);
    await writeIn(...places['the title']);
    await browser.press('End', 'Control+Shift+u', '"4f60"', 'Enter');
    await expect.poll(written).toBe(text);
  },
);

test('a word is composed before the title’s first letter, too, after one was left half composed in the text', async () => {
  await open('<div>ab</div>');
  await writeIn(...places['a line']);
  await browser.press('End', 'Control+Shift+u', '"4f60"');
  await browser.run(() => void (window as any).VQ.execCommand('blur'));
  await writeIn(...places['the title']);
  // No "End" is pressed here: the tap near the left edge leaves the caret before the first letter,
  // so the word has to stand in front of "Note".
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(written).toBe('abu4f60 你Note');
});

test('a composed word stays after undo has taken back what was written since one was left half composed', async () => {
  await open('<div>a <a href="https://a.test/">b</a></div><table><tr><td>cd</td></tr></table>');
  await writeIn(...places['a line']);
  await browser.press('End', '" "', 'Control+Shift+u', '"4f60"');
  const exec = (name: string) => browser.run(name => void (window as any).VQ.execCommand(name), name);
  await exec('blur');
  await writeIn(...places['a cell']);
  await browser.press('End', '"1"');
  // Three steps take back the digit in the cell and what was typed in the line, the half composed
  // word included. The word composed in the title afterwards has to stay.
  for (const name of ['undo', 'undo', 'undo']) await exec(name);
  await writeIn(...places['the title']);
  await browser.press('End', 'Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(written).toBe('a b cd Note你');
});

test.each([
  ['in bold', ['End'], ['bold'], 'ab cd你好'],
  ['amid a line', ['Home', 'ArrowRight', 'ArrowRight'], [], 'ab你好 cd'],
])(
  'after undo has taken back the beginning of a word %s, the rest of it, the next one and their line stay',
  async (_, keys, formats, line) => {
    await open('<div>ab cd</div>');
    await writeIn(...places['a line']);
    await browser.press(...keys);
    const exec = (name: string) => browser.run(name => void (window as any).VQ.execCommand(name), name);
    // The format is switched on at the caret before the composition begins, so the word starts in
    // an element of its own. The other case has no formats and starts between "ab" and " cd".
    for (const format of formats) await exec(format);
    await browser.press('Control+Shift+u', '"4f"');
    // Undo falls between the two halves of the code. The rest still completes 你, and a second
    // word, 597d for 好, shows that composing goes on working in that line.
    await exec('undo');
    await browser.press('"60"', 'Enter', 'Control+Shift+u', '"597d"', 'Enter');
    await expect.poll(saved).toEqual([line]);
  },
);

test('the app hears of a title that it has left half composed', async () => {
  await open('<div>ab</div>');
  await writeIn(...places['the title']);
  await browser.press('End', 'Control+Shift+u', '"4f60"');
  await browser.run(() => void (window as any).VQ.execCommand('blur'));
  // The page itself has the title only if the host was told, as the reporting function is what
  // stores it.
  await expect.poll(() => browser.run(() => (window as any).title)).toBe('Noteu4f60');
});

test('a word that is composed right after an answer has come stands behind that', async () => {
  await open('<div>ab</div>');
  await writeIn('vq-note', '.p-content');
  await browser.run(() => {
    const { VQ } = window as any;
    VQ.execCommand('aiConfig', { helpMeWriteEnabled: true, clientEnabled: true });
    // The blank line in the answer parts it into two lines, so the caret belongs behind "two", and
    // the word must not end up in the line with "ab".
    VQ.execCommand('aiInsertResult', { content: { blockList: [{ safeMessageText: 'one\n\ntwo' }] } });
  });
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(saved).toEqual(['ab', 'one', 'two你']);
});

test.each([
  ['somebody wrote', ['"z"']],
  ['a word was half composed', ['Control+Shift+u', '"4f60"']],
])('words are still composed in the note that follows one in whose code %s', async (_, keys) => {
  await open('<div style="--vq-codeblock:true;"><div>xy</div></div>');
  await writeIn('.cm-content', '.cm-line');
  await browser.press(...keys);
  await browser.run(() => {
    const next = { guid: 'next', title: 'Next', vqml: '<vq-note><div>ab</div></vq-note>', editable: true };
    // The next note is set up in the same page without closing the first, so anything that the
    // code editor still holds could reach it.
    (window as any).VQ.setup(next);
  });
  await writeIn('vq-note', '.p-content');
  await browser.press('End', 'Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(saved).toEqual(['ab你']);
});

test('who scrolls up in a note reads on while pictures, recordings and players above come', async () => {
  const player = '<a href="https://v.example/p" style="--vq-type:onlinevideo;">video</a>';
  const blocks = (['picture', 'audio'] as const).map(name => `<div>line</div>${media(name)}`);
  await open(`${blocks.join('')}<div>line</div>${player}`.repeat(14) + blocks.join(''));
  const atEnd = () =>
    browser.run(() => {
      // Scrolls to the end again at each try, because the note grows while its parts are drawn.
      // The end is reached once the last picture has a height and a recording shows its times.
      scrollTo(0, document.documentElement.scrollHeight);
      const last = [...document.querySelectorAll('#vq-note .image-warp')].at(-1);
      return !!last?.querySelector('img')?.offsetHeight && !!document.querySelector('#vq-note .audio-times');
    });
  await expect.poll(atEnd).toBe(true);
  const shifts = await browser.run(async () => {
    const lines = [...document.querySelectorAll('#vq-note .p')];
    const found: number[] = [];
    for (let i = 0; i < 15; i++) {
      // Takes the first line below the upper edge anew in each round, since the former one moves
      // down with every step.
      const read = lines.find(line => line.getBoundingClientRect().top > 0)!;
      const before = read.getBoundingClientRect().top;
      scrollBy(0, -100);
      await new Promise(resolve => setTimeout(resolve, 200));
      // Scrolling up by 100 moves a line down by 100. Any other number means that something above
      // it changed its height and the position wasn't made up for.
      found.push(Math.round(read.getBoundingClientRect().top - before));
    }
    return found;
  });
  expect(shifts).toEqual(shifts.map(() => 100));
});

test('who scrolls on before the players and the typesetter are fetched reads on when they come', async () => {
  await open(`<div>line</div>${media('audio')}${formula('\\frac{a}{\\frac{b}{c}}')}`.repeat(40));
  const shift = await browser.run(async () => {
    const note = document.querySelector('#vq-note')!;
    const drawn = async (selector: string) => {
      while (!note.querySelector(selector)) await new Promise(resolve => setTimeout(resolve, 5));
    };
    // The recordings must still be waiting when the reader scrolls, or there would be nothing left
    // to arrive above the line.
    await drawn('.resource-unseen');
    const read = note.querySelectorAll('.p')[20];
    read.scrollIntoView();
    const before = read.getBoundingClientRect().top;
    await drawn('.audio-times');
    await drawn('.katex');
    // The parts come one after another, so a little time is left for the rest to settle before
    // measuring.
    await new Promise(resolve => setTimeout(resolve, 300));
    return read.getBoundingClientRect().top - before;
  });
  expect(Math.abs(shift)).toBeLessThan(3);
});

test('who reads on while the host fetches the pictures above keeps their line', async () => {
  // The pictures begin as loading and without an address, so placeholders stand in the note until
  // the host's update below.
  await open(`<div>line</div>${media('picture')}`.repeat(30), [
    { ...resources.picture, state: 'loading', url: '' },
  ]);
  const shift = await browser.run(async file => {
    const note = document.querySelector('#vq-note')!;
    const wait = () => new Promise(resolve => setTimeout(resolve, 300));
    while (!note.querySelector('.resource-placeholder')) await wait();
    const read = note.querySelectorAll('.p')[15];
    read.scrollIntoView();
    await wait();
    const before = read.getBoundingClientRect().top;
    // The update reuses the picture's own data, and the line is measured before it. Whatever the
    // loaded pictures add above must be evened out to within 3 pixels.
    (window as any).VQ.execCommand('resources', [{ ...file, action: 'update' }]);
    while (!note.querySelector('img')?.offsetHeight) await wait();
    await wait();
    return read.getBoundingClientRect().top - before;
  }, resources.picture);
  expect(Math.abs(shift)).toBeLessThan(3);
});
