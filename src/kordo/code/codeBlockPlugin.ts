/*
 * Keeps the note's selection, history and decorations in step with the editors of its code blocks.
 * The plugin state holds the mark of the active block and a count of scroll requests; the plugin
 * view compares each new state with the one before and tells the block views what concerns them.
 * Events on the bus come the other way, asking for undo, redo, focus or a full selection. Block
 * views are looked up by position when they are needed, and a block without one is passed over.
 */
import { isHistoryTransaction } from 'prosemirror-history';
import { Fragment } from 'prosemirror-model';
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { browserChecks } from '../../common/dom/browserChecks';
import { getLogger } from '../../common/log/loggers';
import { codeOf, holdsMoreThanText } from '../base/blocks/blockLines';
import { codeBlockFor, inCodeblock, isCodeblock } from '../base/blocks/codeBlocks';
import { type HistoryDirection, stepNote } from '../base/commands/stepNote';
import { eventBus } from '../base/config/eventBus';
import { platform } from '../base/config/platform';
import { pluginKeys } from '../base/editor/pluginKeys';
import { mouseDownTracker } from '../base/page/mouseDownTracker';
import { storeSelectors } from '../base/store/storeSelectors';
import { nodeViewInstances } from '../base/views/nodeViewInstances';
import type { CodeBlockView } from './CodeBlockView';
import { codeBlockViewFor, setCodeBlockFocusForPos } from './codeBlockChanges';
import { codeFirst } from './codeFirst';
import { transformPastedHTML } from './pastedCode';

interface CodeBlockState {
  /** Marks the block that holds the whole selection. */
  activeDeco: DecorationSet;
  /** How often the caret was to be seen. */
  scrolls: number;
}

const codeBlockKey = new PluginKey<CodeBlockState>('codeblock');

const log = getLogger('codeblock');

const viewAt = (pos: number) => nodeViewInstances.getInstances<CodeBlockView>(pos)?.instance;

/**
 * Both ends must share a parent, so a selection that runs from one block into another has no block
 * around it, nor has a selected node.
 */
function blockAround(selection: Selection): { pos: number } | null {
  const { $from, $to } = selection;
  return !(selection instanceof NodeSelection) && $from.sameParent($to) ? codeBlockFor($from, false) : null;
}

function blockWithCaret(selection: Selection): CodeBlockView | undefined {
  const inside = blockAround(selection);
  return inside ? viewAt(inside.pos) : undefined;
}

function activeBlock({ $from, $to }: Selection): DecorationSet {
  if (!inCodeblock($from) || !inCodeblock($to)) return DecorationSet.empty;
  const { node, pos } = codeBlockFor($from, false)!;
  return DecorationSet.create($from.doc, [Decoration.node(pos, pos + node.nodeSize, { class: 'active' })]);
}

/** A line that is joined to code brings its dates and names along as text, which is all that code shows. */
function asCode({ doc, selection: { $from }, schema, tr }: EditorState): Transaction | null {
  const { parent } = $from;
  // Only the block where the selection begins is looked at. Once all its children are text there
  // is nothing left to do, which also ends the rounds in which ProseMirror calls
  // `appendTransaction` again after an appended change.
  if (!isCodeblock(parent) || parent.children.every(({ isText }) => isText)) return null;
  if (holdsMoreThanText(doc, $from.start(), $from.end(), true)) return null;
  parent.forEach((node, offset) => {
    if (node.isText) return;
    // The offsets are those from before any replacement, so each start is mapped through the
    // earlier ones. If a node of size 1 has become 10 characters, what follows it starts 9 further
    // on.
    const from = tr.mapping.map($from.start() + offset);
    tr.replaceWith(
      from,
      from + node.nodeSize,
      codeOf([Fragment.from(node)], schema, () => false),
    );
  });
  return tr;
}

/** Code in which a selection begins or ends that reaches beyond it: its editor would show none of that. */
function reachedBlocks({ $from, $to }: Selection): DecorationSet | null {
  if ($from.sameParent($to)) return null;
  const marks = [$from, $to]
    .filter(({ parent }) => isCodeblock(parent))
    .map($end => {
      // The selection is cut to this block: with code from 20 to 30 and a selection from 25 to 50,
      // the mark runs from 25 to 30.
      const [from, to] = [Math.max($from.pos, $end.start()), Math.min($to.pos, $end.end())];
      return Decoration.inline(from, to, { class: 'selected-code' });
    });
  if (browserChecks.isWebKit && isCodeblock($from.parent))
    marks.push(Decoration.node($from.before(), $from.after(), { class: 'selection-start' }));
  // `null` and not an empty set, so that the `decorations` prop can fall back on the active mark.
  return marks.length ? DecorationSet.create($from.doc, marks) : null;
}

