import { Node } from 'prosemirror-model';
import { NodeSelection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { noteLives } from '../../base/editor/noteLives';
import { hideInsertMenu, setNoteTitle } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { make, marked, p } from '../../base/testing/testEditor';
import { entryObject } from '../entry/entryObject';
import { notePlugins } from './features';
import { KordoEditor } from './KordoEditor';
import '../note.css';

const page = globalThis as Record<string, any>;
let sent: string[] = [];
let view: EditorView;

const nextTimer = () => new Promise(resolve => setTimeout(resolve));
const nextFrame = () => new Promise(requestAnimationFrame);
const isLoaded = () => page.VQ.getStoreState().client.contentLoaded;

beforeAll(async () => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  page.noteEditor = { handlePageEvent: (name: string) => sent.push(name) };
  page.VQ = entryObject;
  entryObject.initializeKordo(
    JSON.stringify({
      rte: { locale: 'en', showNoteHeader: true },
      env: { client: 'web' },
      user: { userID: 7 },
    }),
  );
  page.VQ.setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true });
  await vi.waitUntil(isLoaded, 10_000);
  view = KordoEditor.getInstance()!.view;
});
beforeEach(() => {
  sent = [];
});
afterEach(() => vi.useRealTimers());
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

/** Shows blocks. "|" stands for the caret, two of them for the ends of a selection. */
async function write(...blocks: Node[]): Promise<void> {
  const doc = Node.fromJSON(view.state.schema, make('doc', blocks).toJSON());
  doc.check();
  KordoEditor.getInstance()!.resetEditorState({ doc, plugins: notePlugins() });
  const marks: number[] = [];
  view.state.doc.descendants((node, pos) => {
    for (const match of node.text?.matchAll(/\|/g) ?? []) marks.push(pos + match.index - marks.length);
  });
  const { tr } = view.state;
  for (const at of marks) tr.delete(at, at + 1);
  if (marks.length) tr.setSelection(TextSelection.create(tr.doc, marks[0], marks.at(-1)));
  view.dispatch(tr.setMeta('addToHistory', false));
  dispatchToStore(hideInsertMenu());
  view.focus();
  // The rate limit of Enter starts anew with each note's plugins.
  await nextTimer();
}

/** The note as text, with the caret and only the attributes that are asked for. */
function shown(...attributes: string[]): string {
  const { doc, selection } = view.state;
  const ends = selection.empty ? [selection.from] : [selection.from, selection.to];
  const show = (node: Node, pos: number): string => {
    if (node.isText) {
      let text = node.text ?? '';
      for (const end of [...ends].reverse()) {
        const last = pos + text.length;
        if (end >= pos && end < last) text = `${text.slice(0, end - pos)}|${text.slice(end - pos)}`;
      }
      return node.marks.reduce((inner, { type }) => `${type.name}(${inner})`, text);
    }
    const attrs = attributes
      .filter(name => node.attrs[name] !== undefined && node.attrs[name] !== null && node.attrs[name] !== '')
      .map(name => `:${node.attrs[name]}`)
      .join('');
    const isSelected = selection instanceof NodeSelection && selection.from === pos;
    let inner = '';
    node.forEach((child, offset) => {
      inner += (child.isText || !inner ? '' : ' ') + show(child, pos + 1 + offset);
    });
    if (node.isTextblock && ends.includes(pos + 1 + node.content.size)) inner += '|';
    return `${node.type.name}${attrs}${isSelected ? '*' : ''}(${inner})`;
  };
  const blocks: string[] = [];
  doc.forEach((node, pos) => {
    blocks.push(show(node, pos));
  });
  return blocks.join(' ');
}

const li = (...content: (string | Node)[]) => {
  const blocks = content.map(part => (typeof part === 'string' ? p(part) : part));
  return make('li', blocks);
};
const ul = (...items: Node[]) => make('ul', items);
const h = (text: string, level = 1) => make('h', text, { level });
const quote = (...lines: string[]) =>
  make(
    'blockquote',
    lines.map(line => p(line)),
  );
const picture = () => make('image', [], { hash: 'x', mime: 'image/png' });
const code = (text: string) => make('codeblock', text);
const table = (...cells: string[]) => {
  const tds = cells.map(text => make('td', p(text)));
  return make('table', make('tr', tds));
};

