/*
 * Draws a heading in the editor as an element whose tag follows its level, holding a fold arrow, a
 * placeholder and the editable text. ProseMirror hands new nodes and decorations to `update`,
 * which redraws the attributes only when they may have changed. The node, the decorations and the
 * selected flag are kept as fields, and each change to them is passed on to the block's presence.
 * A press on the arrow doesn't touch the classes here: it asks for a fold change, and the open
 * look is drawn from the node's attributes.
 */
import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { FoldState } from '../../base/blocks/foldedBlocks';
import { setHeadingFold } from '../../base/blocks/headingFolds';
import { platform } from '../../base/config/platform';
import { isParted } from '../../base/editor/frameworkInternals';
import { rectInWindow } from '../../base/geometry/domGeometry';
import { kordoL10n } from '../../base/l10n/localizer';
import { isMainPress } from '../../base/page/isMainPress';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from '../../base/views/handledBlocks';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';
import { fixedElement, makeElement } from '../../base/views/makeElement';
import { BlockPresence } from '../../base/widgets/chrome/BlockPresence';
import { mayLayOutLater } from '../layout/layoutPlugin';

const AnchoredTooltip = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ '../../../common/ui/tooltip/AnchoredTooltip'))
      .AnchoredTooltip,
);

export class HeadingView implements NodeView {
  readonly dom: HTMLElement;
  readonly contentDOM = document.createElement('div');
  private readonly components = fixedElement('div', 'heading-components');
  private readonly arrow = fixedElement('span', 'heading-arrow');
  private readonly placeholder = fixedElement('div', 'heading-placeholder');
  private readonly presence = new BlockPresence(this.components);
  private tip?: LazyRoot;
  private allSelectedMarker?: HTMLElement;
  /** Gives the selection of the whole heading an end inside it, on Windows. */
  private spacer?: HTMLElement;
  /**
   * Kept as a field because `update` must pass it on as well, long after `selectNode` ran.
   */
  private selected = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    private decorations: readonly Decoration[],
  ) {
    const { level } = node.attrs;
    this.dom = document.createElement(`h${level}`);
    this.dom.className = 'kordo-block heading';
    this.contentDOM.className = 'heading-content';
    this.placeholder.textContent = kordoL10n.t(`Heading ${level}`);
    this.dom.append(this.components, this.arrow, this.placeholder, this.contentDOM);
    // Appending an element that is already a child moves it, so on Windows the placeholder ends up
    // behind the content instead of in front of it.
    if (platform.getIsWin()) this.dom.append(this.placeholder);
    this.arrow.addEventListener('mousedown', this.toggle);
    this.arrow.addEventListener('mouseenter', () => this.showTip(true));
    this.arrow.addEventListener('mouseleave', () => this.showTip(false));
    handledBlocks.set(this.dom, this);
    mayLayOutLater(view, this.dom);
    this.draw();
    this.drawAllSelectedMarker();
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    // The tag is made once, in the constructor, so another level can't be drawn into this element.
    // Returning false makes ProseMirror build a new view.
    if (node.type !== this.node.type || node.attrs.level !== this.node.attrs.level) return false;
    // Attributes are compared by identity, and content only by whether there is any. Typing that
    // turns "a" into "ab" skips the full redraw, while "a" to nothing needs it for the `is-empty`
    // class.
    const isSame = node.attrs === this.node.attrs && !node.content.size === !this.node.content.size;
    this.node = node;
    this.decorations = decorations;
    if (isSame) this.drawPresence();
    else this.draw();
    this.drawAllSelectedMarker();
    return true;
  }

  selectNode(): void {
    if (!this.view.editable) return;
    this.selected = true;
    // `??=` keeps a second call from adding another spacer; `deselectNode` clears the field so
    // that the next selection makes a new one.
    if (platform.getIsWin()) this.spacer ??= this.dom.appendChild(fixedElement('span', 'heading-spacer'));
    this.dom.classList.add('selected');
    this.drawPresence();
  }

  deselectNode(): void {
    this.selected = false;
    this.spacer?.remove();
    this.spacer = undefined;
    this.dom.classList.remove('selected');
    this.drawPresence();
  }

  stopEvent(event: Event): boolean {
    return this.arrow.contains(event.target as globalThis.Node) || stopsHandleEvent(event);
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection') return isInBlockHandle(target as EventTarget);
    // Classes, styles and helper elements outside the content are changed by this view itself, so
    // ProseMirror must not read them as edits. Changes within `contentDOM`, itself included, are
    // let through.
    return !this.contentDOM.contains(target) && !isParted(this.contentDOM);
  }

  destroy(): void {
    this.presence.destroy();
    // An element that is taken away may never get its `mouseleave`, so the tip has to go here too.
    this.showTip(false);
  }

  /**
   * An arrow function, so that `this` is still the view when the listener calls it.
   */
  private readonly toggle = (event: MouseEvent) => {
    if (!isMainPress(event)) return;
    if (!platform.getIsMobile()) event.preventDefault();
    event.stopPropagation();
    const pos = this.getPos();
    if (pos === undefined) return;
    // Anything but `Close` counts as open, a missing value included; `draw` and `showTip` test it
    // the same way.
    const isOpen = this.node.attrs.opened !== FoldState.Close;
    setHeadingFold(this.view, pos, isOpen ? FoldState.Close : FoldState.Open);
    // The label is chosen when the tip is rendered, so one that is showing is rendered again after
    // the fold changed.
    if (this.tip) this.showTip(true);
  };

  /** The web view selects nothing of a note that starts with what can't be edited, as the arrow can't. */
  private drawAllSelectedMarker(): void {
    const isAtTop = this.decorations.some(({ spec }) => spec.inDocTopHeading);
    // Nothing to do while the marker's presence already matches, which keeps repeated updates from
    // touching the DOM.
    if (isAtTop === !!this.allSelectedMarker) return;
    this.allSelectedMarker?.remove();
    this.allSelectedMarker = isAtTop ? makeElement('span', 'heading-all-selected') : undefined;
    if (!this.allSelectedMarker) return;
    this.allSelectedMarker.textContent = 'x';
    this.allSelectedMarker.setAttribute('aria-hidden', 'true');
    this.dom.prepend(this.allSelectedMarker);
  }

  private showTip(show: boolean): void {
    if (!show || platform.getIsMobile()) {
      this.tip?.destroy();
      this.tip = undefined;
      return;
    }
    this.tip ??= new LazyRoot(document.createElement('div'));
    const { left, top, width, height } = rectInWindow(this.arrow);
    // Adding the scroll offsets turns window coordinates into page ones: a top of 40 in a window
    // scrolled by 300 gives 340.
    const rect = { x: left + window.scrollX, y: top + window.scrollY, width, height };
    const isOpen = this.node.attrs.opened !== FoldState.Close;
    this.tip.render(
      <AnchoredTooltip rect={rect}>{kordoL10n.t(isOpen ? 'Collapse' : 'Unfold')}</AnchoredTooltip>,
    );
  }

  private draw(): void {
    const { blockId, opened, backgroundColor, color, textAlign, aiRequestId, aiBlockId } = this.node.attrs;
    const { dom } = this;
    dom.classList.toggle('is-open', opened !== FoldState.Close);
    dom.classList.toggle('is-empty', this.node.content.size === 0);
    // An empty string removes the inline style, so a colour that was cleared doesn't linger from
    // the last draw.
    dom.style.backgroundColor = backgroundColor ?? '';
    dom.style.color = color ?? '';
    dom.style.textAlign = textAlign ?? '';
    const attributes = { 'data-block-id': blockId, airequestid: aiRequestId, aiblockid: aiBlockId };
    for (const [name, value] of Object.entries(attributes)) {
      if (value) dom.setAttribute(name, value);
      else dom.removeAttribute(name);
    }
    this.drawPresence();
  }

  private drawPresence(): void {
    const { node, decorations, selected } = this;
    this.presence.update({ node, decorations, selected });
  }
}
