import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { asPaste } from '../../base/editor/sharedMetas';
import { markerGroupAround } from '../../base/schema/markerGroupFinder';
import { isInSmartTable, isInTable } from '../../base/tables/tableFinders';
import { clipboardMarkup } from '../clipboardMarkup.carried';
import type { PasteOptions } from '../pasteOptions';

/** Pictures, files, formulas and cards: no text stands for them. */
function blocksWithoutText({ content }: Slice): Node[] {
  const found: Node[] = [];
  content.descendants(node => {
    if (node.isLeaf && node.type.spec.preventDropIfRemoved) found.push(node);
    return !node.isTextblock;
  });
  return found;
}

/** What a place that takes only lines of text, a quote say, has made a paste leave out. */
export function blocksLeftOut(pasted: Slice, fitted: Slice, $at: ResolvedPos): Node[] {
  const kept = new Set(blocksWithoutText(fitted).map(node => node.type));
  // Foreign markup becomes ordinary blocks in a cell; a smart table has rules of its own.
  if (isInSmartTable($at)) return [];
  return blocksWithoutText(pasted).filter(
    ({ type }) => !kept.has(type) && !(type.name === 'foreigncontent' && isInTable($at)),
  );
}

/** Puts them below the block, or the marked passage, that the selection is in. */
export function insertBelow(state: EditorState, blocks: readonly Node[], options: PasteOptions): Transaction {
  const { tr, doc, selection } = state;
  const $context = doc.resolve(markerGroupAround(selection.$to)?.to ?? selection.$to.after(1));
  const { content } = clipboardMarkup().transformPastedSliceChain(
    new Slice(Fragment.from(blocks), 0, 0),
    state,
    {
      ...options,
      $context,
    },
  );
  return asPaste(tr.insert($context.pos, content), !options.retainStyle);
}
