import { history } from 'prosemirror-history';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { loadEmojis } from '../../../common/text/emoticons';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { block, openNote, p, schema } from '../../base/testing/noteView';
import { typeText } from '../../base/writer/typeText';
import { keymapPlugins } from './keymapPlugins';
import { patternsFeature } from './typedPatterns';

beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  platform.init('web');
});

async function type(keys: string) {
  const view = openNote([patternsFeature], [p('|')], [history(), ...keymapPlugins()]);
  await userEvent.keyboard(keys.replaceAll('[', '[['));
  return view.state.doc;
}

test.each([
  ['## a', 'h("a")'],
  ['- a', 'ul(li(p("a")))'],
  ['3. a', 'ol(li(p("a")))'],
  ['> a', 'callout(p("a"))'],
  ['``` a', 'codeblock("a")'],
  ['--- a', 'hr, p("a")'],
  ['--- {Backspace}', 'p("---")'],
  ['**ab** {Backspace}', 'p("**ab** ")'],
  ['**ab** {ArrowLeft}{Backspace}', 'p(bold("a"), " ")'],
  ['**ab** c{Backspace}{Backspace}', 'p(bold("ab"))'],
  ['$$x$$ a', 'mathblock, p("a")'],
  ['$$x$$,$$y$$ ', 'p("$$x$$,$$y$$ ")'],
  ['**a** b', 'p(bold("a"), " b")'],
  ['`a` b', 'p(code("a"), " b")'],
  ['**http://a.b** c', 'p(bold("http://a.b"), " c")'],
  ['5 * 3 * b', 'p("5 * 3 * b")'],
  ['a.*, b.* c', 'p("a.*, b.* c")'],
  ['好的~明天见~ ^_^ ', 'p("好的~明天见~ ^_^ ")'],
  ['Na^+^ v~平均~ ', 'p("Na", superscript("+"), " v", subscript("平均"), " ")'],
  ['[a](b.com) c', 'p(link("a"), " c")'],
  ['[a](http://b.co/c_(d)) e', 'p(link("a"), " e")'],
  ['[a](http://b.co),[c](http://d.co) ', 'p("[a](http://b.co),[c](http://d.co) ")'],
  ['root@10.0.0.5 vue@3.4.1 ', 'p("root@10.0.0.5 vue@3.4.1 ")'],
  ['![a](http://b.test/c.png) ', 'img, p'],
  ['![a](http://b.test/c.png)(d) ', 'p("![a](http://b.test/c.png)(d) ")'],
  ['![a](javascript:b) ', 'p("![a](javascript:b) ")'],
])('typing %j', async (keys, expected) => {
  expect(String(await type(keys))).toBe(`doc(${expected})`);
});

test('the wide blank of a Japanese keyboard ends a pattern like any other', () => {
  platform.init('ios');
  const view = openNote([patternsFeature], [p('##|')], [history(), ...keymapPlugins()]);
  typeText(view, '\u3000');
  typeText(view, 'a');
  expect(String(view.state.doc)).toBe('doc(h("a"))');
});

test('a number between colons is an emoji only by itself', async () => {
  await loadEmojis();
  expect(String(await type('Psalm 119:100: a :100: b'))).toBe('doc(p("Psalm 119:100: a 💯 b"))');
});

const locked = block('crypt', { ciphertext: 'U2Vj' });

test.each([
  ['](b.com) c', p('[', locked, 'a|'), 'p(link(crypt), link("a"), " c")'],
  ['``` c', p('|', locked), 'p("``` c", crypt)'],
  ['```{Enter}c', p('|', locked), 'p("```"), p("c", crypt)'],
])('encrypted text in the line stays when %j is typed', async (keys, line, expected) => {
  const view = openNote([patternsFeature], [line], [history(), ...keymapPlugins()]);
  await userEvent.keyboard(keys);
  expect(String(view.state.doc)).toBe(`doc(${expected})`);
});

test.each([
  ['see a.com ', 'a.com', 'http://a.com'],
  ['a@b.co, ', 'a@b.co', 'mailto:a@b.co'],
  ['at http://a.com/x. ', 'http://a.com/x', 'http://a.com/x'],
  ['(at http://a.com/x_(y)). ', 'http://a.com/x_(y)', 'http://a.com/x_(y)'],
  ['http://a.com/*x*/~y~ ', 'http://a.com/*x*/~y~', 'http://a.com/*x*/~y~'],
  ['http://a.com/x!{Enter}', 'http://a.com/x', 'http://a.com/x'],
  ['看 http://a.com/中，谢谢 ', 'http://a.com/中', 'http://a.com/中'],
  ['看 a.com，谢谢{Enter}', 'a.com', 'http://a.com'],
  ['邮箱：a@b.co，谢谢 ', 'a@b.co', 'mailto:a@b.co'],
  ['发到a@b.co即可{Enter}', 'a@b.co', 'mailto:a@b.co'],
  ['“a@b.co” ', 'a@b.co', 'mailto:a@b.co'],
  ['a@b.co로 ', 'a@b.co', 'mailto:a@b.co'],
  ['(E-mail:jörg@b.co) ', 'jörg@b.co', 'mailto:jörg@b.co'],
])('the link in %j', async (keys, text, href) => {
  const line = (await type(keys)).child(0);
  expect(line.textContent).toBe(keys.replace('{Enter}', ''));
  const links = line.children.filter(({ marks }) => marks.length);
  expect(links.map(link => [link.text, link.marks[0].attrs.href])).toEqual([[text, href]]);
});

test.each([
  [' ', 'p(link("http://a.com/b"), "请 ")'],
  ['{Enter}', 'p(link("http://a.com/b"), "请"), p'],
])('a link keeps its address when a word follows it at once, and %j that', async (key, expected) => {
  const address = schema.text('http://a.com/b', [schema.mark('link', { href: 'http://a.com/b?c' })]);
  const view = openNote([patternsFeature], [p(address, '请|')], [history(), ...keymapPlugins()]);
  await userEvent.keyboard(key);
  expect(String(view.state.doc)).toBe(`doc(${expected})`);
  expect(view.state.doc.firstChild!.firstChild!.marks[0].attrs.href).toBe('http://a.com/b?c');
});
