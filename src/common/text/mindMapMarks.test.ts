/*
 * Checks what a note takes in from a mind map's clipboard, form by form. Records of nodes become a
 * nested list in HTML and lines in plain text, marks disappear, and JSON or markup from elsewhere
 * must come through unchanged. The samples below differ in just the fields by which a node is told
 * from another program's record.
 */
import { expect, test } from 'vitest';
import { COPY_MUTI_NODE_TEXT as each, COPY_PLACEHOLDER as mark, withoutMindMapMarks } from './mindMapMarks';

const node = '{"id":"a","name":"a < b","children":null,"html":"<p>a &lt; b</p>"}';
const branch = '{"id":"c","name":"c","children":[{"id":"d","name":"d"}],"_children":[{"id":"e","name":"e"}]}';
/**
 * With three fields, a record counts as a node only if one of them is a node's own. Its presence
 * decides, so even false is enough.
 */
const bare = (field: string, value: boolean) => JSON.stringify({ id: 'a', name: 'a', [field]: value });
/**
 * Not a node, as its id is a number. The next two fail otherwise: one has a number for children,
 * the other a remark that is text and not a record.
 */
const record = '{"id":7,"name":"Ann","email":"ann@a.test"}';
const tree = '{"id":"7","name":"src","children":3}';
const customer = '{"id":"7","name":"Ann","remark":"VIP","phone":"1"}';
const list = '<ul><li>a &lt; b</li><li>c<ul><li>d</li><li>e</li></ul></li></ul>';

// Plain text is read as nodes only if it starts with the mark, so the same record stays as code
// without it.
test.each([
  ['a text with formats', 'text/html', `${mark}<p>a <b>b</b></p>`, '<p>a <b>b</b></p>'],
  ['a text with a marked line', 'text/html', `<p>${mark}</p><p>a</p>`, '<p>a</p>'],
  ['a node', 'text/html', node, 'a &lt; b'],
  [
    'a node with what stands below it',
    'text/html',
    branch,
    '<ul><li>c<ul><li>d</li><li>e</li></ul></li></ul>',
  ],
  ['nodes', 'text/html', `[${node},${branch}]`, list],
  ['nodes in a document', 'text/html', `<html><body>\n${mark}[${node},${branch}]</body></html>`, list],
  [
    'rows of an outline',
    'text/html',
    list.replace('ul', 'ul data-mindmap-nodes="[{&quot;id&quot;:1}]"'),
    list,
  ],
  ['cut nodes', 'text/plain', `${mark}[${node},${branch}]`, 'a < b\nc\nd\ne'],
  ['names of nodes', 'text/plain', `${each}a${each}b`, 'a\nb'],
  ['code that somebody copied', 'text/plain', node, node],
  ['other code', 'text/html', '{"id":1}', '{"id":1}'],
  ['a record of others', 'text/html', `<pre>${record}</pre>`, `<pre>${record}</pre>`],
  ['others’ record that has children', 'text/html', `<pre>${tree}</pre>`, `<pre>${tree}</pre>`],
  ['others’ record that has a remark', 'text/html', `<pre>${customer}</pre>`, `<pre>${customer}</pre>`],
  ['a new map’s only node', 'text/html', '{"id":"1","name":"a","initCreated":"1"}', 'a'],
  ['a node without formats of a map that was shown as an outline', 'text/html', bare('isFolded', false), 'a'],
  ['a node without formats of a map that grows both ways', 'text/html', bare('display', true), 'a'],
  ['markup of others', 'text/html', '<p>{"a"}</p>', '<p>{"a"}</p>'],
])('a note takes in %s', (_, type, value, expected) => {
  expect(withoutMindMapMarks(value, type)).toBe(expected);
});
