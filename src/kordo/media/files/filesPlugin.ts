import type { Node as DocNode } from 'prosemirror-model';
import { Plugin, PluginKey, type Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../../common/timing/debounce';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { isInGroup, nonBlankChildren } from '../../base/document/findNodes';
import { tellBlock } from '../../base/document/toldBlocks';
import { commentsForMenu } from '../../base/editor/commentHooks';
import type { DragImage } from '../../base/editor/viewHooks';
import { wholeRect } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { Gesture } from '../../base/page/touchGestures';
import { openResource } from '../../base/resources/openResource';
import { isBlockControl } from '../../base/views/mediaNodeView';
import { oncePerPress } from '../../base/views/oncePerPress';

/** Pictures have rules of their own. */
const isAttached = (node: DocNode) => isInGroup(node, 'resource') && !isInGroup(node, 'image');

function nodeAtElement(view: EditorView, element: Element): { node: DocNode; pos: number } | undefined {
  const pos = view.posAtDOM(element, 0);
  const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  return node ? { node, pos } : undefined;
}

const openFile = (view: EditorView, node: DocNode) =>
  openResource(view, node, platform.getIsMac() ? 'doubleTap' : 'tap');

/** The attachment, recording or video that an element belongs to. */
function resourceAround(view: EditorView, target: EventTarget | null): DocNode | undefined {
  const element = target instanceof Element ? target.closest('.vq-media-resource') : null;
  const node = element && nodeAtElement(view, element)?.node;
  return node && isAttached(node) ? node : undefined;
}

function showMenu(view: EditorView, button: Element): boolean {
  const found = nodeAtElement(view, button);
  if (!found) return false;
  const { node, pos } = found;
  if (!isAttached(node)) return true;
  if (node.type.name === 'audio') analyticsHelper('audio_playing_click_more', 'note_editor_block');
  HostNotifier.send('attachementMenu', {
    ...node.attrs,
    ...commentsForMenu(view),
    pos: tellBlock(view, pos),
    rect: wholeRect(button),
  });
  return true;
}

function handleTap(view: EditorView, { target, srcEvent }: Gesture): boolean {
  if (!(target instanceof Element)) return false;
  if (view.editable) {
    const button = target.closest('[data-attachment-menu="true"]');
    return button ? showMenu(view, button) : false;
  }
  const node = resourceAround(view, target);
  if (!node || isBlockControl(target) || target.closest('.block-drag-handle')) return false;
  const { hash, url, mime, reference } = node.attrs;
  const link = { action: 'open', eventType: 'tap', hash, href: url, mime, module: 'resource', reference };
  oncePerPress(srcEvent, () => HostNotifier.send('openLink', link));
  return false;
}

function getDragImage(view: EditorView, event: DragEvent, selection: Selection): DragImage | undefined {
  const dragged = nonBlankChildren(selection.content().content);
  if (!dragged.length || !dragged.every(node => node.type.name === 'file')) return;
  const headers: Element[] = [];
  view.state.doc.nodesBetween(selection.from, selection.to, (node, pos) => {
    const dom = node.type.name === 'file' ? view.nodeDOM(pos) : null;
    const header = dom instanceof Element ? dom.querySelector('.resource-header') : null;
    if (header) headers.push(header);
  });
  const [first] = headers;
  if (!first) return;
  const element = document.createElement('div');
  element.className = 'ghost__Files file-block selected';
  element.append(first.cloneNode(true));
  if (headers.length > 1) {
    const count = document.createElement('div');
    count.className = 'count';
    count.textContent = String(headers.length);
    element.append(count);
  }
  const { left, width } = first.getBoundingClientRect();
  return { element, x: ((event.clientX - left) / width) * 300 };
}

/** Attached files under the finger and the pointer. */
export function filesPlugin(): Plugin {
  const openInBurst = debounce(openFile, 500, { leading: true, trailing: true });
  return new Plugin({
    key: new PluginKey('files'),
    view: () => ({ destroy: openInBurst.cancel }),
    props: {
      handleDOMEvents: {
        mousedown(_view, { target }) {
          if (platform.getIsMobile() || !(target instanceof Element)) return false;
          return target.closest('[stop-event="true"]') !== null || target instanceof HTMLObjectElement;
        },
      },
      handleDoubleClickOn(view, _pos, node, _nodePos, event) {
        if (node.type.name !== 'file' || isBlockControl(event.target)) return false;
        oncePerPress(event, () => openFile(view, node));
        return true;
      },
      handleTap: (view, gesture) => platform.getIsMobile() && handleTap(view, gesture),
      handleReadOnlyClick(view, event) {
        const node = resourceAround(view, event.target);
        if (!node) return false;
        if (isBlockControl(event.target)) return true;
        // On a phone the tap opens a recording or a video.
        if (node.type.name !== 'file') return platform.getIsMobile();
        oncePerPress(event, () => openInBurst(view, node));
        return true;
      },
      getDragImage,
    },
  });
}
