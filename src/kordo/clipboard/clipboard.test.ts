/*
 * Runs copy, cut and paste through real editor views and compares what the note then holds. A test
 * builds a note from markup, sets a selection by document position, runs a command and reads the
 * document as ProseMirror's string form, or as saved markup or attributes where the string would
 * not show the difference. The helpers `editor`, `copy`, `copySelected` and `paste` carry that
 * path, and `paste` takes the html that a copy returned, so that round trips need no system
 * clipboard. Views, registered resources and the platform are state that tests share: the first
 * two are reset after each test, the platform by the tests that change it.
 */
import fc from 'fast-check';
import katex from 'katex';
import { closeHistory, history, undo } from 'prosemirror-history';
import { AllSelection, EditorState, NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { EditorView } from 'prosemirror-view';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { parseInert } from '../../common/dom/inertDocument';
import { platform } from '../base/config/platform';
import { HostNotifier } from '../base/host/hostNotifier';
import { ResourceManager } from '../base/resources/ResourceManager';
import { createSchema } from '../base/schema/createSchema';
import { afterFailedLoads } from '../base/testing/afterFailedLoads';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { getVQML } from '../base/vqml/vqmlWriter';
import { transformPastedHTML } from '../code/pastedCode';
import { deleteCommand } from '../note/selection/deleteCommand';
import { todoPlugin } from '../text/todo/todoPlugin';
import { ClipboardParser } from './ClipboardParser';
import { ClipboardSerializer } from './ClipboardSerializer';
import { clipboardPlugin } from './clipboardPlugin';
import { copyCommand } from './copyCommand';
import { pasteCommand } from './paste/pasteCommand';
import type { PasteRequest } from './paste/pasteRequest';
import type { ClipboardPayload } from './serializeSelection';
import { transformPastedSliceChain } from './sliceTransforms';

/**
 * One schema serves all notes here, as ProseMirror accepts a node only in a document of the same
 * schema. Tests that build nodes by hand and insert them into a view, such as the property test on
 * plain text, depend on that.
 */
const schema = createSchema();
/**
 * Filled by `editor` and emptied by `afterEach`, so a test may open as many editors as it likes
 * without closing them itself.
 */
const views: EditorView[] = [];

/** An editor with a note; the caret stands at its start. */
function editor(markup = ''): EditorView {
  // The view hangs in the page, not in a detached element, so selection and rendering work as in
  // use. History is there for the tests that undo a paste. `transformPastedHTML` comes in by a
  // plugin's props, while the parser and serializer of the clipboard are props of the view itself.
  const view = new EditorView(document.body.appendChild(document.createElement('vq-note')), {
    state: EditorState.create({
      doc: generateNoteDoc(markup, schema),
      plugins: [history(), clipboardPlugin(), new Plugin({ props: { transformPastedHTML } })],
    }),
    clipboardParser: ClipboardParser.fromSchema(schema),
    clipboardSerializer: ClipboardSerializer.fromSchema(schema),
  });
  // Registered right after it is built, so that the cleanup also reaches the view of a test that
  // fails halfway.
  views.push(view);
  return view;
}

/**
 * A request is either a string of markup or an object that says more: `type: 'plain'`,
 * `matchStyle`, or `values` with their types, and `resources` beside them. The result is read from
 * `view.state` after the command, since the state passed in is the one from before. The returned
 * string names nodes and marks but no attributes, so tests about widths, ticks or colours look at
 * `attrs` as well.
 */
function paste(view: EditorView, request: PasteRequest): string {
  pasteCommand.execCommand!({
    name: 'paste',
    value: request,
    state: view.state,
    dispatch: tr => view.dispatch(tr),
    view,
  });
  return view.state.doc.toString();
}

/**
 * Positions are those of ProseMirror: entering or leaving a node counts one, and so does a letter.
 * In `<p>abc</p>` the text begins at 1, so 1 to 3 takes "ab". With the name 'cut' the same call
 * also deletes the selection. The selection is dispatched first because the command reads it from
 * the view's state.
 */
function copy(view: EditorView, from: number, to: number, name = 'copy'): ClipboardPayload {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
  return copySelected(view, name);
}

/**
 * For selections that are no plain range of text, such as a node or cells: the test sets the
 * selection itself and then calls this. The cast is needed because the command's declared result
 * is wider than the html and plain text that copying returns.
 */
function copySelected(view: EditorView, name: string): ClipboardPayload {
  return copyCommand.execCommand!({
    name,
    value: {},
    state: view.state,
    dispatch: tr => view.dispatch(tr),
    view,
  }) as ClipboardPayload;
}

// Runs after a failed test, too, so what one leaves open does not reach the next.
afterEach(() => {
  // `splice(0)` hands over the views and empties the array in one go, so no view is destroyed
  // twice.
  for (const view of views.splice(0)) {
    // The host element is fetched before `destroy`, which takes the view's own element out of the
    // page; afterwards there would be no parent to ask for.
    const place = view.dom.parentElement!;
    view.destroy();
    place.remove();
  }
  // Some tests register images by hash. If these stayed, a later test that expects an unknown hash
  // to be refused could depend on the order of the tests.
  ResourceManager.clear();
});

// The two rules take positions 0 to 1 and 1 to 2, so the node selection at 1 is the second. If the
// cut left the first rule selected as a node, the paste would replace it and the result would lack
// `hr`.
test('a cut that leaves no text leaves a caret, so that the next paste replaces nothing', () => {
  const view = editor('<hr/><hr/>');
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 1)));
  // `view.dispatch` can be passed without an arrow function because ProseMirror binds it to its
  // view.
  copyCommand.execCommand!({ name: 'cut', value: {}, state: view.state, dispatch: view.dispatch, view });
  expect(paste(view, '<p>a</p>')).toBe('doc(hr, p("a"))');
});

// The neighbouring cell with "b" is there to catch a caret that jumps on. A cell that held just
// the rule ends as `p("x")`: an empty paragraph takes the rule's place and the typed letter lands
// in it. With a paragraph before the rule the caret goes to its end, which gives "ax".
test.each([
  ['cut', copyCommand, '<hr/>', 'p("x")'],
  ['cut', copyCommand, '<hr/><hr/>', 'hr'],
  ['delete', deleteCommand, '<hr/>', 'p("x")'],
  ['delete', deleteCommand, '<p>a</p><hr/>', 'p("ax")'],
])('who uses "%s" on the block that ends a cell goes on in that cell', (name, command, cell, expected) => {
  const view = editor(`<table><tr><td>${cell}</td><td><p>b</p></td></tr></table>`);
  // `descendants` walks in document order, so the last assignment wins and `last` is the rule that
  // ends the cell, also where the cell holds two.
  let last = 0;
  view.state.doc.descendants(({ type }, pos) => {
    if (type.name === 'hr') last = pos;
  });
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, last)));
  command.execCommand!({ name, state: view.state, dispatch: tr => view.dispatch(tr), view });
  const { selection, tr } = view.state;
  // Where another rule remains, no text caret is expected, and typing over a selected node would
  // replace it. The letter is therefore typed only into a text selection, and the row with two
  // rules expects a plain `hr` without an "x".
  if (selection instanceof TextSelection) view.dispatch(tr.insertText('x'));
  expect(view.state.doc.toString()).toBe(`doc(table(tr(td(${expected}), td(p("b")))))`);
});

/**
 * The paragraph bears no list element: its depth stands in `level` within the style, and its kind
 * can be read from the marker alone. Three items with the markers "1.", "o" and "2." at levels 1,
 * 2 and 1 thus have to become a numbered list with a bulleted one inside.
 */
const wordItem = (level: number, marker: string, text: string) =>
  `<p class=MsoListParagraph style='mso-list:l0 level${level} lfo1'><span style='mso-list:Ignore'>${marker}</span>${text}</p>`;

// Rows are a title, foreign html and the resulting document. Two of them trace `keepDrawnText`: a
// plain `math` is replaced by the joined text of its `mi`, `mo` and `mn`, which gives "x=1"
// without the annotation, and an `svg` by its `text`, without the title. Of the two typeset
// formulas, the fraction contains `mfrac`, so its source stands in for the whole; "α=1" has no
// such element and stays as drawn, and must appear once although the typesetter writes it twice.
test.each([
  ['text joins the paragraph', '<p>a <b>b</b></p>', 'doc(p("a ", bold("b")))'],
  ['white space is that of a browser', '<p>a\n   b </p>\n<p>\tc</p>', 'doc(p("a b"), p("c"))'],
  [
    'formulas and drawings leave their text',
    '<p>a <math><mi>x</mi><mo>=</mo><mn>1</mn><annotation>x=1</annotation></math> <svg><title>icon</title><text>b</text></svg></p>',
    'doc(p("a x=1 b"))',
  ],
  [
    'formulas that don’t stand in one line leave their source',
    `<p>so ${katex.renderToString('\\frac{a}{b}')} or ${katex.renderToString('\\alpha=1')}</p>`,
    'doc(p("so \\\\frac{a}{b} or α=1"))',
  ],
  [
    'the older editor’s tasks are a check list',
    `<div><img src="data:," data-tasks-clipboard="${encodeURIComponent('[{"title":"a"},{"title":"<b>"}]')}"></div>`,
    'doc(todolist(li(p("a")), li(p("<b>"))))',
  ],
  [
    'phrases side by side stay apart, but for those of code',
    '<div style="display: flex; gap: 8px"><span>a</span><a>b</a></div><pre><code style="display: flex"><b>c</b><b>.d</b></code></pre>',
    'doc(p("a b"), codeblock("c.d"))',
  ],
  [
    'an icon, a price or a comma gets no blank',
    '<p>See <a style="display: inline-flex"><b>a</b><i></i></a>, b</p><p style="display: flex"><i></i>$<b>5, </b>c<b>, d</b></p>',
    'doc(p("See ", bold("a"), ", b"), p("$", bold("5, "), "c", bold(", d")))',
  ],
  [
    'what follows a price or words in quotes gets its blank in any language',
    ['5 €|im Monat', '5|€|im Monat', '„a“|b', 'a|»b«|c', 'a|”b”', '“|a|”|b', '甲：|乙|，丙']
      .map(row => `<p style="display: flex"><a>${row.replaceAll('|', '</a><a>')}</a></p>`)
      .join(''),
    'doc(p("5 € im Monat"), p("5 € im Monat"), p("„a“ b"), p("a »b« c"), p("a ”b”"), p("“a” b"), p("甲：乙，丙"))',
  ],
  [
    'what can be folded is a line below its title',
    '<summary>a</summary><slot style="display: block">b</slot>',
    'doc(p("a"), p("b"))',
  ],
  [
    'readings above words get brackets',
    '<p><ruby>東<rt>とう</rt>京<rt>きょう</rt></ruby></p>',
    'doc(p("東(とう)京(きょう)"))',
  ],
  [
    'words beside a meeting of the older editor stay',
    'one <a title="wemeet" hreflang="{}" style="-vq-clipboard: true;">m</a> two',
    'doc(p("one m two"))',
  ],
  [
    'a video that has passed through the older editor stands there without its address',
    '<div style="-vq-clipboard: true;"><a href="https://a.test/" style="--vq-type:onlinevideo;"><span title="title" style="display:none;">https://a.test/</span>https://a.test/</a></div>',
    'doc(onlinevideo, p)',
  ],
  ['choices stay outside', '<p>a<select><option>b</option><option>c</option></select></p>', 'doc(p("a"))'],
  ['colours and fonts stay outside', '<p><span style="color:red;font-family:x">a</span></p>', 'doc(p("a"))'],
  [
    'so are those of preformatted text',
    '<p>x</p><span style="white-space: pre-wrap">a\n  b\nc</span>',
    'doc(p("x"), p("a"), p("  b"), p("c"))',
  ],
  ['lines of a paragraph are paragraphs', '<p>x</p><p>a<br>b<br></p>', 'doc(p("x"), p("a"), p("b"))'],
  [
    'a list of a word processor',
    wordItem(1, '1.', 'a') + wordItem(2, 'o', 'b') + wordItem(1, '2.', 'c'),
    'doc(ol(li(p("a")), ul(li(p("b"))), li(p("c"))))',
  ],
  [
    'a list of an online document',
    '<b style="font-weight:normal" id="docs-internal-guid-1"><ul><li><p>a</p></li><ul><li><p>b</p></li></ul></ul></b>',
    'doc(ul(li(p("a")), ul(li(p("b")))))',
  ],
  [
    'an empty line of a word processor',
    '<p>a</p><p class=MsoNormal><span lang=EN><o:p>&nbsp;</o:p></span></p><p>b</p>',
    'doc(p("a"), p, p("b"))',
  ],
  [
    'a table of a spreadsheet',
    '<style>td{color:red}</style><table style="width:0px"><col width=50><tr><td>1<td style="font-weight:bold">2</table>',
    'doc(table(tr(td(p("1")), td(p(fontweight("2"))))), p)',
  ],
  [
    'cells whose looks are rules for their classes',
    '<style><!--.xl65 {mso-style-parent:style0; font-weight:700;}--></style><table><tr><td class=xl65>1<td class=xl66>2</table>',
    'doc(table(tr(td(p(fontweight("1"))), td(p("2")))), p)',
  ],
  [
    'code of a code editor',
    '<div style="font-family:Menlo,monospace;white-space:pre"><div><span>if a:</span></div><div>\u00a0\u00a0b</div></div>',
    'doc(codeblock("if a:\\n  b"))',
  ],
  [
    'an article with a layout',
    '<article><div style="display:flex"><div style="flex:1"><h1>a</h1><blockquote>b</blockquote><pre>c\nd</pre></div></div></article>',
    'doc(h("a"), blockquote(p("b")), codeblock("c\\nd"))',
  ],
  [
    'a list with headings',
    '<ul><li><h3>a</h3><p>b</p></li><li><div><h4>c</h4></div></li></ul>',
    'doc(ul(li(p("a"), p("b")), li(p("c"))))',
  ],
  [
    'emojis that a chat draws as pictures',
    ['😂', '👍🏽', '1️⃣', ':tea:', 'Ann', '12']
      .map(alt => `<img alt="${alt}" src="https://a.test/b.png">`)
      .join('-'),
    'doc(p("😂-👍🏽-1️⃣-:tea:--"))',
  ],
  ['a form', '<form><p>a<input name="childNodes"><input name="nodeName"></p></form>', 'doc(p("a"))'],
  [
    'a list with code in an item',
    '<ul><li>a<pre>b</pre></li><li>c</li></ul>',
    'doc(ul(li(p("a"))), codeblock("b"), ul(li(p("c"))))',
  ],
  [
    'check lists of other programs',
    '<ul><li><input type="checkbox" checked> a</li><li><label><input type="checkbox"></label><p>b</p></li></ul><ul><li aria-checked="true"><p>c</p></li></ul>',
    'doc(todolist(li(p("a")), li(p("b"))), todolist(li(p("c"))))',
  ],
  [
    'a check list of which only some items have boxes',
    '<ul><li><input type="checkbox" checked>a</li><li>b<ul><li>c</li></ul></li><li><input type="checkbox">d</li></ul>',
    'doc(todolist(li(p("a"))), ul(li(p("b")), ul(li(p("c")))), todolist(li(p("d"))))',
  ],
  [
    'breaks in a line, and tasks, of a program that marks its slices, too',
    '<p data-pm-slice="0 0 []">a<br>b</p><ul><li data-checked="true"><label><input type="checkbox" checked><span></span></label><div><p>c</p></div></li></ul>',
    'doc(p("a"), p("b"), todolist(li(p("c"))))',
  ],
  ['a page’s own notes on its text', '<p><span data-type="date">5 May</span></p>', 'doc(p("5 May"))'],
  [
    'bold text beside a table in an item',
    '<ul><li><span style="font-weight:700">a</span>b<table><tr><td style="font-weight:bold">c</td></tr></table></li></ul>',
    'doc(ul(li(p(bold("a"), "b"))), table(tr(td(p(bold("c"))))))',
  ],
  ['an empty item', '<ol><li>a</li><li></li><li>c</li></ol>', 'doc(ol(li(p("a")), li(p), li(p("c"))))'],
  ['items without their list', '<li>a</li>\n<li>b</li>', 'doc(ul(li(p("a")), li(p("b"))))'],
  [
    'a table with a title',
    '<table><caption>a</caption><tr><td>b</td><td>c</td></tr></table>',
    'doc(p("a"), table(tr(td(p("b")), td(p("c")))), p)',
  ],
  [
    'code with a button',
    '<pre><div>js<button>Copy</button></div><code>a</code></pre>',
    'doc(codeblock("js\\na"))',
  ],
  ['hidden parts', '<p>a<span style="display:none">b</span></p>', 'doc(p("a"))'],
])('%s', (_, html, expected) => {
  // The note is empty, so the pasted blocks are the whole document and no neighbouring text can
  // hide a wrong join. A `p` after a table in an expected result is the empty line that follows a
  // table at the end of the note.
  expect(paste(editor(), html)).toBe(expected);
});

