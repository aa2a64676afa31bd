/**
 * What each key, command and paste makes of each kind of place, as it stands in `everyOutcome.txt`. Where a change is
 * meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { caretPlaces } from '../../../common/testing/caretPlaces';
import type { Editor } from '../../base/editor/Editor';
import type { ClipboardPayload } from '../../content/clipboard/copy';
import { savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

/**
 * A text may close its own line and open another, as `one|</div><div>two` does below, to give a
 * cell two lines.
 */
const row = (...cells: string[]) => `<tr>${cells.map(text => `<td><div>${text}</div></td>`).join('')}</tr>`;
const code = (...lines: string[]) =>
  `<div style="-vq-codeblock:true;">${lines.map(text => `<div>${text}</div>`).join('')}</div>`;

/** "|" stands for the caret, two for the ends of a selection. */
const notes = [
  '<ul><li><div>o|ne</div></li><li><div>t|wo</div></li><ul><li><div>three</div></li></ul></ul>',
  '<ul><ul><li><div>one</div></li></ul><li><div>t|wo</div></li><ul><li><div>three</div></li></ul></ul>',
  '<div>one</div><div>tw|o</div><div>three</div>',
  '<div>one</div><div>|two</div><div>three</div>',
  '<div>one</div><div>two|</div><div>three</div>',
  '<div>one</div><div>|<br /></div><div>three</div>',
  '<div>a<b>b|c</b>d <i>e|f</i></div>',
  '<div>a <a href="https://a.example/">li|nk</a> b</div>',
  '<div>o|ne</div><h2>tw|o</h2><div>three</div>',
  '<div style="text-align: center;">o|ne</div><div>t|wo</div>',
  '<ul><li><div>one</div></li><li><div>|two</div></li><li><div>three</div></li></ul>',
  '<ul><li><div>one</div></li><li><div>t|wo</div></li><ul><li><div>three</div></li></ul><li><div>four</div></li></ul>',
  '<ul><li><div>one</div></li><ul><li><div>two|</div></li></ul><li><div>three</div></li></ul><div>four</div>',
  '<ol><li><div>one</div></li><li><div>|<br /></div></li><li><div>three</div></li></ol>',
  '<ol><li><div>one</div><div>|two</div></li><li><div>three</div></li></ol>',
  '<div>o|ne</div><ul><li><div>two</div></li><li><div>th|ree</div></li></ul>',
  '<div><vq-todo checked="true"/>one</div><div><vq-todo checked="false"/>t|wo</div>',
  '<div><vq-todo checked="false"/>|one <b>two</b></div><div>three</div>',
  '<div>one</div><blockquote><div>|two</div><div>three</div></blockquote><div>four</div>',
  `<div>one</div>${code('two', 'th|ree')}<div>four</div>`,
  `<div>o|ne</div>${code('two', 'th|ree')}<div>four</div>`,
  `<div>one</div><table><tbody>${row('a|b', 'c')}${row('d', 'e')}</tbody></table><div>two</div>`,
  `<div>o|ne</div><table><tbody>${row('a', 'b')}</tbody></table><div>t|wo</div>`,
  '<div>one</div><hr /><div>|two</div>',
  // Places in the first of several lines that something holds.
  ...['o|ne', 'one|', '|one|'].map(
    first => `<ol><li><div>${first}</div><div>two</div></li><li><div>three</div></li></ol><div>four</div>`,
  ),
  '<blockquote><div>|one|</div><div>two</div></blockquote><div>three</div>',
  `<table><tbody>${row('one|</div><div>two', 'c')}</tbody></table><div>three</div>`,
];

