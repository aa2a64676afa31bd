/*
 * Drives the editor page in a browser through the calls that its host makes, and compares the
 * answers, the messages sent back and the markup that would be saved. One browser serves the whole
 * module, but each test opens a page of its own and the contexts are closed after it, so no note
 * or setting passes on to the next test. A typical test shows or boots a note, acts on it by host
 * calls or by real keys and pointer moves, waits for the page to settle where work may still be
 * pending, and then reads the note back. The helper lines() makes both the markup that goes in and
 * the markup expected out.
 */
import { afterAll, afterEach, describe, expect, test } from 'vitest';
import { composeWord, launch } from '../browser.ts';
import { DravoShellPage, type HostCall, lines, note } from './dravoShellPage.ts';

/**
 * Awaited at the top of the module, so the browser stands before the first test is registered and
 * the helpers below can use it directly.
 */
const browser = await launch();
const open = (options?: Parameters<typeof DravoShellPage.open>[1]) => DravoShellPage.open(browser, options);
// Contexts are closed here and not in the tests, so a test that fails halfway leaves no page open
// either.
afterEach(async () => {
  for (const context of browser.contexts()) await context.close();
});
afterAll(() => browser.close());

/**
 * Builds script text, not a call. JSON.stringify turns the markup into a quoted literal, so quotes
 * or line breaks in a note can't end the string early inside the script.
 */
const content = (text: string) => `VQ.execCommand('content', ${JSON.stringify(note(lines(text)))});`;

