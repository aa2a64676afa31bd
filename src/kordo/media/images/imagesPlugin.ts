/*
 * Connects pictures in the note with touch, dragging and their own node view. A tap and a long tap
 * both look up the picture under the target, select it and then tell the host about it from its
 * attributes and marks. A mind map gets a message of its own on a tap, and what a long tap sends
 * depends on the platform. The node view draws a component that is loaded late, and keeps the
 * editor from reading that component's DOM changes as edits.
 */
import type { Node as DocNode } from 'prosemirror-model';
import { NodeSelection, Plugin, PluginKey, type Selection } from 'prosemirror-state';
import type { EditorView, NodeViewConstructor } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { isInGroup, nonBlankChildren } from '../../base/document/findNodes';
import { keepNode } from '../../base/document/keptRanges';
import { tellBlock } from '../../base/document/toldBlocks';
import { commentsForMenu } from '../../base/editor/commentHooks';
import { noteLives } from '../../base/editor/noteLives';
import type { DragImage } from '../../base/editor/viewHooks';
import { wholeRect } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { Gesture } from '../../base/page/touchGestures';
import { EMPTY_IMAGE_URL } from '../../base/resources/resourceUrls';
import { clearEditingMindmapModule, setEditingMindmapModule } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { BaseNodeView } from '../../base/views/BaseNodeView';
import { lateComponent } from '../../base/views/lateComponent';
import { imageExtras, isMindMap, mindMapTree } from './imageMarks';
import './images.css';

const ImageBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './ImageBlock')).ImageBlock,
);

interface Found {
  element: Element;
  pos: number;
  node: DocNode;
}

const pictureOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest('.vq-media-image') : null;

function findImage(view: EditorView, target: EventTarget | null): Found | undefined {
  const element = pictureOf(target);
  // The drag handle and the preview button have uses of their own, so a touch on them does not
  // count as one on the picture.
  if (!element || (target as Element).closest('.block-drag-handle, .vq-media-image__preview-button')) return;
  const pos = view.posAtDOM(element, 0);
  // The position counts only if a node of the image group starts there; select() needs such a node
  // for its NodeSelection.
  const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  return node && isInGroup(node, 'image') ? { element, pos, node } : undefined;
}

function select(view: EditorView, pos: number, scroll = false): void {
  const tr = view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos));
  view.dispatch(scroll ? tr.scrollIntoView() : tr);
}

const opening = ({ attrs }: DocNode, eventType: string) => ({
  action: 'open',
  eventType,
  hash: attrs.hash,
  href: attrs.url,
  mime: attrs.mime,
  module: 'resource',
  reference: attrs.reference,
});

function handleTap(view: EditorView, { target }: Gesture): boolean {
  // Done before the lookup, so a tap beside all pictures also ends the editing of a mind map. A
  // tap on a mind map sets it again below.
  dispatchToStore(clearEditingMindmapModule());
  const found = findImage(view, target as EventTarget);
  if (!found) return false;
  const { element, pos, node } = found;
  const { marks, reference, hash, url } = node.attrs;
  const rect = wholeRect(element);
  // Comes before the mind map's place is kept, since that place is read from the selection.
  select(view, pos, platform.getIsIos());
  if (isMindMap(marks)) {
    const tree = mindMapTree(marks);
    if (tree)
      HostNotifier.send('mindmapmodule', {
        reference,
        hash,
        vqml: marks,
        outlineModeEnabled: tree.mode === 'outline',
        pos: tellBlock(view, pos),
        rect,
        ...commentsForMenu(view),
      });
    dispatchToStore(setEditingMindmapModule({ place: keepNode(view, view.state.selection.from), reference }));
  } else if (url !== EMPTY_IMAGE_URL) HostNotifier.send('openLink', opening(node, 'tap'));
  return true;
}

