/*
 * Tries pasting and copying with random markup and random selections. The three properties share
 * one view: `open` gives it a new note and selection, then the paste or copy command runs on its
 * state, and the text or the file hashes are compared. Since the view keeps what the last run
 * left, a run has to begin with `open`.
 */
import fc from 'fast-check';
import { EditorState, Plugin, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection, cellAround } from 'prosemirror-tables';
import { EditorView } from 'prosemirror-view';
import { afterAll, expect, test } from 'vitest';
import { parseInert } from '../../common/dom/inertDocument';
import { createSchema } from '../base/schema/createSchema';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { getVQML } from '../base/vqml/vqmlWriter';
import { transformPastedHTML } from '../code/pastedCode';
import { ClipboardParser } from './ClipboardParser';
import { ClipboardSerializer } from './ClipboardSerializer';
import { clipboardPlugin } from './clipboardPlugin';
import { copyCommand } from './copyCommand';
import { pasteCommand } from './paste/pasteCommand';
import type { ClipboardPayload } from './serializeSelection';

const schema = createSchema();
/**
 * Parser and serializer are props of the view, not part of the state, so they stay when `open`
 * replaces the state.
 */
const view = new EditorView(document.body.appendChild(document.createElement('div')), {
  state: EditorState.create({ schema }),
  clipboardParser: ClipboardParser.fromSchema(schema),
  clipboardSerializer: ClipboardSerializer.fromSchema(schema),
});
afterAll(() => view.destroy());

/**
 * Different kinds of surroundings for a paste, each text with letters of its own, so that a
 * failing example shows which block was hit.
 */
const note =
  '<div>aa bb</div><ul><li>cc</li><ul><li>dd</li></ul><li>ee</li></ul><h1>ff</h1>' +
  '<div style="--vq-blockquote:true"><p>gg</p></div><div style="--vq-callout:true"><p>hh</p><p>ii</p></div>' +
  '<table><tr><td>jj</td><td><ul><li>kk</li></ul></td></tr></table>' +
  '<div style="--vq-codeblock:true">ll\nmm</div><ul><li><div><vq-todo checked="true"/>nn</div></li></ul>';

/** A place in the note, as a part of its length. */
const place = fc.nat(1000).map(part => part / 1000);

/**
 * Takes parts of the note's length from 0 to 1: in a document of size 40, 0.5 means position 20.
 * Not every position can hold a caret, so `Selection.near` looks for a fitting one close by.
 * Without `to` the selection is a caret.
 */
function open(markup: string, from = 0, to = from): void {
  const doc = generateNoteDoc(markup, schema);
  const near = (part: number) => Selection.near(doc.resolve(Math.floor(part * doc.content.size))).from;
  const selection = TextSelection.create(doc, near(from), near(to));
  view.updateState(
    EditorState.create({
      doc,
      selection,
      plugins: [clipboardPlugin(), new Plugin({ props: { transformPastedHTML } })],
    }),
  );
}

function paste(html: string): void {
  pasteCommand.execCommand!({
    name: 'paste',
    value: html,
    state: view.state,
    dispatch: tr => view.dispatch(tr),
    view,
  });
  // Throws if the pasted content breaks the schema, so each paste is tested for that too.
  view.state.doc.check();
}

/**
 * Spaces and line breaks may change on the way, so only the other characters are compared.
 */
const visible = (text: string | null) => text!.replace(/[\s\u00a0]/g, '');

const style = fc.constantFrom(
  '',
  'color: red',
  'display:inline',
  'display:flex',
  'float: left',
  'white-space: pre',
  'mso-list:l0 level2 lfo1',
);
/**
 * `div` and `li` stand here twice and are therefore drawn twice as often as the others.
 */
const tags =
  'div div p span b i u a h2 ul ol li li pre br table blockquote center font section hr code article';

/**
 * A node is either a text or a tag around up to four further nodes. At the greatest depth
 * fast-check falls back on the first choice, the plain texts, which ends the recursion.
 */