describe('a note’s life', () => {
  // Each start script is paired with the page file it runs in; the steps and the expected results
  // are the same for all three.
  test.each([
    ['wj_local/init', 'dravo-android'],
    ['template_local/init', 'dravo-android'],
    ['wj_local/init_classic', 'vq-android'],
  ])('started by %s, the page opens, edits, saves and switches notes', async (script, file) => {
    const dravo = await open({ file });
    expect(await dravo.sent('onWebViewLoaded')).toHaveLength(1);
    // The second word runs through the same page after cleanup, which proves that a boot works on
    // a used page as well as on a new one.
    for (const word of ['first', 'second']) {
      await dravo.boot(script, {}, content(word));
      await dravo.settle();
      expect(await dravo.saved()).toBe(lines(word));
      await dravo.typeAfter(word, ' more');
      // Asked before the content is read again, so the answer reflects the typing alone.
      expect(await dravo.query('changes')).toBe(true);
      expect(await dravo.saved()).toBe(lines(`${word} more`));
      await dravo.call('cleanup');
    }
  });

  test('a save fails until the note stands, and after it is gone', async () => {
    const dravo = await open();
    // The tuple type is needed because the same value is spread into call() and also stands as one
    // entry of calls(); inferred as string[] it would fit neither.
    const save: ['queryCommandValue', string] = ['queryCommandValue', 'content'];
    const failed = '{"success":false}';
    await dravo.show(lines('one'));
    // Both calls go out together. Setup answers true at once, but its note doesn't stand yet, so
    // the save behind it must fail and not hand out the text of the former note, 'one'.
    expect(await dravo.calls(['setup', { rte: { vqml: note(lines('two')) } }], save)).toEqual([true, failed]);
    await expect.poll(() => dravo.saved()).toBe(lines('two'));
    // The payload is JSON that breaks off. Setup throws, and note 'two' is gone all the same: a
    // save fails and the element is empty, so the host can't store old text under a new note.
    await expect(dravo.call('setup', '{"rte": ')).rejects.toThrow();
    expect(await dravo.call(...save)).toBe(failed);
    expect(await dravo.page.locator('vq-note').innerHTML()).toBe('');
  });

  test('a setting of the wrong kind counts as left out; a note of the wrong kind is refused', async () => {
    const dravo = await open();
    await dravo.show(lines('one'), {
      enabledApps: 7,
      note: { sourceURL: 7, title: {} },
      realtime: 'off',
      env: { client: 'web', margin: { note: { bottom: '12px' }, keyboardOffset: { height: 100 } } },
      rte: { typebehind: true, trackStateChanges: 'bold', trackEnabledChanges: 7 },
    });
    await dravo.typeAfter('one', ' two');
    expect(await dravo.saved()).toBe(lines('one two'));
    // The title was given as an object. It has to read as empty, not as that object turned into
    // text.
    expect(await dravo.call('queryCommandValue', 'title')).toBe('');
    // The bottom margin of '12px' and the keyboard height of 100 add up: 12 + 100 = 112. The wrong
    // values beside them in the setup must not cost these two their effect.
    expect(await dravo.page.locator('vq-note').evaluate(({ style }) => style.paddingBottom)).toBe('112px');
    // The wrong kind sits one level deeper each time: the whole payload, then rte, then vqml. A
    // good note is shown before each, so the failing save also proves that a refused setup doesn't
    // leave the old note in place.
    for (const payload of [[], { rte: 'two' }, { rte: { vqml: { text: 'two' } } }]) {
      await dravo.show(lines('one'));
      await expect(dravo.call('setup', payload)).rejects.toThrow('unreadable setup');
      await dravo.settle();
      expect(await dravo.query('content')).toEqual({ success: false });
    }
  });

  test('what the host says right after a setup holds', async () => {
    const dravo = await open();
    // Setup says read-only and the command sent with it says editable. The later word has to win,
    // although the note is still being set up when it arrives.
    await dravo.calls(
      ['setup', { rte: { vqml: note(lines('one')), active: false } }],
      ['execCommand', 'active', true],
    );
    await dravo.settle();
    expect(await dravo.query('editable')).toBe(true);
    // The second setup doesn't mention active. The note must end up editable, so the false of the
    // setup just before is not carried over.
    await dravo.calls(
      ['setup', { rte: { active: false } }],
      ['setup', { rte: { vqml: note(lines('two')) } }],
    );
    await dravo.settle();
    expect(await dravo.query('editable')).toBe(true);
    // Focus and text are ordered by the boot script itself, before the page has settled. Both must
    // hold: '[1]' arrives as plain text though it would parse as JSON, and the key typed later
    // lands right behind it.
    await dravo.boot('wj_local/init', {}, "VQ.execCommand('focus'); VQ.execCommand('inserttext', '[1]');");
    await dravo.settle();
    await dravo.page.keyboard.type('x');
    expect(await dravo.saved()).toBe(lines('[1]x'));
  });

  test('an asynchronous setup ends with its note', async () => {
    const dravo = await open();
    const setup = (word: string): HostCall => ['setup', { async: true, rte: { vqml: note(lines(word)) } }];
    // The second setup overtakes the first while that one may still be under way; the note that
    // remains has to be the last one asked for.
    await dravo.calls(setup('one'), setup('two'));
    await expect.poll(() => dravo.saved()).toBe(lines('two'));
    // Cleanup follows the setup at once, so note 'three' must not turn up afterwards and there is
    // nothing to save.
    await dravo.calls(setup('three'), ['cleanup']);
    await dravo.settle();
    expect(await dravo.saved()).toBeUndefined();
    // Three asynchronous setups were sent, but a single one is reported done: neither the one
    // overtaken nor the one cleaned away may announce itself.
    expect(await dravo.sent('setupDone')).toHaveLength(1);
  });

  test('a note that was cut off shows its text', async () => {
    const dravo = await open();
    // The closing tag of the note is missing. The vqml given here takes the place of the empty
    // first argument, and its line must survive as if the markup were whole.
    await dravo.show('', { rte: { vqml: '<vq-note><div>hello</div>' } });
    expect(await dravo.saved()).toBe(lines('hello'));
  });

  test('menus, search marks and the keyboard’s settings don’t outlive their note', async () => {
    const dravo = await open();
    const { page } = dravo;
    await dravo.show(`${lines('word')}<table><tbody><tr><td>cell</td><td>b</td></tr></tbody></table>`);
    await dravo.typeAfter('word', 's');
    await dravo.exec('undo');
    const { items } = await dravo.query('find', { value: 'word' });
    await dravo.exec('accentuate', { boxes: items });
    await page.getByText('cell').click();
    await page.locator('.vq-cell-btn').click();
    // A locator searches anew each time it is counted, so the same one serves before and after the
    // change of notes.
    const left = page.locator(
      '[role="menu"], .vq-highlight-bar, .vq-find-result, .snapshotShare, vq-noteheader',
    );
    await expect.poll(() => left.count()).toBe(3);
    await dravo.exec('snapshotStart', { title: 'Title' });

    await dravo.show(lines('next'));
    // Counted once, without polling: whatever belonged to the old note has to be gone by the time
    // the next one is shown.
    expect(await left.count()).toBe(0);
    await dravo.typeAfter('next', ' one');
    expect(await dravo.saved()).toBe(lines('next one'));
    expect(await page.locator('vq-note').getAttribute('spellcheck')).toBe('true');
  });
});