test.each<[keys: string, before: Node[], after: string]>([
  // In plain text
  ['{Enter}', [p('one| two')], 'p(one) p(| two)'],
  ['{Enter}', [p('one two|')], 'p(one two) p(|)'],
  ['{Enter}', [p('|one two')], 'p() p(|one two)'],
  ['{Enter}', [p('o|ne|')], 'p(o) p(|)'],
  ['{Enter}', [p('o|ne'), p('tw|o')], 'p(o) p(|o)'],
  ['{Shift>}{Enter}{/Shift}', [p('one| two')], 'p(one) p(| two)'],
  ['{Backspace}', [p('one'), p('|two')], 'p(one|two)'],
  ['{Backspace}', [p('one'), p('|')], 'p(one|)'],
  ['{Delete}', [p('one|'), p('two')], 'p(one|two)'],
  ['{Delete}', [p('one'), p('|'), p('two')], 'p(one) p(|two)'],
  ['{Tab}', [p('one| two')], 'p(one    | two)'],
  // Headings
  ['{Enter}', [h('head|')], 'h(head) p(|)'],
  ['{Enter}', [h('he|ad')], 'h(he) h(|ad)'],
  ['{Enter}', [h('|head')], 'p() h(|head)'],
  ['{Backspace}', [p('one'), h('|head')], 'p(one|head)'],
  ['{Backspace}', [p('one'), h('|')], 'p(one) p(|)'],
  ['{Delete}', [h('head|'), p('one')], 'h(head|one)'],
  // Lists
  ['{Enter}', [ul(li('one|'))], 'ul(li(p(one)) li(p(|)))'],
  ['{Enter}', [ul(li('o|ne'), li('two'))], 'ul(li(p(o)) li(p(|ne)) li(p(two)))'],
  ['{Enter}', [ul(li('|one'))], 'ul(li(p()) li(p(|one)))'],
  ['{Enter}', [ul(li('one'), li('|'))], 'ul(li(p(one))) p(|)'],
  ['{Enter}', [ul(li('one'), ul(li('two'), li('|')))], 'ul(li(p(one)) ul(li(p(two))) li(p(|)))'],
  ['{Shift>}{Enter}{/Shift}', [ul(li('one|'))], 'ul(li(p(one) p(|)))'],
  ['{Backspace}', [ul(li('one'), li('|two'), li('three'))], 'ul(li(p(one|two)) li(p(three)))'],
  ['{Backspace}', [ul(li('one'), li('|two'))], 'ul(li(p(one))) p(|two)'],
  ['{Backspace}', [ul(li('|one'), li('two'))], 'p(|one) ul(li(p(two)))'],
  ['{Backspace}', [ul(li('one'), ul(li('|two')))], 'ul(li(p(one)) li(p(|two)))'],
  ['{Backspace}', [ul(li('one')), p('|two')], 'ul(li(p(one|two)))'],
  ['{Backspace}', [ul(li('one'), ul(li('two'))), p('|')], 'ul(li(p(one)) ul(li(p(two|))))'],
  ['{Delete}', [ul(li('one|'), li('two'))], 'ul(li(p(one|two)))'],
  ['{Delete}', [ul(li('one|'), ul(li('two')))], 'ul(li(p(one|two)))'],
  ['{Delete}', [ul(li('one|')), p('two')], 'ul(li(p(one|two)))'],
  ['{Delete}', [ul(li('|'), li('two'))], 'ul(li(p(|two)))'],
  ['{Delete}', [ul(ul(li('|')), li('two'))], 'ul(li(p(|two)))'],
  ['{Delete}', [ul(make('li', [p('one'), p('|')]), li('two'))], 'ul(li(p(one) p(|two)))'],
  ['{Delete}', [ul(make('li', [p('|'), p('one')]), li('two'))], 'ul(li(p(|one)) li(p(two)))'],
  ['{Delete}', [p('zero|'), ul(li('one'), li('two'))], 'p(zero|one) ul(li(p(two)))'],
  ['{Delete}', [p('|'), ul(li('one'))], 'ul(li(p(|one)))'],
  ['{Tab}', [ul(li('one'), li('tw|o'))], 'ul(li(p(one)) ul(li(p(tw|o))))'],
  ['{Shift>}{Tab}{/Shift}', [ul(li('one'), ul(li('tw|o')))], 'ul(li(p(one)) li(p(tw|o)))'],
  ['{Shift>}{Tab}{/Shift}', [ul(li('on|e'))], 'p(on|e)'],
  // A selection over several blocks
  ['{Backspace}', [p('a|b'), ul(li('one'), li('tw|o'), li('three'))], 'p(a|o) ul(li(p(three)))'],
  ['{Backspace}', [ul(li('on|e'), li('two')), p('a|b')], 'ul(li(p(on|b)))'],
  ['{Backspace}', [ul(li('on|e')), p('ab'), ul(li('t|wo'), li('three'))], 'ul(li(p(on|wo)) li(p(three)))'],
  ['{Delete}', [ul(li('one'), ul(li('t|wo')), li('thr|ee'))], 'ul(li(p(one)) ul(li(p(t|ee))))'],
  ['{Backspace}', [h('he|ad'), p('mid'), quote('quo|ted')], 'h(he|ted)'],
  ['x', [ul(li('on|e'), li('t|wo'))], 'ul(li(p(onx|wo)))'],
  ['{Backspace}', [ul(li('|a'), li('b|')), p('c')], 'ul(li(p(|))) p(c)'],
  ['{Backspace}', [ul(li('a')), p('|'), ul(li('b'))], 'ul(li(p(a|)) li(p(b)))'],
  ['{Enter}', [ul(li('a|b'), li('c|d'))], 'ul(li(p(a)) li(p(|d)))'],
  ['{Shift>}{Enter}{/Shift}', [picture(), ul(li('|a'), li('b|'))], 'image() ul(li(p() p(|)))'],
  ['{Enter}', [p('|one'), ul(li('t|wo'), li('three'))], 'p() ul(li(p(|wo)) li(p(three)))'],
  ['{Enter}', [ul(li('a', '|'))], 'ul(li(p(a)) li(p(|)))'],
  ['{Control>}{Backspace}{/Control}', [ul(li('a'), li('|b'))], 'ul(li(p(a))) p(|b)'],
  // Quotes
  ['{Enter}', [quote('one| two')], 'blockquote(p(one) p(| two))'],
  ['{Enter}', [quote('one', '|')], 'blockquote(p(one)) p(|)'],
  ['{Backspace}', [p('a'), quote('|one')], 'p(a) p(|one)'],
  ['{Backspace}', [quote('one'), p('|two')], 'blockquote(p(one|two))'],
  ['{Delete}', [quote('one|'), p('two')], 'blockquote(p(one|two))'],
  ['{Delete}', [quote('|'), p('two')], 'blockquote(p(|two))'],
  // Blocks that are selected first
  ['{Backspace}', [p('a'), table('c', 'd'), p('|b')], 'p(a) table*(tr(td(p(c)) td(p(d)))) p(b)'],
  ['{Backspace}', [p('a'), table('c', 'd'), p('|')], 'p(a) table*(tr(td(p(c)) td(p(d))))'],
  ['{Delete}', [p('a|'), picture(), p('b')], 'p(a) image*() p(b)'],
  ['{Delete}', [ul(li('a|')), picture(), p('b')], 'ul(li(p(a))) image*() p(b)'],
  ['{Delete}', [ul(li('a|')), table('c', 'd'), p('b')], 'ul(li(p(a))) table*(tr(td(p(c)) td(p(d)))) p(b)'],
  ['{Delete}', [quote('a|'), picture(), p('b')], 'blockquote(p(a)) image*() p(b)'],
  ['{Delete}{Delete}', [p('a|'), picture(), p('b')], 'p(a) p(|b)'],
  ['{Delete}{Enter}x', [p('a|'), picture(), p('b')], 'p(a) image() p(x|) p(b)'],
  ['{Delete}{Shift>}{Enter}{/Shift}x', [p('a|'), picture(), p('b')], 'p(a) p(x|) image() p(b)'],
  ['{Backspace} x', [table('c', 'd'), p('|b')], 'table(tr(td(p(x|c)) td(p(d)))) p(b)'],
  // Tables
  ['{Tab}x', [table('c|', 'd')], 'table(tr(td(p(c)) td(p(x|))))'],
  ['{Tab}x', [table('c', 'd|')], 'table(tr(td(p(c)) td(p(d))) tr(td(p(x|)) td(p())))'],
  ['{Shift>}{Tab}{/Shift}x', [table('c', 'd|')], 'table(tr(td(p(x|)) td(p(d))))'],
  ['{Shift>}{Tab}{/Shift}x', [table('c|', 'd')], 'table(tr(td(p(cx|)) td(p(d))))'],
  ['{Enter}', [table('c|', 'd')], 'table(tr(td(p(c) p(|)) td(p(d))))'],
  ['{Backspace}', [table('c', '|d')], 'table(tr(td(p(c)) td(p(|d))))'],
  ['{Delete}', [table('c|', 'd')], 'table(tr(td(p(c|)) td(p(d))))'],
  // Code
  ['{Delete}', [p('a|'), code('b')], 'p(a) codeblock*(b)'],
  ['{Backspace}', [code('b'), p('|a')], 'codeblock*(b) p(a)'],
  ['{ArrowRight}x', [p('a|'), code('b')], 'p(a) codeblock(x|b)'],
  ['{ArrowDown}x', [p('a|'), code('b')], 'p(a) codeblock(x|b)'],
  ['{ArrowLeft}x', [code('b'), p('|a')], 'codeblock(bx|) p(a)'],
  ['{ArrowUp}x', [code('b'), p('|a')], 'codeblock(bx|) p(a)'],
  // Everything
  ['{Control>}a{/Control}x', [p('one'), p('t|wo')], 'p(one) p(x|)'],
  ['{Control>}aa{/Control}x', [p('one'), ul(li('t|wo'))], 'p(x|)'],
  ['{Control>}aa{/Control}{Backspace}', [h('one'), quote('t|wo'), picture()], 'p(|)'],
])('%s: %s', async (keys, before, after) => {
  await write(...before);
  await userEvent.keyboard(keys);
  // The editor of code answers when it is there.
  await expect.poll(() => shown()).toBe(after);
});

