import type { Node as DocNode } from 'prosemirror-model';
import { Plugin, PluginKey, type Selection } from 'prosemirror-state';
import type { EditorView, NodeViewConstructor } from 'prosemirror-view';
import type { Gesture } from '../../../common/dom/touchGestures';
import { debounce } from '../../../common/timing/debounce';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { platform } from '../../base/config/platform';
import { commentsForMenu } from '../../base/editor/commentHooks';
import type { DragImage } from '../../base/editor/viewHooks';
import { HostNotifier } from '../../base/host/hostNotifier';
import { openResource } from '../../base/resources/openResource';
import { nonBlankChildren } from '../../base/utils/docUtils';
import { wholeRect } from '../../base/utils/wholeRect';
import { BaseNodeView } from '../../base/views/BaseNodeView';
import { whenLoaded } from '../resources/ResourceFrame';
import { FileNodeView } from './FileBlock';

const resourceTypes = ['file', 'video', 'audio'];

function nodeAtElement(view: EditorView, element: Element): { node: DocNode; pos: number } | undefined {
  const pos = view.posAtDOM(element, 0);
  const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
  return node ? { node, pos } : undefined;
}

function openByDoubleClick(view: EditorView, node: DocNode | null, event: Event): boolean {
  if (event.target instanceof HTMLObjectElement || node?.type.name !== 'file') return false;
  return openResource(view, node, platform.getIsMac() ? 'doubleTap' : 'tap');
}

function showMenu(view: EditorView, button: Element): boolean {
  const found = nodeAtElement(view, button);
  if (!found) return false;
  const { node, pos } = found;
  if (!resourceTypes.includes(node.type.name)) return true;
  if (node.type.name === 'audio') analyticsHelper('audio_playing_click_more', 'note_editor_block');
  HostNotifier.send('attachementMenu', {
    ...node.attrs,
    ...commentsForMenu(view),
    pos,
    rect: wholeRect(button),
  });
  return true;
}

function handleTap(view: EditorView, { target }: Gesture): boolean {
  if (!(target instanceof Element)) return false;
  if (view.editable) {
    const button = target.closest('[data-attachment-menu="true"]');
    return button ? showMenu(view, button) : false;
  }
  const element = target.closest('.vq-media-resource');
  if (!element || target.closest('.aifile, .block-drag-handle')) return false;
  const node = nodeAtElement(view, element)?.node;
  if (!node || !resourceTypes.includes(node.type.name)) return false;
  const { hash, url, mime, reference } = node.attrs;
  HostNotifier.send('openLink', {
    action: 'open',
    eventType: 'tap',
    hash,
    href: url,
    mime,
    module: 'resource',
    reference,
  });
  return false;
}

function openWhileReadOnly(view: EditorView, event: MouseEvent): boolean {
  const found = view.posAtCoords({ left: event.clientX, top: event.clientY });
  if (!found) return false;
  const pos = found.inside >= 0 ? found.inside : found.pos;
  return openByDoubleClick(view, view.state.doc.nodeAt(pos), event);
}

function getDragImage(view: EditorView, event: DragEvent, selection: Selection): DragImage | undefined {
  const dragged = nonBlankChildren(selection.content().content as unknown as DocNode);
  if (!dragged.length || !dragged.every(node => node.type.name === 'file')) return;
  const headers: Element[] = [];
  view.state.doc.nodesBetween(selection.from, selection.to, (node, pos) => {
    const dom = node.type.name === 'file' ? view.nodeDOM(pos) : null;
    const header = dom instanceof Element ? dom.querySelector('.file-header') : null;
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
  let answer = false;
  const openOnce = debounce(
    (view: EditorView, event: MouseEvent) => {
      answer = openWhileReadOnly(view, event);
    },
    500,
    { leading: true, trailing: true },
  );
  return new Plugin({
    key: new PluginKey('files'),
    props: {
      handleDOMEvents: {
        mousedown(_view, { target }) {
          if (platform.getIsMobile() || !(target instanceof Element)) return false;
          return target.closest('[stop-event="true"]') !== null || target instanceof HTMLObjectElement;
        },
      },
      handleDoubleClickOn: (view, _pos, node, _nodePos, event) => openByDoubleClick(view, node, event),
      handleTap: (view, gesture) => platform.getIsMobile() && handleTap(view, gesture),
      handleReadOnlyClick(view, event) {
        answer = false;
        openOnce(view, event);
        return answer;
      },
      getDragImage,
    },
  });
}

const FileBlock = whenLoaded(FileNodeView);

export const fileNodeView: NodeViewConstructor = (node, view, getPos, decorations) =>
  new BaseNodeView({
    node,
    view,
    getPos,
    decorations,
    component: FileBlock,
    domAttrs: { spellcheck: 'false' },
  });
