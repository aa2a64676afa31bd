import { closeHistory } from 'prosemirror-history';
import { Fragment, Slice } from 'prosemirror-model';
import {
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isPlainPaste } from '../base/editor/frameworkInternals';
import { isToBeFitted } from '../base/editor/sharedMetas';
import { formsAsBlocks } from '../base/vqml/staging/formsAsBlocks';
import './pasteOptions';
import { copyBeforeNextKey } from '../base/clipboard/copiedAhead';
import { expectPaste } from '../base/clipboard/pastePlace';
import { editorConfig } from '../base/config/editorConfig';
import { clearPastedFormatting } from '../base/document/resetBlockFormatting';
import { changedRanges } from '../base/document/selectionRanges';
import { HostNotifier } from '../base/host/hostNotifier';
import { foreignContentPositions, foreignContentToBlocks } from '../base/vqml/foreignContent';
import { takePendingOpenDepths } from './ClipboardParser';
import { clipboardMarkup } from './clipboardMarkup.carried';
import { clipboardTextSerializer } from './clipboardText';
import { copyFromTitle, rangeFromTitle } from './copyFromTitle';
import { cutSelected } from './lastCut';

/** Gives the outermost nodes of one side what they must hold, from the depth on where they are closed. */
function fillSide(
  fragment: Fragment,
  side: 'first' | 'last',
  open: number,
  from: number,
  depth = 0,
): Fragment {
  const node = side === 'first' ? fragment.firstChild : fragment.lastChild;
  if (depth >= from || !node || node.isLeaf) return fragment;
  let content = fillSide(node.content, side, open, from, depth + 1);
  if (depth >= open) {
    const start = node.type.contentMatch;
    content = (start.fillBefore(content) ?? Fragment.empty).append(content);
    content = content.append(
      start.matchFragment(content)?.fillBefore(Fragment.empty, true) ?? Fragment.empty,
    );
  }
  return fragment.replaceChild(side === 'first' ? 0 : fragment.childCount - 1, node.copy(content));
}

/** The slice with its sides open no further than this. */
function closeSlice({ content, openStart, openEnd }: Slice, maxStart: number, maxEnd: number): Slice {
  const start = Math.min(openStart, maxStart);
  const end = Math.min(openEnd, maxEnd);
  return new Slice(fillSide(fillSide(content, 'first', start, openStart), 'last', end, openEnd), start, end);
}

const intercepts = () => !!editorConfig.getConfig().clipboard.intercept;

/** Cuts as Delete deletes: the framework itself would join code and text that are selected together. */
function cut(view: EditorView, event: ClipboardEvent): boolean {
  const { selection } = view.state;
  const { clipboardData } = event;
  if (!clipboardData || !view.editable || selection.empty) return false;
  const { dom, text } = view.serializeForClipboard(selection.content());
  clipboardData.clearData();
  clipboardData.setData('text/html', dom.innerHTML);
  clipboardData.setData('text/plain', text);
  event.preventDefault();
  cutSelected(view, dom.innerHTML);
  return true;
}

/** The host owns the clipboard: it hears of the key, and comes back with the command. */
const askHost = (name: 'copy' | 'cut') => (view: EditorView, event: ClipboardEvent) => {
  if (!intercepts()) return name === 'cut' && cut(view, event);
  copyBeforeNextKey(name);
  HostNotifier.send(name);
  event.preventDefault();
  return true;
};

/** The web view would copy the page's own elements, of which no note can make files, cards or lists again. */
const copyShown = (view: EditorView) => (event: ClipboardEvent) => {
  const range = rangeFromTitle(view);
  if (!range) return;
  event.preventDefault();
  if (intercepts()) {
    HostNotifier.send('copy');
    return;
  }
  const { html, plain } = copyFromTitle(view, range, { html: true, plain: true, resources: false });
  event.clipboardData?.setData('text/html', html);
  event.clipboardData?.setData('text/plain', plain);
};

/** Where no caret fits beside the selected block, as between code and the note's end, Chrome tells the page alone. */
const takeFromPage = (view: EditorView) => (event: Event) => {
  if (event.target === document.body && view.hasFocus()) view.dispatchEvent(event);
};

