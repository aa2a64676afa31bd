/** The editing framework alone: what the note editor is measured beside. */
import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, DOMSerializer, Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', parseDOM: [{ tag: 'div' }], toDOM: () => ['div', 0] },
    heading: { group: 'block', content: 'text*', parseDOM: [{ tag: 'h2' }], toDOM: () => ['h2', 0] },
    list: { group: 'block', content: 'item+', parseDOM: [{ tag: 'ul' }], toDOM: () => ['ul', 0] },
    item: { content: 'paragraph', parseDOM: [{ tag: 'li' }], toDOM: () => ['li', 0] },
    text: {},
  },
  marks: {
    bold: { parseDOM: [{ tag: 'b' }], toDOM: () => ['b', 0] },
    link: { parseDOM: [{ tag: 'a' }], toDOM: () => ['a', { href: 'https://a.example/' }, 0] },
  },
});

/**
 * Both the first state and those that open creates take this list; a state made without it would
 * have neither undo nor the basic keys.
 */
const plugins = [history(), keymap(baseKeymap)];
const view = new EditorView(document.getElementById('note'), {
  state: EditorState.create({ schema, plugins }),
});

Object.assign(window, {
  bare: {
    view,
    open(html: string) {
      // The holder belongs to a document without a window, so parsing the markup neither loads
      // pictures nor runs handlers.
      const holder = document.implementation.createHTMLDocument('').createElement('div');
      holder.innerHTML = html;
      const doc = DOMParser.fromSchema(schema).parse(holder);
      // A new state replaces the old one whole, so undo history and selection start afresh with
      // each note.
      view.updateState(EditorState.create({ doc, plugins }));
    },
    save() {
      const holder = document.createElement('div');
      DOMSerializer.fromSchema(schema).serializeFragment(view.state.doc.content, {}, holder);
      return holder.innerHTML;
    },
  },
});
