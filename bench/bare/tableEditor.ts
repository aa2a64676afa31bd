/** The editing framework with its table library alone: what tables are measured beside. */
import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { columnResizing, tableEditing, tableNodes } from 'prosemirror-tables';
import { EditorView } from 'prosemirror-view';

/**
 * The table nodes join the group 'block', so a table may stand wherever a paragraph may. Cells
 * hold 'block+' and so are never without a block, and can hold tables themselves.
 */
const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', parseDOM: [{ tag: 'div' }], toDOM: () => ['div', 0] },
    ...tableNodes({ tableGroup: 'block', cellContent: 'block+', cellAttributes: {} }),
    text: {},
  },
});

/**
 * The order sets who sees an event first: column resizing gets a press near a cell border before
 * table editing can turn it into a cell selection, and the basic keys come last.
 */
const plugins = [history(), columnResizing(), tableEditing(), keymap(baseKeymap)];
const view = new EditorView(document.getElementById('note'), {
  state: EditorState.create({ schema, plugins }),
});

Object.assign(window, {
  openBare(html: string) {
    const holder = document.implementation.createHTMLDocument('').createElement('div');
    holder.innerHTML = html;
    view.updateState(EditorState.create({ doc: DOMParser.fromSchema(schema).parse(holder), plugins }));
  },
});