// The number in `data-start` has no effect on a browser's count, so the first list is saved
// without a start, while the real `start="3"` of the second is kept. The check reads the saved
// markup, because the string form of the document would show `ol` for both.
test('a list counts from the number that it shows, and not from where it stands in an assistant’s answer', () => {
  const view = editor();
  paste(view, '<ol data-start="22"><li data-start="22">a</li></ol><p>b</p><ol start="3"><li>c</li></ol>');
  expect(getVQML(view.state.doc, schema).match(/<ol[^>]*>/g)).toEqual(['<ol>', '<ol start="3">']);
});

// By counting, "a" is 1 and "c" is 2, so their values say nothing new and go. The item that merely
// wraps the inner list bears 2 as well, and must not push the count on. "d" jumps to 9, which
// counting would not give, so that value stays; "e" follows as 10 by itself. A number in a
// bulleted list means nothing and goes, too.
test('numbers that a page has written beside its items go, so that those count anew when one is added', () => {
  const view = editor();
  const inner = '<li value="2"><ol><li value="1">b</li></ol></li>';
  const items = `<li value="1">a</li>${inner}<li value="2">c</li><li value="9">d</li><li value="10">e</li>`;
  paste(view, `<ol>${items}</ol><ul><li value="1">f</li></ul>`);
  expect(getVQML(view.state.doc, schema).match(/ value="\d+"/g)).toEqual([' value="9"']);
});

// Plain text in, document out. The long run of bare strings gets "- " before each, so that the
// paste certainly contains markdown, and the rest of the line must still arrive letter for letter.
// `JSON.stringify` writes the expectation as ProseMirror prints text, which is why a single
// backslash shows up doubled. Numbered lines show how lists are told apart: 3 and 4 make one list,
// while 24, 31 and 32 make two, since 31 does not follow 24.
test.each([
  ['a\n\nb  c', 'doc(p("a"), p, p("b  c"))'],
  ['# a\n1. b\n2. c', 'doc(h("a"), ol(li(p("b")), li(p("c"))))'],
  ['- [ ] a\n- [ ] b\n- [x] c', 'doc(todolist(li(p("a")), li(p("b"))), todolist(li(p("c"))))'],
  ['3. a\n4. b', 'doc(ol(li(p("a")), li(p("b"))))'],
  [
    'a ~~b~~ H~2~O x^2^ ==c==',
    'doc(p("a ", strikethrough("b"), " H", subscript("2"), "O x", superscript("2"), " ", highlight("c")))',
  ],
  ...[
    '2*3*4 and l*b*h and (a)*(b)*(c)',
    'x**2 + y**2 or a==b or c==d',
    'if __name__ == "__main__": a.__class__(src/__tests__/b)',
    'on[0](event)',
    '"*.js" "*.ts" or *.js,*.ts or SELECT a.*, b.* or (.*)_(.*) or -*- b -*-',
    'File "a.py", line 3, in __init__',
    '10^-3 m = 10^-6 km or 2^n-1 = 2^(n-1) or e^{x} + e^{y}',
    'for (;;) f(g();)',
    '3c:22:fb:ab:12:9d fe80::a:b sync::watch::Sender',
    '3~5天，每次10~20分钟',
    '好的~明天见~ ^_^ (*^▽^*)',
    '$$ - $$$ or $$$ and $$',
    '张**，李**（北京），王**（上海） 138****1234, 139****5678',
    '|:--:|---:|',
    'a.c:100: error or at b (a.js:7:1234:9) or Psalm 119:100: c',
    'docker run -u $(id -u):$(id -g) or now()::date::text',
    'CRP <3 mg/l, <3 years, K <3.5, (A+, B-), for (; i <3; i++)',
    'user R^QWJ^c3AZhLw2!, key SD#*YwF&DBm5F*^zC',
    'PATH=~/bin:~/go/bin:$PATH',
    'one[^1] and two[^2] or ^[a-z][^x]+$',
    'for a in $$B; do echo $$a; done',
    'wie geht`s, was gibt`s',
    '****-****-****-1234',
    '\\(\\{a_1\\}*b*c\\) or \\[x_1 = a \\\\ b_1\\]',
    '\\[',
    '\\{a\\} \\\\',
  ].map(text => [`- ${text}`, `doc(ul(li(p(${JSON.stringify(text)}))))`]),
  ['- \\[1\\] and \\[a \\- b\\]', 'doc(ul(li(p("[1] and [a - b]"))))'],
  ['# a\n\\[\nx^2 \\, dx\n\\]', 'doc(h("a"), p("\\\\["), p("x^2 \\\\, dx"), p("\\\\]"))'],
  ['24. a\n31. b\n32. c', 'doc(ol(li(p("a"))), ol(li(p("b")), li(p("c"))))'],
  ['1. 5. 2026\n2026. 5. 6. b', 'doc(p("1. 5. 2026"), p("2026. 5. 6. b"))'],
  ['# a\n+ b\n- c', 'doc(h("a"), p("+ b"), p("- c"))'],
  ['- (`A1-b_c2`)\n\n```\n+ d\n```', 'doc(ul(li(p("(", code("A1-b_c2"), ")"))), p, codeblock("+ d"))'],
  ['> 5 a\n< 5 b\n>)V!s~#Tv3UNqP', 'doc(p("> 5 a"), p("< 5 b"), p(">)V!s~#Tv3UNqP"))'],
  ['1. a\n1.\n1. c', 'doc(ol(li(p("a")), li(p), li(p("c"))))'],
  ['-\n#\n# a', 'doc(ul(li(p)), p("#"), h("a"))'],
  [
    '**注意：**约**5%**的人用**“a”**和**b1**(c)',
    'doc(p(bold("注意："), "约", bold("5%"), "的人用", bold("“a”"), "和", bold("b1"), "(c)"))',
  ],
  [
    'the (**GPT-4o mini**), or (`A1-b_C2 x`)',
    'doc(p("the (", bold("GPT-4o mini"), "), or (", code("A1-b_C2 x"), ")"))',
  ],
  ['C~n~H~2n+2~', 'doc(p("C", subscript("n"), "H", subscript("2n+2")))'],
  ['see you at Gate-B12.4 :tada:', 'doc(p("see you at Gate-B12.4 🎉"))'],
  ['password 7>_QHF>w$v}:P', 'doc(p("password 7>_QHF>w$v}:P"))'],
  ['x^2 + y^2', 'doc(p("x^2 + y^2"))'],
  ['x^2+y^2=z^2', 'doc(p("x^2+y^2=z^2"))'],
  ['~/a and ~/b', 'doc(p("~/a and ~/b"))'],
  ['a $$x$$ b', 'doc(p("a "), mathblock, p(" b"))'],
  ['a ![b]() c', 'doc(p("a "), img, p(" c"))'],
  ['===', 'doc(hr, p)'],
  ['Text:\n```js\na\n  b\n```', 'doc(p("Text:"), codeblock("a\\n  b"))'],
  ['~~~\na\n~~~', 'doc(p("~~~"), p("a"), p("~~~"))'],
  ['<img src="x">', 'doc(p("<img src=\\"x\\">"))'],
  [
    '# a\nif b:\n    c  = 1\n\n\n\t# d\n[1]: http://a.test\n',
    'doc(h("a"), p("if b:"), p("    c  = 1"), p, p, p("\\t# d"), p("[1]: http://a.test"))',
  ],
  ['- a\n\n- b\n\nc', 'doc(ul(li(p("a")), li(p("b"))), p, p("c"))'],
  ['> a\n>\n> b', 'doc(blockquote(p("a"), p, p("b")))'],
  ['``a`b`` `c', 'doc(p(code("a`b"), " `c"))'],
  ['list[] = 1', 'doc(p("list[] = 1"))'],
  ['http://a.test/_b_/~c~#d.__init__', 'doc(p("http://a.test/_b_/~c~#d.__init__"))'],
  ['- \\\\a\\_b\n- C:\\_c\\*.d', 'doc(ul(li(p("\\\\\\\\a\\\\_b")), li(p("C:\\\\_c\\\\*.d"))))'],
  [
    '- ..\\..\\a\\_b\n- C:\\a b\\.c\n- 1\\. d',
    'doc(ul(li(p("..\\\\..\\\\a\\\\_b")), li(p("C:\\\\a b\\\\.c")), li(p("1. d"))))',
  ],
  ['a\n---\nb\nc\n---\nd', 'doc(h("a"), p("b"), p("c"), hr, p("d"))'],
  ['# a\nb\n--\nc', 'doc(h("a"), p("b"), p("--"), p("c"))'],
  ['a\rb\vc\fd\u2028e', 'doc(p("a"), p("b"), p("c"), p("d"), p("e"))'],
  ['**http://a.test**, (*C:\\a*)', 'doc(p(bold("http://a.test"), ", (", italic("C:\\\\a"), ")"))'],
  ['**b http://a.test/_c_d** e', 'doc(p(bold("b http://a.test/_c_d"), " e"))'],
])('text with markdown: %j', (value, expected) => {
  // `type: 'plain'` keeps the value from being read as markup: the row with an `<img>` tag expects
  // the tag itself as text. `%j` in the title prints line breaks as escapes, so a failing row is
  // named on one line.
  expect(paste(editor(), { type: 'plain', value })).toBe(expected);
});