test.each<[typed: string, before: Node[], after: string]>([
  ['# x', [p('|')], 'h:1(x|)'],
  ['### x', [p('|rest')], 'h:3(x|rest)'],
  ['#{Enter}', [p('|rest')], 'h:1(|rest)'],
  ['####### x', [p('|')], 'p(####### x|)'],
  ['- x', [p('|')], 'ul(li(p(x|)))'],
  ['* x', [ul(li('a')), p('|')], 'ul(li(p(a)) li(p(x|)))'],
  ['-{Enter}x', [p('|')], 'p(-) p(x|)'],
  ['1. x', [p('|')], 'ol(li(p(x|)))'],
  ['1. x', [make('ol', li('a')), p('|')], 'ol(li(p(a)) li(p(x|)))'],
  ['1. x', [ul(li('a')), p('|')], 'ul(li(p(a))) ol(li(p(x|)))'],
  ['- x', [p('|', { indent: 1 })], 'ul(ul(li(p(x|))))'],
  ['- x', [ul(li('|'))], 'ul(li(p(- x|)))'],
  ['- x', [h('|')], 'h:1(- x|)'],
  ['[[] x', [p('|')], 'todolist(li:false(p(x|)))'],
  ['[[x] x', [p('|rest')], 'todolist(li:true(p(x|rest)))'],
  ['[[x] x', [p('a |')], 'p(a [x] x|)'],
  ['> x', [p('|')], 'callout(p(x|))'],
  ['>{Enter}x', [p('|')], 'callout(p(x|))'],
  ['--- x', [p('|')], 'hr() p(x|)'],
  ['---{Enter}', [p('|'), p('a')], 'hr*() p(a)'],
  ['---{Enter}x y', [p('|'), p('a')], 'hr() p(x y|) p(a)'],
  ['``` x', [p('|')], 'codeblock(x|)'],
  ['1. # ', [make('codeblock', '|')], 'codeblock(1. # |)'],
  ['$$a+b$$ x', [p('|')], 'mathblock() p(x|)'],
  ['$$a+b$${Enter}x', [p('|')], 'mathblock() p(x|)'],
  ['[[][[]x2 x', [p('|rest')], 'smarttable(tr(td(p(x|)) td(p())) tr(td(p()) td(p()))) p(rest)'],
  ['![[a](http://b.c/d.png) x', [p('one |')], 'p(one ) img() p(x|)'],
  ['**a** x', [p('|')], 'p(bold(a) x|)'],
  ['5 * 3 * 2*3*4 = ', [p('|')], 'p(5 * 3 * 2*3*4 = |)'],
  ['**a**{Enter}x', [p('|')], 'p(bold(a)) p(x|)'],
  ['**a**{Tab}x', [p('|')], 'p(bold(a) x|)'],
  ['***a*** ~~b~~ c', [p('|')], 'p(italic(bold(a)) strikethrough(b) c|)'],
  ['`a*b` c* x', [p('|')], 'p(code(a*b) c* x|)'],
  ['`a`{Tab}x', [p('|')], 'p(code(a) x|)'],
  ['{Control>} {/Control}x', [p('**a**|')], 'p(**a**x|)'],
  ['see www.a.com x', [p('|')], 'p(see link(www.a.com) x|)'],
  ['1/2 km/h{Escape}{Enter}x', [p('|')], 'p(1/2 km/h) p(x|)'],
  ['www.a.com{Enter}x', [p('|')], 'p(link(www.a.com)x|)'],
  ['a@b.com x', [p('|')], 'p(link(a@b.com) x|)'],
  ['[[a b](c.org/d) x', [p('|')], 'p(link(a b) x|)'],
  ['a :) x', [p('|')], 'p(a 🙂 x|)'],
  ['a:) x', [p('|')], 'p(a:) x|)'],
  ['[[[[ x', [p('a|')], 'p(a x|)'],
])('typed %s in %s', async (typed, before, after) => {
  await write(...before);
  await userEvent.keyboard(typed);
  await expect.poll(() => shown('level', 'checked')).toBe(after);
});

