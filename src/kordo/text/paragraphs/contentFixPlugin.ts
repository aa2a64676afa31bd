import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Selection, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { platform } from '../../base/config/platform';
import { hasRole } from '../../base/schema/nodeRoles';

/** Cells that hold picked items have no text to fix. */
const hasCapsules = (cell: Node) => ['multipleSelect', 'member'].includes(cell.attrs.typeInfo?.type);

const emptyElement = (tag: 'span' | 'img') => () => {
  const element = document.createElement(tag);
  if (tag === 'span') element.contentEditable = 'false';
  return element;
};

const widget = (pos: number, tag: 'span' | 'img', side: number) =>
  Decoration.widget(pos, emptyElement(tag), { key: `fix-${tag}-${side}`, side, ignoreSelection: true });

const lineStart = (pos: number) => widget(pos + 1, 'span', -10);

/** Safari's engine deletes a heading together with the word composed in it, before it writes that anew. */
const needsFix = ({ type }: Node) =>
  type.name === 'p' || (type.name === 'h' && (platform.getIsWin() || browserChecks.isWebKit));

/** Adds what a line of text needs where the caret could miss a place. */
function fixLine(found: Decoration[], node: Node, pos: number): boolean {
  if (needsFix(node)) {
    found.push(lineStart(pos));
    const { firstChild, lastChild } = node;
    if (firstChild?.type.name === 'crypt') found.push(widget(pos + 1, 'img', -1));
    if (lastChild?.isInline && lastChild.isAtom && !lastChild.isText)
      found.push(widget(pos + 1 + node.content.size, 'img', 1));
  }
  return hasRole(node, 'box', 'list', 'item', 'table', 'row', 'cell') && !hasCapsules(node);
}

const blocksInGroup = 16;

/**
 * Any change of the page costs a layout and a frame. So the lines of a whole group have their first widget,
 * and a caret that goes from one to the next changes nothing.
 */
function fixGroup(found: Decoration[], $pos: ResolvedPos): void {
  const { doc } = $pos;
  const first = groupOf($pos);
  const end = Math.min(first + blocksInGroup, doc.childCount);
  const fixed = new Set(found.map(({ from }) => from));
  doc.nodesBetween($pos.posAtIndex(first, 0), $pos.posAtIndex(end, 0), (node, pos) => {
    if (needsFix(node) && !fixed.has(pos + 1)) found.push(lineStart(pos));
    return isPlain(node);
  });
}

const isPlain = (node: Node) => hasRole(node, 'box', 'list', 'item');

function groupOf($pos: ResolvedPos): number {
  const index = $pos.index(0);
  return index - (index % blocksInGroup);
}

/** The group of a selection within a line that needs no more than the others there. */
function plainGroup({ $from, $to }: Selection): number | undefined {
  const { firstChild, lastChild } = $from.parent;
  const isText = (node: Node | null) => !node || node.isText;
  if (!$from.depth || !$from.sameParent($to) || !isText(firstChild) || !isText(lastChild)) return;
  for (let depth = 1; depth < $from.depth; depth++) if (!isPlain($from.node(depth))) return;
  return groupOf($from);
}

function fixSelectedLines({ doc, selection }: EditorState): DecorationSet {
  const found: Decoration[] = [];
  const { $from, $to } = selection;
  const fix = (node: Node, pos: number) => fixLine(found, node, pos);
  doc.nodesBetween($from.pos, $from.pos, fix);
  if (!$from.sameParent($to)) doc.nodesBetween($to.pos, $to.pos, fix);
  fixGroup(found, $from);
  return found.length ? DecorationSet.create(doc, found) : DecorationSet.empty;
}

/** Whether the change is typing in the line where the selection was: it needs what it has. */
function isTyping(tr: Transaction, { selection }: EditorState, { $from, empty }: Selection): boolean {
  const line = $from.parent;
  const before = selection.$from.parent;
  return (
    empty &&
    selection.empty &&
    $from.depth === selection.$from.depth &&
    $from.start() === selection.$from.start() &&
    tr.before.childCount === tr.doc.childCount &&
    line.type === before.type &&
    [line, before].every(({ firstChild, lastChild }) => firstChild?.isText && lastChild?.isText)
  );
}

const contentFixKey = new PluginKey<DecorationSet>('ContentFix');

/**
 * Gives the web view's caret places that it would miss beside blocks within a line: where the selection
 * begins and where it ends.
 */
export const contentFixPlugin = () =>
  new Plugin<DecorationSet>({
    key: contentFixKey,
    state: {
      init: (_config, state) => fixSelectedLines(state),
      apply(tr, fixes, before, state) {
        if (!tr.docChanged && !tr.selectionSet) return fixes;
        if (isTyping(tr, before, state.selection)) return fixes.map(tr.mapping, tr.doc);
        const group = plainGroup(state.selection);
        if (!tr.docChanged && group !== undefined && group === plainGroup(before.selection)) return fixes;
        return fixSelectedLines(state);
      },
    },
    props: { decorations: state => contentFixKey.getState(state) },
  });
