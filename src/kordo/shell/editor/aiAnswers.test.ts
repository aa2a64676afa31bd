/*
 * Checks how answers in Markdown become blocks of a note. Whole answers are parsed and turned into
 * nodes or put in place of a selection, while growing ones are handed to `AIHelper` as ever longer
 * beginnings of the same text. For those, `room.remember()` comes before the first piece, with the
 * caret still where the answer belongs. In the notes and shapes, `|` marks the caret or the ends
 * of the selection. The last test mixes two growing answers with random typing and tells them from
 * the writer's text by small and capital letters.
 */
import fc from 'fast-check';
import { history } from 'prosemirror-history';
import { Selection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { aiFeature } from '../../ai/aiFeature';
import { aiResultToNodes } from '../../ai/answer/aiResultToSlice';
import { parseAIMarkdownResult } from '../../ai/answer/parseAIMarkdownResult';
import { editorConfig } from '../../base/config/editorConfig';
import { block, openNote, p, shape } from '../../base/testing/noteView';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { ClipboardParser } from '../../clipboard/ClipboardParser';
import { clipboardFeature } from '../../clipboard/clipboardFeature';
import { codeBlockFeature } from '../../code/codeBlockFeature';

const answer = `a
b

# title

| x | y |
|:-:|---|
| 1 | 2 |

- [x] done
- [ ] open

1. one
   - in

> said

---

\`\`\`Python
x = 1
\`\`\`

![](p.png)`;

test('every kind of block becomes content of the note that knows its request, and saves without it', async () => {
  editorConfig.init({ rte: {}, env: { client: 'mac' } } as any);
  const view = openNote([clipboardFeature, codeBlockFeature], [p('')]);
  const { schema } = view.state;
  view.setProps({ clipboardParser: ClipboardParser.fromSchema(schema) });
  const nodes = aiResultToNodes(parseAIMarkdownResult(answer, { requestId: 'request-one' }), view);
  // The note is one empty paragraph, which takes up positions 0 to 2, so the nodes replace all of
  // it.
  view.dispatch(view.state.tr.replaceWith(0, 2, nodes));
  expect(shape(view, 'level', 'checked').replace('|', '')).toBe(
    'p(a) p(b) h level=1(title) table(tr(th(p(x)) th(p(y))) tr(td(p(1)) td(p(2)))) ' +
      'todolist(li checked=true(p(done)) li(p(open))) ol(li(p(one)) ul(li(p(in)))) blockquote(p(said)) hr ' +
      'codeblock(x = 1) img',
  );
  expect(new Set(nodes.map(({ attrs }) => attrs.aiRequestId))).toEqual(new Set(['request-one']));
  // Each top-level block has a block id of its own, while the request id is the same for all.
  expect(new Set(nodes.map(({ attrs }) => attrs.aiBlockId)).size).toBe(nodes.length);
  expect(getVQML(view.state.doc, schema)).not.toMatch(/request-one|ai(block|request)id/i);
});

// The inner text stands three spaces in, as part of item one, and lines after its first bring
// their own spaces. The list is expected to break in two around it.
test.each([
  ['a table', '| a | b |\n   |---|---|\n   | c | d |', 'table(tr(th(p(a)) th(p(b))) tr(td(p(c)) td(p(d))))'],
  ['a picture', '![](http://a.test/b.png)', 'img'],
  ['a quote', '> a', 'blockquote(p(a))'],
])('a list with %s in it grows as text that one can write in', (_, inner, expected) => {
  const view = openNote([clipboardFeature, aiFeature], [p('|')], [history()]);
  view.setProps({ clipboardParser: ClipboardParser.fromSchema(view.state.schema) });
  const text = `1. one\n\n   ${inner}\n\n2. two\n3. three`;
  view.AIHelper!.room.remember();
  for (let end = 1; end <= text.length; end++)
    view.AIHelper!.appendAIBlockToView({
      safeMessageText: text.slice(0, end),
      requestInfo: { requestId: 'r' },
    } as never);
  expect(shape(view)).toBe(`ol(li(p(one))) ${expected} ol(li(p(two)) li(p(three|)))`);
});

test.each([
  ['tasks', '- [ ] one', 'todolist(li(p(one)))'],
  ['numbered items', '1. one', 'ol(li(p(one)))'],
])('%s grow where they were asked for, wherever one writes meanwhile', (_, text, expected) => {
  const view = openNote([clipboardFeature, aiFeature], [p('above'), p('|'), p('')], [history()]);
  view.setProps({ clipboardParser: ClipboardParser.fromSchema(view.state.schema) });
  view.AIHelper!.room.remember();
  for (let end = 1; end <= text.length; end++) {
    view.AIHelper!.appendAIBlockToView({
      safeMessageText: text.slice(0, end),
      requestInfo: { requestId: 'r' },
    } as never);
    // Moves the caret into the last, empty paragraph after each piece. An answer that followed the
    // caret would end up there.
    view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  }
  expect(shape(view)).toBe(`p(above) ${expected} p(|)`);
});

test('a mail stays as it was written, with the signs before what it quotes', () => {
  const view = openNote([clipboardFeature, aiFeature], [p('|> Coming?'), p('Yes, I am'), p('> When?|')]);
  view.setProps({ clipboardParser: ClipboardParser.fromSchema(view.state.schema) });
  // In Markdown the second line would belong to the quote above it, as no empty line parts them.
  // Here all three have to stay paragraphs, with `>` as plain text.
  view.AIHelper!.replace(parseAIMarkdownResult('> 来吗？\n来\n> 几点？', { requestId: 'r' }));
  expect(shape(view)).toBe('p(|> 来吗？) p(来) p(> 几点？|)');
});

/** The writer's letters are capitals, those of answers small. */
const own = (text: string) => text.replace(/[^A-Z]/g, '');
const answered = (text: string) => text.replace(/[^a-z]/g, '');

const answers = [
  'one two\n\n- three\n- four\n\nfive',
  '# six\n\nseven **eight** nine\n\n1. ten\n2. eleven\n\n> twelve',
];

/**
 * From 0 to 1, both included, in steps of a thousandth.
 */
const part = fc.nat(1000).map(part => part / 1000);
/**
 * For `first` and `second`, `at` is how much of the answer has come; for the others it is a place
 * in the note.
 */
const step = fc.record({
  what: fc.constantFrom('first', 'first', 'second', 'second', 'letter', 'enter', 'caret'),
  at: part,
});

test('two answers that grow while one writes in and beside them come whole, and leave each other and all that is written', () => {
  fc.assert(
    fc.property(fc.array(step, { maxLength: 20, size: 'max' }), steps => {
      const blocks = [p('ONE|'), p('TWO'), block('ul', block('li', p('SIX'))), p('')];
      const view = openNote([clipboardFeature, codeBlockFeature, aiFeature], blocks, [history()]);
      view.setProps({ clipboardParser: ClipboardParser.fromSchema(view.state.schema) });
      const writer = view.AIHelper!;
      const text = () => view.state.doc.textContent;
      const near = (at: number) => {
        const $pos = view.state.doc.resolve(Math.floor(at * view.state.doc.content.size));
        // At the very end of the note no text follows, so the search turns back.
        return (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true))!;
      };
      const shown = [0, 0];
      const grow = (which: number, length: number) => {
        // The next one is asked for once the last has been written.
        if (which) grow(0, answers[0].length);
        else if (shown[1]) return;
        if (!shown[which]) writer.room.remember();
        // A length drawn later may be smaller, but an answer never gets shorter: 10 and then 4
        // stay at 10.
        shown[which] = Math.max(shown[which], length);
        const before = own(text());
        writer.appendAIBlockToView({
          safeMessageText: answers[which].slice(0, shown[which]),
          requestInfo: { requestId: `request${which}` },
        } as never);
        expect(own(text())).toBe(before);
      };
      for (const { what, at } of steps) {
        const before = answered(text());
        if (what === 'first') grow(0, 1 + Math.floor(at * answers[0].length));
        else if (what === 'second') grow(1, 1 + Math.floor(at * answers[1].length));
        else {
          if (what === 'caret') view.dispatch(view.state.tr.setSelection(near(at)));
          else if (what === 'letter') view.dispatch(view.state.tr.insertText('X', near(at).from));
          else view.dispatch(view.state.tr.split(near(at).from));
          expect(answered(text())).toBe(before);
        }
        view.state.doc.check();
      }
      // Completes the first answer too, through `grow` itself, so both are whole even when no step
      // asked for them.
      grow(1, answers[1].length);
      // Sorted, because the second answer goes where the caret was, which may be before or inside
      // the first. Lost or doubled letters show here, a changed order doesn't.
      const letters = (text: string) => [...answered(text)].sort().join('');
      expect(letters(text())).toBe(letters(answers.join('')));
    }),
    { numRuns: 75 },
  );
});