test.each([
  ['www.a.com ', 'http://www.a.com'],
  ['a.com/b?c=d ', 'http://a.com/b?c=d'],
  ['https://a.b/@c.d ', 'https://a.b/@c.d'],
  ['a@b.com ', 'mailto:a@b.com'],
  ['[[a](c.org/d) ', 'http://c.org/d'],
])('%s leads to %s', async (typed, href) => {
  await write(p('|'));
  await userEvent.keyboard(typed);
  const link = view.state.doc.firstChild?.firstChild?.marks[0];
  expect(link?.attrs.href).toBe(href);
});

test.each([
  ['**a** ', 'p(**a** |)'],
  ['1. ', 'p(1. |)'],
  ['# ', 'p(# |)'],
  ['--- ', 'p(---|)'],
  ['[[x] ', 'p([x] |)'],
  [':) ', 'p(:) |)'],
])('Backspace brings back %s', async (typed, text) => {
  await write(p('|'));
  await userEvent.keyboard(`${typed}{Backspace}`);
  expect(shown()).toBe(text);
  await userEvent.keyboard('{Backspace}');
  expect(shown()).toBe(`${text.slice(0, -3)}|)`);
});

test.each<[command: string, before: Node[], after: string]>([
  ['insertNewline', [p('a|b')], 'p(a) p(|b)'],
  ['insertNewline', [h('a|')], 'h(a) p(|)'],
  ['insertNewline', [ul(li('a|'))], 'ul(li(p(a)) li(p(|)))'],
  ['insertLineBreak', [ul(li('a|'))], 'ul(li(p(a) p(|)))'],
  ['deleteBackward', [p('ab|')], 'p(a|)'],
  ['deleteBackward', [p('a'), p('|b')], 'p(a|b)'],
  ['deleteBackward', [p('a'), p('|')], 'p(a|)'],
  ['deleteBackward', [ul(li('a'), li('|'))], 'ul(li(p(a))) p(|)'],
  ['deleteBackward', [ul(li('a')), p('|b')], 'ul(li(p(a|b)))'],
  ['deleteBackward', [p('a|b'), ul(li('c|d'))], 'p(a|d)'],
  ['deleteBackward', [p('a'), table('b', 'c'), p('|d')], 'p(a) table*(tr(td(p(b)) td(p(c)))) p(d)'],
  ['deleteWordBackward', [p('a'), p('|b')], 'p(a|b)'],
  ['deleteForward', [p('a|'), p('b')], 'p(a|b)'],
])('a keyboard on the screen does %s in %s', async (command, before, after) => {
  await write(...before);
  // It tells what it does to the text, and not which key was pressed.
  const key = { key: 'Unidentified', windowsVirtualKeyCode: 229 };
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [command] });
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  await expect.poll(() => shown()).toBe(after);
  // Nor has the web view made lines of its own.
  expect(view.dom.querySelectorAll('.p-content')).toHaveLength(after.match(/\bp\(/g)!.length);
});

