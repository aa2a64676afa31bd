/**
 * Somebody is in the middle of writing something when the host saves, opens the next note, closes, or makes
 * the note read-only. The host saves whenever it is told of a change, and at no other time.
 */
import type { Page } from 'playwright';
import { afterAll, describe, expect, test } from 'vitest';
import { builtPage, composeWord, launch } from '../browser.ts';
import { media, resources } from '../kordo/kordoMedia.ts';

const browser = await launch();
afterAll(() => browser.close());

const word = 'halfwritten';

/** As an input method does, and without accepting the word. */
async function compose(page: Page): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  // Sends h, ha, hal and so on up to the whole word, each replacing the one before. The
  // composition is left open, which is the state that the endings have to cope with.
  for (let i = 1; i <= word.length; i++) await composeWord(keyboard, word.slice(0, i));
}
const type = (page: Page) => page.keyboard.type(word);

const text = '<vq-note><div>one</div></vq-note>';
/**
 * One column, whose head can be renamed. The JSON sits in a `style` attribute in double quotes, so
 * its own quotes are written as entities in the table below.
 */
const heads = JSON.stringify([{ style: {}, text: 'Head', cellStyle: {}, countType: 'count' }]);
const table = `<table style="--vq-headInfos:${heads.replaceAll('"', '&quot;')};--vq-type:smarttable;"><tbody><tr><td style="--vq-typeInfo:{&quot;type&quot;:&quot;text&quot;,&quot;data&quot;:{}};"><p>cell</p></td></tr></tbody></table>`;
const tree = (remark = '') =>
  `<vq-note><center style="display:none;">${JSON.stringify({ id: '1', name: 'root', remark, children: [{ id: '2', name: 'topic' }] })}</center></vq-note>`;

interface Case {
  vqml: string;
  /** Brings up the place where the word is written. */
  open: (page: Page) => Promise<unknown>;
  /**
   * Left out, the word is typed with plain keys by `type`.
   */
  write?: (page: Page) => Promise<void>;
}

const call = (page: Page, name: string, ...args: unknown[]) =>
  page.evaluate(([operation, values]) => (window as any).VQ[operation](...values), [name, args] as const);
const exec = (page: Page, ...args: unknown[]) => call(page, 'execCommand', ...args);
/**
 * The click puts the caret somewhere in the line, and End brings it behind the last letter, so the
 * word is added to the text and doesn't split it.
 */
const toEnd = async (page: Page, of: string) => {
  await page.getByText(of, { exact: true }).first().click();
  await page.keyboard.press('End');
};

/**
 * For each editor its built page, the payload of its `setup`, and the places where somebody may be
 * writing. The beginning of `file` also decides how the test starts the page and which command
 * makes it read-only.
 */
const editors: Record<
  string,
  { file: string; setup: (vqml: string) => object; cases: Record<string, Case> }
> = {
  Kordo: {
    file: 'kordo-win',
    setup: vqml => ({ guid: 'n', vqml, title: '', editable: true, resources: Object.values(resources) }),
    cases: {
      'a title': { vqml: text, open: page => page.locator('vq-noteheader textarea').click() },
      'a title, by an input method': {
        vqml: text,
        open: page => page.locator('vq-noteheader textarea').click(),
        write: compose,
      },
      'a word, by an input method': { vqml: text, open: page => toEnd(page, 'one'), write: compose },
      "a column's head": {
        vqml: `<vq-note><div>one</div>${table}</vq-note>`,
        // Emptying the field also gives it the focus, so the keys that follow go there.
        open: async page => {
          await page.locator('[data-column="0"]').dblclick();
          await page.locator('[role="dialog"] input').first().fill('');
        },
      },
      "a file's name": {
        vqml: `<vq-note><div>one</div>${media('pdf')}</vq-note>`,
        // The new name doesn't reach the host in the note's markup but with the `rename`
        // notification, which the host below adds to `names`.
        open: async page => {
          await page.getByText('a.pdf').first().click({ button: 'right' });
          await page.getByText('Rename').first().click();
          await page.locator('vq-note input').first().fill('');
        },
      },
      'a memo of a recording': {
        vqml: `<vq-note><div>one</div>${media('audio', [{ time: 10, text: 'old' }])}</vq-note>`,
        open: page => page.getByRole('button', { name: 'Edit', exact: true }).first().click(),
      },
    },
  },
  Dravo: {
    file: 'dravo-win',
    // Only a note with editable fields gets a content class, which here is the contact card.
    setup: vqml => ({
      preferredEditor: 'dravo',
      tasks: true,
      note: {
        guid: 'n',
        title: 'Note',
        contentClass: vqml.includes('-editable') ? 'corvanta.contact.1' : '',
      },
      rte: { vqml, locale: 'en', active: true },
      env: { client: 'win' },
    }),
    cases: {
      'a word': { vqml: text, open: page => toEnd(page, 'one') },
      'a word, by an input method': { vqml: text, open: page => toEnd(page, 'one'), write: compose },
      "a contact card's field": {
        vqml: '<vq-note><div style="-corvanta-editable:field;x-corvanta:contact-org;">one</div></vq-note>',
        open: page => page.getByTitle('Add Company').click(),
      },
      "a task's title, by an input method": {
        vqml: '<vq-note><div><img src="x.png" style="-vq-tasks: a;" /></div></vq-note>',
        // The markup holds only the task's id. The title comes from the host through the `task`
        // command, whose id has to match the one in the `style`, and only then is there a title to
        // click.
        open: async page => {
          await exec(page, 'task', { action: 'update', data: [{ id: 'a', title: 'one' }] });
          await page.locator('textarea').click();
        },
        write: compose,
      },
    },
  },
  'Mind map': {
    file: 'mindmap/index',
    setup: vqml => ({
      note: { guid: 'n' },
      rte: { vqml, locale: 'en', active: true, platform: 'windows' },
    }),
    cases: {
      "a topic's text": {
        vqml: tree(),
        open: page => page.getByText('topic').first().dblclick(),
      },
      "a topic's text, by an input method": {
        vqml: tree(),
        open: page => page.getByText('topic').first().dblclick(),
        write: compose,
      },
      'a remark': {
        vqml: tree(),
        // The command works on the selected topic, hence the click first. The wait is for the
        // focus: keys sent earlier would not go into the remark.
        open: async page => {
          await page.getByText('topic').first().click();
          await exec(page, 'editnoderemark');
          await page.waitForFunction(() => (document.activeElement as HTMLElement).isContentEditable);
        },
      },
    },
  },
  Outline: {
    file: 'mindmap/index',
    // The same built page as the mind map, and `outlineModeEnabled` makes the difference.
    setup: vqml => ({
      note: { guid: 'n' },
      outlineModeEnabled: true,
      rte: { vqml, locale: 'en', active: true, platform: 'windows' },
    }),
    cases: {
      "a topic's text": { vqml: tree(), open: page => toEnd(page, 'topic') },
      "a topic's text, by an input method": {
        vqml: tree(),
        open: page => toEnd(page, 'topic'),
        write: compose,
      },
    },
  },
};

