/*
 * Runs the search in a real browser, from the plain find query to the panel with its buttons,
 * typing and undo. Each test awaits open, which starts an editor on the given content and puts it
 * in the shared variable that find and the clean-up read. What follows is checked in the page
 * itself: the status row, the drawn boxes, the note's text or its saved markup. Where the panel
 * searches after a delay the tests poll; where they click straight from code, the result has to
 * stand as soon as the click returns.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import type { FindResult } from './Find';

let editor: Editor;
// boxes() looks through the whole document, so marks left by one test would be counted in the
// next. The editor may be unset if the first start failed.
afterEach(() => {
  editor?.cleanup();
  document.querySelector('.accentuate-container')?.remove();
});

const open = async (content: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  editor.field.focus();
};
/**
 * Asks without the panel. With no options it is expected to answer for the term asked before.
 */
const find = (options?: object) => editor.queryCommandValue('find', options) as FindResult;
const boxes = () => [...document.querySelectorAll('.vq-find-result')];
const status = () => document.querySelector('.vq-status-row')?.textContent;

test('finds text across formats, as often as it is asked to', async () => {
  await open('<div>The c<b>at</b> sat.</div><div>Cat, caf\u00e9 a\u00a0b a.b</div>');
  const { items, count, index } = find({ value: 'cat' });
  expect([count, index]).toEqual([2, 1]);
  // The hit lies in two texts, "The c" and "at". string joins both whole texts with a blank, while
  // length counts the hit's letters alone.
  expect(items![0][0]).toMatchObject({ length: 3, string: 'The c at' });
  const { left, width } = editor.field.querySelector('span')!.getBoundingClientRect();
  expect(items![0].at(-1)!.right).toBeCloseTo(left + width, 0);
  expect(find()).toMatchObject({ count: 2 });
  expect(find({ value: 'cat', limit: 1 })).toMatchObject({ count: 1, hasMore: true });
  expect(find({ value: 'cat', caseSensitive: true }).count).toBe(1);
  // The blank in the term has to match the no-break space in the note.
  expect(find({ value: 'a b' }).count).toBe(1);
  // The dot is taken as written; as a pattern it would match "a b" too.
  expect(find({ value: 'a.b', excludeMatches: true })).not.toHaveProperty('items');
  // Note search matching looks past the accent, yet finds nothing for "the", though the note
  // begins with it.
  expect(find({ value: 'cafe', noteSearchMatching: true }).count).toBe(1);
  expect(find({ value: 'the', noteSearchMatching: true }).count).toBe(0);
});

test('the panel finds, steps through the hits and replaces them, a step back each', async () => {
  await open('<div>cat c<b>at</b> dog</div><div>Cat</div>');
  const before = savedContent(editor);
  // Three hits: the plain one, the one half in bold, and the one with a capital.
  editor.execCommand('search', { search: 'cat' }, undefined, true);
  expect(status()).toBe('1/3');
  expect(boxes()).toHaveLength(3);
  await page.getByRole('button', { name: 'Next' }).click();
  expect(status()).toBe('2/3');
  expect(boxes()[1].className).toContain('active');
  await page.getByPlaceholder('Replace with').fill('cats');
  await page.getByRole('button', { name: 'Replace', exact: true }).click();
  expect(editor.field.textContent).toBe('cat cats dogCat');
  // "cats" still holds the term, so the count stays 3, but the current hit has moved on past what
  // was just written.
  expect(status()).toBe('3/3');
  await page.getByPlaceholder('Replace with').fill('bird');
  await page.getByRole('button', { name: 'Replace All' }).click();
  expect(editor.field.textContent).toBe('bird birds dogbird');
  expect(status()).toBe('0');
  // With no hits left the clicked button is disabled, and the panel moves the focus to Close. In
  // an input, the keys would undo typing there and not the replacement.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.field.textContent).toBe('cat cats dogCat');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(before);
  await page.getByPlaceholder('Find text in note').fill('dog');
  // Typing in the field starts the search only after a moment, hence the poll.
  await expect.poll(status).toBe('1/1');
  // The panel's ground, by which it is dragged.
  await userEvent.click(document.querySelector('vq-search')!, { position: { x: 200, y: 4 } });
  // The click above leaves the focus on the panel itself, which its tabindex of -1 allows, so
  // Escape still reaches it.
  await userEvent.keyboard('{Escape}');
  expect(document.querySelector('vq-search')).toBeNull();
  expect(boxes()).toHaveLength(0);
});