// A marker without anything behind it would make an empty list, heading or quote and lose its
// characters. The comparison is on `textContent`, so what counts is that the characters survive,
// not in which block. The request has the form with `values`, one for each type on the clipboard.
test.each(['-', '*', '+', '#', '1.', '2024.', '[x]', '- [ ]', '>'])('"%s" alone is text', value => {
  const view = editor();
  paste(view, { values: [{ type: 'text/plain', value }] });
  expect(view.state.doc.textContent).toBe(value);
});

test('an empty element of a note swallows nothing that follows it', () => {
  const view = editor();
  paste(
    view,
    '<div><vq-todo checked="true"/>one</div><div><vq-media hash="a" type="text/plain"/></div><div>two</div>',
  );
  expect(view.state.doc.textContent).toBe('onetwo');
});

// The value holds a heading sign, emphasis, backslashes and double underscores, each of which the
// reader of markdown might take for syntax. With `matchStyle` none of that is read: one paragraph
// with the same characters. The type of the first block is compared along with the text, because a
// heading would have lost only its sign.
test('text that is to match its place arrives as it is', () => {
  const value = '# one *two* C:\\_me\\*.txt __init__.py';
  const view = editor();
  paste(view, { type: 'plain', value, matchStyle: true });
  expect([view.state.doc.firstChild?.type.name, view.state.doc.textContent]).toEqual(['p', value]);
});

// The spy answers in place of the host, so nothing is sent out. `expect.poll` asks again until the
// report is there, which lets it arrive after the paste command has returned. `toContainEqual`
// looks for this one message and tolerates others before or after it.
test('a pasted task list is reported as one', async () => {
  const send = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);
  paste(editor(), { type: 'plain', value: '- [ ] a' });
  await expect
    .poll(() => send.mock.calls)
    .toContainEqual(['analytics', expect.objectContaining({ label: 'md_task_list' })]);
  send.mockRestore();
});

test('a phrase from elsewhere leaves its style behind', () => {
  const view = editor();
  paste(view, '<p><abbr style="position:fixed;color:red;font-size:90px">a</abbr></p>');
  // `toBeNull` also proves that the phrase itself is still there: if the `abbr` were gone, the
  // optional chain would give `undefined`, which this check refuses.
  expect(view.dom.querySelector('abbr')?.getAttribute('style')).toBeNull();
});

// Position 3 is behind "q": one step into the box, one into the paragraph, one over the letter.
// The first pasted line joins that text, hence "q- a". Lists and rules keep their signs as text,
// for the box is expected to hold paragraphs, but formats within a line are still read, so "b"
// becomes bold.
test.each(['blockquote', 'callout'])('a list in markdown is paragraphs inside a %s', box => {
  const view = editor(`<div style="--vq-${box}:true"><p>q</p></div>`);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 3)));
  expect(paste(view, { type: 'plain', value: '- a\n---\n2. **b**' })).toBe(
    `doc(${box}(p("q- a"), p("---"), p("2. ", bold("b"))))`,
  );
});

// In the first two rows the caret stands behind a blank: "on " fills 1 to 4, and so does "at ".
// What looks like a list marker is then part of the sentence, as in "on 3. May at ten". The third
// row is the counterpart: after "at", with no blank, a heading comes as a block of its own below
// the line.
test.each([
  ['<p>on at ten</p>', 4, '3. May ', 'doc(p("on 3. May at ten"))'],
  ['<p>at </p>', 4, '- 5 °C', 'doc(p("at - 5 °C"))'],
  ['<p>at</p>', 3, '# a', 'doc(p("at"), h("a"))'],
])('one line of text in %s at %i goes on with a sentence: %s', (markup, at, value, expected) => {
  const view = editor(markup);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
  expect(paste(view, { type: 'plain', value })).toBe(expected);
});

describe('into places that must not split', () => {
  // Position 5 is behind "x": table, row, cell and paragraph take one step each, and the letter
  // stands from 4 to 5.
  const cell = '<table><tbody><tr><td><p>x</p></td></tr></tbody></table>';
  // The target must stay in one piece, so blocks that it cannot hold are turned into paragraphs or
  // go below it. A heading pasted into a cell is a paragraph there and a rule is dropped, while a
  // picture pasted into a quote comes after the quote. In the item inside a cell the caret is at
  // 7, two levels deeper than in the plain cell; in a quote or callout it is at 3.
  test.each([
    [
      'a heading and a rule into a cell',
      cell,
      5,
      '<h1>a</h1><hr><p>b</p>',
      'doc(table(tr(td(p("x"), p("a"), p("b")))))',
    ],
    [
      'lines around a list into an item in a cell',
      '<table><tbody><tr><td><ul><li>x</li></ul></td></tr></tbody></table>',
      7,
      '<p>a</p><ul><li>b</li></ul><p>c</p>',
      'doc(table(tr(td(ul(li(p("xa")), ul(li(p("b"))), li(p("c")))))))',
    ],
    [
      'a callout and a quote into a cell',
      cell,
      5,
      '<div data-vq-clipboard="true" style="--vq-callout:true"><p>a</p><p>b</p></div><div style="--vq-blockquote:true"><p>c</p></div>',
      'doc(table(tr(td(p("x"), p("a"), p("b"), p("c")))))',
    ],
    [
      'a picture into a quote comes below it',
      '<div style="--vq-blockquote:true"><p>x</p></div>',
      3,
      '<p data-vq-clipboard="true">a</p><img src="http://a.test/a.png">',
      'doc(blockquote(p("x"), p("a")), img)',
    ],
    [
      'a list into a callout',
      '<div style="--vq-callout:true"><p>x</p></div>',
      3,
      '<ul><li>a</li><li>b</li></ul>',
      'doc(callout(p("x"), p("a"), p("b")))',
    ],
    [
      'a list with a table into a quote',
      '<div style="--vq-blockquote:true"><p>x</p></div>',
      3,
      '<ul><li>a<table><tr><td>b</td><td>c</td></tr></table></li></ul>',
      'doc(blockquote(p("x"), p("a"), p("b"), p("c")))',
    ],
    [
      'lines with a break between them into a quote',
      '<div style="--vq-blockquote:true"><p>x</p></div>',
      3,
      'a<br>b<br><br>c',
      'doc(blockquote(p("xa"), p("b"), p, p("c")))',
    ],
    [
      'cells with such lines into a cell',
      cell,
      5,
      '<table><tr><td>a<br>b</td><td>c</td></tr></table>',
      'doc(table(tr(td(p("a"), p("b")), td(p("c")))))',
    ],
  ])('%s', (_, markup, at, html, expected) => {
    const view = editor(markup);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
    // The whole document is compared, so that a box or table split in two would show, even if each
    // half held the right text.
    expect(paste(view, html)).toBe(expected);
  });
});

/**
 * Each of these places holds the same word "one", so one offset from the start of the text fits
 * them all, however deep that text lies.
 */
const boxes = {
  cell: '<table><tr><td>one</td></tr></table>',
  'smart cell': '<table style="--vq-type:smarttable"><tr><td>one</td></tr></table>',
  quote: '<div style="--vq-blockquote:true"><p>one</p></div>',
  callout: '<div style="--vq-callout:true"><p>one</p></div>',
};
// The four boxes serve as source and as target, the heading just as source, which makes twenty
// pairs. A copied word brings its surroundings along in the slice, and these must not open a new
// box or line at the place where it is pasted.
test.each(Object.entries({ ...boxes, heading: '<h2>one</h2>' }))(
  'a word copied from a %s goes on in the line',
  (_name, from) => {
    // The depth of the first letter differs: 2 in a quote, 4 in a cell. `TextSelection.atStart`
    // finds the place in both, so no position has to be written down for each kind.
    const startOf = ({ state }: EditorView) => TextSelection.atStart(state.doc).from;
    const source = editor(from);
    const { html } = copy(source, startOf(source), startOf(source) + 2);
    for (const markup of Object.values(boxes)) {
      const view = editor(markup);
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, startOf(view) + 3)));
      // The opening bracket before `p` shows that the paragraph is still the first thing in its
      // box, and the text that "on" was added to the end of "one" without a new line.
      expect(paste(view, html)).toContain('(p("oneon"))');
    }
  },
);

// The four wrappers include the bare "…", which stands for no wrapper at all. The caret is at 2,
// behind "x". An inline `span` around blocks is among the wrappers because a parser that judged by
// the outermost element would take the content for words and join the first item or heading to the
// line.
test.each([
  ['<ul><li>a</li><li>b</li></ul>', 'ul(li(p("a")), li(p("b")))'],
  ['<h2>a</h2><p>b</p>', 'h("a"), p("b")'],
])('what starts with a list or heading joins no line, whatever is around it: %s', (blocks, expected) => {
  const wrapped = [
    '…',
    '<div dir="ltr">…</div>',
    '<div class="a"><div>…</div></div>',
    '<span lang="en">…</span>',
  ];
  for (const wrapper of wrapped) {
    const view = editor('<p>x</p>');
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
    expect(paste(view, wrapper.replace('…', blocks))).toBe(`doc(p("x"), ${expected})`);
  }
});

// Each row holds something that would run a script, or load a foreign page, if it reached the note
// as it is. Some carry it in plain sight, others within an attribute that is itself markup, such
// as `vqml` or the context in `data-pm-slice`, or in nesting that a parser rearranges. The
// paragraph "a" before it makes sure that the paste as such goes through.
test.each([
  '<img src=x onerror="window.ran=1">',
  '<svg onload="window.ran=1"></svg>',
  '<iframe srcdoc="<script>parent.ran=1</script>"></iframe>',
  '<a href="java&#10;script:window.ran=1">b</a>',
  '<div data-foreigncontent="true" vqml="<img src=x onerror=window.ran=1>"><img src=x onerror="window.ran=1"></div>',
  '<p data-pm-slice="1 1 []">b<img class="vq-crypt" data-plaintext="<img src=x onerror=window.ran=1>" data-revealed="true"></p>',
  '<foreign-content vqml="<script>window.ran=1</script><img src=x onerror=window.ran=1>"></foreign-content>',
  `<p data-pm-slice='0 0 ["foreigncontent",{"vqml":"<img src=x onerror=window.ran=1>"}]'>b</p>`,
  '<math><mtext><table><mglyph><style><img src=x onerror=window.ran=1></style></table></mtext></math>',
  '<form><input formaction="javascript:window.ran=1"></form><embed src="https://foreign.example/">',
])('nothing hostile comes in: %s', async html => {
  const view = editor();
  paste(view, `<p>a</p>${html}`);
  // An `onerror` handler runs after a load has failed, which is later than the return of the paste
  // command. Without this wait the check on `window` would come too early to notice it.
  await afterFailedLoads();
  expect(window).not.toHaveProperty('ran');
  // That nothing has run yet is not enough: an attribute of a node could keep the text and bring
  // it to life when the note is drawn or saved. The JSON contains the attributes, which the short
  // string form leaves out.
  expect(JSON.stringify(view.state.doc.toJSON())).not.toMatch(
    /onerror|onload|script:|srcdoc|https:\/\/foreign/i,
  );
});