/** Who types on before the host answers, or while it has nothing to paste, still means the note. */
function returnAtKey(view: EditorView): void {
  const returnFocus = () => {
    if (document.activeElement === document.body && !view.isDestroyed && view.editable) view.focus();
  };
  document.addEventListener('keydown', returnFocus, { capture: true, once: true });
}

function askHostToPaste(view: EditorView, event: Event): boolean {
  event.preventDefault();
  if (!intercepts()) return true;
  expectPaste(view);
  HostNotifier.send('pasteRequested', { plain: isPlainPaste(view) });
  (document.activeElement as HTMLElement | null)?.blur();
  const tools = document.querySelector('vq-tools');
  if (tools) getSelection()?.collapse(tools, 0);
  returnAtKey(view);
  return true;
}

/** Ordinary blocks take the place of pasted foreign ones, as a step of their own to undo. */
function naturalize(transactions: readonly Transaction[], state: EditorState): Transaction | null {
  if (!transactions.some(isToBeFitted)) return null;
  const positions = new Set<number>();
  let pastedEnd = 0;
  transactions.forEach((transaction, i) => {
    const later = transactions.slice(i + 1);
    const map = (pos: number, side: number) => later.reduce((at, { mapping }) => mapping.map(at, side), pos);
    for (const { from, to } of changedRanges(transaction)) {
      const range = TextSelection.between(state.doc.resolve(map(from, -1)), state.doc.resolve(map(to, 1)));
      const $from = state.doc.resolve(Math.min(range.from, map(from, -1)));
      const $to = state.doc.resolve(Math.max(range.to, map(to, 1)));
      pastedEnd = Math.max(pastedEnd, map(to, 1));
      for (const { pos } of foreignContentPositions({ $from, $to })) positions.add(pos);
    }
  });
  const blocks = [...positions].filter(pos => state.doc.nodeAt(pos)?.attrs.simplifyOnPaste !== false);
  if (!blocks.length) return null;
  const tr = closeHistory(state.tr);
  for (const pos of blocks) {
    const start = tr.mapping.map(pos, -1);
    if (!foreignContentToBlocks(tr, pos)) continue;
    const end = tr.mapping.map(pos + 1, 1);
    // They stand where they are: the caret may be in code or a cell that came below them.
    const $context = tr.doc.resolve(start);
    const options = { $context, depth: $context.depth };
    const slice = clipboardMarkup().transformPastedSliceChain(tr.doc.slice(start, end), state, options);
    tr.replaceRange(start, end, slice);
    clearPastedFormatting(tr, pos, pos + 1);
  }
  // What is written next goes on behind all that was pasted.
  const end = Math.max(...blocks) + 1;
  if (!state.doc.textBetween(end, Math.max(end, pastedEnd), '', '*'))
    tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(end)), -1));
  return tr;
}

/** The editor's part in copying and pasting; the commands do the rest. */
export const clipboardPlugin = (): Plugin =>
  new Plugin({
    key: new PluginKey('clipboard'),
    view(view) {
      const onCopy = copyShown(view);
      const onKeyOfPage = takeFromPage(view);
      const keys = ['copy', 'cut', 'paste'];
      document.addEventListener('copy', onCopy, true);
      for (const key of keys) document.addEventListener(key, onKeyOfPage);
      return {
        destroy() {
          document.removeEventListener('copy', onCopy, true);
          for (const key of keys) document.removeEventListener(key, onKeyOfPage);
        },
      };
    },
    props: {
      handleDOMEvents: { copy: askHost('copy'), cut: askHost('cut'), paste: askHostToPaste },
      transformPastedHTML(html) {
        const markup = formsAsBlocks(html);
        const isOfWord = /mso|<o:p|data-listid/i.test(markup);
        const { normalizeWordLists, repairGradientLinks } = clipboardMarkup();
        return repairGradientLinks(isOfWord ? normalizeWordLists(markup) : markup);
      },
      transformPasted(slice) {
        const depths = takePendingOpenDepths();
        return depths ? closeSlice(slice, depths.openStart, depths.openEnd) : slice;
      },
      clipboardTextSerializer,
      transformPastedSlice: (slice, view, options) =>
        clipboardMarkup().transformPastedSliceChain(slice, view.state, options),
    },
    appendTransaction: (transactions, _, state) => naturalize(transactions, state),
  });
