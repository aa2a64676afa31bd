/*
 * Reads what the selected cells have in common and carries out table commands: copying, painting
 * heads and asking the host for fonts. Document changes go out as undoable transactions, while
 * requests to the host are plain messages. Nothing is remembered between calls.
 */
import type { EditorView } from 'prosemirror-view';
import type { MenuEntry } from '../../../common/ui/menu/menuTypes';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { asUndoStep } from '../../base/commands/undoSteps';
import { HostNotifier } from '../../base/host/hostNotifier';
import { defaultHeadBackground, headInfosOf, suitText } from '../../base/tables/headInfos';
import { lendCells } from '../../base/tables/LentCells';
import { forEachSelectedCell, selectTable } from '../../base/tables/tableSelection';
import { lendSelection } from '../../base/writer/lendSelection';

/** What the menus of desktops and the sheets of phones both offer. */

export interface AlignmentSummary {
  valign: string | false;
  halign: string | false;
  bgcolor: string | false;
}

/** What the selected cells have in common; false where they differ. */
export function selectedCellsAlignment(view: EditorView): AlignmentSummary {
  // Defaults go in before the comparison: an unset textAlign and an explicit 'left' agree as
  // 'left', while 'left' beside 'right' gives false. If no cell is visited, the sets stay empty
  // and the answer is false too.
  const found = { valign: new Set<string>(), halign: new Set<string>(), bgcolor: new Set<string>() };
  forEachSelectedCell(view.state.selection, ({ attrs }) => {
    found.valign.add(attrs.verticalAlign || 'top');
    found.halign.add(attrs.textAlign || 'left');
    found.bgcolor.add(attrs.backgroundColor || defaultHeadBackground);
  });
  const common = (values: Set<string>) => (values.size === 1 ? [...values][0] : false);
  return { valign: common(found.valign), halign: common(found.halign), bgcolor: common(found.bgcolor) };
}

export const divider: MenuEntry = { type: 'divider' };

export const alignmentRows = {
  horizontal: [
    ['Align content to left', 'left'],
    ['Align content to right', 'right'],
    ['Align content to center', 'center'],
  ],
  vertical: [
    ['Align content to top', 'top'],
    ['Align content to middle', 'middle'],
    ['Align content to bottom', 'bottom'],
  ],
} as const;

/** Where the page may not copy, the host does. */
export function copyTable(view: EditorView, pos: number): void {
  lendSelection(view);
  // Read after lendSelection, so that the transaction starts from the state which that call
  // leaves.
  const { selection, doc, tr } = view.state;
  view.dispatch(lendCells(selectTable(tr, doc.resolve(pos)), selection));
  view.focus();
  // The browser copies the current selection, hence the dispatch and the focus before this. A
  // refusal and an exception both leave the flag false, and then the host is asked.
  let isCopied = false;
  try {
    isCopied = document.execCommand('copy');
  } catch {}
  if (!isCopied) HostNotifier.send('copy');
}

export interface HeadPainting {
  view: EditorView;
  pos: number;
  color: string;
  idx: number;
  setAllHeader?: boolean;
}

export function setHeadBackground({ view, pos, color, idx, setAllHeader = false }: HeadPainting): void {
  const table = view.state.doc.nodeAt(pos);
  // An empty list stands for a view that can't be edited or a node of another type, so the test of
  // heads[idx] ends those cases as well.
  const heads = view.editable && table?.type.name === 'smarttable' ? headInfosOf(table) : [];
  // Even with setAllHeader, idx must name an existing head. The flag skips the colour comparison,
  // because other heads may still have a different colour.
  if (!heads[idx] || (!setAllHeader && heads[idx].cellStyle.background === color)) return;
  // Node attributes are immutable, so a new list is built. With idx 1 of three heads, heads 0 and
  // 2 pass through as the same objects.
  const painted = heads.map((head, i) =>
    setAllHeader || i === idx
      ? {
          ...head,
          style: suitText(head.style, color),
          cellStyle: { ...head.cellStyle, background: color },
        }
      : head,
  );
  view.dispatch(asUndoStep(view.state.tr.setNodeAttribute(pos, 'headInfos', painted)));
}

export function openFontLibrary(): void {
  HostNotifier.send('loadThirdPartyFontView');
  analyticsHelper('smarttable', 'font_library', 'brimleaf_font');
}