// The type argument is needed because the third column mixes strings with request objects. The
// caret is at 2, behind "x". In the first row the pasted "a" takes on the bold of the text before
// it and "b" gets bold in addition to its italic. In the last row the marker of this editor is
// what lets the colour stay.
test.each<[string, string, PasteRequest, string]>([
  [
    'foreign text looks like the text before it',
    '<p><b>x</b></p>',
    '<p>a<i>b</i></p>',
    'doc(p(bold("xa"), bold(italic("b"))))',
  ],
  [
    'to match the place, it has no format of its own',
    '<p>x</p>',
    { value: '<p><b>a</b> <a href="u">b</a></p>', matchStyle: true },
    'doc(p("xa b"))',
  ],
  [
    'a copy from this editor keeps its colours',
    '<p>x</p>',
    '<p data-pm-slice="1 1 []" data-vq-clipboard="true"><span style="color:#ff0000">a</span></p>',
    'doc(p("x", forecolor("a")))',
  ],
])('%s', (_, markup, request, expected) => {
  const view = editor(markup);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  expect(paste(view, request)).toBe(expected);
});

// Copying writes the slice both as the attribute `data-pm-slice` and, here, within the style. The
// test removes the attribute and puts a `span` around the rest, so the style is the remaining
// source for it. The selection from 3 to 8 runs from "a" to the start of the second item, so
// losing the slice would change how the ends join. Expecting the same result as from the untouched
// html avoids spelling out that result.
test('what the Windows client wraps is still a copy from this editor', () => {
  const { client } = platform;
  platform.init('win');
  try {
    const source = editor('<ul><li>a</li><li>b</li></ul>');
    const { html } = copy(source, 3, 8);
    expect(html).toMatch(/--vq-pm-slice:/);
    const wrapped = `<span>${html.replace(/ data-pm-slice="[^"]*"/, '')}</span>`;
    expect(paste(editor(), wrapped)).toBe(paste(editor(), html));
  } finally {
    // The platform is one object for all tests, so it is set back even if an expectation throws.
    platform.init(client);
  }
});

// Between the tags of the written document stand line ends, which `trimLineEnds` takes off at both
// sides of the content. If they stayed, there would be more beside the words than one line. The
// caret is between "x" and "y", and the two blanks in "a  b" show that the text is taken as this
// editor wrote it and not collapsed as on a page.
test.each([
  ['this editor', '<p data-pm-slice="1 1 []" data-vq-clipboard="true">a  b</p>'],
  ['the older editor', '<div style="-vq-clipboard: true;">a  b</div>'],
])('words of %s go on in the line, also out of a document that the system wrote around them', (_, html) => {
  const view = editor('<p>xy</p>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  const wrapped = `<html>\r\n<body>\r\n<!--StartFragment-->${html}<!--EndFragment-->\r\n</body>\r\n</html>`;
  expect(paste(view, wrapped)).toBe('doc(p("xa  by"))');
});

// The caret stands in the cell "a". The pasted table is one column of two rows, so it is laid over
// "a" and the cell below it, "c", and the right column stays: read by rows, "1b2d".
test('a table is pasted into the cells of another', () => {
  const row = (...cells: string[]) => `<tr>${cells.map(cell => `<td>${cell}</td>`).join('')}</tr>`;
  const view = editor(`<table><tbody>${row('a', 'b')}${row('c', 'd')}</tbody></table>`);
  view.dispatch(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(4))));
  paste(view, `<table>${row('1')}${row('2')}</table>`);
  expect(view.state.doc.textContent).toBe('1b2d');
});

// The rows differ only in the style `width:48pt` on the first column, which tells a spreadsheet
// from a page. The page keeps 64 and 86, which add up to its 150. The spreadsheet is widened to 97
// and 123, and its total has to follow to 220, so the columns and the width of the table agree in
// both.
test.each([
  ['a spreadsheet has room for the numbers that fit there', ' style="width:48pt"', [97, 123], '220px'],
  ['a page is as wide as there', '', [64, 86], '150px'],
])('a table of %s, and keeps what is at the right', (_, style, widths, width) => {
  const view = editor();
  paste(view, `<table width=150><col width=64${style}><col width=86><tr><td>1<td align=right>2</table>`);
  const table = view.state.doc.firstChild!;
  expect(table.attrs).toMatchObject({ cols: widths.map(each => ({ width: each })), width });
  // The second cell was aligned by the old `align` attribute; the first has none and must stay
  // `null` rather than get an explicit left.
  expect(table.firstChild!.children.map(cell => cell.attrs.textAlign)).toEqual([null, 'right']);
});

// The outer table lays out the page, the inner one is the letter's own. By style, centring is
// inherited, so it reaches "d" in the inner table, while "c" has its own `align=left`: "abd". By
// the attribute `align=center` the inner table does not take it over, so just "a" and "b" are
// centred.
test.each([
  ['align=center', 'ab'],
  ['style="text-align:center"', 'abd'],
])('a letter laid out by %s keeps each text at its side', (side, centred) => {
  const view = editor();
  const [layout, letter] = [`<table><tr><td ${side}>`, '<table><tr><td align=left>c<td>d</table>'];
  paste(view, `${layout}<h1>a</h1><p>b</p>${letter}</table>`);
  expect(view.dom.querySelectorAll('td')).toHaveLength(3);
  const aligned = view.dom.querySelectorAll('[style*="text-align: center"]');
  // Joining the texts of the centred elements in document order turns the check into one short
  // string, where a missing or an extra element shows at once.
  expect(Array.from(aligned, ({ textContent }) => textContent).join('')).toBe(centred);
});

/**
 * A table of one row, with a cell for each text, for the tests that care about its cells and not
 * about its markup.
 */
const cells = (...texts: string[]) =>
  `<table><tr>${texts.map(text => `<td>${text}</td>`).join('')}</tr></table>`;

// The typed "|" makes the caret visible in the text. Two pasted cells replace two, so writing goes
// on behind "2"; a single cell counts as its text and is inserted behind "a", and an empty one
// inserts nothing. The markup begins with a letter that occurs once, which is how the test finds
// the place for the caret.
test.each([
  ['two cells keep their text', cells('a', 'b'), cells('1', '2'), '12|'],
  ['one cell goes in as its text', cells('a', 'b'), cells('1'), 'a1|b'],
  ['an empty cell changes nothing', cells('a', 'b'), cells(''), 'a|b'],
  [
    'one cell goes in as its text, also in a smart table',
    cells('a', 'b').replace('<table', '<table style="--vq-type:smarttable"'),
    cells('1'),
    'a1|b',
  ],
  ['code stays in the cell', cells('a', 'b'), '<p>1</p><div style="--vq-codeblock:true">2</div>', 'a12|b'],
  [
    'a line with code leaves the rest of the line outside',
    '<p>ab</p>',
    '<div data-pm-slice="1 1 []" data-vq-clipboard="true">1</div><div style="--vq-codeblock:true">2</div>',
    'a12|b',
  ],
])('writing goes on after a paste: %s', (_, markup, html, expected) => {
  const view = editor(markup);
  const first = view.state.doc.textContent[0];
  let at = 0;
  view.state.doc.descendants((node, pos) => {
    // The caret goes right behind the first letter, so in `<p>ab</p>` it parts the line, and in a
    // cell with "a" it is at the end.
    if (node.text?.startsWith(first)) at = pos + 1;
  });
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
  paste(view, html);
  expect(view.state.selection).toBeInstanceOf(TextSelection);
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.textContent).toBe(expected);
  // `textContent` hides the borders of blocks. For the plain paragraph this adds that "b", with
  // the caret before it, is in a block of its own and not in the pasted code.
  if (markup.startsWith('<p>')) expect(view.state.doc.lastChild!.textContent).toBe('|b');
});

// ProseMirror's history puts neighbouring changes that follow each other quickly into one step,
// and a test is quick. The paste therefore has to begin a step of its own; otherwise one undo
// would take away "word " too.
test('a paste is undone apart from what was typed before it', () => {
  const view = editor('<p>a</p>');
  view.dispatch(view.state.tr.insertText('word ', 1));
  paste(view, '<p>1</p>');
  undo(view.state, view.dispatch);
  expect(view.state.doc.textContent).toBe('word a');
});

/**
 * The declarations that come with text which had no element of its own: the forced `display` and
 * the `float` beside the stroke width. Their presence separates the background of a page from one
 * that belongs to the words.
 */
const bare = '-webkit-text-stroke-width: 0px; display: inline !important; float: none;';
/** Text that has no element of its own in the page that it is copied from. */
const copied = (background: string, text: string) =>
  `<span style="${bare} background-color: ${background};">${text}</span>`;
/**
 * Yellow is used as the colour of a marker, navy as that of a dark page.
 */
const [yellow, navy] = ['rgb(255, 255, 0)', 'rgb(0, 0, 128)'];
/**
 * Has the stroke width but neither `display` nor `float`, unlike `bare`: this stands for an
 * element that the page itself had coloured.
 */
const marker = `<span style="-webkit-text-stroke-width: 0px; background-color: ${yellow};">b</span>`;

// A background on a `copied` span is dropped for white, navy, pale blue and green, also where a
// marked piece stands beside it. Yellow around the whole phrase is the exception and becomes a
// highlight. The mark with a fully transparent background yields no highlight either, and a label
// with white letters loses its background, since the letters alone would not explain it in a note.
test.each([
  [
    'white',
    copied('rgb(255, 255, 255)', `a<span style="background-color: ${yellow};">b</span>`),
    '"a", highlight("b")',
  ],
  ['a dark page', copied(navy, 'a'), '"a"'],
  ['a pale page', copied('rgb(207, 232, 255)', 'a'), '"a"'],
  [
    'a phrase that is marked in part',
    copied(navy, 'a') + marker + copied(navy, 'c'),
    '"a", highlight("b"), "c"',
  ],
  ['a bright page', copied('rgb(0, 255, 0)', 'a') + marker, '"a", highlight("b")'],
  ['a phrase that is marked as a whole', copied(yellow, 'a'), 'highlight("a")'],
  [
    'words that a blog only colours by a mark',
    `<mark style="${bare} background-color: rgba(0, 0, 0, 0); color: red;">a</mark>`,
    '"a"',
  ],
  ['a label in white letters', 'a <span style="background: #1d76db; color: #fff">b</span>', '"a b"'],
])("a page's own background stays behind, a marker's colour comes along: %s", (_, html, expected) => {
  const view = editor();
  paste(view, html);
  expect(view.state.doc.toString()).toBe(`doc(p(${expected}))`);
});

// The card bears the sign of the clipboard twice, as an attribute and within its style, and a card
// keeps the style that it was read with. The first expectation matters as much as the second:
// without it, a paste that lost the card would pass.
test('a pasted link card is saved without the mark of the clipboard', () => {
  const view = editor();
  const style = '--vq-type:bookmark;--vq-clipboard:true;';
  paste(view, `<a href="https://a.test/" data-vq-clipboard="true" style="${style}">a</a>`);
  expect(getVQML(view.state.doc, schema)).toMatch(/bookmark/);
  expect(getVQML(view.state.doc, schema)).not.toMatch(/clipboard/);
});

/**
 * Position 3 is before "x" and 4 behind it: list, item and paragraph take one step each. Several
 * tests below rely on these numbers.
 */
const list = '<ul><li>x</li><li>y</li></ul>';
const done = '<ul><li><div><vq-todo checked="true"/>x</div></li></ul>';

// The caret is at the end of the first item. Whole items go between the two that are there, and
// blocks that a list cannot hold part it in two. After a rule an empty paragraph is made, so that
// the typed "|" has a place. In the last row a new item does not take over the tick of the one
// above it and gets a list of its own.
test.each([
  ['items', list, '<ol><li>1</li><li>2</li></ol>', 'ul(li(p("x")), li(p("1")), li(p("2|")), li(p("y")))'],
  ['a heading', list, '<h1>1</h1>', 'ul(li(p("x"))), h("1|"), ul(li(p("y")))'],
  ['a rule', list, '<hr>', 'ul(li(p("x"))), hr, p("|"), ul(li(p("y")))'],
  [
    'items around a heading',
    list,
    '<ul><li>1</li></ul><h1>2</h1><ul><li>3</li></ul>',
    'ul(li(p("x")), li(p("1"))), h("2"), ul(li(p("3|")), li(p("y")))',
  ],
  ['items beside what is done', done, '<ul><li>1</li></ul>', 'todolist(li(p("x"))), ul(li(p("1|")))'],
])('at the end of an item goes below it: %s', (_, markup, html, expected) => {
  const view = editor(markup);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
  paste(view, html);
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.toString()).toBe(`doc(${expected})`);
});

