import { expect, test } from 'vitest';
import { aiResultToNodes } from '../../ai/answer/aiResultToSlice';
import { parseAIMarkdownResult } from '../../ai/answer/parseAIMarkdownResult';
import { editorConfig } from '../../base/config/editorConfig';
import { openNote, p, shape } from '../../base/testing/noteView';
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
  view.dispatch(view.state.tr.replaceWith(0, 2, nodes));
  expect(shape(view, 'level', 'checked').replace('|', '')).toBe(
    'p(a) p(b) h level=1(title) table(tr(th(p(x)) th(p(y))) tr(td(p(1)) td(p(2)))) ' +
      'todolist(li checked=true(p(done)) li(p(open))) ol(li(p(one)) ul(li(p(in)))) blockquote(p(said)) hr ' +
      'codeblock(x = 1) img',
  );
  expect(new Set(nodes.map(({ attrs }) => attrs.aiRequestId))).toEqual(new Set(['request-one']));
  expect(new Set(nodes.map(({ attrs }) => attrs.aiBlockId)).size).toBe(nodes.length);
  expect(getVQML(view.state.doc, schema)).not.toMatch(/request-one|ai(block|request)id/i);
});