/** Takes the bars out of the note that is shown, and selects where they stood. */
function open(markup: string): void {
  // Drops the old selection first, so that it does not reach into the note that is about to be
  // replaced.
  document.getSelection()!.removeAllRanges();
  editor.execCommand('content', { type: 'vqml', content: `<vq-note>${markup}</vq-note>` });
  const ends: [Node, number][] = [];
  const walker = document.createTreeWalker(editor.field, NodeFilter.SHOW_TEXT);
  for (let text = walker.nextNode() as Text | null; text; text = walker.nextNode() as Text | null) {
    // Searches from the start again after each bar, since taking one out moves the rest: "|one|"
    // gives the places 0 and 3, not 0 and 4.
    for (let at = text.data.indexOf('|'); at >= 0; at = text.data.indexOf('|')) {
      text.deleteData(at, 1);
      ends.push([text, at]);
    }
  }
  // A text that held nothing but a bar is now empty and is taken out. Its place becomes the start
  // of its parent, which gets a break if it has no other text, so that the line does not collapse.
  for (const end of ends) {
    const text = end[0] as Text;
    if (text.data) continue;
    end[0] = text.parentNode!;
    end[1] = 0;
    text.replaceWith(...(text.parentNode!.textContent ? [] : [document.createElement('br')]));
  }
  // A single bar serves for both ends, which makes a caret.
  const [from, to = from] = ends;
  editor.field.focus();
  document.getSelection()!.setBaseAndExtent(...from, ...to);
  savedContent(editor);
}

/** Without what each code block and new cell has. */
const saved = () =>
  savedContent(editor)
    .replace(/box-sizing: border-box; padding: 8px;.*?rgba\(0, 0, 0, 0\.15\); ?/g, '')
    .replace(/ padding: 10px; border: 1px solid;/g, '');

/** How many letters of the note stand before the caret, or before the selection's ends. */
function selected(): string {
  // Counts letters only, without zero-width spaces, so the number does not depend on how the text
  // is cut into nodes. Line ends don't count either: the end of a line and the start of the next
  // give the same number.
  const range = document.getSelection()!.getRangeAt(0);
  const before = document.createRange();
  before.selectNodeContents(editor.field);
  const ends = (['startContainer', 'endContainer'] as const).map((container, i) => {
    before.setEnd(range[container], i ? range.endOffset : range.startOffset);
    return String(before).replace(/\u200b/g, '').length;
  });
  // Equal ends become one number: "3" is a caret and "3-5" a selection of two letters.
  return [...new Set(ends)].join('-');
}

const commands: [string, unknown?][] = [
  ...['bold', 'italic', 'underline', 'superscript', 'highlight', 'insertunorderedlist', 'insertorderedlist'],
  ...[
    'indent',
    'outdent',
    'tab',
    'justifycenter',
    'justifyleft',
    'codeblock',
    'inserthorizontalrule',
    'inserttodo',
  ],
  ...[
    'simpletext',
    'plaintext',
    'removeformat',
    'uppercase',
    'capitalize',
    'unlink',
    'delete',
    'forwarddelete',
  ],
  ...[
    'insertparagraph',
    'inserttablecol',
    'inserttablerow',
    'deletetable',
    'deletetablecol',
    'deletetablerow',
  ],
  ...['mergecells', 'cut'],
].map((name): [string] => [name]);
// Commands that need a value. The same name may come several times, as the value becomes part of
// the action's name.
commands.push(
  ['fontsize', 30],
  ['fontname', 'Serif'],
  ['forecolor', '#ff0000'],
  ['inserttable', { rows: 1, columns: 2 }],
  ['createlink', { title: 'x', url: 'https://b.example/' }],
  ['tablecellcolor', '#ff0000'],
  ['tablealign', 'center'],
  ['inserttext', 'x'],
  ['inserthtml', '<b>x</b>'],
  ['controltodos', 'checkall'],
  ['paste', { type: 'plain', value: 'x\ny' }],
  ['paste', { type: 'html', value: '<b>x</b>' }],
  ['paste', { type: 'html', value: '<ul><li>x</li><li>y</li></ul>' }],
  ['paste', { type: 'html', value: '<h1>x</h1><p>y</p>' }],
  [
    'paste',
    { type: 'html', value: '<table><tr><td>x</td><td>y</td></tr><tr><td>z</td><td></td></tr></table>' },
  ],
  ['paste', { type: 'html', value: '<pre>x\ny</pre>' }],
);
/**
 * Each action under the name by which the record shows it, such as `fontsize 30`. The table of
 * written texts further down uses the same names, so a changed value has to be changed there too.
 */
