/*
 * Checks that trees survive being written as markup and read back, and that odd input is either
 * repaired or refused. One sample tree goes through two written forms and the image counts;
 * markups written by hand cover the special cases of reading. The last test generates trees with
 * wrong types and clashing ids, and compares what `checkTree` makes of them with a plain walk over
 * the input. Several tests share the sample, so none may change it.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { checkTree } from './checkTree';
import { getHashMap, getHashProperty, getResourcesList } from './treeImages';
import type { MindMapNode, MindMapRoot } from './treeRecord';
import { generateBlockVqml, generateVqmlWithData, readTreeOfNote, retrieveDataFromVqml } from './treeStorage';
import { walkTree } from './walkTree';

/**
 * "%41" would come back as "A" if the text were decoded as a URI component once too often. The
 * hash "h" stands on a shown node and on a folded one.
 */
const tree: MindMapRoot = {
  id: '1',
  name: 'a < b && "c" > 100% 茶\u00a0x',
  children: [
    { id: 'a', name: '%41', relatedImage: { hash: 'h', url: 'file:///u', baseUrl: 'b', width: 3 } },
    { id: 'b', _children: [{ id: 'c', relatedImage: { hash: 'h' } }] },
  ],
};

test('a stored tree reads back, without the addresses of its images', () => {
  const stored = generateVqmlWithData(tree, 'data:image/svg+xml,<svg a="1&2">é');
  expect(stored).toMatch(/^<!DOCTYPE vq-note SYSTEM "[^"]+vqml2.dtd"><vq-note><img src="/);
  const { data, base64Img } = retrieveDataFromVqml(stored);
  expect(base64Img).toBe('data:image/svg+xml,<svg a="1&2">é');
  const expected = structuredClone(tree);
  // Both addresses go and the width stays.
  expected.children![0].relatedImage = { hash: 'h', width: 3 };
  expect(data).toEqual(expected);
  // The writer strips a copy, so the caller's images can still be shown.
  expect(tree.children![0].relatedImage!.url).toBe('file:///u');
});

test('the block form reads back as it is', () => {
  // This form keeps the addresses, hence the comparison with the whole sample. It holds no bare
  // "<", which is how the reader knows to decode it.
  expect(retrieveDataFromVqml(generateBlockVqml(tree)).data).toEqual(tree);
});

test.each([
  ['no tree', '<vq-note><p>x</p></vq-note>', {}],
  ['an empty tree', '<center></center>', {}],
  [
    'single quotes and an outline before the tree',
    `<vq-note><div><ul><li>x</li></ul></div><center style='display:none;'>{"id":"1"}</center></vq-note>`,
    { id: '1' },
  ],
  [
    'line breaks inside a text',
    '<center style="x">{"id":"1","name":"two\n\nwords"}</center>',
    { id: '1', name: 'two words' },
  ],
  [
    'a link and a remark that are bare texts',
    '<center>{"id":"1","relatedUrl":"https://a.example","remark":"a &lt; b"}</center>',
    {
      id: '1',
      relatedUrl: { type: 'link', url: 'https://a.example' },
      remark: { htmlContent: '<p>a &lt; b</p>' },
    },
  ],
])('reads %s', (_, markup, data) => {
  expect(retrieveDataFromVqml(markup).data).toEqual(data);
});

test('a tree that cannot be read is an error, never an empty tree', () => {
  // No mending closes the cut-off record, so the first error comes out behind the prefix.
  expect(() => retrieveDataFromVqml('<center style="display:none;">{"id":"1",</center>')).toThrow(
    '[RETRIEVE DATA FROM VQML FAILED]: ',
  );
});

test.each([
  ['words', '<vq-note><div>words</div></vq-note>'],
  ['a picture', '<vq-note><div><vq-media hash="h" /></div></vq-note>'],
  ['words beside an empty tree', '<vq-note><center>{}</center><p>words</p></vq-note>'],
])('a note of %s is no empty map, which a save would put in its place', (_, markup) => {
  // The picture has no text at all: its element alone, not being one of the plain ones, makes the
  // note count as filled.
  expect(() => readTreeOfNote(markup)).toThrow('the note holds no tree');
});

test('images count once for each node that shows them', () => {
  expect(getHashProperty(tree)).toEqual(['h', 'h']);
  expect(getHashMap(tree)).toEqual({ h: 2 });
  expect(getResourcesList(tree)).toEqual([{ hash: 'h' }]);
});

/** As other clients and pasted texts have them. */
interface OddNode {
  name?: unknown;
  html?: unknown;
  children?: unknown;
  _children?: unknown;
}

test('a tree from outside keeps every node and text, and each gets an id of its own', () => {
  // 7 and "7" clash once ids are texts, and "" and null call for a made-up id. `oneof` favours its
  // first choice as depth grows, so the one without nodes must stay first to end the recursion.
  const { node: anyNode } = fc.letrec<{ node: OddNode; nodes: unknown }>(tie => ({
    node: fc.record(
      {
        id: fc.constantFrom('1', 'x', 'y', 7, '7', '', null),
        name: fc.constantFrom('a', 'b', 2024, null, ''),
        html: fc.constantFrom('<p>a</p>', 3, null),
        parent: fc.constantFrom('x', 'gone', 7),
        icons: fc.constantFrom('star', ['star'], null, ''),
        due: fc.constant(7),
        children: tie('nodes'),
        _children: tie('nodes'),
      },
      { requiredKeys: [] },
    ),
    nodes: fc.oneof(
      { depthSize: 'small', withCrossShrink: true },
      fc.constantFrom(null, '', false),
      fc.array(tie('node'), { maxLength: 3 }),
      tie('node'),
    ),
  }));
  // As in `checkTree`, a bare node counts as a list of one, and empty values drop out.
  const below = (nodes: unknown) => [nodes].flat().filter(Boolean) as OddNode[];
  // Shown children come before folded ones, as in `walkTree`, because the texts are compared by
  // position.
  const all = (node: OddNode): OddNode[] => [
    node,
    ...[...below(node.children), ...below(node._children)].flatMap(all),
  ];
  fc.assert(
    fc.property(anyNode, given => {
      const before = structuredClone(given);
      const nodes = [...walkTree(checkTree(given))];
      expect(given).toEqual(before);
      // Made-up ids come from a base and a counter, not from chance, so a second reading gives the
      // same ones.
      expect([...walkTree(checkTree(given))], 'read again').toEqual(nodes);
      // A missing field stays missing, null becomes an empty text and 2024 becomes "2024".
      const shown = (value: unknown) => (value === undefined ? undefined : String(value ?? ''));
      expect(nodes.map(({ name, html }) => [name, html])).toEqual(
        all(given).map(({ name, html }) => [shown(name), shown(html)]),
      );
      expect(new Set(nodes.map(({ id }) => id)).size).toBe(nodes.length);
      const check = (node: MindMapNode, parent?: MindMapNode) => {
        expect(node.id).toMatch(/./);
        if (parent && 'parent' in node) expect(node.parent).toBe(parent.id);
        // A bare "star" is put in a list, and an empty text becomes null.
        expect([['star'], null, undefined]).toContainEqual(node.icons);
        for (const child of [...(node.children ?? []), ...(node._children ?? [])]) check(child, node);
      };
      check(nodes[0]);
    }),
    { numRuns: 300 },
  );
});
