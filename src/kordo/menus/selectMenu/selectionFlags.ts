/*
 * Describes a selection as a set of flags for the top toolbar, and decides whether it holds text
 * for the bar of formats. `selectionFlags` starts from `noFlags`, adds whether there is a range,
 * and lets `ownFlags` overwrite both with what the kind of selection yields. The helpers therefore
 * return only the flags they know about. Lists of ancestors run from the outermost block to the
 * innermost.
 */
import type { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { blocksAround } from '../../base/document/findNodes';
import { markerKind } from '../../base/schema/markerGroupFinder';
import { hasRole, isClosedBox } from '../../base/schema/nodeRoles';
import type { TopMenuState } from '../../base/store/actions';
import { typingCellTypes } from '../../base/tables/cellTypeInfo';
import { isInTable } from '../../base/tables/tableFinders';

/** The blocks that turn into each other, which are also those whose text takes formats. */
const isTextBlock = (node: Node) => hasRole(node, 'line', 'box', 'list');

/**
 * Gives the values for whatever a helper leaves out, and its keys define `SelectionFlags`: a flag
 * missing here is missing in the type, too.
 */
const noFlags = {
  nodeSelectionNodeType: null,
  cannotTransform: false,
  hasText: false,
  hasRange: false,
  isInList: false,
  isInHead: false,
  isInTable: false,
  isInOneTableCell: false,
  isInSmartTable: false,
  isInCodeblock: false,
  isInCalloutContent: false,
  isInTovrasil: false,
  isInBlockquote: false,
} satisfies Partial<TopMenuState>;

export type SelectionFlags = Pick<TopMenuState, keyof typeof noFlags>;

/** The paragraphs of a date, a choice or a member aren't written in. */
function holdsText(node: Node, parent: Node | undefined): boolean {
  // false outside a cell and undefined in a cell without a type; both mean that the paragraph can
  // be written in.
  const cellType = parent?.type.name === 'td' && parent.attrs.typeInfo?.type;
  return node.type.name !== 'p' || !cellType || typingCellTypes.includes(cellType);
}

function flagsOfText({ $from, $to }: Selection): Partial<SelectionFlags> {
  const ancestors = blocksAround($from);
  const isIn = (name: string) => ancestors.some(({ type }) => type.name === name);
  // The outermost text block. For a paragraph right in a cell the ancestor before it is the cell,
  // whose type then decides; for a list in a cell it is the list, which counts as text whatever
  // the type.
  const textBlock = ancestors.findIndex(isTextBlock);
  const isInCodeblock = isIn('codeblock');
  return {
    isInList: ancestors.some(node => hasRole(node, 'list')),
    isInHead: isIn('h'),
    isInTable: ancestors.some(node => hasRole(node, 'table')),
    isInOneTableCell: $from.sameParent($to) && ancestors.at(-2)?.type.name === 'td' && isInTable($from),
    isInSmartTable: isIn('smarttable'),
    isInCodeblock,
    isInCalloutContent: ancestors.some(isClosedBox),
    isInTovrasil: ancestors.some(node => markerKind(node)),
    isInBlockquote: ancestors.some(node => hasRole(node, 'box') && !isClosedBox(node)),
    hasText: isInCodeblock || (textBlock >= 0 && holdsText(ancestors[textBlock], ancestors[textBlock - 1])),
  };
}

function flagsOfCells(selection: CellSelection): Partial<SelectionFlags> {
  // Reversed to find the innermost table, should one stand inside another.
  const table = blocksAround(selection.$from)
    .reverse()
    .find(node => hasRole(node, 'table'));
  if (!table) return {};
  // In a table of two by two, a1 to a2 fills a row but no column; a1 to a4 fills both, so the
  // table counts as selected itself.
  const isWhole = selection.isRowSelection() && selection.isColSelection();
  const isSmart = table.type.name === 'smarttable';
  return {
    isInTable: true,
    isInSmartTable: isSmart,
    hasText: !isSmart,
    nodeSelectionNodeType: isWhole ? table.type.name : null,
  };
}

function ownFlags(selection: Selection): Partial<SelectionFlags> {
  if (selection instanceof CellSelection) return flagsOfCells(selection);
  if (selection instanceof AllSelection) return { hasText: true };
  // Carets and ranges of text end up here, along with any other kind of selection; only node
  // selections go on.
  if (!(selection instanceof NodeSelection)) return flagsOfText(selection);
  const { type, isAtom } = selection.node;
  return {
    hasText: !isAtom,
    nodeSelectionNodeType: type.name,
    cannotTransform: !isTextBlock(selection.node),
  };
}

/** What the top toolbar enables its buttons by. */
export const selectionFlags = (selection: Selection): SelectionFlags => ({
  ...noFlags,
  hasRange: !selection.empty,
  ...ownFlags(selection),
});

/** Text that formats can be given to; a chip or a picture alone is none. */
export function hasSelectedText(selection: Selection): boolean {
  const isRange = selection instanceof TextSelection || selection instanceof AllSelection;
  if (!isRange || selection.empty) return false;
  let found = false;
  const { $from, from, to } = selection;
  $from.doc.nodesBetween(from, to, node => {
    found ||= node.isText;
    // false merely keeps the walk from going deeper; later siblings are still visited, so `found`
    // must hold on to true.
    return !found;
  });
  return found;
}
