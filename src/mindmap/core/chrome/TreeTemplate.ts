/*
 * Puts the map's surroundings on the page and takes them off again: bars, counter, cards, image
 * toolbars, the phone's icon sheet and the boxes for writing. The constructor makes what stays
 * until remove is called; the bars wait for showBars, which makes them anew when the right to edit
 * changes. Much of the state is the page itself: elements have fixed ids and are found and removed
 * by them. The open remark editor and the closer of the mobile image toolbar are kept in fields,
 * because closing them takes more than removing an element.
 */
import { createIconSelector } from '../../base/icons/iconSelector';
import type { WritingPlace } from '../../base/richText/writingPlace';
import { element, iconButton, removeById } from '../../base/ui/element';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { i18n } from '../i18n';
import type { LayoutNode } from '../layout/LayoutNode';
import type { NodeView } from '../render/NodeView';
import type { TreeLayout } from '../TreeLayout';
import { levelStyle } from '../themes/TreeTheme';
import { showAbove, treeContainer } from '../viewport';
import '../../base/ui/controls.css';
import './cards.css';
import { MindmapBottomBar } from './BottomBar';
import { containerIdName, type ModalOptions, showLinkModal, showRemarkModal } from './HoverModal';
import { showDesktopImageToolbar, showMobileImageToolbar } from './imageToolbars';
import { LeftBar } from './LeftBar';
import { NodeTextBox } from './NodeTextBox';
import { RemarkEditorContainer } from './RemarkEditor';
import { ZoomToast } from './ZoomToast';

/** Everything around the drawn tree: toolbars, counters, cards and the boxes that texts are written in. */
export class TreeTemplate {
  readonly textBox: NodeTextBox;
  readonly zoomToast?: ZoomToast;
  /**
   * Set by openRemarkEditor; the editor itself puts it back to null when it closes.
   */
  remarkEditorModal: RemarkEditorContainer | null = null;
  private zentovaToolbar?: LeftBar;
  private bottombar?: MindmapBottomBar;
  /** What the bars were made for. */
  private wasReadonly?: boolean;
  private closeMobileImageToolbar?: () => void;

  constructor(private readonly layout: TreeLayout) {
    this.textBox = new NodeTextBox(layout);
    const { onPhone, configs } = layout;
    this.appendTemplateForTextWidth();
    if (onPhone) {
      this.zoomToast = new ZoomToast();
      this.generateNodeIconSelector();
      // Other editions know the map only.
      if (configs.isCorvantaChina) this.generateSwitchModeButtonForMobile();
    }
  }

  /** The hidden place where texts are measured. */
  private appendTemplateForTextWidth(): void {
    document.body.append(element('div', { id: 'template', 'aria-hidden': 'true' }));
  }

  private generateNodeCounter(): void {
    document.body.append(element('div', { id: 'mindmap__node-counter', class: 'mindmap__count' }));
  }

  /** The bars of a map that the host lets be edited, or of one that it doesn't. */
  showBars(readonly: boolean): void {
    const { layout } = this;
    const { onPhone, platform, configs } = layout;
    // wasReadonly starts undefined, which equals neither true nor false, so the first call builds
    // the bars. Later calls with the same value leave them standing.
    if (readonly !== this.wasReadonly) {
      this.wasReadonly = readonly;
      // Before the new ones are made: they have the same ids, and a later removal by id would take
      // them too.
      this.removeBars();
      const hasBars = !onPhone && platform !== 'web';
      this.zentovaToolbar = hasBars && !readonly ? new LeftBar(layout) : undefined;
      this.bottombar =
        hasBars && (!readonly || configs.showScale) ? new MindmapBottomBar(layout, readonly) : undefined;
      // Phones get a counter whether or not the map can be edited. On the web, an editable map has
      // one and a readonly map has none.
      if (onPhone || (platform === 'web' && !readonly)) this.generateNodeCounter();
      this.showNodeCount(layout.nodeAmount);
    }
    this.showTools();
  }

  /** Also for the text box that is opened next. */
  offerAI(): void {
    this.layout.configs.showAI = true;
    // Forgets what the bars were made for, so the next showBars builds them anew even though
    // readonly is the same.
    this.wasReadonly = undefined;
    this.layout.showAccess();
  }