test.each<[keys: string, before: Parameters<typeof p>[0], after: string]>([
  ['{Control>}{Delete}{/Control}', ['a |bc', make('date', [], { timestamp: 1 }), 'd'], 'p(a  date()d)'],
  ['{Control>}{Backspace}{/Control}', ['a', make('capsuletext', []), 'bc| d'], 'p(a capsuletext()| d)'],
])('%s deletes a word, and leaves the chip beside it', async (keys, before, after) => {
  await write(p(before));
  await userEvent.keyboard(keys);
  await expect.poll(() => shown()).toBe(after);
});

test('the host puts the caret back to the end of a line', async () => {
  await write(p('|one'), p('two'));
  page.VQ.execCommand('selection', JSON.stringify({ anchor: 4, head: 4 }));
  expect(shown()).toBe('p(one|) p(two)');
});

const attrsAt = (pos: number) => view.state.doc.nodeAt(pos)!.attrs;

test.each([
  [['done|'], 'li:true:3(p(done)) li:false(p(|))', 0],
  [['do|ne'], 'li:true:3(p(do)) li:false(p(|ne))', 0],
  // Room is made above it.
  [['|done'], 'li:false:3(p()) li:true(p(|done))', 1],
  [['|done', 'more'], 'li:false:3(p()) li:true(p(|done) p(more))', 1],
  [['do|ne', 'more'], 'li:true:3(p(do)) li:false(p(|ne) p(more))', 0],
  [['done', '|more'], 'li:true:3(p(done) p()) li:false(p(|more))', 0],
  [['done', 'mo|re'], 'li:true:3(p(done) p(mo)) li:false(p(|re))', 0],
  [['done', '|'], 'li:true:3(p(done)) li:false(p(|))', 0],
])('Enter in %j makes an open to-do, and what is done stays done', async (lines, after, known) => {
  const blocks = lines.map(line => p(line));
  await write(make('todolist', make('li', blocks, { checked: true, value: 3, blockId: 'one' })));
  await userEvent.keyboard('{Enter}');
  expect(shown('checked', 'value')).toBe(`todolist(${after})`);
  const ids = view.state.doc.firstChild!.children.map(({ attrs }) => attrs.blockId === 'one');
  expect(ids).toEqual([known === 0, known === 1]);
});