const element = fc.letrec<{ node: string }>(tie => ({
  node: fc.oneof(
    { maxDepth: 6 },
    fc.constantFrom('word', 'two words', ' ', '\n', 'x &lt; y'),
    fc
      .tuple(fc.constantFrom(...tags.split(' ')), style, fc.array(tie('node'), { maxLength: 4 }))
      .map(([tag, css, children]) => {
        // These two have no content or closing tag, so the children drawn for them are dropped.
        if (/^[bh]r$/.test(tag)) return `<${tag}>`;
        // An HTML parser moves loose content out of a table, so each child gets a row and a cell.
        const content = tag === 'table' ? children.map(child => `<tr><td>${child}</td></tr>`) : children;
        return `<${tag}${css && ` style="${css}"`}>${content.join('')}</${tag}>`;
      }),
  ),
})).node;

test('any HTML can be pasted anywhere without losing text', () => {
  fc.assert(
    fc.property(fc.array(element, { minLength: 1, maxLength: 4 }), place, (parts, at) => {
      open(note, at);
      // Cells go over cells.
      if (cellAround(view.state.selection.$from) && parts.join('').includes('<table')) return;
      const before = visible(view.state.doc.textContent).length;
      paste(parts.join(''));
      // The expected gain is counted in the same HTML, parsed without the editor: `word` has to
      // add 4 characters, `two words` 8.
      const pasted = visible(parseInert(parts.join('')).textContent).length;
      expect(visible(view.state.doc.textContent).length).toBe(before + pasted);
      // The result must also survive saving: written, read and written again, it has to give the
      // same markup.
      const saved = getVQML(view.state.doc, schema);
      expect(getVQML(generateNoteDoc(saved, schema), schema)).toBe(saved);
    }),
    { numRuns: 200 },
  );
});

test('any part of a note can be copied into another', () => {
  fc.assert(
    fc.property(place, place, (a, b) => {
      // The two places are drawn in any order, so the smaller one becomes the start.
      open(note, Math.min(a, b), Math.max(a, b));
      const { from, to } = view.state.selection;
      const { html } = copyCommand.execCommand!({
        name: 'copy',
        value: {},
        state: view.state,
        view,
      }) as ClipboardPayload;
      // Has to be read before `open('')`, which replaces the note that these positions belong to.
      const text = view.state.doc.textBetween(from, to);
      open('');
      paste(html);
      expect(visible(view.state.doc.textContent)).toBe(visible(text));
    }),
    { numRuns: 200 },
  );
});

test('the host gets the files of all that is copied, however it is selected', () => {
  const picture = (hash: string) => `<vq-media hash="${hash}" type="image/png"/>`;
  // Text and a picture in each cell, with a hash of its own per picture, so the hashes tell which
  // cells were copied.
  const row = (...hashes: string[]) =>
    `<tr>${hashes.map(hash => `<td><div>x</div>${picture(hash)}</td>`).join('')}</tr>`;
  const table = `<table>${row('a1', 'a2')}${row('b1', 'b2')}</table>`;
  fc.assert(
    fc.property(place, place, (a, b) => {
      open(`<div>aa</div>${picture('c')}<div>bb</div>${table}<div>cc</div>`);
      const { doc, tr } = view.state;
      const [$from, $to] = [a, b].map(part => doc.resolve(Math.floor(part * doc.content.size)));
      const [first, last] = [cellAround($from), cellAround($to)];
      // Ends in two different cells select cells, as a drag across a table does: from `a1` to `b2`
      // that is the whole rectangle of four. Otherwise `between` makes a text selection and moves
      // ends that can't hold one.
      const areCells = first && last && first.pos !== last.pos;
      view.dispatch(
        tr.setSelection(
          areCells ? CellSelection.create(doc, first.pos, last.pos) : TextSelection.between($from, $to),
        ),
      );
      const { html, resources } = copyCommand.execCommand!({
        name: 'copy',
        value: {},
        state: view.state,
        view,
      }) as ClipboardPayload;
      const copied = Array.from(parseInert(html).querySelectorAll<HTMLElement>('[data-hash]'));
      // Sorted, because the order doesn't matter; a missing or doubled file still makes the lists
      // differ.
      expect(resources.map(({ hash }) => hash).sort()).toEqual(
        copied.map(({ dataset }) => dataset.hash).sort(),
      );
    }),
    { numRuns: 200 },
  );
});
