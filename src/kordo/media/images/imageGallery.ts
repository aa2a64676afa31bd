/*
 * Collects the pictures of the document and hands them to the store as the state of a full-window
 * preview. While that preview is open, its callbacks move the note's selection to the picture
 * shown, and its closing releases the places that were kept.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { NodeSelection, type Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInGroup } from '../../base/document/findNodes';
import { type KeptRange, keepNode } from '../../base/document/keptRanges';
import { isElementVisibleInView } from '../../base/geometry/domGeometry';
import { fullsizeState } from '../../base/resources/fullsizeHandlers';
import { requestFullsizeClose } from '../../base/resources/fullsizePreview';
import { setPreviewState } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { PreviewItem } from '../../base/store/slices/note/preview';

function picturesOf(view: EditorView): PreviewItem[] {
  const items: PreviewItem[] = [];
  view.state.doc.descendants((node, pos) => {
    if (!isInGroup(node, 'image')) return;
    const drawn = view.nodeDOM(pos);
    // Without a drawn `img` the picture is still listed, but isVisibleInView then answers false
    // for it.
    const dom = drawn instanceof Element ? drawn.querySelector('img') : null;
    items.push({ $node: view.state.doc.resolve(pos), dom });
  });
  return items;
}

/** Shows the note's pictures one by one in the whole window, beginning with the one that was asked for. */
export function openImageGallery(view: EditorView, place?: ResolvedPos | Selection | KeptRange): true {
  const items = picturesOf(view);
  // `$node` stays tied to the document as it was at the opening, so onChange reads the kept range
  // instead.
  const places = new Map(items.map(item => [item, keepNode(view, item.$node.pos)]));
  const start = place && ('pos' in place ? place.pos : place.from);
  // A kept range passed in is used up here, which is why its start is read first. With no match
  // for that start, the gallery begins at index 0.
  if (place && 'drop' in place) place.drop();
  const { scrollY = 0 } = fullsizeState(view);
  dispatchToStore(
    setPreviewState({
      initialIndex: Math.max(
        0,
        items.findIndex(({ $node }) => $node.pos === start),
      ),
      items,
      animated: true,
      translucent: true,
      scrollYOffset: scrollY,
      onClose() {
        for (const { drop } of places.values()) drop();
        requestFullsizeClose(view);
      },
      onChange(item) {
        const { doc, tr } = view.state;
        const place = places.get(item);
        if (place && !place.isGone)
          view.dispatch(tr.setSelection(NodeSelection.create(doc, place.from)).scrollIntoView());
      },
      isVisibleInView: ({ dom }) => dom !== null && isElementVisibleInView(view, dom),
    }),
  );
  return true;
}

export function closeImageGallery(): true {
  dispatchToStore(setPreviewState(null));
  return true;
}
