/*
 * Listens on the editor's DOM and remembers where the pointer was last and what the last context
 * menu was opened on. A context menu event is turned into a document position, which tells the
 * kind of text around it, and into a media element, if there is one, whose node supplies the
 * source. The one shared instance follows a single view at a time, from init to destroy.
 */
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { hasRole } from '../schema/nodeRoles';
import { findAncestorElement } from './domNodes';

const log = getLogger('contextMenu');

const noRecord = () => ({ type: '', src: '', reference: '', hash: '' });
const nowhere = () => ({ clientX: null as number | null, clientY: null as number | null });
const noDomInfo = () => ({ isTextDom: false, parentNodeType: '', nodeType: '' });

/** What lies under the pointer and under the last context menu, for a host that draws the menu itself. */
class ContextMenuTracker {
  view: EditorView | null = null;
  contextmenurecord = noRecord();
  mousePos = nowhere();
  contextMenuPosDomInfo = noDomInfo();

  /**
   * The functions are kept here because removeEventListener needs the same ones that were added.
   */
  private readonly listeners = {
    contextmenu: (event: MouseEvent) => this.onContextMenu(event),
    mousemove: (event: MouseEvent) => this.updateMousePos(event),
    dragover: (event: MouseEvent) => this.updateMousePos(event),
    drop: (event: MouseEvent) => this.updateMousePos(event),
    mouseenter: () => this.clearState(),
  };

  init(view: EditorView): void {
    // Takes the listeners off an earlier view first, so a second init leaves none behind there.
    this.destroy();
    this.view = view;
    for (const [type, listener] of Object.entries(this.listeners))
      view.dom.addEventListener(type, listener as EventListener);
  }

  destroy(): void {
    for (const [type, listener] of Object.entries(this.listeners))
      this.view?.dom.removeEventListener(type, listener as EventListener);
    this.view = null;
  }

  getRecord() {
    return { ...this.contextmenurecord, ...this.contextMenuPosDomInfo };
  }

  getPos() {
    return this.mousePos;
  }

  /**
   * Leaves contextMenuPosDomInfo alone, because onContextMenu calls this after filling it in;
   * getRecord still tells about the text when no media was hit.
   */
  clearState(): void {
    this.contextmenurecord = noRecord();
    this.mousePos = nowhere();
  }

  private updateMousePos({ clientX, clientY }: MouseEvent): void {
    this.mousePos = { clientX, clientY };
  }

  private onContextMenu(event: MouseEvent): void {
    const { view } = this;
    if (!view) return;
    // Reset before the position is known, so a failed lookup does not leave the answer of an
    // earlier menu.
    this.contextMenuPosDomInfo = noDomInfo();
    const pos = this.posOf(view, event);
    if (pos === undefined) return;
    if (pos >= 0 && pos <= view.state.doc.content.size) {
      const { parent, nodeBefore } = view.state.doc.resolve(pos);
      this.contextMenuPosDomInfo = {
        isTextDom: hasRole(parent, 'line', 'list', 'item', 'code', 'box'),
        parentNodeType: parent.type.name,
        nodeType: nodeBefore?.type.name ?? '',
      };
    }
    const element = findAncestorElement(
      event.target as Node,
      candidate => candidate.classList.contains('vq-media-resource'),
      'VQ-NOTE',
      true,
    );
    if (element) this.recordMedia(view, element);
    else this.clearState();
  }

  private posOf(view: EditorView, { clientX, clientY }: MouseEvent): number | undefined {
    try {
      // posAtCoords answers null for a point outside the editor; reading pos from that throws, and
      // the catch turns it into undefined.
      return view.posAtCoords({ left: clientX, top: clientY })!.pos;
    } catch (error) {
      log.warn(error);
      return undefined;
    }
  }

  private recordMedia(view: EditorView, element: HTMLElement): void {
    // The position lies just before the media's node, so nodeAfter is that node; if there is none,
    // every field of the record becomes an empty string.
    const attrs = view.state.doc.resolve(view.posAtDOM(element, 0)).nodeAfter?.attrs ?? {};
    const { mime = '', src, url, reference = '', hash = '' } = attrs;
    this.contextmenurecord = { type: mime, src: src || url || '', reference, hash };
  }
}

export const contextMenuTracker = new ContextMenuTracker();
