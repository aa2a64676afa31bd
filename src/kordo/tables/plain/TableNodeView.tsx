/*
 * Builds the DOM of a plain table and fits it to the width of the note, on top of the shared
 * frame. `layOut` writes styles and attributes directly, while `adornments` returns React controls
 * whose script is fetched on first use; until it is there the result is null, and
 * `updateAdornments` runs once it has come.
 */
import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView } from 'prosemirror-view';
import { make, TableFrame } from '../shared/frame/TableFrame';
import { plainInterface } from './plainInterface';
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
    // The fields of this class are set only after `super` has returned, so the parts are put
    // together and started here.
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
    // Negative when the table is wider than the note: 700 of note and 801 of table give -50.5.
    // Rounding up on the left and down on the right makes -50 and -51, which still add up to -101.
    const margin = (noteWidth - Math.min(availableWidth, totalWidth)) / 2;
    const isWide = margin < 0 && node.attrs.fitwindow === true;
    const { align } = node.attrs;
    const isMoved = margin > 0 && (align === 'center' || align === 'right');
    dom.style.width = isMoved ? limit : '';
    dom.style.marginLeft = isWide ? `${Math.ceil(margin)}px` : isMoved ? 'auto' : '';
    dom.style.marginRight = isWide ? `${Math.floor(margin)}px` : isMoved && align === 'center' ? 'auto' : '';
  }

  handleMenuButtonClick(headCell: number, x: number, y: number): void {
    plainInterface.use(({ showTableCellMenu, canDistribute }) => {
      // Looked up only when the script is there, as the table may have changed meanwhile.
      const cell = this.cellAtSlot(headCell);
      if (cell && this.editable)
        showTableCellMenu(this.view, cell, x, y, canDistribute(this.view.state.selection));
    });
  }

  protected adornments(wantsControls: boolean) {
    const loaded = wantsControls ? plainInterface.get(() => this.updateAdornments()) : undefined;
    return loaded ? <loaded.TableAdornments table={this} {...this.measure()} /> : null;
  }
}
