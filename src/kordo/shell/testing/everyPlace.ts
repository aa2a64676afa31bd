/*
 * Builds one fixed note and, for each named place in it, a ProseMirror selection, and lists the
 * arguments that commands are called with. Places are found by searching the note for a text or a
 * node type, so they follow when the note is edited, as long as the searched texts stay distinct.
 * Everything is computed once when the module loads. The selections belong to this module's own
 * schema, so an editor with another schema has to remake document and selection, as
 * `showSelection` does. Positions among the command values, such as that of the code block, are
 * meant for the same note.
 */
import { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { registerBoxKinds } from '../../base/blocks/boxKinds';
import { createSchema } from '../../base/schema/createSchema';
import { featureBoxes } from '../editor/features';

const schema = createSchema();
registerBoxKinds(schema, featureBoxes);

/**
 * Without marks the rest parameter gives an empty list, which `Node.fromJSON` takes as unmarked
 * text.
 */
const text = (content: string, ...marks: object[]) => ({ type: 'text', text: content, marks });
const p = (...content: object[]) => ({ type: 'p', content });
const li = (content: string) => ({ type: 'li', content: [p(text(content))] });
const cell = (content: string) => ({ type: 'td', content: [p(text(content))] });
const row = (...content: object[]) => ({ type: 'tr', content });

/** A note with every kind of place that a writer can be in. */
const note = Node.fromJSON(schema, {
  type: 'doc',
  content: [
    { type: 'h', attrs: { level: 2 }, content: [text('Head line')] },
    p(
      text('plain '),
      text('bold', { type: 'bold' }),
      text(' linked', { type: 'link', attrs: { href: 'http://a' } }),
    ),
    p(),
    { type: 'ul', content: [li('one'), { type: 'ul', content: [li('two')] }, li('three')] },
    { type: 'blockquote', content: [p(text('quoted'))] },
    { type: 'callout', content: [p(text('called'))] },
    { type: 'codeblock', content: [text('let a;\nlet b;')] },
    { type: 'table', content: [row(cell('c1'), cell('c2')), row(cell('c3'), cell('c4'))] },
    { type: 'image', attrs: { hash: 'x', mime: 'image/png' } },
    p({ type: 'todo' }, text('to do '), { type: 'date', attrs: { timestamp: 1, task: 't' } }),
    p(text('the end')),
  ],
});
/**
 * Position 0 is before the paragraph and 1 is inside it, which is why the selection in the empty
 * note is made at 1.
 */
const empty = Node.fromJSON(schema, { type: 'doc', content: [p()] });

/** The position of a text in the note. */
function at(content: string): number {
  // Stays -1 if no text node holds the content. Marks split a line into several text nodes, so
  // "plain" is found, but "plain bold" would not be, as it spans two.
  let found = -1;
  // The callback returns nothing, so the walk goes on after a hit and the last matching node wins.
  // Within a node it is the first occurrence: the heading's text starts at 1, so "line" in "Head
  // line" is at 1 + 5 = 6.
  note.descendants((node, pos) => {
    if (node.text?.includes(content)) found = pos + node.text.indexOf(content);
  });
  return found;
}
/**
 * From the first character of one text to behind the last of the other. The paragraph after the
 * heading opens at 11 and its text at 12, so `range('plain', 'plain')` runs from 12 to 17.
 */
const range = (from: string, to: string) => TextSelection.create(note, at(from), at(to) + to.length);
/**
 * One character into the text, so that the caret is clearly inside it and not at the edge of a
 * mark: "Head" starts at 1, the caret stands at 2, and in "linked" it has the link on both sides.
 */
const caret = (content: string) => TextSelection.create(note, at(content) + 1);
/**
 * Two steps back from the text, over the opening of the paragraph and of the cell, is the position
 * right before the cell, which `CellSelection.create` asks for. It holds only for a text that
 * begins its cell.
 */
const cellAt = (content: string) => note.resolve(at(content) - 2);
const start = (type: string) => {
  let found = 0;
  note.descendants((node, pos) => {
    // `||=` keeps the first hit, so "ul" gives the outer list and not the nested one. A 0 counts
    // as nothing found yet, so this can't tell a node at the very start, here the heading, from a
    // missing one.
    if (node.type.name === type) found ||= pos;
  });
  return found;
};

/**
 * The empty line is the paragraph from 30 to 32: the list opens at 32, and one step back, 31, is
 * inside that paragraph. The gaps beside the picture are positions directly in the document,
 * between blocks, where no textblock holds the caret.
 */
export const places: { [place: string]: Selection } = {
  'an empty note': TextSelection.create(empty, 1),
  'a heading': caret('Head'),
  'a paragraph': caret('plain'),
  'a word': range('plain', 'plain'),
  'a link': caret('linked'),
  'an empty line': TextSelection.create(note, start('ul') - 1),
  'several blocks': range('line', 'quoted'),
  'a list item': caret('two'),
  'list items': range('one', 'three'),
  'a quote': caret('quoted'),
  'a callout': range('called', 'called'),
  code: caret('let a'),
  'a table cell': caret('c2'),
  'table cells': CellSelection.create(note, cellAt('c1').pos, cellAt('c4').pos),
  'a picture': NodeSelection.create(note, start('image')),
  'the gap before a picture': TextSelection.create(note, start('image')),
  'the gap after a picture': TextSelection.create(note, start('image') + 1),
  'a check box': NodeSelection.create(note, start('todo')),
  'the last line': caret('the end'),
  everything: new AllSelection(note),
};

/** What a host sends along. Commands that aren't here need nothing. */
export const values: { [name: string]: unknown } = {
  active: true,
  attachmentstatuschanged: { pos: start('image'), viewAsAttachment: true },
  audioDuration: { hash: 'x', duration: 1 },
  audiowavedata: { hash: 'x', data: [1] },
  caretlocation: { x: 10, y: 10 },
  changes: { action: 'reset' },
  codeblockSetting: { pos: start('codeblock'), title: 'T' },
  content: { content: '<vq-note><div>new</div></vq-note>' },
  convertblock: { pos: 0, blockType: 'callout' },
  copyCodeBlock: { pos: 0 },
  createlink: 'http://b',
  datetaskinfo: { guid: 't', title: 'T' },
  delete: { value: undefined, options: { forward: false } },
  deleteblock: { pos: 0 },
  findBlock: { resource: ['x'] },
  fontname: 'Serif',
  fontsize: '20',
  forecolor: '#FF0000',
  graph: { type: 'setup' },
  heading: 'h1',
  injectfont: { fontname: 'F', src: 'data:font/woff2;base64,AAAA' },
  insertBaiduPanContent: [{ state: 1, name: 'f', mime: 'text/plain', size: 1, path: '/f' }],
  insertLine: { position: 'before', content: 'x' },
  languageselect: { pos: start('codeblock'), language: 'java' },
  lineheight: '2',
  paste: { values: [{ type: 'text/plain', value: 'pasted' }] },
  playaudio: { pos: start('image'), playing: true },
  replace: { keyword: 'a', target: 'b' },
  resources: { action: 'insert', hash: 'y', mime: 'image/png' },
  selection: { anchor: 1, head: 1 },
  setDefaultFont: { fontSize: 16 },
  setResourceUploadProgress: { hash: 'x', progress: 50 },
  setnoteguid: { guid: 'g' },
  setscrolltop: 0,
  tableborderwidth: '2',
  tablealign: 'center',
  updatepagenum: { guid: 'g', pageNum: '1' },
  zoomscale: '+',
};
