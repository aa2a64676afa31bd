import { Fragment, type Node, Slice } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseClipboardHtml } from '../../base/clipboard/parseClipboardHtml';
import { hasRole } from '../../base/schema/nodeRoles';
import { simplifyForeignContent } from '../../base/vqml/foreignContent';
import type { AIResultBlock } from './answerTypes';
import { renderAIResultHtml } from './renderAIResultHtml';

/**
 * A paragraph with line breaks becomes several, as does a list with a table or picture in it: the first goes on as what it
 * was, and each has an id of its own.
 */
function withIds(nodes: readonly Node[], { id, requestId }: AIResultBlock): Node[] {
  const known = new Set();
  return nodes.map((node, index) => {
    const { attrs, type } = node;
    if (!type.spec.attrs || !('aiBlockId' in type.spec.attrs)) return node;
    const own = attrs.aiBlockId || id;
    const aiBlockId = known.has(own) ? `${id}.${index}` : own;
    known.add(aiBlockId);
    if (attrs.aiBlockId === aiBlockId) return node;
    return type.create({ ...attrs, aiBlockId, aiRequestId: requestId ?? '' }, node.content, node.marks);
  });
}

/** The ids live in the open note only, but a picture keeps the style that it was read from. */
function cleanPictures(content: Fragment): Fragment {
  return Fragment.fromArray(
    content.content.map(node => {
      if (node.type.name !== 'img') return node.isLeaf ? node : node.copy(cleanPictures(node.content));
      const style = node.attrs.style?.replace(/--vq-ai\w+:[^;]*;/g, '');
      return node.type.create({ ...node.attrs, style }, null, node.marks);
    }),
  );
}

/** A list that has a table in it is read as foreign markup, in which one can't write. */
function withoutForeign(content: Fragment): Fragment {
  const foreign = content.content.find(node => hasRole(node, 'foreign'));
  if (!foreign) return content;
  const doc = foreign.type.schema.topNodeType.create(null, content);
  return simplifyForeignContent(EditorState.create({ doc })).doc.content;
}

/** An answer as content of the note, read as a paste is. */
function aiResultToSlice(blocks: readonly AIResultBlock[], view: EditorView): Slice | null {
  if (!blocks.length) return null;
  const { html } = renderAIResultHtml(blocks);
  const { content, openStart, openEnd } = parseClipboardHtml(view, html, view.state.doc.resolve(0));
  if (!content.size) return null;
  const own = withoutForeign(content);
  const clean = html.includes('<img') ? cleanPictures(own) : own;
  return new Slice(Fragment.fromArray(withIds(clean.content, blocks[0])), openStart, openEnd);
}

export function aiResultToNodes(blocks: readonly AIResultBlock[], view: EditorView): Node[] {
  return aiResultToSlice(blocks, view)?.content.content.slice() ?? [];
}