test('each hit of a long note is counted, and can be reached', async () => {
  await open(`<div>${'cat '.repeat(150)}</div>`);
  editor.execCommand('search', { search: 'cat' });
  expect(status()).toBe('1/150');
  // From the first hit, Previous goes round to the last.
  await page.getByRole('button', { name: 'Previous' }).click();
  expect(status()).toBe('150/150');
});

test('hits follow what is written in the note, and the panel keeps out of the way', async () => {
  await open('<div>one</div>');
  const heard = vi.fn();
  editor.on('analytics', heard);
  editor.execCommand('search', { search: 'one', currentTab: 'search' });
  await expect.element(page.getByPlaceholder('Replace with')).not.toBeVisible();
  editor.field.focus();
  placeCaret(editor, 'one');
  await userEvent.keyboard(' one');
  await expect.poll(status).toBe('1/2');
  // The search that follows the typing must not pull the focus into the panel.
  expect(document.activeElement).toBe(editor.field);
  editor.execCommand('search', { show: false });
  expect(document.querySelector('vq-search')).toBeNull();
});

test('marks that an app leaves when it hides the panel go with the next change of the window, and its own stay', async () => {
  await open('<div>cat</div>');
  editor.execCommand('search', { search: 'cat' });
  editor.execCommand('search', { show: false });
  expect(boxes()).toHaveLength(1);
  // SearchResizeListener waits 300 ms after a resize before it asks for the search again, so the
  // marks go only while polling.
  window.dispatchEvent(new Event('resize'));
  await expect.poll(boxes).toHaveLength(0);
  editor.execCommand('accentuate', { boxes: find({ value: 'cat' }).items });
  // Asking for the search with no panel open clears the search's own marks, but not those drawn
  // through accentuate.
  editor.queryCommandValue('search');
  expect(boxes()).toHaveLength(1);
});

test('what is written above leaves the current hit the current one, and another term begins with its first', async () => {
  await open('<div>a</div><div>cat</div><div>cat dog dog</div>');
  editor.execCommand('search', { search: 'cat' });
  await page.getByRole('button', { name: 'Next' }).click();
  expect(status()).toBe('2/2');
  editor.field.focus();
  placeCaret(editor, 'a');
  await userEvent.keyboard(' cat');
  // The new "cat" stands before both others, so the same hit is now the third of three.
  await expect.poll(status).toBe('3/3');
  // Makes the second hit current. An index carried over to "dog" would then show 2/2 and not 1/2.
  await page.getByRole('button', { name: 'Previous' }).click();
  await page.getByPlaceholder('Find text in note').fill('dog');
  await expect.poll(status).toBe('1/2');
});

test('a wide table scrolls to the hit', async () => {
  const cells = Array.from({ length: 12 }, (_, i) => `<td style="width: 300px;">cell${i}</td>`);
  await open(`<table style="width: 3600px;"><tbody><tr>${cells.join('')}</tr></tbody></table>`);
  // The tenth of twelve cells begins about 2700 px in, and no other cell's text contains "cell9".
  // The table has to scroll, while the window stays at 0.
  editor.execCommand('search', { search: 'cell9' });
  const { left, right } = boxes()[0].getBoundingClientRect();
  const table = editor.field.querySelector('vq-table')!.getBoundingClientRect();
  expect(left).toBeGreaterThanOrEqual(table.left);
  expect(right).toBeLessThanOrEqual(table.right);
  expect(window.scrollX).toBe(0);
});