// "a" ends at 4, and four borders lie between it and "bc", which thus fills 8 to 10. The selection
// takes the text but not the item, so without care an empty item would stay above or below what is
// pasted.
test.each([
  ['items', '<ul><li>1</li><li>2</li></ul>', 'ul(li(p("a")), li(p("1")), li(p("2|")), li(p("d")))'],
  ['a heading', '<h1>1</h1>', 'ul(li(p("a"))), h("1|"), ul(li(p("d")))'],
  ['a heading and a line', '<h1>1</h1><p>2</p>', 'ul(li(p("a"))), h("1"), p("2|"), ul(li(p("d")))'],
])('what replaces all of an item’s text leaves no empty item: %s', (_, html, expected) => {
  const view = editor('<ul><li>a</li><li>bc</li><li>d</li></ul>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 8, 10)));
  paste(view, html);
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.toString()).toBe(`doc(${expected})`);
});

// The caret is before "x", so the part of the item in front of it is empty and must not remain as
// an item. In the first row the last pasted line takes "x" along as "2x" and leaves the list; in
// the second the table ends the paste and "x" goes on as an item below it.
test.each([
  ['<blockquote>1</blockquote><p>2</p>', 'blockquote(p("1")), p("2x"), ul(li(p("y")))'],
  [
    '<p>1</p><table><tr><td>2</td></tr></table>',
    'ul(li(p("1"))), table(tr(td(p("2")))), ul(li(p("x")), li(p("y")))',
  ],
])('blocks at the start of an item leave none empty: %s', (html, expected) => {
  const view = editor(list);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 3)));
  expect(paste(view, html)).toBe(`doc(${expected})`);
});

// A "|" in the markup marks the caret. At the start of a line the box comes along; behind "x" the
// first one is left out, for a box in the middle of a line would be none, and the second task
// still begins a line and has its own. In the last row the line has a box already, and it gets no
// second one.
test.each([
  ['<p>|xy</p>', 'p(todo, "ab"), p(todo, "cxy")'],
  ['<p>x|y</p>', 'p("xab"), p(todo, "cy")'],
  ['<div><vq-todo checked="true"/>x|</div>', 'p(todo, "xab"), p(todo, "c")'],
])('pasted tasks have their boxes at the start of lines: %s', (markup, expected) => {
  const view = editor(markup);
  let caret = 0;
  // The offset within the text node has to be added, as the letter need not be the first in it.
  view.state.doc.descendants(({ text }, pos) => {
    if (text?.includes('|')) caret = pos + text.indexOf('|');
  });
  // The mark is deleted before the paste. What follows it moves up by one, so the same position is
  // then the caret between the letters on either side.
  view.dispatch(view.state.tr.delete(caret, caret + 1));
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, caret)));
  const task = (text: string) =>
    `<div><span data-vq-todo="true" style="--vq-todo: true;">[x]</span>${text}</div>`;
  // `replace` with a string changes the first match only, so the marker and the slice stand on the
  // first line, where copying puts them. The slice is open by one at both ends: the first and the
  // last line can join what is around them.
  const html = `${task('ab')}${task('c')}`.replace(
    '<div',
    '<div data-vq-clipboard="true" data-pm-slice="1 1 []"',
  );
  expect(paste(view, html)).toBe(`doc(${expected})`);
});

// "ab" ends at 5 and "c" ends at 10, so the cut takes the border between the items and all of the
// second one. Though the selection begins in the open task, the piece that has text belongs to the
// ticked one. Pasted at 3, before "ab", it must become an item of its own above it. The ticks are
// compared apart, because the string form does not show them.
test('the last task, selected from the end of that above, keeps its tick where it is pasted above the first', () => {
  const item = (text: string, isDone: boolean) => `<li style="--vq-checked:${isDone};">${text}</li>`;
  const view = editor(`<ul style="--vq-todo:true;">${item('ab', false)}${item('c', true)}</ul>`);
  const { html } = copy(view, 5, 10, 'cut');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 3)));
  expect(paste(view, html)).toBe('doc(todolist(li(p("c")), li(p("ab"))))');
  expect(view.state.doc.firstChild!.children.map(({ attrs }) => attrs.checked)).toEqual([true, false]);
});

// The source is a heading, an item or a centred line, and its whole word is copied. It goes in
// before "two", at the caret of a new editor, and the line keeps its kind and its attributes,
// which were noted before. The typed "|" then shows the caret between the two words.
test.each(['<h2>one</h2>', '<ul><li>one</li></ul>', '<div style="text-align:center">one</div>'])(
  'words that are pasted at the start of a line leave it what it is: %s',
  from => {
    const source = editor(from);
    const start = TextSelection.atStart(source.state.doc).from;
    const { html } = copy(source, start, start + 3);
    const view = editor('<p>two</p>');
    const { attrs } = view.state.doc.firstChild!;
    expect(paste(view, html)).toBe('doc(p("onetwo"))');
    expect(view.state.doc.firstChild!.attrs).toEqual(attrs);
    view.dispatch(view.state.tr.insertText('|'));
    expect(view.state.doc.textContent).toBe('one|two');
  },
);

// The three places are the end of an empty line, of a paragraph and of an item: 1, 3 and 5. A
// copied word from a cell has the table around it in its slice, and no table may come of it.
test.each([
  ['<p></p>', 1, 'p("one")'],
  ['<p>ab</p>', 3, 'p("abone")'],
  ['<ul><li>ab</li></ul>', 5, 'ul(li(p("abone")))'],
])('text from a cell comes without that: at the end of %s', (markup, at, expected) => {
  const source = editor('<table><tr><td>one</td><td>two</td></tr></table>');
  const start = TextSelection.atStart(source.state.doc).from;
  const { html } = copy(source, start, start + 3);
  const view = editor(markup);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
  expect(paste(view, html)).toBe(`doc(${expected})`);
});

// From 2 to 4 the source gives the end of the first line and the empty one, but no letter. In the
// target, 4 to 11 runs from the end of "one" to the start of "three", so "two" goes. The typed
// letter must then land behind "one", and the heading must neither be joined nor lose its kind.
test('an empty line takes the place of selected ones, and the next letter that of nothing', () => {
  const source = editor('<p>a</p><p></p><p>b</p>');
  const { html } = copy(source, 2, 4);
  const view = editor('<p>one</p><p>two</p><h2>three</h2>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4, 11)));
  paste(view, html);
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.toString()).toBe('doc(p("one|"), h("three"))');
});

// The source gives "a" with the end of its line. In the target the heading's text starts at 7,
// which is the size 11 less 4, so the selection covers "one", the picture and the border before
// the heading. That border belongs to the pasted line and must not pull the heading up into it.
test('a line takes the place of another and the picture below that, and the next line stays what it is', () => {
  const source = editor('<p>a</p><p>b</p>');
  const { html } = copy(source, 1, 4);
  const view = editor('<p>one</p><img src="http://a.test/a.png"/><h2>two</h2>');
  const { doc } = view.state;
  view.dispatch(view.state.tr.setSelection(TextSelection.create(doc, 1, doc.content.size - 4)));
  expect(paste(view, html)).toBe('doc(p("a"), h("two"))');
  // One undo has to restore everything, so the paste and its tidying are a single step. `eq`
  // compares attributes and marks, too.
  undo(view.state, view.dispatch);
  expect(view.state.doc.eq(doc)).toBe(true);
});

