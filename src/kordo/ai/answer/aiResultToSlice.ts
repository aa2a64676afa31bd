import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { parseClipboardHtml } from '../../base/clipboard/parseClipboardHtml';
import type { AIResultBlock } from './answerTypes';
import { renderAIResultHtml } from './renderAIResultHtml';

/** A paragraph with line breaks becomes several, and the note's own readers know nothing of answers. */
function withIds(node: Node, { id, requestId }: AIResultBlock, index: number): Node {
  const { attrs, type } = node;
  if (!type.spec.attrs || !('aiBlockId' in type.spec.attrs) || attrs.aiBlockId) return node;
  const ids = { aiBlockId: `${id}.${index}`, aiRequestId: requestId ?? '' };
  return type.create({ ...attrs, ...ids }, node.content, node.marks);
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

/** An answer as content of the note, read as a paste is. */
function aiResultToSlice(blocks: readonly AIResultBlock[], view: EditorView): Slice | null {
  if (!blocks.length) return null;
  const { html } = renderAIResultHtml(blocks);
  const { content, openStart, openEnd } = parseClipboardHtml(view, html, view.state.doc.resolve(0));
  if (!content.size) return null;
  const clean = html.includes('<img') ? cleanPictures(content) : content;
  const nodes = clean.content.map((node, index) => withIds(node, blocks[0], index));
  return new Slice(Fragment.fromArray(nodes), openStart, openEnd);
}

export function aiResultToNodes(blocks: readonly AIResultBlock[], view: EditorView): Node[] {
  return aiResultToSlice(blocks, view)?.content.content.slice() ?? [];
}