  private removeBars(): void {
    this.zentovaToolbar?.remove();
    removeById('mindmap__zentova-bottom-bar', 'mindmap__node-counter');
  }

  showNodeCount(count: number): void {
    for (const counter of document.querySelectorAll('.mindmap__count'))
      counter.textContent = `${i18n.getString('Template.nodeCounter')}: ${count}`;
  }

  showScale(scale: number): void {
    this.bottombar?.showScale(scale);
  }

  /** Offers what can be done now. */
  showTools(): void {
    this.zentovaToolbar?.enableItems();
  }

  closeAllToolbarBox(): void {
    this.zentovaToolbar?.closeBoxes();
  }

  /** The nodes may stand elsewhere now. */
  followDrawing(): void {
    // The text box is placed again, but image toolbars got their position once, when they were
    // shown, so they are taken away.
    this.textBox.place();
    this.removeImageToolbars();
  }

  removeImageToolbars(): void {
    this.removeMobileImageToolbar();
    this.removeDesktopImageToolbar();
  }

  generateModal(options: ModalOptions): void {
    this.removeModal();
    showLinkModal(this.layout, options);
  }

  removeModal(): void {
    removeById('mindmap__modal');
    this.layout.currentModal = null;
  }

  generateRemarkModal(options: ModalOptions): void {
    this.removeRemarkModal();
    showRemarkModal(this.layout, options);
  }

  removeRemarkModal(): void {
    removeById(containerIdName(false), containerIdName(true), `${containerIdName(true)}-mask`);
    this.layout.currentModal = null;
  }

  openRemarkEditor(node: LayoutNode, place?: WritingPlace): void {
    const { handler, canWrite } = this.layout;
    // Compares the records, so an editor that is open for this node stays as it is, even when the
    // layout node is another object.
    if (!canWrite || this.remarkEditorModal?.node.data === node.data) return;
    // Has to come before the new editor is made: closing sets remarkEditorModal to null and would
    // otherwise wipe out the new one. True keeps what was written in the old one.
    this.remarkEditorModal?.closeRemarkEditor(true);
    handler.handleNodeClick(node, undefined, true, true);
    this.removeRemarkModal();
    this.remarkEditorModal = new RemarkEditorContainer(this.layout, node, place);
  }

  generateMobileImageToolbar(view: NodeView): void {
    this.removeMobileImageToolbar();
    this.closeMobileImageToolbar = showMobileImageToolbar(this.layout, view);
  }

  removeMobileImageToolbar(): void {
    // The toolbar also closes itself on a press elsewhere, so this may call a closer that has
    // already run.
    this.closeMobileImageToolbar?.();
    this.closeMobileImageToolbar = undefined;
  }

  generateDesktopImageToolbar(view: NodeView): void {
    this.removeDesktopImageToolbar();
    showDesktopImageToolbar(this.layout, view);
  }

  /** The node whose picture stands in the desktop's frame. */
  get framedImage(): string | undefined {
    return document.getElementById('desktop__imagetool-container')?.dataset.id;
  }

  removeDesktopImageToolbar(): void {
    removeById('desktop__imagetool-container');
  }

  /** A copy of the dragged node under the pointer. */
  generateDragNodePlaceholder({ data, depth }: LayoutNode, { clientX, clientY }: MouseEvent): void {
    const id = 'mindmap__drag-node-placeholder';
    let copy = document.getElementById(id);
    // Only the first call of a drag makes the copy; later ones just shift it. Its text and colours
    // stay those of the first node until removeDragNodePlaceholder is called.
    if (!copy) {
      const { fontSize, fontColor, backgroundColor } = levelStyle(this.layout.theme, depth);
      copy = element('div', { id }, data.name ?? '');
      Object.assign(copy.style, { fontSize, color: fontColor, background: backgroundColor });
      document.body.append(copy);
    }
    // The second translate centres the copy on the pointer by its own size: at 80 by 20 pixels and
    // a pointer at 200,100, the copy is moved by 160,90.
    copy.style.transform = `translate(${clientX}px,${clientY}px) translate(-50%,-50%)`;
  }