const actions: Record<string, () => unknown> = {};
for (const [name, value] of commands)
  actions[value === undefined ? name : `${name} ${JSON.stringify(value)}`] = () =>
    editor.execCommand(name, value, undefined, true);

/**
 * Tab has no input type, as no usual edit of the browser follows it.
 */
const keys: [key: string, keyCode: number, inputType: string, shiftKey?: boolean][] = [
  ['Enter', 13, 'insertParagraph'],
  ['Enter', 13, 'insertLineBreak', true],
  ['Backspace', 8, 'deleteContentBackward'],
  ['Delete', 46, 'deleteContentForward'],
  ['Tab', 9, ''],
  ['Tab', 9, '', true],
  ['x', 88, 'insertText'],
];
/**
 * The browser's own command for each kind of input, for when the editor leaves a key to it.
 */
const usual: Record<string, string> = {
  insertParagraph: 'insertParagraph',
  insertLineBreak: 'insertLineBreak',
  deleteContentBackward: 'delete',
  deleteContentForward: 'forwardDelete',
  insertText: 'insertText',
};
// Events made by a script set off no edit by themselves, so the browser's part is played here. If
// the editor cancels the keydown or the input event, it has done the work itself; if it cancels
// neither, the browser's command makes the edit.
for (const [key, keyCode, inputType, shiftKey] of keys)
  actions[`key ${shiftKey ? 'Shift+' : ''}${key}`] = () => {
    const more = { bubbles: true, cancelable: true };
    if (!editor.field.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, shiftKey, ...more })))
      return;
    const data = key.length === 1 ? key : null;
    if (!editor.field.dispatchEvent(new InputEvent('beforeinput', { inputType, data, ...more }))) return;
    if (inputType) document.execCommand(usual[inputType], false, data ?? undefined);
  };
// Copies the selection and pastes it behind all else, which shows in one note both the source and
// what became of it. With a mere caret it does nothing, and so leaves no line in the record.
actions['copy to the end'] = () => {
  if (document.getSelection()!.isCollapsed) return;
  const { html } = editor.queryCommandValue('copy') as ClipboardPayload;
  document.getSelection()!.selectAllChildren(editor.field);
  document.getSelection()!.collapseToEnd();
  editor.execCommand('paste', html, undefined, true);
};

/**
 * Collected rather than thrown, so that one run names every case that went wrong and not just the
 * first.
 */
let faults: string[] = [];
beforeEach(async () => {
  faults = [];
  editor = await startEditor();
});

/** What it makes of the note, and that this is told, taken back and done again. */
function outcome(note: string, name: string): string {
  open(note);
  const [before, place] = [saved(), selected()];
  // Opening the note may itself count as a change, so the mark is cleared right before the action.
  editor.resetModified();
  actions[name]();
  // Read before undo and redo, which could change the mark themselves.
  const isTold = editor.isModified();
  const [after, caret] = [saved(), selected()];
  // An action that leaves the note as it was has nothing to undo. It yields an empty text, or only
  // the new place if the caret or selection has moved.
  if (after === before) return caret === place ? '' : `at ${caret}`;
  const expectSame = (what: string, is: string, expected: string) => {
    if (is !== expected) faults.push(`${note} ${name}, ${what}:\n   ${is}\n   ${expected}`);
  };
  expectSame('told', String(isTold), 'true');
  // Undo runs until nothing is left, and this must end at the note as it was opened; redo then has
  // to lead to just the same result.
  while (editor.execCommand('undo'));
  expectSame('undone', saved(), before);
  while (editor.execCommand('redo'));
  expectSame('redone', saved(), after);
  return `${after} at ${caret}`;
}

