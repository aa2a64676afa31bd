import type { Node, Schema } from 'prosemirror-model';
import { EditorState, type Plugin, Selection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { calloutBox } from '../../callout/calloutBox';
import { quoteBox } from '../../text/quotes/quoteBox';
import { setBoxKinds } from '../blocks/boxKinds';
import { type EditorFeature, pluginsOf } from '../editor/EditorFeature';
import { createSchema } from '../schema/createSchema';

/** For tests: notes written as text, opened with the features that a test is about. */

export const schema: Schema = createSchema();
setBoxKinds([quoteBox, calloutBox]);

type Part = string | Node;

/** Builds a node: `block('p', 'text')`, `block('h', { level: 2 }, 'text')`. */
export function block(type: string, ...parts: (Part | object)[]): Node {
  const [first] = parts;
  const hasAttrs = typeof first === 'object' && !('nodeSize' in first);
  const content = (hasAttrs ? parts.slice(1) : parts) as Part[];
  const nodes = content.filter(Boolean).map(part => (typeof part === 'string' ? schema.text(part) : part));
  return schema.nodes[type].create(hasAttrs ? first : null, nodes);
}

export const p = (...parts: (Part | object)[]): Node => block('p', ...parts);

/** A document without the bars in its text, and where they stood: the caret, or a selection's ends. */
export function withoutBars(doc: Node): { doc: Node; selection: Selection } {
  const bars: number[] = [];
  doc.descendants((node, pos) => {
    for (const { index } of node.text?.matchAll(/\|/g) ?? []) bars.push(pos + index);
  });
  const { tr } = EditorState.create({ doc });
  for (const bar of [...bars].reverse()) tr.delete(bar, bar + 1);
  const [anchor, head = anchor + 1] = bars;
  const selection = bars.length ? TextSelection.create(tr.doc, anchor, head - 1) : Selection.atStart(tr.doc);
  return { doc: tr.doc, selection };
}

/** Opens a note in the page. A "|" in its text is where the caret stands, two are the ends of a selection. */
export function openNote(
  features: readonly EditorFeature[],
  blocks: readonly Node[],
  plugins: readonly Plugin[] = [],
): EditorView {
  const doc = schema.nodes.doc.create(null, blocks);
  doc.check();
  const all = [...features.flatMap(pluginsOf), ...plugins];
  const mount = document.createElement('vq-note');
  mount.style.cssText = 'display: block; padding: 0 60px; white-space: pre-wrap;';
  document.body.replaceChildren(mount);
  const view = new EditorView(
    { mount },
    {
      state: EditorState.create({ ...withoutBars(doc), plugins: all }),
      nodeViews: Object.assign({}, ...features.map(({ nodeViews }) => nodeViews)),
    },
  );
  view.focus();
  return view;
}

/** The note as text, with the caret: `p(ab|) blockquote(p(c))`. Named attributes show when they are set. */
export function shape({ state }: Pick<EditorView, 'state'>, ...attributes: string[]): string {
  const { from, to, empty } = state.selection;
  const write = (node: Node, pos: number): string => {
    const bar = (at: number) => (at === from || (!empty && at === to) ? '|' : '');
    if (node.isText) {
      let text = '';
      for (let i = 0; i < node.text!.length; i++) text += (i ? bar(pos + i) : '') + node.text![i];
      return text;
    }
    const attrs = attributes
      .filter(name => node.attrs[name])
      .map(name => ` ${name}=${node.attrs[name]}`)
      .join('');
    let inner = '';
    let at = pos + 1;
    node.forEach(child => {
      const separator = node.isTextblock ? bar(at) : inner && ' ';
      inner += separator + write(child, at);
      at += child.nodeSize;
    });
    if (node.isTextblock) inner += bar(at);
    return `${node.type.name}${attrs}${node.isLeaf ? '' : `(${inner})`}`;
  };
  return write(state.doc, -1).slice(4, -1);
}
