import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { isInGroup } from '../../../base/utils/docUtils';
import { domRectAtPos } from '../../../base/utils/domGeometry';

/**
 * A note can be saved with two marks for its selection, so that another editor shows it at the same place:
 * each keeps how far down the window its end stood.
 */
export function docWithSelectionMarkers({ tr, schema, selection }: EditorState, view: EditorView): Node {
  const { selstart, selend } = schema.nodes;
  const topAt = (pos: number) => domRectAtPos(view, pos)?.top ?? 0;
  const startTop = topAt(selection.from);
  const endTop = topAt(selection.to);
  tr.insert(selection.to, selend.create({ top: endTop }));
  return tr.insert(selection.from, selstart.create({ top: startTop })).doc;
}

export interface MarkedDoc {
  doc: Node;
  selection?: Selection;
  /** Where the selection's end stood in the window. */
  top?: number;
}

/** Takes the marks out again, and makes the selection between them. */
export function takeSelectionMarkers(doc: Node): MarkedDoc {
  let start = -1;
  let end = -1;
  let top: number | undefined;
  doc.descendants((node, pos) => {
    if (node.type.name === 'selstart') start = pos;
    if (node.type.name !== 'selend') return;
    end = pos;
    top = Number(node.attrs.top);
  });
  if (start < 0 || end < 0) return { doc };
  if (!Number.isFinite(top)) top = undefined;
  const tr = new Transform(doc);
  const block = selectedBlock(doc, start, end);
  if (block !== undefined) {
    tr.delete(block + 1, block + 4).delete(block - 3, block);
    return { doc: tr.doc, selection: NodeSelection.create(tr.doc, block - 3), top };
  }
  tr.delete(Math.max(start, end), Math.max(start, end) + 1).delete(
    Math.min(start, end),
    Math.min(start, end) + 1,
  );
  const [from, to] = [tr.mapping.map(start), tr.mapping.map(end)];
  return { doc: tr.doc, selection: TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)), top };
}

/** A picture or file that was selected whole stands between two paragraphs, each with nothing but a mark. */
function selectedBlock(doc: Node, start: number, end: number): number | undefined {
  const isAlone = (pos: number) => doc.resolve(pos).parent.childCount === 1;
  if (end - start !== 4 || !isAlone(start) || !isAlone(end)) return;
  const block = doc.nodeAt(start + 2);
  return block?.nodeSize === 1 && isInGroup(block, 'resource') ? start + 2 : undefined;
}