test('headings made of one have identifiers of their own', async () => {
  await write(h('he|ad'));
  await userEvent.keyboard('{Enter}');
  expect(attrsAt(0).blockId).not.toBe(attrsAt(4).blockId);
});

test.each<[string, Node, string, string]>([
  ['goes on in bold', p(marked('bold|', 'bold')), '{Enter}x', 'p(bold(bold)) p(bold(x)|)'],
  [
    'goes on in bold',
    ul(li(p(marked('bold|', 'bold')))),
    '{Enter}x',
    'ul(li(p(bold(bold))) li(p(bold(x)|)))',
  ],
  ['leaves links behind', p(marked('l|', ['link', { href: 'http://a' }])), '{Enter}x', 'p(link(l)) p(x|)'],
])('Enter %s: %s', async (_what, line, keys, after) => {
  await write(line);
  await userEvent.keyboard(keys);
  expect(shown()).toBe(after);
});

test('a second Enter right after the first is not one more', async () => {
  await write(ul(li('one|')));
  const pressEnterAt = (timeStamp: number) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, cancelable: true });
    view.dom.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
  };
  pressEnterAt(0);
  pressEnterAt(90);
  expect(shown()).toBe('ul(li(p(one)) li(p(|)))');
  pressEnterAt(110);
  expect(shown()).toBe('ul(li(p(one))) p(|)');
});

test('Backspace goes up into the title', async () => {
  const inTitle = () => document.activeElement?.closest('vq-noteheader') !== null;
  await write(p('|one'));
  await userEvent.keyboard('{Backspace}');
  await expect.poll(inTitle).toBe(true);
  expect(view.dom.textContent).toBe('one');
  await write(p(''), p('two'));
  await userEvent.keyboard('{Backspace}');
  expect(inTitle()).toBe(true);
  expect(view.dom.textContent).toBe('two');
});

test('Space asks the host to show what is selected', async () => {
  await write(p('a|'), picture());
  await userEvent.keyboard('{Delete} ');
  expect(sent).toContain('fullsize');
  expect(shown()).toBe('p(a) image*()');
});

test('held down, Space asks once for the file that is selected', async () => {
  await write(p('a|'), make('file', [], { hash: 'h', filename: 'a.pdf' }));
  await userEvent.keyboard('{Delete}[Space>3/]');
  expect(sent.filter(name => name === 'openLink')).toEqual(['openLink']);
});

