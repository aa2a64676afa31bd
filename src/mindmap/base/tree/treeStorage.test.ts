import { expect, test } from 'vitest';
import { getHashMap, getHashProperty, getResourcesList } from './treeImages';
import type { MindMapRoot } from './treeRecord';
import { generateBlockVqml, generateVqmlWithData, readTreeOfNote, retrieveDataFromVqml } from './treeStorage';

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
  expected.children![0].relatedImage = { hash: 'h', width: 3 };
  expect(data).toEqual(expected);
  expect(tree.children![0].relatedImage!.url).toBe('file:///u');
});

test('the block form reads back as it is', () => {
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
])('reads %s', (_, markup, data) => {
  expect(retrieveDataFromVqml(markup).data).toEqual(data);
});

test('a tree that cannot be read is an error, never an empty tree', () => {
  expect(() => retrieveDataFromVqml('<center style="display:none;">{"id":"1",</center>')).toThrow(
    '[RETRIEVE DATA FROM VQML FAILED]: ',
  );
});

test.each([
  ['words', '<vq-note><div>words</div></vq-note>'],
  ['a picture', '<vq-note><div><vq-media hash="h" /></div></vq-note>'],
  ['words beside an empty tree', '<vq-note><center>{}</center><p>words</p></vq-note>'],
])('a note of %s is no empty map, which a save would put in its place', (_, markup) => {
  expect(() => readTreeOfNote(markup)).toThrow('the note holds no tree');
});

test('images count once for each node that shows them', () => {
  expect(getHashProperty(tree)).toEqual(['h', 'h']);
  expect(getHashMap(tree)).toEqual({ h: 2 });
  expect(getResourcesList(tree)).toEqual([{ hash: 'h' }]);
});
