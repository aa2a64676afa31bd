/*
 * Reads markup of any shape into the editor's schema in two passes. The container is first parsed
 * with a loose structure schema, the caller's normalize function reworks that tree, and the result
 * is serialized to a fragment, tidied, and parsed again with the real schema. A second way in
 * applies the first pass only to runs of top-level blocks that aren't regular yet, and puts the
 * results back where they stood. Both ways change the container they are given.
 */
import type { Node as DocNode, Schema } from 'prosemirror-model';
import { inertDocument } from '../../../common/dom/inertDocument';
import { replaceElementTag } from '../page/domNodes';
import { markupStructureSchema } from './htmlStructureSchema';
import { normalizeDoc } from './markupNormalizer';
import { isRegularBlock } from './regularMarkup';
import { isBlock, removeLayoutSpace } from './staging/layoutSpace';
import { VqmlParser } from './vqmlParser';
import { VqmlSerializer } from './vqmlSerializer';

/** A line break that ends a line which has other content shows nothing; alone, it is the empty line. */
function removeTrailingBreaks(fragment: DocumentFragment): void {
  for (const br of Array.from(fragment.querySelectorAll('br'))) {
    let node: Node = br;
    // Climbs out of inline elements that the break ends, so that it is judged against its whole
    // line: in <div>a<b><br></b></div> the walk stops at the b, whose previous sibling is the
    // text.
    while (!node.nextSibling && node.parentNode && !isBlock(node.parentNode) && node.parentNode !== fragment)
      node = node.parentNode;
    const line = node.parentNode;
    if (node.nextSibling || !line || !node.previousSibling || isBlock(node.previousSibling)) continue;
    // Of two breaks at the end of a line both stay, as the second makes an empty line that shows.
    if (node.previousSibling.nodeName === 'BR') continue;
    if (/[^ \t\r\n\f]/.test(line.textContent!) || (line as Element).querySelector('vq-todo, vq-crypt, embed'))
      br.remove();
    else if (line !== fragment) (line as Element).replaceChildren(br);
  }
}

/** As a browser shows them: items without a list have bullets, and a table's title stands above it. */
function completeBlocks(container: ParentNode): void {
  for (const item of container.querySelectorAll('li')) {
    if (/^[uo]l$/i.test(item.parentNode!.nodeName)) continue;
    const list = item.ownerDocument.createElement('ul');
    item.before(list);
    // Once the item is in the list, the list's next sibling is the next candidate. Following items
    // and blank text are drawn in until something else comes, and the outer loop then skips those
    // items because their parent is a list.
    for (let node: ChildNode | null = item; node; node = list.nextSibling) {
      if (node.nodeName !== 'LI' && (node.nodeType !== Node.TEXT_NODE || node.nodeValue!.trim())) break;
      list.append(node);
    }
  }
  for (const title of container.querySelectorAll('table > caption'))
    title.parentElement!.before(replaceElementTag(title, 'div') as Element);
}

/** Makes any markup regular. */
export function normalizeMarkup(
  container: ParentNode & Node,
  normalize: (structure: DocNode) => DocNode,
): DocumentFragment {
  completeBlocks(container);
  const structure = VqmlParser.fromSchema(markupStructureSchema).parse(container, {
    preserveWhitespace: 'full',
  });
  const { content } = normalize(structure);
  const fragment = VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(content);
  removeTrailingBreaks(fragment);
  removeLayoutSpace(fragment);
  return fragment;
}

/** Reads any markup into the editor's schema. */
export function readMarkup(
  container: ParentNode & Node,
  schema: Schema,
  normalize: (structure: DocNode) => DocNode,
): DocNode {
  const fragment = normalizeMarkup(container, normalize);
  return VqmlParser.fromSchema(schema).parse(fragment, { preserveWhitespace: 'full' });
}

/** Normalises the runs of blocks that need it, in place. */
export function normalizeIrregularBlocks(container: Element): void {
  let run: ChildNode[] = [];
  // Appending to the holder takes the blocks out of the container, so next must be a node outside
  // the run: the regular block that ended it, or null for the end.
  const endRun = (next: ChildNode | null) => {
    if (!run.length) return;
    const holder = inertDocument.createElement('div');
    for (const block of run) holder.append(block);
    container.insertBefore(
      normalizeMarkup(holder, structure => normalizeDoc(structure, false, false)),
      next,
    );
    run = [];
  };
  for (let child = container.firstChild; child; ) {
    const next: ChildNode | null = child.nextSibling;
    if (isRegularBlock(child)) endRun(child);
    else run.push(child);
    child = next;
  }
  endRun(null);
}
