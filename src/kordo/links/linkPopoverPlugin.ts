/*
 * Turns each desktop transaction into a small plugin state: a display mode, the decorations that
 * mark the form's range, and a list of store actions. Applying a transaction only collects the
 * actions; the plugin's view dispatches them once it is updated with that state, so a state that
 * no view receives leaves the store alone. Commands steer the outcome with a LinkMeta under
 * pluginKeys.link, and without one the selection and the link around it decide. On mobile the
 * state never changes, and a transaction only moves the tapped link along.
 */
import type { Node as DocNode, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, type Selection, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { type MarkExtent, markExtentAt } from '../base/document/findMarks';
import { followCaret } from '../base/document/keptRanges';
import { linkAroundSelection } from '../base/document/linkMarks';
import { canWrite } from '../base/editor/noteLives';
import { pluginKeys } from '../base/editor/pluginKeys';
import { showsShared } from '../base/editor/sharedMetas';
import {
  dismissLinkPopover,
  showCreateLinkPopover,
  showLinkEditPopover,
  showLinkInfoPopover,
  updateLinkDetailInfo,
} from '../base/store/actions';
import type { EditorAction } from '../base/store/editorSlice';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { followTappedLink, handleLinkClick, handleLinkTap, handleReadOnlyLinkClick } from './linkPointer';

export const LINK_CREATE_TEXT_AND_HREF = 'LINK_CREATE_TEXT_AND_HREF';
export const LINK_CREATE_HREF_ONLY = 'LINK_CREATE_HREF_ONLY';
/**
 * Works like `enterEdit`: it needs a link around the selection, and without one no form opens.
 */
export const LINK_EDIT_EXISTING = 'LINK_EDIT_EXISTING';

export interface LinkMeta {
  createLink?: string;
  /**
   * Closes the popover before any other request is looked at; the selection itself is not touched.
   */
  clearSelection?: boolean;
  /**
   * Only makes the link be looked at again although nothing moved: a caret still inside the link
   * gets the info panel in place of the form.
   */
  closePopover?: boolean;
  enterEdit?: boolean;
  /**
   * Handled apart from the other fields, so its action can follow one that opens or closes the
   * popover.
   */
  updateLinkInfo?: boolean;
  payload?: { link?: string; [field: string]: unknown };
}

interface LinkPopoverState {
  /**
   * Compared here only with 'hidden', to know whether there is something to dismiss. The finer
   * mode, with 'info', is in the store.
   */
  displayMode: 'hidden' | 'create' | 'edit';
  decos: DecorationSet;
  /** What this transaction tells the popover; the plugin's view passes it on once the state is shown. */
  actions: readonly EditorAction[];
}

declare module '../base/editor/pluginKeys' {
  interface PluginStates {
    link: LinkPopoverState;
  }
}

function mark(doc: DocNode, ranges: readonly { from: number; to: number }[]): DecorationSet {
  const attrs = { class: 'selectionDecoration' };
  return DecorationSet.create(
    doc,
    ranges.map(({ from, to }) => Decoration.inline(from, to, attrs)),
  );
}

/** Whether the selection came to the link as a writer's does who wants to know about it. */
function wantsInfo(tr: Transaction, before: Selection, { from, to }: MarkExtent): boolean {
  const { selection } = tr;
  // A caret at the edge is outside: for a link from 4 to 8, carets at 4 and 8 get no panel, 5 to 7
  // can.
  if (selection.empty && (selection.from === from || selection.from === to)) return false;
  const isNear = (a: number, b: number) => Math.abs(a - b) <= 1;
  // False only when this transaction selects exactly the link from elsewhere. For a link from 4 to
  // 8, coming from 4–7 (inside) or 3–8 (each end within one step) still counts, but a caret at 5
  // does not, as 8 is three steps away.
  return (
    !tr.selectionSet ||
    selection.from !== from ||
    selection.to !== to ||
    (!before.empty && before.from >= from && before.to <= to) ||
    (isNear(before.from, selection.from) && isNear(before.to, selection.to))
  );
}

/** Whether the text, the link or the caret's place that the form is about has outlasted what somebody else wrote there. */
function outlasts(tr: Transaction, before: Selection, isEdited: boolean): boolean {
  if (!showsShared(tr)) return false;
  if (isEdited) return linkAroundSelection(tr) !== null;
  if (!before.empty) return !tr.selection.empty;
  return !followCaret(tr, before.from).isGone;
}

/**
 * Others write, or the host does, while a form is being filled in: its place only moves along. Nor do others open a panel
 * that was closed.
 */
function isWrittenBeside(tr: Transaction, { selection: before }: EditorState): boolean {
  const { displayMode } = editorStore.getState().linkPopover;
  // Reads the store, not the plugin state. In 'info' mode the result is false, so the panel is
  // worked out anew with its shifted positions.
  if (displayMode === 'hidden') return showsShared(tr);
  const { $from, $to } = tr.selection;
  // Unchanged blocks keep their node object when the document changes, so `===` on the parent
  // holds however far an edit above has shifted the absolute position.
  const isPlace = ($now: ResolvedPos, $then: ResolvedPos) =>
    $now.parent === $then.parent && $now.parentOffset === $then.parentOffset;
  return (
    (displayMode === 'create' || displayMode === 'edit') &&
    tr.docChanged &&
    !tr.getMeta(pluginKeys.link) &&
    ((isPlace($from, before.$from) && isPlace($to, before.$to)) ||
      outlasts(tr, before, displayMode === 'edit'))
  );
}

function nextState(tr: Transaction, old: LinkPopoverState, before: EditorState): LinkPopoverState {
  // The actions must be emptied: this is a new state object, and the view would dispatch the
  // copied ones a second time.
  if (isWrittenBeside(tr, before)) return { ...old, decos: old.decos.map(tr.mapping, tr.doc), actions: [] };
  const { doc, selection } = tr;
  const { from, to } = selection;
  const meta: LinkMeta = tr.getMeta(pluginKeys.link) ?? {};
  const actions: EditorAction[] = [];
  // Decorations start empty, so the mark stays only where a branch below sets it again.
  const next = { ...old, decos: DecorationSet.empty, actions };
  const dismiss = () => {
    actions.push(dismissLinkPopover());
    next.displayMode = 'hidden';
  };
  const isRequest = !!meta.createLink && meta.createLink !== LINK_EDIT_EXISTING;
  const edits = meta.enterEdit || meta.createLink === LINK_EDIT_EXISTING;
  const moved = tr.docChanged || from !== before.selection.from || to !== before.selection.to;

  if (meta.clearSelection) dismiss();
  else if (isRequest) {
    // Any other request, such as LINK_CREATE_HREF_ONLY, leaves `text` out altogether.
    const modifyText = meta.createLink === LINK_CREATE_TEXT_AND_HREF;
    const text = modifyText ? { text: doc.textBetween(from, to) } : {};
    actions.push(showCreateLinkPopover({ modifyText, ...text, href: '', from, to }));
    next.displayMode = 'create';
    // A cell selection has a range for each cell, so the cells are marked singly and not
    // everything between the first and the last.
    next.decos = mark(
      doc,
      selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos })),
    );
  } else if (moved || meta.closePopover || edits) {
    const link = linkAroundSelection(tr);
    if (link) {
      if (!canWrite() && editorConfig.getConfig()?.mode === 'history') return { ...next, decos: old.decos };
      // The text is that of the whole link, but `from` and `to` are the selection's: a caret at 6
      // in "cdef" (4 to 8) gives "cdef", 6 and 6.
      const shown = { text: doc.textBetween(link.from, link.to), href: link.mark.attrs.href, from, to };
      if (edits) {
        actions.push(showLinkEditPopover({ modifyText: true, ...shown }));
        next.displayMode = 'edit';
        next.decos = mark(doc, [link]);
      } else if (wantsInfo(tr, before.selection, link)) {
        actions.push(showLinkInfoPopover(shown));
        next.displayMode = 'create';
      } else dismiss();
    } else if (old.displayMode !== 'hidden') dismiss();
  }

  if (meta.updateLinkInfo) {
    // Details are passed on only if the link at the selection still has the address they were
    // fetched for; others are dropped.
    const around = markExtentAt(selection.$from, doc.type.schema.marks.link);
    if (around && around.mark.attrs.href === meta.payload?.link) {
      actions.push(updateLinkDetailInfo(meta.payload as object));
    }
  }
  return next;
}