function handleLongTap(view: EditorView, gesture: Gesture): boolean {
  const found = findImage(view, gesture.target as EventTarget);
  if (!found) return false;
  const { element, pos, node } = found;
  select(view, pos);
  const { link = '' } = imageExtras(node.attrs.marks);
  // `link` is an empty string when the picture has none, so the host receives the member either
  // way.
  const about = { ...commentsForMenu(view), link };
  if (platform.getIsAndroid() && node.attrs.url !== EMPTY_IMAGE_URL)
    HostNotifier.send('openLink', { ...opening(node, 'press'), ...about });
  if (platform.getIsIos()) {
    // The attributes are spread first, so that `pos`, `link` and `rect` win over attributes of the
    // same name.
    HostNotifier.send('attachementMenu', {
      ...node.attrs,
      pos: tellBlock(view, pos),
      ...about,
      rect: wholeRect(element),
    });
    // The system's own menu takes the selection away. Who touches the page again has gone on by then.
    const life = noteLives.current;
    const untie = life.setTimeout(() => {
      // The note may have changed in the half second: the size keeps the lookup inside the
      // document, and the comparison avoids selecting a different node that has moved there.
      if (pos < view.state.doc.content.size && view.state.doc.nodeAt(pos)?.eq(node)) select(view, pos);
    }, 500);
    // What setTimeout returned serves as the listener and calls the timer off. Capturing lets it
    // run even if a handler further in stops the event.
    life.listen(window, 'pointerdown', untie, { capture: true, once: true });
  }
  gesture.srcEvent.preventDefault();
  // Where the page's own selection is, the host's menu copies and deletes, and a real keyboard writes: in the note, even if
  // one wrote the title, or code, before.
  const { anchorNode } = document.getSelection()!;
  if (document.activeElement !== document.body || (anchorNode && !view.dom.contains(anchorNode)))
    view.focus();
  // The focus above only brings the page's selection into the note and is given up at once, so the
  // two steps cannot change places.
  view.dom.blur();
  return true;
}

function getDragImage(_view: EditorView, _event: DragEvent, selection: Selection): DragImage | undefined {
  const dragged = nonBlankChildren(selection.content().content);
  // `every` is true of an empty list, so the length is checked first; `dragged[0]` below relies on
  // it. A selection that mixes pictures with other content gets no image from here.
  if (!dragged.length || !dragged.every(node => isInGroup(node, 'image'))) return;
  const element = document.createElement('div');
  element.className = 'ghost__Images';
  const picture = document.createElement('img');
  picture.src = dragged[0].attrs.url;
  element.append(picture);
  // Three dragged pictures show the first one with a 3; a single picture has no number.
  if (dragged.length > 1) {
    const count = document.createElement('div');
    count.className = 'ghost__ImagesCount';
    count.textContent = String(dragged.length);
    element.append(count);
  }
  return { element };
}

/** Pictures under the finger and the pointer. */
export const imagesPlugin = () =>
  new Plugin({
    key: new PluginKey('images'),
    props: {
      handleTap,
      handleLongTap,
      // Uses pictureOf, not findImage, so clicks on the buttons and handles inside a picture are
      // claimed too.
      handleReadOnlyClick: (_view, event) => pictureOf(event.target) !== null,
      getDragImage,
    },
  });

/** The handles that resize a picture keep the pointer for themselves. */
function stopEvent(event: Event): boolean {
  // Only the touched element itself is asked, not its ancestors.
  const isHandle = event.target instanceof Element && event.target.getAttribute('stop-event') === 'true';
  if (isHandle) event.preventDefault();
  return isHandle;
}

export const imageNodeView: NodeViewConstructor = (node, view, getPos, decorations) =>
  new BaseNodeView({
    node,
    view,
    getPos,
    decorations,
    component: ImageBlock,
    domAttrs: { spellcheck: 'false' },
    stopEvent,
    ignoreMutation: () => true,
    // A field in the link menu belongs to this picture only while the store's open menu carries
    // the same reference.
    ownsField: (field, { attrs }) =>
      !!field.closest('.image-link-menu') &&
      editorStore.getState().imageLinkMenu.reference === attrs.reference,
  });
