/*
 * Tests the counting on a small schema of its own, first in one go and then in slices. The schema
 * uses the node names "p" and "codeblock", because the counting tells nodes apart by name.
 */
import { Schema } from 'prosemirror-model';
import { describe, expect, it } from 'vitest';
import { cancelled, countText, lazyCountText } from './textCounts';

const schema = new Schema({
  nodes: {
    doc: { content: 'block*' },
    p: { group: 'block', content: 'text*' },
    codeblock: { group: 'block', content: 'text*', attrs: { meta: { default: null } } },
    smarttable: { group: 'block', attrs: { headInfos: { default: [] } } },
    text: {},
  },
  marks: { fontname: { attrs: { fontname: {} } }, bold: {} },
});
/**
 * Every second text is bold, so neighbours stay separate text nodes.
 */
const p = (...texts: string[]) =>
  schema.node(
    'p',
    null,
    texts.map((text, i) => schema.text(text, i % 2 ? [schema.mark('bold')] : [])),
  );

describe('counting', () => {
  // The apostrophe belongs to a word and the hyphen doesn't: don't, e, mail. Combining marks and
  // the joiner must not split a word, and the heart is none. Invisible characters neither count
  // nor end a word.
  it.each([
    ['Hello, world', { words: 2, charsWithSpaces: 12, charsWithoutSpaces: 11, paragraphs: 1, lines: 1 }],
    ['你好ab', { words: 3, charsWithSpaces: 4 }],
    ["don't e-mail", { words: 3 }],
    ['Tiếng Vie\u0323\u0302t, नमस्ते мир ❤️ می\u200cخواهم', { words: 5 }],
    ['a\u200b\ufeffb', { words: 1, charsWithSpaces: 2 }],
  ])('counts %j', (text, expected) =>
    expect(countText(schema.node('doc', null, [p(text)]))).toMatchObject(expected),
  );

  it("counts a code block's title with its code", () => {
    // "main" has 4 characters and "x = 1" has 5, which makes 9; the title adds no line.
    const code = schema.node('codeblock', { meta: { title: 'main' } }, [schema.text('x = 1')]);
    expect(countText(schema.node('doc', null, [code]))).toMatchObject({
      words: 3,
      charsWithSpaces: 9,
      lines: 1,
    });
  });

  it('counts a long note in slices, and gives way to a newer count', async () => {
    const note = schema.node(
      'doc',
      null,
      Array.from({ length: 1000 }, (_, i) => p(`block ${i}`, ' bold')),
    );
    // Neither has run a slice when the second is called, so the first gives up at its first turn.
    const first = lazyCountText(note);
    const second = lazyCountText(note);
    await expect(first).rejects.toBe(cancelled);
    expect(await second).toEqual(countText(note));
  });
});
