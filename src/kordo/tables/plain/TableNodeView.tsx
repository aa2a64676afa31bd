import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { make, TableFrame } from '../shared/TableFrame';
import { canDistribute, showTableCellMenu } from './showTableCellMenu';
import { TableAdornments } from './TableAdornments';
import '../shared/tables.css';

/** A plain table in the note. */
export class TableNodeView extends TableFrame {
  protected readonly controls = make('ui-table', '', true);

  constructor(
    node: Node,
    view: EditorView,
    getPos: () => number | undefined,
    decorations: readonly Decoration[],
  ) {
    super(node, view, getPos, decorations);
    this.container.append(this.table);
    this.dom.append(this.container, this.outline, this.commentLayer, this.dragPolyfill, this.controls);
    this.start();
  }

  protected layOut(): void {
    const { dom, node, options, outline, commentLayer, controls } = this;
    const { noteWidth, availableWidth, totalWidth } = options;
    const limit = `${totalWidth}px`;
    for (const layer of [outline, commentLayer, controls]) layer.style.maxWidth = limit;
    for (const name of ['aiRequestId', 'aiBlockId'])
      if (node.attrs[name]) dom.setAttribute(name, node.attrs[name]);
      else dom.removeAttribute(name);
    const margin = (noteWidth - Math.min(availableWidth, totalWidth)) / 2;
    const isWide = margin < 0 && node.attrs.fitwindow === true;
    const { align } = node.attrs;
    const isMoved = margin > 0 && (align === 'center' || align === 'right');
    dom.style.width = isMoved ? limit : '';
    dom.style.marginLeft = isWide ? `${Math.ceil(margin)}px` : isMoved ? 'auto' : '';
    dom.style.marginRight = isWide ? `${Math.floor(margin)}px` : isMoved && align === 'center' ? 'auto' : '';
  }

  protected applyPrintMode(isOn: boolean): void {
    const { container, dom, outline, table } = this;
    container.classList.toggle('printModeContainer', isOn);
    // Nothing scrolls on paper.
    this.controls.style.width = isOn ? `${this.options.totalWidth}px` : '';
    const scale = isOn ? Math.min(1, container.clientWidth / table.offsetWidth) : 1;
    const height = dom.clientHeight;
    Object.assign(dom.style, {
      transform: isOn ? `scale(${scale})` : '',
      transformOrigin: isOn ? 'left top' : '',
      marginBottom: isOn ? `${height * scale - height}px` : '',
    });
    outline.style.border = isOn ? 'none' : '';
  }

  readonly handleMenuButtonClick = (headCell: number, x: number, y: number): void => {
    const cell = this.cellAtSlot(headCell);
    if (cell && this.editable)
      showTableCellMenu(this.view, cell, x, y, canDistribute(this.view.state.selection));
  };

  protected adornments() {
    return (
      <TableAdornments
        table={this}
        options={this.options}
        rows={this.getRowHeights()}
        scroll={this.scrollFigures}
        editable={this.editable}
        isMobile={platform.getIsMobileClient()}
        printMode={!!this.node.attrs.printMode}
      />
    );
  }
}