/** Decides when the desktop's link popover opens, how, and when it closes; passes clicks and taps to the host. */
export function linkPopoverPlugin(): Plugin<LinkPopoverState> {
  return new Plugin<LinkPopoverState>({
    key: pluginKeys.link,
    state: {
      init: () => ({
        displayMode: 'hidden',
        decos: DecorationSet.empty,
        actions: [],
      }),
      apply(tr, state, before) {
        if (!platform.getIsMobile()) return nextState(tr, state, before);
        followTappedLink(tr);
        return state;
      },
    },
    view: () => ({
      update(view: EditorView, before: EditorState) {
        const state = pluginKeys.link.getState(view.state);
        // On desktop each transaction makes a new state object, so a differing identity means
        // actions not yet passed on. An update that keeps the object sends nothing twice.
        if (state === pluginKeys.link.getState(before)) return;
        for (const action of state?.actions ?? []) dispatchToStore(action);
      },
    }),
    props: {
      decorations: state => pluginKeys.link.getState(state)?.decos,
      handleClickOn: handleLinkClick,
      handleTap: handleLinkTap,
      handleReadOnlyClick: handleReadOnlyLinkClick,
      handleDOMEvents: {
        click(_view, event) {
          const { target } = event;
          const isEmbedded = target instanceof Element && !!target.closest('object, embed');
          // Keeps the browser from following a link by itself on Ctrl or Cmd with the primary (0)
          // or middle (1) button.
          if ((event.ctrlKey || event.metaKey) && event.button <= 1 && !isEmbedded) event.preventDefault();
          return false;
        },
      },
    } as Plugin<LinkPopoverState>['props'],
  });
}