describe('undo', () => {
  test.each(['setup', 'content'])('the keys bring nothing of the note before a %s', async how => {
    const dravo = await open();
    const { keyboard } = dravo.page;
    await dravo.show(lines('alpha', 'beta'));
    // With an empty text typeAfter types nothing and just sets the caret, so that the keys that
    // follow reach the editor.
    await dravo.typeAfter('alpha', '');
    // Replacing everything leaves a step behind that would bring back alpha and beta if the
    // history outlived its note.
    await keyboard.press('Control+a');
    await keyboard.type('x');
    if (how === 'setup') await dravo.show(lines('other'));
    else await dravo.exec('content', note(lines('other')));
    await dravo.typeAfter('other', '');
    for (const keys of ['Control+z', 'Control+Shift+z']) {
      await keyboard.press(keys);
      expect(await dravo.saved()).toBe(lines('other'));
    }
    // As from a menu of the system.
    const session = await dravo.page.context().newCDPSession(dravo.page);
    // The key event carries the browser's own undo command, and F13 is merely its vehicle. No
    // Ctrl+Z reaches the page, so this shows that the browser's native history holds nothing of
    // the old note either.
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'F13', commands: ['undo'] });
    expect(await dravo.saved()).toBe(lines('other'));
  });

  test('keys and commands share one history, which stands still in a locked note', async () => {
    const dravo = await open();
    await dravo.show(lines('one'));
    await dravo.typeAfter('one', 'two');
    await dravo.exec('inserttext', 'three');
    // The key takes back what a command inserted, and leaves the typed 'two' alone: both kinds of
    // input are separate steps in the same history.
    await dravo.page.keyboard.press('Control+z');
    expect(await dravo.saved()).toBe(lines('onetwo'));
    await dravo.page.keyboard.press('Control+Shift+z');
    await dravo.exec('shutdown');
    // Redo has just put 'three' back, so there is a step that could be undone. In the locked note
    // the command must answer false and leave the text as it is.
    expect(await dravo.exec('undo')).toBe(false);
    expect(await dravo.saved()).toBe(lines('onetwothree'));
  });

  test('dark mode keeps the changes, the caret and the history, and no colour is stored dark', async () => {
    const dravo = await open();
    const red = (text: string) => lines(`<span style="color: rgb(150, 0, 0);">${text}</span>`);
    // Reads the colour as displayed. The saved markup keeps the original, so the two are compared
    // separately.
    const shownColour = () => dravo.page.getByText('red').evaluate(span => getComputedStyle(span).color);
    await dravo.show(red('red'));
    await dravo.typeAfter('red', 'a');
    await dravo.exec('darkmode', true);
    expect(await dravo.query('changes')).toBe(true);
    const dark = await shownColour();
    expect(dark).not.toBe('rgb(150, 0, 0)');
    // No click comes between the switch and this key, so the letter lands behind 'reda' only if
    // the caret survived the switch.
    await dravo.page.keyboard.type('b');
    expect(await dravo.saved()).toBe(red('redab'));
    // From 'redab' the steps lead to 'reda', 'red' and back to 'reda'. The 'a' was typed before
    // dark mode and the 'b' in it, so the second undo reaches across the switch, which must not be
    // a step itself.
    for (const [command, text] of [
      ['undo', 'reda'],
      ['undo', 'red'],
      ['redo', 'reda'],
    ]) {
      await dravo.exec(command);
      expect([await dravo.saved(), await shownColour()]).toEqual([red(text), dark]);
    }
    await dravo.exec('darkmode', false);
    // The loop has just read the content and nothing but the mode has switched since, so the
    // switch alone must not count as a change.
    expect(await dravo.query('changes')).toBe(false);
    // One step, the 'b', is still waiting to be redone. It has to survive the way back to light
    // mode and come out in the original colour.
    await dravo.exec('redo');
    expect([await dravo.saved(), await shownColour()]).toEqual([red('redab'), 'rgb(150, 0, 0)']);
  });
});