test('the host hears of a change, and can ask whether there is one', async () => {
  const asked = () => JSON.parse(page.VQ.queryCommandValue('changes', JSON.stringify({ reset: false })));
  const told = () => sent.filter(name => name === 'contentChanged').length;
  page.VQ.setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>one</div></vq-note>', editable: true });
  await vi.waitUntil(isLoaded, 10_000);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  sent = [];
  view.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(asked().contentChanged).toBe(false);
  await userEvent.keyboard('two');
  expect(asked().contentChanged).toBe(true);
  expect(told()).toBe(0);
  vi.advanceTimersByTime(300);
  expect(told()).toBe(1);
  await userEvent.keyboard('x');
  // Saving ends what is gathered.
  page.VQ.queryCommandValue('content');
  vi.advanceTimersByTime(300);
  expect(told()).toBe(1);
  // What waits is told before the next note comes, which nobody has changed.
  await userEvent.keyboard('y');
  page.VQ.setup({ guid: 'h', title: 'T', vqml: '<vq-note><div>two</div></vq-note>', editable: true });
  expect(told()).toBe(2);
  vi.advanceTimersByTime(300);
  expect(told()).toBe(2);
});

test.each(['content', 'title', 'changes', 'plainContent', 'stats'])(
  'the host is told what stands half written in a field, too, whatever it asks: %s',
  async query => {
    page.VQ.setup({ guid: query, title: 'T', vqml: '<vq-note><div>one</div></vq-note>', editable: true });
    await vi.waitUntil(isLoaded, 10_000);
    const ask = () => page.VQ.queryCommandValue(query, '{"reset":false}');
    const before = ask();
    let text = 'half written ';
    const untie = noteLives.current.edits.open({
      write() {
        if (!text) return;
        view.dispatch(view.state.tr.insertText(text, 1));
        dispatchToStore(setNoteTitle(text));
        text = '';
      },
      close: () => untie(),
    });
    expect(ask()).not.toEqual(before);
  },
);

test('bold that is taken from a line is back after undo, also around a date', async () => {
  const date = '<span style="--vq-timestamp:1700000016148;--vq-type:datetime;">2023-11-14</span>';
  page.VQ.setup({ guid: 'date', vqml: `<vq-note><div><b>${date}one</b></div></vq-note>`, editable: true });
  await vi.waitUntil(isLoaded, 10_000);
  const saved = () => JSON.parse(page.VQ.queryCommandValue('content')).value;
  const before = saved();
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 5)));
  page.VQ.execCommand('bold');
  expect(saved()).not.toBe(before);
  page.VQ.execCommand('undo');
  expect(saved()).toBe(before);
});

/** Types through an input method, and counts how often the web view took the composition for ended. */
async function compose(
  steps: readonly string[],
  commit: string,
  between: (step: number) => unknown = () => {},
): Promise<number> {
  let ends = 0;
  const count = () => ends++;
  view.dom.addEventListener('compositionend', count);
  for (const [step, text] of steps.entries()) {
    const end = text.length;
    await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
    await nextFrame();
    await between(step);
  }
  await cdp().send('Input.insertText', { text: commit });
  await nextFrame();
  await nextTimer();
  view.dom.removeEventListener('compositionend', count);
  return ends;
}

const pinyin = ['n', 'ni', 'ni h', 'ni hao'];

test.each<[place: string, blocks: Node[], typed: string, after: string]>([
  ['an empty note', [p('|')], '', 'p(你好|)'],
  ['a line', [p('a|b')], '', 'p(a你好|b)'],
  ['a new line', [p('a|')], '{Enter}', 'p(a) p(你好|)'],
  ['a heading', [h('|')], '', 'h(你好|)'],
  ['a new heading', [p('|')], '# ', 'h(你好|)'],
  ['a new item', [p('|')], '1. ', 'ol(li(p(你好|)))'],
  ['a to-do', [make('todolist', li('a|'))], '{Enter}', 'todolist(li(p(a)) li(p(你好|)))'],
  ['a quote', [quote('|')], '', 'blockquote(p(你好|))'],
  ['a callout', [make('callout', p('|'))], '', 'callout(p(你好|))'],
  ['a cell', [table('|', 'b')], '', 'table(tr(td(p(你好|)) td(p(b))))'],
  ['behind bold text', [p('|')], '**a** ', 'p(bold(a) 你好|)'],
  ['in bold text', [p(marked('a|', 'bold'))], '{Enter}', 'p(bold(a)) p(bold(你好)|)'],
  ['behind a link', [p('|')], 'www.a.com ', 'p(link(www.a.com) 你好|)'],
  ['behind a chip', [p(['|', make('date', [], { timestamp: 1 })])], '{End}', 'p(date()你好|)'],
  ['after the switch of the input method', [p('**a**|')], '{Control>} {/Control}', 'p(**a**你好|)'],
  ['over selected text', [p('a|b|c')], '', 'p(a你好|c)'],
  ['over several blocks', [p('a|b'), ul(li('c|d'))], '', 'p(a你好|d)'],
])('an input method writes in %s', async (_place, blocks, typed, after) => {
  await write(...blocks);
  if (typed) await userEvent.keyboard(typed);
  expect(await compose(pinyin, '你好')).toBe(1);
  expect(shown()).toBe(after);
});

