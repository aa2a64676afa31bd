import type { Node } from 'prosemirror-model';
import { type PluginKey, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { EventAction, EventLabel } from '../../../../common/analytics/vocabulary';
import { analyticsHelper } from '../../analytics/analyticsTracker';
import { isEmptyParagraph } from '../../lists/paragraphs';
import { markerGroupAround } from '../../schema/markerGroupFinder';
import { hideConvertMenu, showInsertMenu } from '../../store/actions';
import { dispatchToStore } from '../../store/editorStore';

/**
 * Where a block can be added below the top-level block at a position: in that block when it is an
 * empty paragraph, else right after it, and never inside a group of marked passages.
 */
function lineBelow(doc: Node, pos: number): { target: number; isNew: boolean } | null {
  const $pos = doc.resolve(pos);
  const index = $pos.index(0);
  const block = doc.maybeChild(index);
  if (!block) return null;
  const start = $pos.depth === 0 ? pos : $pos.before(1);
  const group = markerGroupAround($pos);
  if (!group && isEmptyParagraph(block)) return { target: start, isNew: false };
  return { target: group?.to ?? start + block.nodeSize, isNew: true };
}

function offsetInPage(element: HTMLElement): number {
  let top = 0;
  for (
    let e: HTMLElement | null = element;
    e && e !== document.body;
    e = e.offsetParent as HTMLElement | null
  )
    top += e.offsetTop;
  return top;
}

/** Brings the paragraph into the window when its bottom edge lies outside. */
function reveal(element: HTMLElement): void {
  const bottom = offsetInPage(element) + element.offsetHeight;
  const page = document.scrollingElement ?? document.documentElement;
  const inWindow = bottom - page.scrollTop;
  if (inWindow <= 0 || inWindow >= window.innerHeight) page.scrollTop = bottom;
}

/** The add button of a block's handle: opens the insert menu in an empty paragraph at or below the block. */
export function blockHandleMenuAction(pluginKey: PluginKey, view: EditorView, pos?: number): false {
  const blockPos = pos ?? pluginKey.getState(view.state)?.blockPos;
  const place = typeof blockPos === 'number' ? lineBelow(view.state.doc, blockPos) : null;
  if (!place) return false;
  const { target, isNew } = place;
  const { tr, schema } = view.state;
  if (isNew) tr.insert(target, schema.nodes.p.create());
  tr.setSelection(TextSelection.create(tr.doc, target + 1));
  tr.setMeta(pluginKey, { placeHolderPos: target, menuOpened: true, blockPos: null, trigger: 'button' });
  view.dispatch(tr);

  dispatchToStore(hideConvertMenu());
  const element = view.nodeDOM(target);
  const paragraph = element instanceof HTMLElement ? element : null;
  if (paragraph) reveal(paragraph);
  dispatchToStore(
    showInsertMenu({
      nodeHeight: paragraph?.offsetHeight ?? 0,
      isFromTopMenu: false,
      from: target + 1,
      callback: () => {
        view.focus();
        view.dispatch(view.state.tr.setMeta(pluginKey, { menuOpened: false, placeHolderPos: null }));
      },
    }),
  );
  view.focus();
  analyticsHelper(EventLabel.InsertBlockClickAdd, EventAction.BlockSelection);
  return false;
}
