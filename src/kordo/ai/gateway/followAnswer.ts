import { frameTop, pageBottom, scrollingPage } from '../../base/geometry/scrollingWindow';
import type { AIBlockManager } from './AIBlockManager';

/** The page goes along with the end of an answer that grows in the note, until the reader scrolls back from that. */
export function followAnswer(writer: AIBlockManager): () => void {
  let isAlong = true;
  let top: number | undefined;
  return () => {
    const { view, requestId } = writer;
    const made = writer._findCurrentAIBlockInfo(requestId ?? '');
    const last = made && view.nodeDOM(made.end - made.nodes.at(-1)!.nodeSize);
    if (!(last instanceof Element)) return;
    const page = scrollingPage();
    // Below the note's last line there is room to read it in.
    const isAtEnd = made!.end === view.state.doc.content.size;
    if (top === undefined && !isAtEnd) last.scrollIntoView({ block: 'nearest' });
    const hidden = isAtEnd
      ? page.scrollHeight - page.clientHeight - page.scrollTop
      : frameTop() + last.getBoundingClientRect().bottom - pageBottom();
    if (hidden < 2) isAlong = true;
    else if (top !== undefined && page.scrollTop < top) isAlong = false;
    if (isAlong && hidden > 0) page.scrollTop += hidden;
    top = page.scrollTop;
  };
}