/** What happens to the whole note, told to the code blocks that it concerns. */
class CodeBlocksOfNote {
  /** Blocks that lie inside the selection. */
  private covered = new Set<CodeBlockView>();
  /** The block that the caret is in. */
  private current?: CodeBlockView;
  /** A change elsewhere has just led the caret into code: what is undone next is that change. */
  private hasArrived = false;
  private editable: boolean;
  private isDark = storeSelectors.isDarkmodeEnabled();

  constructor(private readonly view: EditorView) {
    this.editable = view.editable;
    this.current = blockWithCaret(view.state.selection);
    // Class fields are set before this body runs, so the handlers exist by now. They keep the same
    // function objects, which `destroy` needs to take them off again.
    for (const [event, handler] of Object.entries(this.handlers)) eventBus.on(event, handler);
    eventBus.on('selectionChange', this.followSelection);
  }

  update(view: EditorView, before: EditorState): void {
    const { selection } = view.state;
    const left = this.current;
    this.current = blockWithCaret(selection);
    if (left !== this.current) left?.leave();
    // The flag is set when a change brings the selection from outside into a block. The next
    // change made within code clears it, and so does a mere move of the selection.
    if (view.state.doc !== before.doc)
      this.hasArrived = !!blockAround(selection) && !blockAround(before.selection);
    else if (!selection.eq(before.selection)) this.hasArrived = false;
    if (view.state.doc !== before.doc) this.current?.followChange();
    // The view passes that on only while it has the focus itself.
    const scrolls = codeBlockKey.getState(view.state)!.scrolls;
    if (scrolls !== codeBlockKey.getState(before)?.scrolls && !view.hasFocus()) this.current?.scrollToCaret();
    if (!selection.eq(before.selection)) {
      // After a change `followChange` has already been called, so this is for a move alone.
      if (view.state.doc === before.doc) this.current?.followSelection();
      eventBus.trigger('selectionChange', selection);
    }
    if (storeSelectors.isDarkmodeEnabled() !== this.isDark) {
      this.isDark = !this.isDark;
      eventBus.trigger('codeLooksChange');
    }
    if (view.editable !== this.editable) {
      this.editable = view.editable;
      view.state.doc.descendants((node, pos) => {
        if (isCodeblock(node)) viewAt(pos)?.followAccess();
        return !node.isTextblock;
      });
    }
  }

  destroy(): void {
    for (const [event, handler] of Object.entries(this.handlers)) eventBus.off(event, handler);
    eventBus.off('selectionChange', this.followSelection);
  }

  private step(pos: number, direction: HistoryDirection): void {
    if (!this.view.editable) return;
    const { $from, $to } = this.view.state.selection;
    // Who has selected more than code means what was done to all of that.
    const isOwn = !this.hasArrived && $from.sameParent($to);
    // `codeFirst` sees the state only if the step is the code's own; otherwise the note's history
    // is stepped as it stands. A selection within one block passes, one from a paragraph into code
    // doesn't.
    stepNote(this.view, direction, state => (isOwn ? codeFirst(state, pos, direction) : state));
    this.current?.followSelection();
  }

  private readonly handlers: { [event: string]: (pos: number) => void } = {
    codeblockUndo: pos => this.step(pos, 'undo'),
    codeblockRedo: pos => this.step(pos, 'redo'),
    takeInTypedText: () => this.current?.takeInTypedText(),
    codeblockCtrlA: pos => viewAt(pos)?.selectAll(),
    focusCodeblock: pos => setCodeBlockFocusForPos(this.view, this.view.state.doc.resolve(pos)),
  };