/** What the host has of the note and its title by the end. */
const stored = (page: Page) => page.evaluate(() => (window as any).stored + (window as any).names);

describe.each(Object.entries(editors))('%s', (_name, { file, setup, cases }) => {
  test.each(Object.entries(cases))('%s', async (_what, { vqml, open, write = type }) => {
    // Only the first ending saves on its own. In the others the word can reach `stored` or `names`
    // only if the editor notifies the host, either before the ending or during it.
    const endings: Record<string, (page: Page) => Promise<unknown>> = {
      'the host saves': page => page.evaluate(() => (window as any).save()),
      'the next note': page => call(page, 'setup', setup(vqml.replace('one', 'other'))),
      'the end': page => call(page, 'cleanup'),
      'read-only': async page => {
        // The mind map page has another name for this command. The word typed before must be kept,
        // while "later", typed after it, must not be stored. The wait gives a delayed notification
        // time to come.
        await exec(page, file.startsWith('mindmap') ? 'content.active' : 'active', false);
        await page.keyboard.type('later');
        await page.waitForTimeout(1500);
      },
    };
    // A new page for each ending, since an ending changes the note, and the host's `stored` and
    // `names` have to start empty.
    for (const [ending, end] of Object.entries(endings)) {
      const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
      await page.addInitScript(() => {
        Object.assign(window, {
          stored: '',
          names: '',
          // A failed answer leaves `stored` as it was. A successful one replaces it, so a save of
          // the next note alone would lose the word.
          save() {
            const host = window as any;
            const answer = JSON.parse(host.VQ.queryCommandValue('content') || '{}');
            const title = host.VQ.queryCommandValue('title');
            if (answer.success) host.stored = answer.value + title;
          },
          noteEditor: {
            onWebViewLoaded() {},
            // Saves inside the notification, in the same turn, so the editor must have its content
            // ready by the time it tells of a change.
            handlePageEvent(name: string, info: string) {
              if (name === 'contentChanged' || name === 'titleChanged') (window as any).save();
              // A file's name is kept with the file, and a task's title with the task.
              if (name === 'rename') (window as any).names += JSON.parse(info).newname;
              if (name === 'task') (window as any).names += info;
            },
          },
        });
      });
      await page.goto(builtPage(file));
      // Kordo takes its settings in a call of its own before the first `setup`. For Dravo the test
      // waits until `VQ.setup` exists, and the mind map page needs neither.
      if (file.startsWith('kordo'))
        await call(page, 'initializeKordo', {
          ...{ rte: { locale: 'en' }, env: { client: 'win' }, user: { userID: '1' }, showNoteHeader: true },
        });
      if (file.startsWith('dravo')) await page.waitForFunction(() => (window as any).VQ?.setup);
      await call(page, 'setup', setup(vqml));
      await open(page);
      await write(page);
      await end(page);
      // The ending serves as the message, because all four run within one test and its name
      // doesn't tell them apart.
      expect(await stored(page), ending).toContain(word);
      expect(await stored(page), ending).not.toContain('later');
      await page.close();
    }
  });
});
