import type { Node as DocNode } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { addressRuns } from '../../common/trust/addresses';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { markExtentAt } from '../base/document/findMarks';
import { followText } from '../base/document/keptRanges';
import { linkHrefOfNode, tappedLinkEnds } from '../base/document/linkMarks';
import { commentHooks } from '../base/editor/commentHooks';
import { showsShared } from '../base/editor/sharedMetas';
import { windowCoords } from '../base/geometry/domGeometry';
import { HostNotifier } from '../base/host/hostNotifier';
import { selectsText } from '../base/page/lastClick';

/** What the gesture recogniser hands on for a tap. */
export interface TapGesture {
  target: EventTarget | null;
  srcEvent: { clientX?: number; clientY?: number };
  center: { x: number; y: number };
}

export function openLink(href: string): void {
  if (!addressRuns(href)) HostNotifier.send('openLink', { action: 'open', module: 'link', href });
}

/** Opens a link on a click with Ctrl or Command. */
export function handleLinkClick(
  _view: EditorView,
  pos: number,
  node: DocNode,
  nodePos: number,
  event: MouseEvent,
): boolean {
  if (!(event.ctrlKey || event.metaKey) || event.button > 1) return false;
  const clicked = node.isText ? node : node.resolve(Math.max(pos - nodePos - 1, 0)).nodeAfter;
  const href = linkHrefOfNode(clicked);
  if (!href) return false;
  openLink(href);
  return true;
}

/** A click on a link in a note that can't be edited opens it, and so does Enter on it. */
export function handleReadOnlyLinkClick(_view: EditorView, event: MouseEvent): boolean {
  const href = (event.target as Element).closest('a[href]')?.getAttribute('href');
  if (!href) return false;
  // A tap, or a press with Ctrl or Command, has told the host already.
  const isTold = event.detail > 0 && (platform.getIsMobile() || event.ctrlKey || event.metaKey);
  if (!isTold && !selectsText(event)) openLink(href);
  return true;
}

/** On a phone there is no popover: the host opens the link, or shows its own menu for it. */
export function handleLinkTap(view: EditorView, { target, srcEvent, center }: TapGesture): boolean {
  if (!platform.getIsMobile() || editorConfig.getConfig()?.mode === 'history') return false;
  if (!(target instanceof Node) || !view.dom.contains(target)) return false;
  const found = view.posAtCoords({ left: srcEvent.clientX || center.x, top: srcEvent.clientY || center.y });
  const { doc, schema } = view.state;
  const node = found && doc.nodeAt(found.pos);
  const href = linkHrefOfNode(node);
  tappedLinkEnds.delete(doc);
  if (!found || !href) return false;
  if (!view.editable) {
    openLink(href);
    analyticsHelper('associatednotes_editor_click', 'note_editor_block');
    return true;
  }
  const end = markExtentAt(doc.resolve(found.pos), schema.marks.link)?.to ?? found.pos;
  tappedLinkEnds.set(doc, end);
  const { left, right, top, bottom } = windowCoords(view, end);
  HostNotifier.send('linkMenu', {
    href,
    title: node?.text ?? '',
    rect: { width: Math.abs(right - left), height: Math.abs(bottom - top), left, top },
    canAddThread: commentHooks.canCommentSelection(view),
    threadList: commentHooks.getActiveComment(),
  });
  analyticsHelper('associatednotes_read_click', 'note_editor_block');
  return true;
}

/** Others may write, and files may come, while the app's menu or form is open: the tapped link is still meant. */
export function followTappedLink(tr: Transaction): void {
  const end = tappedLinkEnds.get(tr.before);
  const isOwn = !showsShared(tr) && tr.getMeta('addToHistory') !== false;
  if (end === undefined || !tr.docChanged || isOwn) return;
  const { pos, isGone } = followText(tr, end, -1);
  if (!isGone) tappedLinkEnds.set(tr.doc, pos);
}
