import { closeHistory } from 'prosemirror-history';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isShiftHeld } from '../base/editor/frameworkInternals';
import { formsAsBlocks } from '../base/vqml/staging/formsAsBlocks';
import '../base/clipboard/pasteOptions';
import { transformPastedSliceChain } from '../base/clipboard/sliceTransforms';
import { editorConfig } from '../base/config/editorConfig';
import { clearPastedFormatting } from '../base/document/resetBlockFormatting';
import { changedRanges } from '../base/document/selectionRanges';
import { HostNotifier } from '../base/host/hostNotifier';
import { foreignContentPositions, foreignContentToBlocks } from '../base/vqml/foreignContent';
import { takePendingOpenDepths } from './ClipboardParser';
import { clipboardTextSerializer } from './clipboardText';
import { closeSlice } from './closeSlice';
import { repairGradientLinks } from './sourceQuirks';
import { normalizeWordLists } from './wordLists';

const intercepts = () => !!editorConfig.getConfig().clipboard.intercept;

/** The host owns the clipboard: it hears of the key, and comes back with the command. */
const askHost = (name: 'copy' | 'cut') => (_view: EditorView, event: Event) => {
  if (!intercepts()) return false;
  HostNotifier.send(name);
  event.preventDefault();
  return true;
};

function askHostToPaste(view: EditorView, event: Event): boolean {
  event.preventDefault();
  if (!intercepts()) return true;
  HostNotifier.send('pasteRequested', { plain: isShiftHeld(view) });
  (document.activeElement as HTMLElement | null)?.blur();
  const tools = document.querySelector('vq-tools');
  if (tools) getSelection()?.collapse(tools, 0);
  return true;
}

/** Ordinary blocks take the place of pasted foreign ones, as a step of their own to undo. */
function naturalize(transactions: readonly Transaction[], state: EditorState): Transaction | null {
  if (!transactions.some(transaction => transaction.getMeta('naturalizePasting'))) return null;
  const positions = new Set<number>();
  transactions.forEach((transaction, i) => {
    const later = transactions.slice(i + 1);
    const map = (pos: number, side: number) => later.reduce((at, { mapping }) => mapping.map(at, side), pos);
    for (const { from, to } of changedRanges(transaction)) {
      const range = TextSelection.between(state.doc.resolve(map(from, -1)), state.doc.resolve(map(to, 1)));
      const $from = state.doc.resolve(Math.min(range.from, map(from, -1)));
      const $to = state.doc.resolve(Math.max(range.to, map(to, 1)));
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
    const slice = transformPastedSliceChain(tr.doc.slice(start, end), state, {});
    tr.replaceRange(start, end, slice);
    clearPastedFormatting(tr, pos, pos + 1);
  }
  return tr;
}

/** The editor's part in copying and pasting; the commands do the rest. */
export const clipboardPlugin = (): Plugin =>
  new Plugin({
    key: new PluginKey('clipboard'),
    props: {
      handleDOMEvents: { copy: askHost('copy'), cut: askHost('cut'), paste: askHostToPaste },
      transformPastedHTML: html => repairGradientLinks(normalizeWordLists(formsAsBlocks(html))),
      transformPasted(slice) {
        const depths = takePendingOpenDepths();
        return depths ? closeSlice(slice, depths.openStart, depths.openEnd) : slice;
      },
      clipboardTextSerializer,
      transformPastedSlice: (slice, view, options) => transformPastedSliceChain(slice, view.state, options),
    },
    appendTransaction: (transactions, _, state) => naturalize(transactions, state),
  });
