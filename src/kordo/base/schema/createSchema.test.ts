/*
 * Checks what `createSchema` adds to a plain ProseMirror schema: block identifiers, strict content
 * matches, validated specs and the guard on comment marks. The tests share one schema, built when
 * the module loads. The last one also mounts a real view, so it needs a DOM.
 */
import { DOMParser } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import { EditorView } from 'prosemirror-view';
import { describe, expect, it } from 'vitest';
import { virtualCursorPlugin, withVirtualSelection } from '../../note/selection/virtualCursorPlugin';
import { darkModePlugin } from '../../note/view/darkModePlugin';
import { pluginKeys } from '../editor/pluginKeys';
import { createSchema, validateSpecs } from './createSchema';
import type { KordoNodeType } from './specTypes';

const schema = createSchema();
describe('createSchema', () => {
  it('gives each new block an identifier, and leaves the attributes it was given alone', () => {
    const attrs = {};
    // Both calls get the same object, so an identifier written into it would show up in `attrs`
    // below.
    const [a, b] = [schema.nodes.li.create(attrs), schema.nodes.li.create(attrs)];
    expect(a.attrs.blockId).toMatch(/^[\w-]{11}$/);
    expect(b.attrs.blockId).not.toBe(a.attrs.blockId);
    expect(attrs).toEqual({});
    expect(schema.nodes.li.create({ blockId: 'known' }).attrs.blockId).toBe('known');
  });

  it('knows what truly belongs into a cell', () => {
    const { strictContentMatch } = schema.nodes.td as KordoNodeType;
    // `findWrapping` gives an empty list when the node fits directly, the wrappers it needs
    // otherwise, and null when no wrapping helps.
    const fits = (name: string) => strictContentMatch.findWrapping(schema.nodes[name]);
    expect(fits('p')).toEqual([]);
    expect(fits('li')).toHaveLength(1);
    for (const name of ['h', 'blockquote', 'hr', 'codeblock', 'table', 'foreigncontent'])
      expect(fits(name), name).toBeNull();
  });

  it('refuses a spec that lacks one of the forms', () => {
    const dom = () => ['b', 0] as const;
    const spec = { toDOM: dom, toVQML: dom, toClipboard: dom, parseClipboard: [] };
    // `half` has `parseClipboard` but no `parseVQML`. An empty list counts as present, so `whole`
    // passes without any rule.
    expect(() => validateSpecs({}, { half: spec })).toThrow('Schema validation failed');
    expect(() => validateSpecs({}, { whole: { ...spec, parseVQML: [] } })).not.toThrow();
  });

  it('sets comment anchors only for the one who says so', () => {
    const doc = schema.node('doc', null, [schema.node('p', null, [schema.text('text')])]);
    const anchor = schema.mark('comment', { id: 'a' });
    // Positions 1 to 3 cover "te". Without the option `addMark` returns the transform with no step
    // added.
    expect(new Transform(doc).addMark(1, 3, anchor).docChanged).toBe(false);
    expect(new Transform(doc).addMark(1, 3, anchor, { canAddCommentMark: true }).docChanged).toBe(true);
  });

  it('reads no format from what is painted over a text, as it does while one composes there', () => {
    const bold = schema.mark('bold');
    const line = schema.node('p', null, [
      schema.text('a'),
      schema.text('b', [bold]),
      schema.text('c', [schema.mark('forecolor', { color: '#D9363E' }), bold]),
    ]);
    const doc = schema.node('doc', null, [line]);
    const view = new EditorView(document.createElement('div'), {
      state: EditorState.create({ doc, plugins: [virtualCursorPlugin(), darkModePlugin()] }),
    });
    const { tr } = view.state;
    // Selects all of "abc", so the painted selection crosses every change of marks.
    tr.setSelection(TextSelection.create(doc, 1, 4)).setMeta(pluginKeys.darkmode, { enabled: true });
    view.dispatch(withVirtualSelection(tr));
    // Makes sure that something is painted at all; otherwise the comparison below would prove
    // nothing.
    expect(view.dom.querySelectorAll('[style*=background], .shaded').length).toBeGreaterThan(1);
    const read = DOMParser.fromSchema(schema).parse(view.dom);
    // Lists each text piece with the names of its marks, so an added mark or a split text shows.
    // Attribute values such as the colour aren't compared.
    const marks = (node: typeof doc) =>
      node.firstChild!.children.map(text => [text.text, text.marks.map(({ type }) => type.name)]);
    expect(marks(read)).toEqual(marks(doc));
    view.destroy();
  });
});