/** Presses the button sooner than the panel searches for what is typed. */
async function replace(
  term: string,
  replacement: string,
  button: string,
  meanwhile = () => {},
): Promise<void> {
  editor.execCommand('search', { search: 'cat' });
  await page.getByPlaceholder('Replace with').fill(replacement);
  const field = document.querySelector<HTMLInputElement>('.vq-find-input')!;
  field.value = term;
  // Setting the value from code fires no event, so the panel is told by hand.
  field.dispatchEvent(new Event('input'));
  meanwhile();
  // Nothing is awaited since the input event, so no timer can have run and the panel still holds
  // the hits of "cat".
  document.querySelector<HTMLElement>(button)!.click();
}
const replaceAll = (term: string, replacement: string) => replace(term, replacement, '.vq-replace-all-btn');

// In the second row "my " is written before the hit, which moves from 0 to 3. Replacing at the old
// place would destroy "my " and leave the cat.
test.each([
  ['the term has', 'two', '', 'cat x'],
  ['the note has', 'cat', 'my ', 'my x two'],
])(
  'when %s just changed, only what the term finds now is replaced',
  async (_what, term, written, expected) => {
    await open('<div>cat two</div>');
    const [line] = editor.field.children;
    await replace(term, 'x', '.vq-replace-btn', () => (line.firstChild as Text).insertData(0, written));
    expect(line.textContent!.replaceAll('\u00a0', ' ')).toBe(expected);
  },
);

// Among the cases: a link emptied by the replacement goes, but its line stays open with a br; a
// line feed with its indentation counts as one blank; and "c" at the end of one block with "at" in
// the next is no hit.
test.each([
  ['<div>cat two</div>', 'two', 'x', '<div>cat x</div>'],
  [`<div>${'cat,'.repeat(150)}</div>`, 'cat', 'x', `<div>${'x,'.repeat(150)}</div>`],
  ['<div>a</div><div><a href="h:a">cat</a></div>', 'cat', '', '<div>a</div><div><br /></div>'],
  ['<div>my\n    cat, my cat</div>', 'my cat', 'x', '<div>x, x</div>'],
  ['<div>a c</div><div>at cat</div>', 'cat', 'x', '<div>a c</div><div>at x</div>'],
  [
    '<ul><li><div>c</div></li><li><div>at</div></li><li><div>cat</div></li></ul>',
    'cat',
    'x',
    '<ul><li><div>c</div></li><li><div>at</div></li><li><div>x</div></li></ul>',
  ],
])(
  'all that the term finds now is replaced, and no line vanishes (%#)',
  async (content, term, by, expected) => {
    await open(content);
    await replaceAll(term, by);
    expect(savedContent(editor)).toBe(expected);
  },
);

// In two rows the new text holds the term again, "haha" even twice, and stepping must pass over
// all of it. "Cat" is no longer a hit once case matters, and an empty replacement leaves nothing
// to step over.
test.each([
  ['cat', 'Cat', true],
  ['cat', 'cats', false],
  ['ha', 'haha', false],
  ['cat', '', false],
])('one after the other, each hit is replaced once: %s by %s', async (term, by, matchesCase) => {
  await open(`<div>${term}, ${term}, ${term}</div>`);
  editor.execCommand('search', { search: term });
  if (matchesCase) await page.getByLabelText('Match case').click();
  await page.getByPlaceholder('Replace with').fill(by);
  for (const expected of [`${by}, ${term}, ${term}`, `${by}, ${by}, ${term}`, `${by}, ${by}, ${by}`]) {
    // Clicked without waiting, so each replacement must leave the next hit current by the time the
    // click returns.
    document.querySelector<HTMLElement>('.vq-replace-btn')!.click();
    expect(editor.field.textContent).toBe(expected);
  }
});