  removeDragNodePlaceholder(): void {
    removeById('mindmap__drag-node-placeholder');
  }

  /** A phone chooses icons from a sheet. */
  private generateNodeIconSelector(): void {
    const { layout } = this;
    const close = iconButton(
      mindMapIcons.chevronDown,
      i18n.getString('Node.close'),
      { class: 'arrowDown' },
      event => {
        event.stopPropagation();
        this.toggleNodeIconSelector(false);
      },
    );
    const title = element('p', { class: 'title' }, i18n.getString('Toolbar.changeIcon'));
    const icons = createIconSelector(icon => {
      // Read when an icon is chosen, since the sheet is made once and the selection changes.
      // Without a single selected node the choice does nothing.
      const { singleNode, changes } = layout;
      if (singleNode) changes.handleNodeIconChange(singleNode.data.id, icon, 'click_icon');
    });
    document.body.append(
      element(
        'div',
        { id: 'mindmap__nodeIcon-selector' },
        element('div', { class: 'selector-head' }, title, close),
        element('div', { class: 'nodeIcon-container' }, icons),
      ),
    );
  }

  private generateSwitchModeButtonForMobile(): void {
    const { layout } = this;
    const id = 'mindmap__switch-mode--mobile';
    document.body.append(
      iconButton(mindMapIcons.outline, i18n.getString('Toolbar.outline'), { id }, event => {
        event.stopPropagation();
        layout.track({ action: 'click_float_switch_outline', label: 'mode_mindmap' });
        layout.finishWriting();
        layout.changeMode('outline');
      }),
    );
  }

  isIconSelectorOpen(): boolean {
    return document.getElementById('mindmap__nodeIcon-selector')?.classList.contains('show') ?? false;
  }

  toggleNodeIconSelector(isOpen: boolean): void {
    const selector = document.getElementById('mindmap__nodeIcon-selector');
    const { handler, canWrite } = this.layout;
    // On desktops there is no sheet, so this does nothing. A map that has become readonly can
    // still close the sheet: only opening needs canWrite.
    if (!selector || isOpen === this.isIconSelectorOpen() || (isOpen && !canWrite)) return;
    if (isOpen) {
      handler.handleNodeEditEnd();
      this.layout.dispatch('toolbarStatus', { hidden: true });
    }
    selector.classList.toggle('show', isOpen);
    // Room to bring the node that gets the icon above the sheet.
    treeContainer().style.marginBottom = isOpen ? `${selector.offsetHeight}px` : '';
    if (isOpen) showAbove(this.layout, selector.offsetHeight);
    else handler.showToolbarAgain();
  }

  /** Few users write with the AI: what it takes is fetched when one does. */
  async openAIDialog(): Promise<void> {
    const { openAIDialog } = await this.layout.life.inTime(import('../mindMapAI'));
    openAIDialog(this.layout);
  }

  async writeWithAI(text: string): Promise<void> {
    // The same module as for openAIDialog: whichever is called first loads it for both.
    const { writeNodes } = await this.layout.life.inTime(import('../mindMapAI'));
    writeNodes(this.layout, text);
  }

  /** Closes what has been opened over the map. */
  closeOverlays(): void {
    // The text box and the remark editor are left open: remove deals with them itself.
    this.removeModal();
    this.removeRemarkModal();
    this.removeImageToolbars();
    this.closeAllToolbarBox();
    this.toggleNodeIconSelector(false);
  }

  /** Takes everything off the page again. */
  remove(): void {
    this.textBox.discard();
    // Without saving: what has been stored of an open remark is taken back. It goes before
    // closeOverlays because closing calls showRemark, and a card shown by that has to be cleared
    // too.
    this.remarkEditorModal?.closeRemarkEditor(false);
    // The sheet has to be closed while it still exists: once it is gone, toggleNodeIconSelector
    // returns early and the margin under the tree would stay.
    this.closeOverlays();
    this.removeBars();
    this.removeDragNodePlaceholder();
    this.zoomToast?.remove();
    removeById(
      'modalRoot',
      'node__textarea',
      'template',
      'mindmap__nodeIcon-selector',
      'mindmap__switch-mode--mobile',
    );
  }
}