// The selection runs from the start of "one" to the start of "two". Nothing of the pasted markup
// is kept, and then the selected line must stay as well instead of being deleted for an empty
// paste.
test('a paste of which nothing can stay deletes no lines', () => {
  const view = editor('<p>one</p><p>two</p>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 6)));
  expect(paste(view, '<img src="https://a.test/a.png">')).toBe('doc(p("one"), p("two"))');
});

// In the first row the selection goes from between "a" and "b" to behind "c" in the code; the
// rest, "d" and its second line, is still code. In the second it goes from the callout into the
// quote. There the pasted heading is a paragraph, as the callout holds none, "d" stays in the
// callout, and the untouched line "ef" keeps its quote.
test.each([
  [
    '<p>ab</p><div style="--vq-codeblock:true">cd\nef</div>',
    2,
    6,
    'p("a"), h("x"), p("y"), codeblock("d\\nef")',
  ],
  [
    '<div style="--vq-callout:true"><p>ab</p></div><div style="--vq-blockquote:true"><p>cd</p><p>ef</p></div>',
    3,
    9,
    'callout(p("a"), p("x"), p("y"), p("d")), blockquote(p("ef"))',
  ],
])(
  'what a selection leaves of the box or code that it leads into stays that: %s',
  (markup, from, to, expected) => {
    const view = editor(markup);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
    expect(paste(view, '<h1>x</h1><p>y</p>')).toBe(`doc(${expected})`);
  },
);

// The pasted piece is a line "x" together with its end, written as an empty second paragraph. It
// parts the heading at the caret: "x" joins the front half, and the back half keeps its own kind
// rather than that of the pasted empty line.
test('what follows the caret in a heading stays one when a whole line is pasted before it', () => {
  const view = editor('<h1>ab</h1>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  const html = '<p data-vq-clipboard="true" data-pm-slice="1 1 []">x</p><p></p>';
  expect(paste(view, html)).toBe('doc(h("ax"), h("b"))');
});

// The copy from 3 to 10 takes "one" and the borders up to the start of "two", but nothing of its
// text. The second item is therefore empty in the slice, and the text behind the caret would fill
// it and become an item. Expected is a paragraph for a paragraph, and an item just where the
// target is a list.
test.each([
  ['<p>ab</p>', 2, 'p("aone"), p("b")'],
  ['<h1>ab</h1>', 3, 'h("abone"), p'],
  ['<ul><li>ab</li></ul>', 4, 'ul(li(p("aone")), li(p("b")))'],
])('what follows the caret becomes no item when one is pasted before it: %s', (markup, at, expected) => {
  const { html } = copy(editor('<ul><li>one</li><li>two</li></ul>'), 3, 10);
  const view = editor(markup);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
  expect(paste(view, html)).toBe(`doc(${expected})`);
});

// Three letters before the end of the source is the start of "two", so the slice ends in an empty
// line of the kind of "two": a ticked item, a deeper one or a paragraph. None of these may pass to
// "b", which stays an open task at its own level.
test.each([
  [
    'above one that is done',
    '<ul style="--vq-todo:true;"><li>one</li><li style="--vq-checked:true;">two</li></ul>',
  ],
  ['above a deeper one', '<ul><li>one<ul><li>two</li></ul></li></ul>'],
  ['that ends its list', '<ul><li>one</li></ul><p>two</p>'],
])('what follows the caret in a task is one to be done when an item %s is pasted before it', (_, from) => {
  const source = editor(from);
  const { html } = copy(source, 3, TextSelection.atEnd(source.state.doc).from - 3);
  const view = editor('<ul style="--vq-todo:true;"><li>ab</li></ul>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
  expect(paste(view, html)).toBe('doc(todolist(li(p("aone")), li(p("b"))))');
  // A tick taken over from the copied item would not show in the string above.
  expect(view.state.doc.firstChild!.lastChild!.attrs.checked).toBe(false);
});

// The copy ends at the start of "two", behind the numbered list. In the first row the lines fit
// into the list, so "one" becomes a deeper list and "b" returns to the level of "ax". In the
// second the heading parts the list; "b" then goes on in the numbered list below it, and the rest
// of the old list, "c", stays bulleted.
test.each([
  ['<p>x</p><p>y</p>', 'ul(li(p("ax"), p("y")), ol(li(p("one"))), li(p("b")), li(p("c")))'],
  ['<p>x</p><h1>y</h1>', 'ul(li(p("ax"))), h("y"), ol(li(p("one")), li(p("b"))), ul(li(p("c")))'],
])(
  'what follows the caret in an item stays at its level when %s and a list are pasted before it',
  (lines, expected) => {
    const source = editor(`${lines}<ol><li>one</li></ol><p>two</p>`);
    const { html } = copy(source, 1, TextSelection.atEnd(source.state.doc).from - 3);
    const view = editor('<ul><li>ab</li><li>c</li></ul>');
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
    expect(paste(view, html)).toBe(`doc(${expected})`);
  },
);

// The pasted code ends right above a block that can be selected as a node. If the caret went on to
// it, the typed letter would replace it; the pattern asks for the letter in the code and for the
// block after it.
test.each(['<hr/>', '<img src="http://a.test/a.png"/>'])('a paste above %s leaves it unselected', below => {
  const view = editor(`<p>a</p>${below}`);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  paste(view, '<p>b</p><pre>c</pre>');
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.toString()).toMatch(/codeblock\("c\|"\), (hr|img)/);
});

// The new item is joined with the list around it, which removes borders and shifts positions. A
// caret computed before that would end up in another item, so the text has to read "xa|y" and not
// "xay|".
test('the caret stays behind a pasted list that has joined another', () => {
  const view = editor('<ul><li>x</li><li>y</li></ul>');
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
  paste(view, '<ul><li>a</li></ul>');
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.textContent).toBe('xa|y');
});

// The table replaces the empty line, so right below it there may be nothing, a rule, a table or
// code, none of which takes plain writing. A paragraph has to be made between them. The pattern is
// anchored at the start alone, as what follows that paragraph differs from row to row.
test.each([
  ['the note’s end', ''],
  ['a line', '<hr/>'],
  ['another table', cells('c')],
  ['code', '<div style="--vq-codeblock:true">c</div>'],
])('who pastes a table above %s writes on below it, in no cell and no code', (_, below) => {
  const view = editor(`<div><br/></div>${below}`);
  paste(view, cells('a', 'b'));
  view.dispatch(view.state.tr.insertText('|'));
  expect(view.state.doc.toString()).toMatch(/^doc\(table\(tr\(td\(p\("a"\)\), td\(p\("b"\)\)\)\), p\("\|"\)/);
});

// The first note knows `h1` from the manager, while `h2` is known nowhere and is left out. The
// second paste brings `h3` in its own `resources`, so an image may also become known by the
// request that contains it.
test('only images that the host knows are pasted', () => {
  ResourceManager.setResource({ hash: 'h1', mime: 'image/png', url: 'file:///1' });
  const image = (id: string) => `<img id="vq-media:image/png:${id}">`;
  expect(paste(editor(), `<p>a</p>${image('h1')}${image('h2')}`)).toBe('doc(p("a"), image, p)');
  const resources = [{ hash: 'h3', mime: 'image/png', url: 'file:///3' }];
  const values = [{ type: 'text/html', value: `<p>a</p>${image('h3')}` }];
  expect(paste(editor(), { values, resources })).toBe('doc(p("a"), image, p)');
});

test.each([
  ['width="100%"', null],
  ['style="width: 100%; height: auto;"', null],
  ['style="width: 300pt;"', '400px'],
  ['style="width: 10em;"', '160px'],
  ['width="150"', '150px'],
])('a picture of a page is as wide as there, or as it is itself: %s', (size, expected) => {
  const view = editor();
  const resources = [{ hash: 'h4', mime: 'image/png', url: 'file:///4' }];
  paste(view, { values: [{ type: 'text/html', value: `<p>a</p><img src="file:///4" ${size}>` }], resources });
  expect(view.state.doc.child(1).attrs.width).toBe(expected);
});

describe('copying', () => {
  // The selection lies within one paragraph, so the slice is open by one level at both ends: "1 1
  // []". The marker appears as a style and as an attribute, and the tests on wrapped copies rely
  // on one surviving where the other does not.
  test('text carries the marker of this editor and of its slice', () => {
    const { html, plain } = copy(editor('<p>abc</p>'), 1, 3);
    expect(html).toMatch(/^<p [^>]*data-pm-slice="1 1 \[\]"/);
    expect(html).toMatch(/--vq-clipboard:true;.*data-vq-clipboard="true"/);
    expect(plain).toBe('ab');
  });

  test('chips say in plain text what they show', () => {
    const chip = '<span style="--vq-name:Ann;--vq-memberCapsule:true;">Ann</span>';
    // A chip is a node and not text, so it has to say its own name for the plain version. The end
    // is the document's size less 1, which is behind the last letter of the only paragraph.
    const view = editor(`<vq-note><div>ask ${chip} today</div></vq-note>`);
    expect(copy(view, 1, view.state.doc.content.size - 1).plain).toBe('ask Ann today');
  });

  // Blocks without text of their own still give one line each: the card its link, the map and the
  // file the addresses from their styles rather than the words they show, and the formula its
  // source. The rule leaves an empty line, which accounts for the two breaks before "b".
  test('cards and formulas leave their addresses and source in plain text', () => {
    const card = '<a style="--vq-type:bookmark;" href="https://a.test/">https://a.test/</a>';
    const formula = '<img style="--vq-mathblock:true;--vq-latex:eF4y;"/>';
    const map = '<a style="--vq-type:baidumap;--vq-baiduLink:https://m.test/;">Place</a>';
    const file = '<a style="--vq-type:baidupan;--vq-path:https://f.test/;">File</a>';
    const view = editor(`<vq-note><div>a</div>${card}${map}${file}${formula}<hr/><div>b</div></vq-note>`);
    expect(copy(view, 1, view.state.doc.content.size - 1).plain).toBe(
      'a\nhttps://a.test/\nhttps://m.test/\nhttps://f.test/\nx^2\n\nb',
    );
  });

  // The source is not in the encoded form that the test above uses. Copying has to get by without
  // reading it and must not throw, for otherwise nothing would reach the clipboard. The formula is
  // the first block, so its node selection is at 0.
  test('a formula whose source is damaged is copied like any other', () => {
    const view = editor('<vq-note><img style="--vq-mathblock:true;--vq-latex:x^2;"/><div>b</div></vq-note>');
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
    expect(copySelected(view, 'copy').html).toContain('--vq-mathblock');
  });

  // Random rows of lines, each of some kind and with some text, check one rule: the plain version
  // has as many lines as the note, in the same order. `around` lists the wrappers of a kind from
  // the inside out, so for an item the paragraph goes into `li` first and then into `ul`.
  test('each line is one in plain text, an empty one too, whatever it stands in', () => {
    const { p, h, ul, li, callout, blockquote } = schema.nodes;
    const around = { p: [], h: [], ul: [li, ul], callout: [callout], blockquote: [blockquote] };
    const line = fc.tuple(
      fc.constantFrom(...(Object.keys(around) as (keyof typeof around)[])),
      fc.constantFrom('', 'a', 'b c'),
    );
    // One view serves all the runs; its document is replaced each time.
    const view = editor();
    fc.assert(
      fc.property(fc.array(line), lines => {
        const blocks = lines.map(([kind, text]) =>
          around[kind].reduce(
            (block, type) => type.create(null, block),
            (kind === 'h' ? h : p).create(null, text ? schema.text(text) : null),
          ),
        );
        const { tr, doc } = view.state;
        // Lines with text at both ends give the selection a letter to start and to end at, and
        // keep empty lines in between from being lost at the edges. With the lines "" and "a" the
        // plain text has to be "first", "", "a", "last".
        const ends = [p.create(null, schema.text('first')), p.create(null, schema.text('last'))];
        view.dispatch(tr.replaceWith(0, doc.content.size, [ends[0], ...blocks, ends[1]]));
        const { plain } = copy(view, 1, view.state.doc.content.size - 1);
        expect(plain.split('\n')).toEqual(['first', ...lines.map(([, text]) => text), 'last']);
      }),
    );
  });

  test.each([
    ['Ann', '--vq-name:Ann; --vq-uuid:u1; --vq-memberCapsule:true;'],
    ['Done', '--vq-title:Done; --vq-color:#D9001B; --vq-capsuletext:true;'],
  ])('a chip is one to the other editor too: %s', (text, style) => {
    const { html } = copy(editor(`<p>a<span style="${style}">${text}</span>b</p>`), 1, 4);
    // Compared letter for letter, including the blanks and the order of the properties, so that a
    // style rewritten in another form would fail.
    expect(parseInert(html).querySelector('span')?.getAttribute('style')).toBe(style);
  });

  // Position 4 is between "a" and "b" and 16 between "e" and "f", so the middle item is whole and
  // the outer ones are not. The parsed html then has three plain blocks instead of items of a
  // list.
  test('parts of several items are paragraphs', () => {
    const { html } = copy(editor('<ul><li>ab</li><li>cd</li><li>ef</li></ul>'), 4, 16);
    expect(Array.from(parseInert(html).children, child => `${child.localName}:${child.textContent}`)).toEqual(
      ['div:b', 'div:cd', 'div:e'],
    );
  });

  // Copying turns ticks into text, "[x]" or "[]", in front of each item, and takes the editor's
  // own marks for them off the html. Pasting goes the other way: `checkboxSpansToTodoLists` finds
  // the boxes, reads the tick from their text and removes them, so that no bracket remains in the
  // items.
  test('check boxes are text elsewhere, and come back as a check list', () => {
    const list =
      '<ul><li><div><vq-todo checked="true"/>a</div></li><li><div><vq-todo checked="false"/>b</div></li></ul>';
    const source = editor(`<p>x</p>${list}`);
    // The end is the size less 3, behind "b": paragraph, item and list are closed after it.
    const { html } = copy(source, 1, source.state.doc.content.size - 3);
    expect(parseInert(html).textContent).toBe('x[x]a[]b');
    expect(html).not.toMatch(/--vq-checked|data-todo/);
    expect(paste(editor(), html)).toBe('doc(p("x"), todolist(li(p("a")), li(p("b"))))');
  });

  // The selection starts at a letter and not before the block, so the slice is open there and the
  // first block's kind and attributes are at risk. The first copy must bring back the alignment
  // and the colour of "a". The second starts at 5, before "b" within the callout, and has to bring
  // the callout around both of its lines.
  test('blocks that are copied from their first letter on are the same elsewhere', () => {
    const callout = '<div style="--vq-callout:true"><div>b</div><div>c</div></div>';
    const source = editor(
      `<div style="text-align:center;background-color:#0d1117">a</div>${callout}<div>d</div>`,
    );
    const { doc } = source.state;
    const target = editor();
    paste(target, copy(source, 1, doc.content.size - 1).html);
    expect(target.state.doc.toString()).toBe(doc.toString());
    expect(target.state.doc.firstChild!.attrs).toMatchObject({
      textAlign: 'center',
      backgroundColor: '#0d1117',
    });
    const fromCallout = editor();
    paste(fromCallout, copy(source, 5, doc.content.size - 1).html);
    expect(fromCallout.state.doc.toString()).toBe('doc(callout(p("b"), p("c")), p("d"))');
  });

  // The cut takes "a" and the border up to "x". Usually a deletion over a border joins two blocks;
  // here the one below must keep its kind, so the remaining blocks are compared as JSON with what
  // stood below before.
  test.each([
    '<h1>x</h1>',
    '<ul><li>x</li></ul>',
    '<ul><li><div><vq-todo checked="true"/>x</div></li></ul>',
    '<div style="--vq-blockquote:true"><p>x</p></div>',
    '<div style="--vq-callout:true"><p>x</p></div>',
  ])('a line that moves with its end changes none below it: %s', block => {
    const view = editor(`<p>a</p>${block}<h2>b</h2>`);
    const lineOf = (text: string) => {
      let start = 0;
      view.state.doc.descendants((node, pos) => {
        if (node.text === text) start = pos;
      });
      return start;
    };
    const below = view.state.doc.children.slice(1).map(node => node.toJSON());
    const { html } = copy(view, 1, lineOf('x'), 'cut');
    expect(view.state.doc.toJSON().content).toEqual(below);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, lineOf('b'))));
    // The "c" goes behind "b", so the caret stays before it, at the start of the heading. It also
    // puts a change of another kind right before the paste, and the undo at the end must stop
    // short of it.
    view.dispatch(view.state.tr.insertText('c', lineOf('b') + 1));
    const typed = view.state.doc;
    paste(view, html);
    // `closeHistory` separates the typed "|" from the paste. The first undo thus removes the
    // letter and the second the whole paste, which leads back to the state with "bc".
    view.dispatch(closeHistory(view.state.tr.insertText('|')));
    expect(view.state.doc.toString()).toMatch(/x.*, p\("a"\), h\("\|bc"\)\)$/);
    undo(view.state, view.dispatch);
    undo(view.state, view.dispatch);
    expect(view.state.doc.eq(typed)).toBe(true);
  });

  // A cell selection is given by the positions before its cells: 2 for the first and 7 for the
  // second, as a cell with one letter takes five. Pasted behind "x" at the end of its item, the
  // table parts the list, and neither half may keep an empty item at the break.
  test('copied cells leave no empty item where they part a list', () => {
    const source = editor('<table><tr><td>a</td><td>b</td></tr></table>');
    source.dispatch(source.state.tr.setSelection(CellSelection.create(source.state.doc, 2, 7)));
    const target = editor(list);
    target.dispatch(target.state.tr.setSelection(TextSelection.create(target.state.doc, 4)));
    expect(paste(target, copySelected(source, 'copy').html)).toBe(
      'doc(ul(li(p("x"))), table(tr(td(p("a")), td(p("b")))), ul(li(p("y"))))',
    );
  });

  // Part of a code block is copied: "sail" out of "sail()". In just one row, the empty plain
  // paragraph, does it become code. An empty heading, item, quote, callout, cell or task has a
  // kind that the text takes on, and so has a line with words in it. The caret is at the end of
  // the line, or at its start before " is called".
  test.each([
    ['<p>call </p>', 6, 'p("call sail")'],
    ['<h1>call </h1>', 6, 'h("call sail")'],
    ['<p> is called</p>', 1, 'p("sail is called")'],
    ['<p></p>', 1, 'codeblock("sail")'],
    ['<h1></h1>', 1, 'h("sail")'],
    ['<ul><li><p></p></li></ul>', 3, 'ul(li(p("sail")))'],
    ['<ul><li><p>a</p></li><li><p></p></li></ul>', 8, 'ul(li(p("a")), li(p("sail")))'],
    ['<div style="--vq-blockquote:true"><p></p></div>', 2, 'blockquote(p("sail"))'],
    ['<div style="--vq-callout:true"><p></p></div>', 2, 'callout(p("sail"))'],
    ['<table><tr><td><p></p></td></tr></table>', 4, 'table(tr(td(p("sail"))))'],
    ['<ul><li><p><vq-todo/></p></li></ul>', 3, 'todolist(li(p("sail")))'],
  ])(
    'a name out of code goes into a line of text, and is code on an empty paragraph: %s',
    (markup, at, expected) => {
      const { html, plain } = copy(editor('<div style="--vq-codeblock:true">sail()</div>'), 1, 5);
      expect(plain).toBe('sail');
      const view = editor(markup);
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
      expect(paste(view, html)).toBe(`doc(${expected})`);
    },
  );

  // "sail" begins at 5 in the heading, which ends at 9, and "home" ends at 15. The first copy is a
  // part of one line, the second reaches over a border. In both the item keeps its kind and does
  // not turn into a heading.
  test.each([
    [9, 'doc(ul(li(p("sail"))))'],
    // The lists' own plugin makes an item of each.
    [15, 'doc(ul(li(p("sail"), p("home"))))'],
  ])('words out of a heading leave an empty item one, with and without a line below', (to, expected) => {
    const { html } = copy(editor('<h1>set sail</h1><p>home</p>'), 5, to);
    const view = editor('<ul><li><p></p></li></ul>');
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 3)));
    expect(paste(view, html)).toBe(expected);
  });

  // Copying needs no `dispatch`, since it changes nothing. Other programs fold blanks and line
  // breaks, so the html has hard blanks and `<br>`, while the plain text has the code as it is.
  // Pasted back, the two blanks and the break are those of the code again.
  test('a code block copies as itself, with its text', () => {
    const view = editor('<div style="--vq-codeblock:true">a  b\nc</div>');
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
    const { html, plain } = copyCommand.execCommand!({
      name: 'copy',
      value: {},
      state: view.state,
      view,
    }) as ClipboardPayload;
    expect(plain).toBe('a  b\nc');
    expect(html).toContain('>a&nbsp;&nbsp;b<br>c</div>');
    expect(paste(editor(), html)).toBe('doc(codeblock("a  b\\nc"))');
  });

  // Here the code is one block among others and not the selection itself, so it is written as a
  // part of a larger slice. Its break and indent have to be spelled out there just the same.
  test('code among other lines has its breaks and indents in other programs, too', () => {
    const view = editor('<p>x</p><div style="--vq-codeblock:true">a\n  b</div><p>y</p>');
    view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)));
    expect(copySelected(view, 'copy').html).toContain('>a<br>&nbsp;&nbsp;b</div>');
  });

  test('code stays code, also if its encoded form has the letters of an office program’s styles', () => {
    const view = editor('<div style="--vq-codeblock:true">ab = link(a)\nc</div>');
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
    const { html } = copySelected(view, 'copy');
    // Guards the test itself: the letters "mso" have to occur in the copied html, or else the
    // paste below would no longer try the case where it could be taken for markup of an office
    // program.
    expect(html).toContain('mso');
    expect(paste(editor(), html)).toBe('doc(codeblock("ab = link(a)\\nc"))');
  });

  // 0 stands for the whole document and 2 for a place behind "a" in the code, hence "abc" or "bc".
  // The text selection ends three before the size, at the end of "e". If the paste judged by the
  // first block alone, the heading and the list would be swallowed by the code.
  test.each([0, 2])('a selection that only begins with code keeps all of its blocks: from %i', from => {
    const source = editor('<div style="--vq-codeblock:true">abc</div><h1>d</h1><ul><li>e</li></ul>');
    const { doc, tr } = source.state;
    const selection = from ? TextSelection.create(doc, from, doc.content.size - 3) : new AllSelection(doc);
    source.dispatch(tr.setSelection(selection));
    const { html } = copyCommand.execCommand!({
      name: 'copy',
      value: {},
      state: source.state,
      view: source,
    }) as ClipboardPayload;
    expect(paste(editor(), html)).toBe(`doc(codeblock("${from ? 'bc' : 'abc'}"), h("d"), ul(li(p("e"))))`);
  });

  // The cells are collected in reading order, a, b, c, d, so the numbers 1 and 3 span the right
  // column. The pasted table must have the width of that column, 90, and not the first of the
  // list, 50; and for a smart table the title "B". Both stand in attributes of the table, which a
  // selection of cells does not cut down by itself.
  test.each([
    ['table', ''],
    ['smarttable', `--vq-type:smarttable;--vq-headInfos:[{"text":"A"},{"text":"B"}]`],
  ])('a column of a %s is a table of the same kind elsewhere', (type, style) => {
    const source = editor(
      `<table style='${style}'><colgroup><col style="width:50px"/><col style="width:90px"/></colgroup>` +
        '<tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>',
    );
    const cells: number[] = [];
    source.state.doc.descendants((node, pos) => {
      if (node.type.name === 'td') cells.push(pos);
    });
    const column = CellSelection.create(source.state.doc, cells[1], cells[3]);
    source.dispatch(source.state.tr.setSelection(column));
    const { html } = copyCommand.execCommand!({
      name: 'copy',
      value: {},
      state: source.state,
      view: source,
    }) as ClipboardPayload;
    const target = editor();
    expect(paste(target, html)).toBe(`doc(${type}(tr(td(p("b"))), tr(td(p("d")))), p)`);
    const { cols, headInfos } = target.state.doc.firstChild!.attrs;
    expect(cols).toEqual([{ width: 90 }]);
    if (type === 'smarttable') expect(headInfos).toMatchObject([{ text: 'B' }]);
  });

  // The slice goes straight into the chain of transforms, as a drop would hand it over, with a
  // state in which the row is still selected. `$context` is in the paragraph below, outside the
  // table, so the row has to become a table of its own. Columns without titles are named by their
  // place, "列1" and "列2".
  test.each([
    ['as they are called there', '--vq-headInfos:[{"text":"A"},{"text":"B"}]', ['A', 'B']],
    ['by their numbers where they have no titles', '', ['列1', '列2']],
  ])('a row that is dragged out of a smart table calls its columns %s', (_, style, titles) => {
    const { state } = editor(
      `<table style='--vq-type:smarttable;${style}'><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table><p>below</p>`,
    );
    const cells: number[] = [];
    state.doc.descendants((node, pos) => {
      if (node.type.name === 'td') cells.push(pos);
    });
    const row = CellSelection.create(state.doc, cells[0], cells[1]);
    const { content } = transformPastedSliceChain(row.content(), state.apply(state.tr.setSelection(row)), {
      drop: true,
      vqclipboard: true,
      dragging: { move: true, tableType: 'smarttable', tableDrag: 'row' },
      $context: state.doc.resolve(state.doc.content.size - 1),
    });
    expect(content.firstChild!.attrs.headInfos).toMatchObject(titles.map(text => ({ text })));
  });

  // The last letter is not cut, so a line remains to paste into. The first note has a media
  // element whose hash is registered nowhere: what the editor has cut itself comes back all the
  // same. The second has several blanks in a row, which must not be folded.
  test.each([
    '<p>ab</p><img src="http://a.test/a.png"/><vq-media type="image/png" hash="unknown"/><p>cd</p>',
    '<div style="--vq-callout:true"><p>k1    wide</p></div>',
  ])('what is cut comes back: %s', markup => {
    const view = editor(markup);
    const { doc } = view.state;
    const { html } = copy(view, TextSelection.atStart(doc).from, TextSelection.atEnd(doc).to - 1, 'cut');
    expect(paste(view, html)).toBe(String(doc));
  });

  // Each digit in the markup becomes a picture, together with the blank after it, so that no text
  // stands between two pictures. The one to cut is at 0 if the note begins with it, otherwise at
  // 3, the start of the cell's content. JSON is compared because the pictures differ in an
  // attribute alone: a swap of the two would look the same as a string.
  test.each([
    ['beside another in a cell', '<table><tr><td>1 2</td></tr></table>'],
    ['above a table that begins with one', '1<table><tr><td>2</td></tr></table>'],
  ])('a picture that is cut comes back to its place on a phone: %s', (_, markup) => {
    const { client } = platform;
    // Set back by a hook of the test, which runs whether the test passes or not.
    onTestFinished(() => platform.init(client));
    platform.init('android');
    const view = editor(markup.replace(/(\d) ?/g, '<img src="http://a.test/$1.png"/>'));
    const { doc } = view.state;
    const isFirst = doc.firstChild!.type.name === 'img';
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(doc, isFirst ? 0 : 3)));
    const { html } = copySelected(view, 'cut');
    paste(view, html);
    expect(view.state.doc.toJSON()).toEqual(doc.toJSON());
  });

  // Position 3 is within "code", so "co" stays, and the rest goes with the rule and the table. The
  // caret is then in code, where a paste is asked for with `matchStyle`. The blocks must return
  // even so, and "de" must join "co" in the same block.
  test('what is cut from code on to below it comes back, though code asks for text alone', () => {
    const view = editor('<div style="--vq-codeblock:true">code</div><hr/><table><tr><td>a</td></tr></table>');
    const { doc } = view.state;
    const { html } = copy(view, 3, doc.content.size, 'cut');
    expect(view.state.doc.toString()).toBe('doc(codeblock("co"))');
    expect(paste(view, { value: html, matchStyle: true })).toBe(String(doc));
  });

  // The comment covers "two " and the first three letters of "three", at 5 to 12, while the cut
  // goes from 3 to 14. The first paste moves the comment along with the words; the second inserts
  // the same html without it, so one thread does not get two places. The bold stays both times,
  // which shows that the comment alone is dropped.
  test('commented words that are cut take their comment to where they are pasted first', () => {
    const view = editor('<p>one two <b>three</b></p><p>below</p>');
    const mark = view.state.schema.marks.comment.create({ id: 'a', status: 0 });
    view.dispatch(view.state.tr.addMark(5, 12, mark, { canAddCommentMark: true }));
    const { html } = copy(view, 3, 14, 'cut');
    view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)));
    const commented = 'belowe ", comment("two "), comment(bold("thr")), bold("ee")';
    expect(paste(view, html)).toBe(`doc(p("on"), p("${commented}))`);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 3)));
    expect(paste(view, html)).toBe(`doc(p("one two ", bold("three")), p("${commented}))`);
  });

  // The card is one block at 5. After the cut "two" begins at 6, which is where the card was, and
  // ends at 9. `commented` lists the comment of each card, or `null`, in the order of the note.
  // The second paste puts another card at the top, so the list has to read `null` first: the
  // comment stays with the card that was pasted first.
  test.each([
    ['back where it was', 6],
    ['elsewhere', 9],
  ])('a commented card that is cut takes its comment along once: pasted %s', (_place, pos) => {
    const view = editor(
      '<p>one</p><a href="http://c.test/" style="--vq-type:bookmark;"><var title="title">A page</var>http://c.test/</a><p>two</p>',
    );
    const comment = [{ id: 'a', info: { resolved: false } }];
    view.dispatch(view.state.tr.setNodeAttribute(5, 'comment', comment));
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
    const { html } = copySelected(view, 'cut');
    const commented = () =>
      view.state.doc.children.flatMap(({ type, attrs }) =>
        type.name === 'bookmark' ? [attrs.comment ?? null] : [],
      );
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, pos)));
    paste(view, html);
    expect(commented()).toEqual([comment]);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1)));
    paste(view, html);
    expect(commented()).toEqual([null, comment]);
  });

  // `threadState` is set between the cut and the paste, as if the thread had been deleted in the
  // meantime. The words come back without the mark, which the string would otherwise show as
  // `comment("two")`.
  test('a comment that was deleted since the cut stays deleted', () => {
    const view = editor('<p>one two</p>');
    const mark = view.state.schema.marks.comment.create({ id: 'a', status: 0 });
    view.dispatch(view.state.tr.addMark(5, 8, mark, { canAddCommentMark: true }));
    const { html } = copy(view, 5, 8, 'cut');
    view.setProps({ threadState: () => 'deleted' });
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1)));
    expect(paste(view, html)).toBe('doc(p("twoone "))');
  });

  // Both the html and the plain text are offered, as on a real clipboard. The text joins the code
  // as "codetwo" without a mark around it; the comment is left behind and the words are not.
  test('commented words that are pasted into code leave their comment', () => {
    const view = editor('<p>one two</p><div style="--vq-codeblock:true">code</div>');
    const mark = view.state.schema.marks.comment.create({ id: 'a', status: 0 });
    view.dispatch(view.state.tr.addMark(5, 8, mark, { canAddCommentMark: true }));
    const { html, plain } = copy(view, 5, 8, 'cut');
    view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)));
    const values = [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ];
    expect(paste(view, { values } as PasteRequest)).toBe('doc(p("one "), codeblock("codetwo"))');
  });

  // From 1 to 3 is "ab"; the payload has to be taken before the deletion, or it would be empty.
  test('cutting deletes the selection', () => {
    const view = editor('<p>abc</p>');
    expect(copy(view, 1, 3, 'cut').plain).toBe('ab');
    expect(view.state.doc.toString()).toBe('doc(p("c"))');
  });
});