test('a comment on a part of what is replaced stays on what takes its place', async () => {
  await open('<div>the cat sat</div>');
  const [line] = editor.field.children;
  // The hit begins outside the comment and covers all its letters. Put at the hit's first letter,
  // the new words would leave the comment empty, and it would be removed.
  line.innerHTML = 'the <vq-comment data-vq-comment="t1">cat</vq-comment> sat';
  await replaceAll('the cat', 'the dog');
  const textOf = (element: Element) => element.textContent!.replaceAll('\u00a0', ' ');
  expect(textOf(line)).toBe('the dog sat');
  expect(textOf(line.querySelector('vq-comment')!)).toBe('the dog');
});

test('an empty panel leaves the keys to the note, and replaces nothing in view mode', async () => {
  await open('<div>one</div>');
  editor.execCommand('search');
  editor.field.focus();
  placeCaret(editor, 'one');
  await userEvent.keyboard('hello');
  expect(editor.field.textContent).toBe('onehello');
  editor.execCommand('search', { search: 'one' });
  // "one" is still found in "onehello", so the button is disabled by the mode and not for want of
  // hits.
  editor.leaveEditMode(true);
  await expect.element(page.getByRole('button', { name: 'Replace All' })).toBeDisabled();
});

/** Words in any looks: of each run, whether it is bold. */
const anyLine = fc.array(fc.tuple(fc.stringMatching(/^[abAB]{1,3}$/), fc.boolean()), {
  minLength: 1,
  maxLength: 4,
});

test('all that the term means is replaced, in any looks, but nothing that is locked', async () => {
  await open('<div>ab</div>');
  const markup = (line: [string, boolean][]) =>
    `<div>${line.map(([text, isBold]) => (isBold ? `<b>${text}</b>` : text)).join('')}</div>`;
  const textOf = (line: [string, boolean][]) => line.map(([text]) => text).join('');
  const lines = fc.array(anyLine, { minLength: 1, maxLength: 3 });
  fc.assert(
    fc.property(
      lines,
      lines,
      fc.constantFrom('a', 'ab', 'ba', 'aa', 'aba'),
      fc.constantFrom('', 'x', 'ab', 'aba'),
      (above, below, term, by) => {
        // No term has a hyphen, so no hit can run from a neighbouring line into the locked one,
        // and the text above and below can be worked out apart.
        const content = `${above.map(markup).join('')}<div>-ab aba-</div>${below.map(markup).join('')}`;
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });
        // As a section that may only be read.
        (editor.field.children[above.length] as HTMLElement).contentEditable = 'false';
        const before = editor.field.textContent;
        const { length } = editor.field.children;
        // The property is synchronous, and one editor serves all runs: search and replacement must
        // be done when the calls return.
        editor.execCommand('search', { search: term }, undefined, true);
        document.querySelector<HTMLInputElement>('[placeholder="Replace with"]')!.value = by;
        document.querySelector<HTMLElement>('.vq-replace-all-btn')!.click();
        const replaced = (texts: string[]) => {
          // The offsets at which lines begin in the joined text: for "a" and "baba" they are 0 and
          // 1.
          const ends = texts.map((_, line) => texts.slice(0, line).join('').length);
          return texts
            .join('')
            .replace(new RegExp(term, 'gi'), (hit, at: number) =>
              ends.some(end => at < end && end < at + hit.length) ? hit : by,
            );
        };
        const [first, last] = [above, below].map(each => replaced(each.map(textOf)));
        expect(editor.field.textContent).toBe(`${first}-ab aba-${last}`);
        // Lines emptied by an empty replacement must still be there.
        expect(editor.field.children).toHaveLength(length);
        // In the panel it would be a step of what is written there.
        editor.field.focus();
        // Runs until undo reports nothing left. The text to return to was read after the content
        // command, so that command must not be a step that undo takes back.
        while (editor.execCommand('undo'));
        expect(editor.field.textContent).toBe(before);
      },
    ),
    { numRuns: 60 },
  );
});