test('what is done at each kind of place', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  for (const note of notes) {
    lines.push('', note);
    for (const name of Object.keys(actions)) {
      const after = outcome(note, name);
      // Actions without any effect are left out, which keeps the record short. A new line in it
      // means that something now acts where it did not before.
      if (after) lines.push(`  ${name}: ${after}`);
    }
  }
  // Checked before the record, so that broken undo is seen first, even when `-u` would accept the
  // new text.
  expect(faults).toEqual([]);
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyOutcome.txt');
});

/**
 * Each makes a block around a text that may hold bars. The empty line drops the first run of
 * letters but keeps the bar, so "one|" becomes "|". The rule takes no text at all, and its bar is
 * lost with it.
 */
const blocks: ((text: string) => string)[] = [
  text => `<div>${text}</div>`,
  text => `<div>${text.replace(/[a-z]+/, '')}<br /></div>`,
  text => `<h2>${text}</h2>`,
  text => `<ul><li><div>${text}</div></li></ul>`,
  text => `<ul><ul><li><div>${text}</div></li></ul></ul>`,
  text => `<ol><li><div>${text}</div></li></ol>`,
  text => `<div><vq-todo checked="false"/>${text}</div>`,
  text => `<blockquote><div>${text}</div></blockquote>`,
  text => code(text),
  text => `<table><tbody>${row(text)}</tbody></table>`,
  () => '<hr />',
];

test('what is deleted where two blocks meet', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  // Each kind meets each other kind, and its own, in both orders: 11 by 11 pairs with three
  // actions each. Backspace starts at the head of the second block, Delete at the end of the
  // first, and the plain deletion spans the border.
  for (const first of blocks)
    for (const second of blocks)
      for (const [name, note] of [
        ['key Backspace', first('one') + second('|two')],
        ['key Delete', first('one|') + second('two')],
        ['delete', first('on|e') + second('t|wo')],
      ]) {
        // A rule swallows the bar it is given, so such a note has no caret, or only one end of the
        // selection, and is passed over.
        if (!note.includes('|') || (name === 'delete' && !/\|.*\|/s.test(note))) continue;
        lines.push(`${name} ${note}: ${outcome(note, name)}`);
      }
  expect(faults).toEqual([]);
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('everyOutcome.edges.txt');
});

/**
 * Ways to hold several lines. The lists and the table also have a neighbour with the line "next",
 * which shows whether an action reaches beyond its own item or cell.
 */
const containers: Record<string, (lines: string) => string> = {
  item: lines => `<ol><li>${lines}</li><li><div>next</div></li></ol>`,
  'nested item': lines =>
    `<ul><li><div>above</div></li><ul><li>${lines}</li></ul><li><div>next</div></li></ul>`,
  quote: lines => `<blockquote>${lines}</blockquote>`,
  code: lines => `<div style="-vq-codeblock:true;">${lines}</div>`,
  cell: lines => `<table><tbody><tr><td>${lines}</td><td><div>next</div></td></tr></tbody></table>`,
};

/** What takes the place of the selected text. */
const written: Record<string, string> = {
  'key Enter': '\n',
  'key Shift+Enter': '\n',
  insertparagraph: '\n',
  'key x': 'x',
  cut: '',
  'paste {"type":"plain","value":"x\\ny"}': 'x\ny',
  'paste {"type":"html","value":"<b>x</b>"}': 'x',
  'paste {"type":"html","value":"<ul><li>x</li><li>y</li></ul>"}': 'xy',
};
/**
 * These change how lines are arranged, but must leave their text alone, a selected one too.
 */
const arranging = 'key Tab,key Shift+Tab,insertunorderedlist,insertorderedlist,indent,outdent'.split(',');