const copiedCrypt = '<img class="vq-crypt" src="data:image/gif;base64,AA==" data-ciphertext="U2VjcmV0">';
const copiedDate = (text: string) =>
  `<span style="--vq-timestamp:1700000016148;--vq-type:date;">${text}</span>`;
const copiedBox = '<span style="-vq-todo: true;">[x]</span>';

// The first `div` with `-vq-clipboard` marks the whole clipboard as the other editor's, though it
// is an element of its own beside the rest. In the last row the words of a date chip are read: in
// "2023-11-14 b" the date becomes a node and " b" stays text, whereas "c" holds no date and is
// just text.
test.each([
  ['encrypted text', `<ol><li><div>b${copiedCrypt}c</div></li></ol>`, 'ol(li(p("b", crypt, "c")))'],
  [
    'a table in an item',
    `<ol><li><div>b</div><table><tr><td><span style="font-weight: bold; color: #ff0000">c</span>${copiedBox}${copiedCrypt}</td></tr></table></li></ol>`,
    'ol(li(p("b"))), table(tr(td(p(forecolor(fontweight("c")), todo, crypt)))), p',
  ],
  [
    'looks by attributes, around lines, and of a link',
    '<center><div bgcolor="#ff0000">b</div></center><a href="https://a.test/" style="text-decoration: line-through; background-color: rgba(1, 2, 3, 0.5)">c</a>',
    'p("b"), p(link(highlight(strikethrough("c"))))',
  ],
  [
    'the colour behind a table, which highlights no words',
    '<table bgcolor="#eeeeff"><tr><td>b</td></tr></table>',
    'table(tr(td(p("b")))), p',
  ],
  ['a blank at the end of a line', '<div>b </div>', 'p("b ")'],
  ['without what is hidden', '<center style="display:none !important;">{}</center><div>b</div>', 'p("b")'],
  [
    'words beside a date, and over one',
    `<div>${copiedDate('2023-11-14 b')}</div><div>${copiedDate('c')}</div>`,
    'p(date, " b"), p("c")',
  ],
])('what the other editor has copied comes whole: %s', (_, html, expected) => {
  expect(paste(editor(), `<div style="-vq-clipboard: true;">a</div>${html}`)).toBe(
    `doc(p("a"), ${expected})`,
  );
});

