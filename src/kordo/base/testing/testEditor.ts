/*
 * Builds ProseMirror documents from strings and nodes, opens them in a live editor, runs command
 * modules against it and prints the outcome as text to compare. The builders and the editor share
 * one schema, because nodes made with another schema would not fit into its documents. The command
 * helpers read the view's state when they are called, so each sees what the one before it
 * dispatched. Importing the module also sets the box kinds, before any editor opens.
 */
import { history } from 'prosemirror-history';
import type { Node, Schema } from 'prosemirror-model';
import { EditorState, NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { calloutBox } from '../../callout/calloutBox';
import { quoteBox } from '../../text/quotes/quoteBox';
import { setBoxKinds } from '../blocks/boxKinds';
import type { CommandModule } from '../commands/commandModule';
import { createSchema } from '../schema/createSchema';

export const schema: Schema = createSchema();
setBoxKinds([quoteBox, calloutBox]);

type Content = string | Node | readonly (string | Node)[];

/**
 * Empty strings are dropped because ProseMirror refuses empty text nodes; make('p', '') thus gives
 * an empty paragraph.
 */
const nodes = (content: Content): Node[] =>
  (Array.isArray(content) ? content : [content])
    .filter(part => part !== '')
    .map(part => (typeof part === 'string' ? schema.text(part) : part));

/** Builds a node of the editor's schema: `make('p', 'text')`, `make('h', 'text', { level: 2 })`. */
export const make = (type: string, content: Content = [], attrs?: object): Node =>
  schema.nodes[type].create(attrs, nodes(content));

export const p = (content: Content = [], attrs?: object): Node => make('p', content, attrs);

/**
 * ProseMirror sorts the marks by their order in the schema, so the order given here has no effect.
 */
export const marked = (text: string, ...marks: readonly (string | [string, object])[]): Node =>
  schema.text(
    text,
    marks.map(mark => (typeof mark === 'string' ? schema.mark(mark) : schema.mark(...mark))),
  );

/** An editor in the page. A "|" in its text is where the caret stands, two of them the ends of a selection. */
export function openEditor(...blocks: readonly Node[]): EditorView {
  const marks: number[] = [];
  const doc = make('doc', blocks);
  // Creating nodes doesn't check their content, so a wrongly nested note has to throw here.
  doc.check();
  doc.descendants((node, pos) => {
    for (const match of node.text?.matchAll(/\|/g) ?? []) marks.push(pos + match.index);
  });
  let state = EditorState.create({ doc, plugins: [history()] });
  const tr = state.tr;
  // Going from the last bar back keeps the positions of the earlier ones valid.
  for (const at of [...marks].reverse()) tr.delete(at, at + 1);
  // In p('a|b|c') the bars stand at 2 and 4; removing the first moves the second end to 3, hence
  // head - 1. With a single bar the default makes both ends equal, which is a caret.
  const [anchor, head = marks[0] + 1] = marks;
  if (marks.length) tr.setSelection(TextSelection.create(tr.doc, anchor, head - 1));
  else tr.setSelection(Selection.atStart(tr.doc));
  // The new state starts with an empty history, so undo can't bring the bars back.
  state = EditorState.create({ doc: tr.doc, selection: tr.selection, plugins: [history()] });
  const place = document.body.appendChild(document.createElement('vq-note'));
  return new EditorView(place, { state });
}

export function select(view: EditorView, anchor: number, head = anchor): void {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, anchor, head)));
}

/**
 * The position lies directly before the node.
 */
export function selectNode(view: EditorView, pos: number): void {
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
}

export const run = (view: EditorView, module: CommandModule, name: string, value?: unknown): unknown =>
  module.execCommand?.({ name, value, state: view.state, dispatch: view.dispatch.bind(view), view });

/**
 * Leaving out dispatch asks, by ProseMirror's convention, whether the command applies without
 * carrying it out.
 */
export const canRun = (view: EditorView, module: CommandModule, name: string, value?: unknown): unknown =>
  module.execCommand?.({ name, value, state: view.state, view });

export const ask = (view: EditorView, module: CommandModule, name: string, value?: unknown): unknown =>
  module.queryCommandValue?.({ name, value, state: view.state, dispatch: view.dispatch.bind(view), view });

/** The document as text: `p(a bold(b))`. Only what a test is about shows. */
export function shape(view: EditorView, ...attributes: readonly string[]): string {
  const write = (node: Node): string => {
    // The first mark ends up innermost.
    if (node.isText) return node.marks.reduce((text, { type }) => `${type.name}(${text})`, node.text ?? '');
    // False and 0 still show, so an unticked item reads checked=false.
    const attrs = attributes
      .filter(name => node.attrs[name] !== undefined && node.attrs[name] !== null && node.attrs[name] !== '')
      .map(name => ` ${name}=${node.attrs[name]}`)
      .join('');
    return `${node.type.name}${attrs}(${node.children.map(write).join(' ')})`;
  };
  return view.state.doc.children.map(write).join(' ');
}