  private readonly followSelection = (selection: Selection): void => {
    // The bus is shared, so the selection may come from another view; only the very object that
    // this view holds now is followed.
    if (selection !== this.view.state.selection) return;
    const inside = codeBlockFor(selection.$from, false);
    const covered = new Set<CodeBlockView>();
    // If this doesn't hold, `covered` stays empty and the blocks covered until now are deselected
    // below.
    if (!selection.empty && !(selection instanceof NodeSelection) && !inside) {
      const { from, to } = selection;
      // A block at 10 with a node size of 7 has the end of its code at 16: a selection from 3 to
      // 16 covers it, one from 3 to 15 doesn't.
      this.view.state.doc.nodesBetween(from, to, (node, pos) => {
        // One in whose last line the selection ends goes with it whole.
        const block = isCodeblock(node) && pos >= from && pos + node.nodeSize - 1 <= to && viewAt(pos);
        if (block) covered.add(block);
        return !node.isTextblock;
      });
    }
    for (const block of this.covered) if (!covered.has(block)) block.deselectNode();
    // Blocks that stay covered are told again on every call, so both methods must bear being
    // repeated.
    for (const block of covered) selection instanceof AllSelection ? block.cover() : block.selectNode();
    this.covered = covered;
  };
}

export function onBlockConvertDone(
  view: EditorView,
  { targetNodeTypeName, start }: { targetNodeTypeName: string; start: number },
): true | undefined {
  if (targetNodeTypeName !== 'codeblock' || platform.getIsMobileClient()) return;
  const node = view.state.doc.nodeAt(start);
  if (!node) return;
  // The end of the text, just inside the block: one at 4 that holds 3 letters has a size of 5,
  // which gives 8. The selection is set there before the block is asked to take the focus.
  const end = start + node.nodeSize - 1;
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, end)));
  eventBus.trigger('focusCodeblock', start);
  return true;
}

export function codeBlockPlugin(): Plugin<CodeBlockState> {
  return new Plugin<CodeBlockState>({
    key: codeBlockKey,
    state: {
      init: () => ({ activeDeco: DecorationSet.empty, scrolls: 0 }),
      apply(tr, state, before, { selection }) {
        const isMoved = tr.docChanged || !selection.eq(before.selection);
        // A count shows a new request even if the one before it was the same: it goes from 4 to 5,
        // where a flag would stay true.
        const scrolls = state.scrolls + Number(tr.scrolledIntoView);
        // The old state is kept if nothing has moved. Otherwise the mark is built anew from the
        // new selection, so it needs no mapping through the change.
        if (!isMoved && scrolls === state.scrolls) return state;
        return { activeDeco: activeBlock(selection), scrolls };
      },
    },
    appendTransaction(transactions, _before, state) {
      // Undo, redo and synced changes don't call for this by themselves; one written change among
      // the transactions is enough.
      const isWritten = transactions.some(
        tr => tr.docChanged && !isHistoryTransaction(tr) && !tr.getMeta(pluginKeys.ySync),
      );
      return isWritten ? asCode(state) : null;
    },
    view: view => new CodeBlocksOfNote(view),
    props: {
      decorations: state =>
        reachedBlocks(state.selection) ??
        (platform.getIsMobile() ? codeBlockKey.getState(state)?.activeDeco : null),
      transformPastedHTML,
      // Drawn to the code's very start, a selection takes nothing of it: what is deleted must not join it.
      createSelectionBetween(_view, $anchor, $head) {
        const isAtStart = $head.parentOffset === 0 && isCodeblock($head.parent) && $anchor.pos < $head.pos;
        if (!isAtStart || !mouseDownTracker.lastMouseDownTarget) return null;
        // The nearest text selection before the block. If it lies before the anchor, the selection
        // would turn round, so `null` leaves the choice to ProseMirror.
        const above = Selection.findFrom($head.doc.resolve($head.before()), -1, true);
        return above && above.head >= $anchor.pos ? new TextSelection($anchor, above.$head) : null;
      },
      onBlockConvertDone,
      // The code editor shows its own.
      handleDropCursor: (_view, _candidate, x, y) =>
        document.elementFromPoint(x, y)?.closest('.cm-editor') ? { target: null } : undefined,
      handleScrollToSelection(view) {
        try {
          const { $from } = view.state.selection;
          if (!inCodeblock($from)) return false;
          codeBlockViewFor(view.state.doc.resolve($from.before()))?.scrollToCaret();
          // `true` keeps ProseMirror from scrolling by itself; outside code, or after an error,
          // `false` leaves that to it.
          return true;
        } catch (error) {
          log.error(`codeblock plugin handleScrollToSelection Error: ${(error as Error).message}`);
          return false;
        }
      },
    },
  });
}
