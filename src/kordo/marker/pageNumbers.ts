import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { noteLives } from '../base/editor/noteLives';
import { showsOthersChange } from '../base/editor/sharedMetas';
import { markerGroupAround, markerKind, markerPayload, summaryOf } from '../base/schema/markerGroupFinder';
import type { MarkerPayload } from '../base/schema/markerSummaryCodec';
import { SetAttrsStep } from '../base/views/SetAttrsStep';

type PageNumber = MarkerPayload['pageNum'];

/** Each line of a passage holds the passage's page number. */
export function setPageNumber(tr: Transaction, guid: string, pageNum: PageNumber): void {
  tr.doc.descendants((node, pos) => {
    const payload = markerPayload(node);
    if (payload?.guid === guid && payload.pageNum !== pageNum) {
      const summary = summaryOf(markerKind(node)!, { ...payload, pageNum });
      if (summary) tr.step(new SetAttrsStep(pos, { ...node.attrs, summary }));
    }
    return !node.isTextblock;
  });
}

/** The number of most of a passage's lines, when not all have the same one. */
function numberInDoubt(doc: Node, from: number, to: number): { pageNum: PageNumber } | undefined {
  const counts = new Map<PageNumber, number>();
  doc.nodesBetween(from, to, node => {
    const pageNum = markerPayload(node)?.pageNum;
    counts.set(pageNum, (counts.get(pageNum) ?? 0) + 1);
    return false;
  });
  const [[pageNum]] = [...counts].sort(([, one], [, other]) => other - one);
  return counts.size > 1 ? { pageNum } : undefined;
}

/** The passages among the blocks that have changed whose lines don't agree on the page. */
function* passagesInDoubt(before: Node, doc: Node) {
  const start = before.content.findDiffStart(doc.content);
  const end = before.content.findDiffEnd(doc.content)?.b ?? 0;
  if (start === null) return;
  for (let pos = start; pos <= Math.max(start, end) && pos < doc.content.size; ) {
    const $pos = doc.resolve(pos);
    const from = $pos.posAtIndex($pos.index(0), 0);
    const block = doc.nodeAt(from)!;
    const guid = markerPayload(block)?.guid;
    const passage = guid ? markerGroupAround(doc.resolve(from + 1)) : null;
    const doubt = passage && numberInDoubt(doc, passage.from, passage.to);
    if (guid && doubt) yield { guid, ...doubt };
    pos = passage?.to ?? from + block.nodeSize;
  }
}

/** While one sets a passage's page number, or takes that back, another may add lines to it, which have the old one. */
export const pageNumberPlugin = () =>
  new Plugin({
    view: () => ({
      update(view, { doc: before }: EditorState) {
        const { state } = view;
        if (state.doc === before || !before.content.size || !showsOthersChange(state)) return;
        const found = [...passagesInDoubt(before, state.doc)];
        if (!found.length) return;
        noteLives.current.setTimeout(() => {
          if (!view.editable) return;
          const tr = view.state.tr.setMeta('addToHistory', false);
          for (const { guid, pageNum } of found) setPageNumber(tr, guid, pageNum);
          if (tr.docChanged) view.dispatch(tr);
        });
      },
    }),
  });
