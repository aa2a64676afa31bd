/*
 * Checks that pasted text keeps its marks when the text around it has others. One view serves all
 * cases of a run: pastedInto gives it a fresh state, pastes a letter and answers that letter's
 * marks. Those from a paste into plain text are the measure for each formatted place.
 */
import { EditorState, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, expect, test } from 'vitest';
import { textFormats } from '../../common/testing/storedNotes';
import { platform } from '../base/config/platform';
import { schema } from '../base/testing/noteView';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { ClipboardParser } from './ClipboardParser';
import { ClipboardSerializer } from './ClipboardSerializer';
import { clipboardPlugin } from './clipboardPlugin';
import { pasteCommand } from './paste/pasteCommand';

let view: EditorView;
afterEach(() => view.destroy());

/** The formats of a letter that is pasted between two others. */
function pastedInto(around: string, value: string) {
  const doc = generateNoteDoc(`<div>${around.replace('…', 'ab')}</div>`, schema);
  // The paragraph opens at 0 and "a" reaches from 1 to 2, so 2 lies between the letters, and the
  // pasted "x" is the node found there.
  const selection = TextSelection.create(doc, 2);
  view.updateState(EditorState.create({ doc, selection, plugins: [clipboardPlugin()] }));
  const dispatch = (tr: EditorState['tr']) => view.dispatch(tr);
  pasteCommand.execCommand!({ name: 'paste', value, state: view.state, dispatch, view });
  expect(view.state.doc.textContent).toBe('axb');
  // Each link is one of its own.
  return view.state.doc
    .nodeAt(2)!
    .marks.map(({ type, attrs }) => `${type.name} ${attrs.href ?? JSON.stringify(attrs)}`);
}

const around = [
  '<font color="#0033cc" size="2" face="Verdana">…</font>',
  '<span style="font-weight: 300; background-color: rgb(120, 200, 255);">…</span>',
  '<a href="https://other.test/">…</a>',
  '<b><i><u><s><code>…</code></s></u></i></b>',
  '<sub>…</sub>',
  '<sup>…</sup>',
];

// The second marker is the attribute that serializeSelection sets on copied content, so both
// outside and own content are tried.
test.each(['', 'data-vq-clipboard="true"'])(
  'pasted text keeps the formats that it brings, whatever those around it are: %s',
  marker => {
    platform.init('web');
    view = new EditorView(document.body.appendChild(document.createElement('vq-note')), {
      state: EditorState.create({ schema }),
      clipboardParser: ClipboardParser.fromSchema(schema),
      clipboardSerializer: ClipboardSerializer.fromSchema(schema),
    });
    const lost: string[] = [];
    for (const format of new Set(textFormats)) {
      // The closing tag takes only the name: a format with attributes, such as font with a color,
      // ends at its first space.
      const html = `<p ${marker}><${format}>x</${format.split(' ')[0]}></p>`;
      const own = pastedInto('…', html);
      // Only missing marks count as lost; those that the place adds are let through.
      for (const place of around)
        for (const mark of own)
          if (!pastedInto(place, html).includes(mark)) lost.push(`${mark} of ${format} in ${place}`);
    }
    expect(lost).toEqual([]);
  },
);