// Both the title and the break are hidden by `display:none`, as parts of a foreign page are that
// must stay outside. Here they mean something: the title is what the card shows, and the break
// divides sections. The saved markup is searched for both, in their order.
test('a card that the other editor has copied keeps its title, and the note its hidden breaks', () => {
  const view = editor();
  const title = '<var title="title" style="display:none;">Title</var>';
  const card = `<a href="https://a.test/" style="--vq-type: bookmark;">${title}https://a.test/</a>`;
  const hiddenBreak = '<hr style="display:none;-corvanta-vqcp-section-break:true;">';
  paste(view, `<div style="-vq-clipboard: true;">a</div>${card}${hiddenBreak}<div>b</div>`);
  expect(getVQML(view.state.doc, schema)).toMatch(/>Title<\/var>.*section-break/);
});

// The lock is opened by setting its attributes, as no secret is at hand to do it. The copy from 3
// to 6 takes a blank, the lock and a blank, and other programs get the open words in both forms.
// On pasting, `lockAgain` puts a closed lock with the ciphertext and the hint in place of those
// words.
test('a lock that was open when it was cut is locked where it is pasted', () => {
  const view = editor('<p>ab <vq-crypt hint="h">U2Vj</vq-crypt> cd</p>');
  view.state.doc.descendants((node, pos) => {
    if (node.type.name !== 'crypt') return;
    const attrs = { ...node.attrs, revealed: true, plaintext: 'SECRET\nwords' };
    view.dispatch(view.state.tr.setNodeMarkup(pos, null, attrs));
  });
  const { html, plain } = copy(view, 3, 6, 'cut');
  expect(parseInert(html).textContent).toContain('SECRET');
  expect(plain).toBe(' SECRET\nwords ');
  view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)));
  paste(view, html as PasteRequest);
  expect(getVQML(view.state.doc, schema)).toMatch(/>abcd <vq-crypt hint="h">U2Vj<\/vq-crypt> <\/p>/);
});

// Two reasons for `lockAgain` to leave a quote as text. In the first row it has ciphertext and
// digest, but nothing says that the editor wrote the clipboard, so the digest may be older than
// the words. In the second the editor's mark is there, but the ciphertext is empty, which the
// selector excludes. Locking either would lose "new words".
test.each([
  ['as a browser copies it', '', 'new words'],
  ['without its ciphertext', 'style="-vq-clipboard: true;"', 'new words'],
])('an open lock of the older editor keeps its words %s', (_, style, words) => {
  const view = editor('<div>ab</div>');
  const cipher = style ? '' : 'U2Vj';
  const lock = `<blockquote class="vq-crypt" data-ciphertext="${cipher}" data-hash="a1"><div>${words}</div></blockquote>`;
  paste(view, `<div ${style}>${lock}</div>`);
  expect(view.state.doc.textContent).toContain(words);
});

/**
 * The class comes first, because the rows below put another class in front by replacing the first
 * "vq" in this string.
 */
const pdf = 'class="vq-media vq-media-file vq-media-pdf" data-hash="aa11" data-type="application/pdf"';

// The same file is shown as an `object`, an `embed` or a drawn tile. `embedFiles` turns the first
// and the last into an `embed`, without their contents and sizes. The height of 800px or the 320
// by 60 of a tile must not become that of the file, hence `null` for both. The `<br>` behind it
// must leave no empty line, either.
test.each([
  ['Windows', `<object ${pdf} style="height: 800px;"><param name="filename" value=""></object><br>`],
  ['macOS', `<embed ${pdf} type="corvanta/x-pdf" id="vq-media:application/pdf:aa11"><br>`],
  ['Android', `<img ${pdf.replace('vq', 'vq-media-rendered vq')} src="data:," width="320" height="60">`],
])('a PDF alone in its line comes out of the older editor on %s', (_, shown) => {
  const view = editor();
  const value = `<div style="-vq-clipboard: true;">a</div><div>${shown}</div><div>b</div>`;
  paste(view, { value, resources: [{ hash: 'aa11', mime: 'application/pdf' }] });
  expect(view.state.doc.toString()).toBe('doc(p("a"), file, p("b"))');
  expect(view.state.doc.child(1).attrs).toMatchObject({ hash: 'aa11', width: null, height: null });
});

// The tile stands in the very `div` that carries the editor's mark. That wrapper must not count as
// a line, which would leave an empty paragraph above the file.
test('a tile that the older editor copies alone gets no line above it', () => {
  const tile = `<img ${pdf.replace('vq', 'vq-media-rendered vq')} src="data:,">`;
  const value = `<div style="-vq-clipboard: true;">${tile}</div>`;
  expect(paste(editor(), { value, resources: [{ hash: 'aa11' }] })).toBe('doc(file, p)');
});

// The float makes this markup count as having a layout, so it first comes in as one
// `foreigncontent` block and is then turned into paragraphs. As those are two steps in the
// history, a single undo shows the first again. The caret has to be in the last paragraph after
// the second step.
test('foreign markup becomes ordinary blocks in a step of its own', () => {
  const view = editor();
  paste(view, '<div><p style="float:left">a</p><p>b</p></div>');
  expect(view.state.doc.toString()).toBe('doc(p("a"), p("b"))');
  expect(view.state.selection.$from.parent.textContent).toBe('b');
  undo(view.state, view.dispatch);
  expect(view.state.doc.toString()).toBe('doc(foreigncontent)');
});

// The floating part would ask for the layout block, yet the bold text and the list must come out
// as such. What stands below it varies, since code, headings, quotes and tables are handled on
// other ways than plain lines.
test.each([
  ['code', '<pre>c</pre>', 'codeblock("c")'],
  ['a heading', '<h2>c</h2>', 'h("c")'],
  ['a quote', '<blockquote><p>c</p></blockquote>', 'blockquote(p("c"))'],
  ['a table', '<table><tr><td>c</td></tr></table>', 'table(tr(td(p("c")))), p'],
])('what a page sets beside other things keeps its formats and lists above %s', (_, below, expected) => {
  const aside = '<div><p style="float: left"><b>a</b></p><ul><li>b</li></ul></div>';
  expect(paste(editor(), aside + below)).toBe(`doc(p(bold("a")), ul(li(p("b"))), ${expected})`);
});

describe('in a line that takes no blocks', () => {
  // Built from the shared schema, for the line is inserted into a view's document. A quote with a
  // letter and a paragraph with nothing but a box are both lines in which a pasted block finds no
  // place.
  const quote = schema.node('blockquote', null, schema.node('p', null, schema.text('x')));
  const task = schema.node('p', null, schema.node('todo'));

  /** What has come below the line, at whose end it was pasted. */
  function pasteAt(line: typeof task, view: EditorView, markup: string) {
    // The plugin for tasks is added to those that the view has; `reconfigure` keeps the document
    // and replaces the list of plugins, so the existing ones have to be passed again.
    const plugins = [...view.state.plugins, todoPlugin()];
    view.updateState(view.state.reconfigure({ plugins }));
    const { tr, doc } = view.state;
    // `insert` changes the transaction itself, so `tr.doc` already has the line when the selection
    // is made, while `doc` is still the document before it.
    tr.insert(doc.content.size, line);
    view.dispatch(tr.setSelection(TextSelection.atEnd(tr.doc)));
    paste(view, markup);
    // The old size is where the line begins, and its own size leads past it, so the slice is what
    // came below. With the quote that is 5 further on, with the task 3. This holds as long as the
    // paste leaves the line itself unchanged.
    return view.state.doc.slice(doc.content.size + line.nodeSize).content;
  }

  // Here the card cannot go in at the caret and takes another way, below the line. The comment has
  // to survive that way as it does where a card is pasted between paragraphs.
  test.each([
    ['quote', quote],
    ['task', task],
  ])('a card that is cut keeps its comment: %s', (_name, line) => {
    const view = editor(
      '<p>one</p><a href="http://c.test/" style="--vq-type:bookmark;">http://c.test/</a><p>two</p>',
    );
    const comment = [{ id: 'a', info: { resolved: false } }];
    view.dispatch(view.state.tr.setNodeAttribute(5, 'comment', comment));
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 5)));
    const { html } = copySelected(view, 'cut');
    expect(pasteAt(line, view, html).firstChild?.attrs.comment).toEqual(comment);
  });

  test('foreign markup becomes ordinary blocks behind the box of a task', () => {
    const pasted = pasteAt(task, editor('<p>one</p>'), '<div><p style="float:left">a</p><p>b</p></div>');
    // A fragment prints its nodes between angle brackets, so this says that two paragraphs came
    // below the task and that no `foreigncontent` is left.
    expect(String(pasted)).toBe('<p("a"), p("b")>');
  });
});
