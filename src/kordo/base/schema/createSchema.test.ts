import { Transform } from 'prosemirror-transform';
import { describe, expect, it } from 'vitest';
import { createSchema, validateSpecs } from './createSchema';
import type { KordoNodeType } from './specTypes';

const schema = createSchema();
describe('createSchema', () => {
  it('gives each new block an identifier, and leaves the attributes it was given alone', () => {
    const attrs = {};
    const [a, b] = [schema.nodes.li.create(attrs), schema.nodes.li.create(attrs)];
    expect(a.attrs.blockId).toMatch(/^[\w-]{11}$/);
    expect(b.attrs.blockId).not.toBe(a.attrs.blockId);
    expect(attrs).toEqual({});
    expect(schema.nodes.li.create({ blockId: 'known' }).attrs.blockId).toBe('known');
  });

  it('knows what truly belongs into a cell', () => {
    const { strictContentMatch } = schema.nodes.td as KordoNodeType;
    const fits = (name: string) => strictContentMatch.findWrapping(schema.nodes[name]);
    expect(fits('p')).toEqual([]);
    expect(fits('li')).toHaveLength(1);
    for (const name of ['h', 'blockquote', 'hr', 'codeblock', 'table', 'foreigncontent'])
      expect(fits(name), name).toBeNull();
  });

  it('refuses a spec that lacks one of the forms', () => {
    const dom = () => ['b', 0] as const;
    const spec = { toDOM: dom, toVQML: dom, toClipboard: dom, parseClipboard: [] };
    expect(() => validateSpecs({}, { half: spec })).toThrow('Schema validation failed');
    expect(() => validateSpecs({}, { whole: { ...spec, parseVQML: [] } })).not.toThrow();
  });

  it('sets comment anchors only for the one who says so', () => {
    const doc = schema.node('doc', null, [schema.node('p', null, [schema.text('text')])]);
    const anchor = schema.mark('comment', { id: 'a' });
    expect(new Transform(doc).addMark(1, 3, anchor).docChanged).toBe(false);
    expect(new Transform(doc).addMark(1, 3, anchor, { canAddCommentMark: true }).docChanged).toBe(true);
  });
});