/** Each line with all that it stands in. */
const linesOf = (markup: string): string[] =>
  [...new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('div:not(:has(div))')].map(
    line => {
      let path = line.innerHTML;
      for (let at: Element | null = line; at; at = at.parentElement) path = `${at.localName}>${path}`;
      return path;
    },
  );

/** Breaks within a line and the bullets of a list in code count as ends of lines, and lines that have nothing don't. */
const textOf = (lines: string[]): string =>
  lines
    .map(line =>
      line
        .replace(/^(\w+>)+/, '')
        .replace(/<br>|\* /g, '\n')
        .replace(/<.*?>|&nbsp;| /g, ''),
    )
    .join('\n')
    .replace(/\n+/g, '\n');

test.each(Object.entries(containers))(
  'text stays whole and in order, and other lines as they are: %s',
  { timeout: 300_000 },
  (_, hold) => {
    // Gathers all that fails in this container, so that the cases after a failure are still tried.
    const wrong: string[] = [];
    for (const lines of caretPlaces) {
      // The lines "first" and "last" stand around the container and must outlast each action.
      const note = `<div>first</div>${hold(lines.map(line => `<div>${line}</div>`).join(''))}<div>last</div>`;
      const marked = linesOf(note);
      const isSelected = (line: string) => line.includes('|');
      // Cuts the text at its bars. With a caret this gives what stands before and after it, and
      // nothing selected; with two bars the middle part is the selected text, which an edit
      // replaces.
      const [head, ...selected] = textOf(marked).split('|');
      const tail = selected.pop()!;
      for (const name of [...Object.keys(written), 'key Backspace', 'key Delete', ...arranging]) {
        // Counts the lines above the first bar and below the last one. These must come out as they
        // went in, path and all.
        let above = marked.findIndex(isSelected);
        let below = marked.length - 1 - marked.findLastIndex(isSelected);
        let expected = [head + (written[name] ?? '') + tail];
        // At the edges of a line, it may join the one beside it, or the item leaves its list.
        const isAtEdge =
          !selected.length &&
          ((name === 'key Backspace' && head.endsWith('\n')) ||
            (name === 'key Delete' && tail.startsWith('\n')));
        // With a caret, Backspace takes one character from the part before it, be it a letter or
        // the end of a line; Delete does the same to the part after it. With a selection both just
        // remove it.
        if (!selected.length && name === 'key Backspace') expected = [head.slice(0, -1) + tail];
        if (!selected.length && name === 'key Delete') expected = [head + tail.slice(1)];
        // An item that leaves its list keeps its text as it was, so at an edge this is right as
        // well.
        if (isAtEdge) expected.push(head + tail);
        if (arranging.includes(name)) expected = [head + selected.join('') + tail];
        // Delete at the end of a line pulls up the one below, which then can't stay as it was.
        // Backspace at an edge and the arranging commands may change the blocks around them, so
        // there only the outermost line on either side has to stay.
        if (isAtEdge && name === 'key Delete') below--;
        else if (isAtEdge || arranging.includes(name)) above = below = 1;
        open(note);
        // Read from the editor and not from the markup above, as opening and saving may already
        // write a line in another way.
        const before = linesOf(saved());
        actions[name]();
        const after = linesOf(saved());
        // Whether the blocks of a list join the lines around them is up to these.
        const lineEnds = written[name] === 'xy' ? /\n+/g : /\n(?=\n)/g;
        const isExpected = (text: string) =>
          text.replace(lineEnds, '') === textOf(after).replace(lineEnds, '');
        // One of the expected texts is enough, but the lines around must fit in any case. Those
        // below are counted from the end, since the number of lines may have changed; the start is
        // computed because a slice from minus zero would take all of them.
        if (
          !expected.some(isExpected) ||
          before.slice(0, above).join() !== after.slice(0, above).join() ||
          before.slice(before.length - below).join() !== after.slice(after.length - below).join()
        )
          wrong.push(`${name} in ${lines.join(' / ')}: ${saved()}`);
      }
    }
    expect(wrong).toEqual([]);
  },
);