test.each<[string, (step: number) => unknown]>([
  [
    'others write above',
    () => view.dispatch(view.state.tr.insertText('x', 1).setMeta('addToHistory', false)),
  ],
  [
    'others write behind',
    () => view.dispatch(view.state.tr.insertText('x', view.state.doc.content.size - 1)),
  ],
  ['the host saves', () => page.VQ.queryCommandValue('content')],
  ['the page gets dark', step => page.VQ.execCommand('darkmode', step % 2 === 0)],
  ['the view is drawn anew', () => KordoEditor.getInstance()!.refreshView()],
])('a composition goes on while %s', async (_what, between) => {
  await write(p('one'), p('t|wo'), p('three'));
  expect(await compose(pinyin, '你好', between)).toBe(1);
  expect(view.state.doc.child(1).textContent).toBe('t你好wo');
  page.VQ.execCommand('darkmode', false);
});

/** As the web view reports a key that an input method has taken. */
const pressTaken = (key: string) =>
  cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode: 229 });

test.each(['Enter', ' ', 'Backspace', 'Tab', 'ArrowLeft', 'ArrowUp', 'Escape'])(
  'the key %j belongs to the input method while it composes',
  async key => {
    await write(p('**a**|'), ul(li('b')));
    expect(await compose(pinyin, '你好', () => pressTaken(key))).toBe(1);
    expect(shown()).toBe('p(**a**你好|) ul(li(p(b)))');
  },
);

test.each(['ArrowUp', 'ArrowDown'])('%s chooses a word in a table that is all of the note', async key => {
  await write(table('|', 'b'));
  expect(await compose(pinyin, '你好', () => pressTaken(key))).toBe(1);
  expect(shown()).toBe('table(tr(td(p(你好|)) td(p(b))))');
});

test('an arrow at the start of a composed word that begins the note stays in the note', async () => {
  await write(p('|'));
  await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 0, selectionEnd: 0 });
  await nextFrame();
  await pressTaken('ArrowLeft');
  expect(view.hasFocus()).toBe(true);
  await cdp().send('Input.insertText', { text: '你' });
  await expect.poll(() => shown()).toBe('p(你|)');
});

test('a new line ends a composition', async () => {
  await write(p('a|b'));
  await cdp().send('Input.imeSetComposition', { text: 'word', selectionStart: 4, selectionEnd: 4 });
  const key = { key: 'Unidentified', windowsVirtualKeyCode: 229 };
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: ['insertNewline'] });
  await expect.poll(() => shown()).toBe('p(aword) p(|b)');
  await userEvent.keyboard('x');
  expect(shown()).toBe('p(aword) p(x|b)');
});

test('an input method goes on behind a rule', async () => {
  await write(p('|'));
  await userEvent.keyboard('---{Enter}');
  await cdp().send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Process',
    windowsVirtualKeyCode: 229,
  });
  expect(await compose(pinyin, '你好')).toBe(1);
  expect(shown()).toBe('hr() p(你好|)');
});

test('a composition is one step to undo, however slowly it is typed', async () => {
  await write(p('a|'));
  await userEvent.keyboard('b');
  const pause = () => vi.setSystemTime(Date.now() + 600);
  pause();
  await compose(pinyin, '你好', pause);
  expect(shown()).toBe('p(ab你好|)');
  page.VQ.execCommand('undo');
  expect(shown()).toBe('p(ab|)');
  page.VQ.execCommand('redo');
  expect(shown()).toBe('p(ab你好|)');
});

test('one goes on in the lines that a redo brings back, also after a look elsewhere', async () => {
  await write(p('a|'), p('b'));
  const { tr, schema } = view.state;
  view.dispatch(
    tr.insert(
      3,
      [h('c'), p('d')].map(line => schema.nodeFromJSON(line.toJSON())),
    ),
  );
  await userEvent.keyboard('{ArrowLeft}');
  page.VQ.execCommand('undo');
  page.VQ.execCommand('redo');
  expect(shown()).toBe('p(a) h(c) p(d|) p(b)');
});