describe('the host’s calls', () => {
  test('a failure is an answer, with a line in the host’s log', async () => {
    const dravo = await open({ userAgent: 'Mozilla/5.0 QOTL Windows' });
    // No note has been shown yet. Each call has to answer with a plain false or an empty string
    // and not throw.
    expect(
      await dravo.calls(
        ['execCommand', 'bold'],
        ['queryCommandState', 'bold'],
        ['queryCommandEnabled', 'bold'],
        ['queryCommandValue', 'content'],
      ),
    ).toEqual([false, false, false, '']);
    await dravo.show(lines('one'));
    expect(
      await dravo.calls(['execCommand', 'setbookcover', 'plain'], ['execCommand', 'activateapp']),
    ).toEqual([false, false]);
    const errors = (await dravo.sent('saveLog')).filter(({ level }) => level === 'error');
    // Cuts the command's name out of each error line. Comparing the full list also proves that the
    // four calls made before the note left no error behind.
    expect(errors.map(({ log }) => /^d:\S+ \S+ (execCmd\('\w+')/.exec(String(log))?.[1])).toEqual([
      "execCmd('setbookcover'",
      "execCmd('activateapp'",
    ]);
    // Text in square brackets looks like a JSON list, but a title or a paste given as a string has
    // to stay that very string.
    await dravo.exec('title', '[1]');
    expect(await dravo.call('queryCommandValue', 'title')).toBe('[1]');
    await dravo.exec('focus');
    await dravo.exec('paste', '[2]');
    expect(await dravo.call('queryCommandValue', 'content')).toContain('[2]one');
  });

  test('every log tells of the calls, and none holds the user’s words', async () => {
    const dravo = await open();
    let printed = '';
    // Attached before the note is shown, so that the lines printed during setup are collected too.
    dravo.page.on('console', message => {
      printed += message.text();
    });
    await dravo.show(lines('secret text'), {
      env: { client: 'mac' },
      note: { title: 'secret title' },
      user: { serviceHost: 'stage.corvanta.com', authToken: 'secret token' },
      logging: { level: 'ALL', cachingEnabled: true },
    });
    await dravo.typeAfter('secret', '');
    // The word stands in several fields at once: whichever of them a command reads and logs, the
    // search at the end would find it.
    const words = {
      title: 'secret',
      value: 'secret',
      content: 'secret',
      cryptInfo: [{ plainText: 'secret' }],
    };
    for (const name of ['summary', 'noteheader', 'title', 'inserttext', 'search'])
      await dravo.exec(name, words);
    await dravo.exec('activateapp', [{ execCommand: 'inserttext', value: 'secret' }]);
    await dravo.call('queryCommandValue', 'content', { cryptInfo: words.cryptInfo });
    await dravo.call('queryCommandValue', 'find', { value: 'secret' });
    for (const name of [
      'summary',
      'aiformatrequest',
      'plainContent',
      'stats',
      'title',
      'count',
      'search',
      'exportWord',
    ])
      await dravo.call('queryCommandValue', name);
    // The last of these calls is a setup, told not to purge, so the records of the commands before
    // it stay in the log.
    await dravo.calls(
      ['queryCommandState', 'bold'],
      ['queryCommandEnabled', 'undo'],
      ['setup', { logging: { cachingEnabled: true, purgeLogsOnSetup: false } }],
    );
    const hostLog = JSON.stringify(await dravo.sent('saveLog'));
    // These records must be there. Without them the check for the secret word could pass on an
    // empty log.
    for (const record of [
      "execCmd('summary'",
      "queryCmdState('bold')",
      "queryCmdEnabled('undo')",
      "notify('contentLoaded'",
    ])
      expect(hostLog).toContain(record);
    expect(printed).toMatch(/'count' returning: \{\s+"words"/);
    expect(hostLog + printed).not.toContain('secret');

    await dravo.calls(['setLogLevel', 'ALL'], ['execCommand', 'bold'], ['execCommand', 'activateapp']);
    const cached = await dravo.call('getLogs');
    // Matches a full line such as " [  1.25s] [mediator] VQ.execCommand('bold')". The failed
    // activateapp that follows has to show up with the mark of an error.
    expect(cached).toMatch(/^ \[ *[\d.]+s\] \[mediator\] VQ\.execCommand\('bold'\)$/m);
    expect(cached).toMatch(/s\]\[error\] \[mediator\] execCmd/);
  });

  test('a host gets every member that it may call', async () => {
    const dravo = await open();
    await dravo.show(lines('one'));
    // The members are taken out of the interface and called without it, so none of them may depend
    // on being called as a method of that object.
    const answers = await dravo.page.evaluate(`(() => {
      const { enablePrint, disablePrint, getBuildPath, queryCommandValue, logs } = VQ.getHostInterface();
      return [enablePrint({}), disablePrint(), getBuildPath(), queryCommandValue('activeeditor'), logs === VQ.logs, VQ.getEditor().field.id];
    })()`);
    expect(answers).toEqual([true, true, '', 'dravo', true, 'vq-note']);
  });

  test('without local storage the page works all the same', async () => {
    const before = () =>
      void Object.defineProperty(window, 'localStorage', {
        // The getter throws on mere access, as a browser does when storage is blocked, so even a
        // test for the property's presence by reading it would fail.
        get() {
          throw new Error('switched off');
        },
      });
    const dravo = await open({ before });
    await dravo.show(lines('one'));
    expect(await dravo.saved()).toBe(lines('one'));
  });

  test('the page has one editor, and says so', async () => {
    const dravo = await open();
    // A known editor that isn't on this page is passed over silently, whereas the unknown name
    // further down makes setup throw.
    await dravo.show(lines('one'), { preferredEditor: 'kordo' });
    expect(
      await dravo.calls(['queryCommandEnabled', 'switcheditor'], ['execCommand', 'switcheditor']),
    ).toEqual([false, false]);
    expect(await dravo.query('changes')).toBe(false);
    await expect(dravo.call('setup', { preferredEditor: 'other' })).rejects.toThrow(
      'unknown app to enable: other',
    );
  });

  test('the template manager can have the page, and give it back', async () => {
    const dravo = await open();
    await dravo.boot('template_local/init', { defaultApp: 'templatemanager' });
    expect(await dravo.page.evaluate('[VQ.activeApp, TM.activeApp]')).toEqual([
      'templatemanager',
      'templatemanager',
    ]);
    expect(await dravo.call('queryCommandEnabled', 'copy')).toBe(true);
    // The note starts without a guid and gets one afterwards. Typing must still work, so giving
    // the guid may not disturb the open note.
    await dravo.boot('wj_local/init', { noteGuid: null }, content('one'));
    expect(await dravo.exec('setnoteguid', { guid: 'n2' })).toBe(true);
    await dravo.typeAfter('one', '!');
    expect(await dravo.saved()).toBe(lines('one!'));
  });

  // List items and br each begin a new line, two empty lines add two breaks, bold text runs on,
  // cells are parted by a tab and hidden text is left out. The line counts are 3, 6 and 1.
  test.each([
    [lines('a', '', 'b'), 'a\n\nb'],
    [
      `<ul><li><div>a</div></li><li><div>b<br />c</div></li></ul>${lines('', '', '<b>d</b> e')}`,
      'a\nb\nc\n\n\nd e',
    ],
    [
      `<table><tbody><tr><td><div>a</div></td><td><div>b</div></td></tr></tbody></table><div style="display:none">no</div>`,
      'a\tb',
    ],
  ])('the text of %s', async (markup, text) => {
    const dravo = await open();
    await dravo.show(markup);
    expect(await dravo.query('plainContent')).toEqual({ content: text });
    expect(await dravo.query('count')).toMatchObject({ lines: text.split('\n').length });
  });
});

describe('pointer and keyboard', () => {
  test('empty lines can be selected, a bare boundary can’t', async () => {
    const dravo = await open();
    await dravo.show(lines('a', '', '', '', 'b'));
    // The nodes are given as paths of child indexes from the note down: [1] is its second line,
    // [0, 0] the text inside the first.
    const select = async (startNode: number[], startOffset: number, endNode: number[]) => {
      await dravo.exec('selection', { startNode, startOffset, endNode, endOffset: 0 });
      await dravo.settle();
      return (await dravo.query('selection')).collapsed;
    };
    expect(await select([1], 0, [3])).toBe(false);
    // From behind 'a' to the start of the next line there is nothing but the boundary, so this
    // selection has to shrink to a caret. That may take a moment, hence the poll.
    await select([0, 0], 1, [1]);
    await expect.poll(async () => (await dravo.query('selection')).collapsed).toBe(true);
  });

  test('text that is dragged over in view mode stays selected', async () => {
    const dravo = await open();
    const { mouse } = dravo.page;
    await dravo.show(lines('some words to select'), { stayInEditMode: false });
    const { x, y } = (await dravo.page.getByText('some words').boundingBox()) ?? { x: 0, y: 0 };
    await mouse.move(x + 1, y + 12);
    await mouse.down();
    // Goes far past the end of the text, in several moves, so that the drag passes over all the
    // words.
    await mouse.move(x + 400, y + 12, { steps: 4 });
    await mouse.up();
    expect(await dravo.query('editable')).toBe(true);
    expect(await dravo.page.evaluate('String(getSelection())')).toBe('some words to select');
  });

  test('a tap at the foot of a phone’s window goes into a short note', async () => {
    const dravo = await open({ viewport: { width: 400, height: 800 }, hasTouch: true, isMobile: true });
    await dravo.show(lines('one'), {
      env: { client: 'android', margin: { note: { top: 60 } } },
      stayInEditMode: false,
    });
    // A tap at 780 of 800 lies far below the single line, yet the key typed next must land at the
    // end of it.
    await dravo.page.touchscreen.tap(200, 780);
    await dravo.page.keyboard.type('!');
    expect(await dravo.saved()).toBe(lines('one!'));
    // The margin of 60 at the top must not make the document taller than its window.
    expect(await dravo.page.evaluate('document.documentElement.scrollHeight')).toBe(800);
  });

  const link = '<a href="http://a.com">http://a.com</a>';
  describe.each(['at once', 'composed'])('a word that comes with its separator, %s', how => {
    test.each([
      [['http://a.com ', 'on'], lines(`${link} on`)],
      [['plain ', 'words ', 'on'], lines('plain words on')],
      [['* ', 'item'], `<ul><li>${lines('item')}</li></ul>`],
      [['http://a.com\n', 'on'], lines(link, 'on')],
    ])('%j', async (words, expected) => {
      const dravo = await open();
      await dravo.show(lines(''), {
        env: { client: 'android' },
        rte: { typebehind: { url: true, list: true } },
      });
      await dravo.exec('focus');
      const session = await dravo.page.context().newCDPSession(dravo.page);
      for (const text of words) {
        // The composed word is replaced by itself plus its separator in a single insertion. No key
        // event for the space or line break occurs that the page could rely on to make the link or
        // list.
        if (how === 'composed') await composeWord(session, text.trim());
        await session.send('Input.insertText', { text });
      }
      // Takes out the first empty line, if there is one, so that just the written content is
      // compared.
      expect((await dravo.saved())?.replace(lines(''), '')).toBe(expected);
    });
  });
});
