import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { showAIPopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { calledAIHelper } from '../gateway/viewAIHelper';
import { AIPopoverMode, AIPopoverStatus } from './popoverStates';
import { aiConfig } from './scenarios';

/**
 * How much of the note goes to the assistant as context, in characters. An answer takes the place of all that was selected:
 * what the assistant hasn't read would be gone.
 */
export const contextLimit = 20_000;

const separator = '<*/>';
const untitled = ['无标题', '无标题笔记', 'Untitled note'];

/** Scenarios that the host runs itself: the notification that asks for it, and what it says. */
export const hostFeatureScenarios = new Map<string, [notification: string, info?: object]>([
  ['aippt', ['copilotWithAiPPT']],
]);

const currentView = () => getEditorInstance()?.view;

/**
 * The text of each block, which stays a line: "Buy milk" and "Call Ann" would be "Buy milkCall Ann". A block of the note
 * may hold the separator itself: it only splits once more.
 */
const piecesOf = (doc: Node, from: number, to: number): string[] =>
  doc
    .textBetween(from, to, separator, ' ')
    .split(separator)
    .map(text => `${text}\n`);

/** The panel would take an answer that grows in the note for its own, and end it. The writer is told to wait. */
export function mustWait(view: EditorView): boolean {
  const isWriting = !!calledAIHelper(view)?.growsInNote;
  if (isWriting) void popupHelpers.notifyAction({ type: 'info', messageText: kordoL10n.t('ai is writing') });
  return isWriting;
}

/** The panel types its answer, or holds it: another question would cut that short. */
export function isPanelInUse(): boolean {
  const { show, status } = editorStore.getState().aiPopover;
  return show && status !== AIPopoverStatus.Initial;
}

/** Opens the assistant at the selection, unless the host has switched it off. */
export function openAIPopover(
  status: string = AIPopoverStatus.Initial,
  mode?: string,
  scenarioName: string | null = null,
  scenarioOther: Record<string, unknown> | null = null,
): void {
  if (aiConfig().clientEnabled === false) {
    HostNotifier.send('aiClientDisabled');
    return;
  }
  const view = currentView();
  if (!view || isPanelInUse() || mustWait(view)) return;
  const { selection } = view.state;
  const chosen = mode ?? (selection.empty ? AIPopoverMode.Plain : AIPopoverMode.SelectedText);
  const pos = chosen === AIPopoverMode.SelectedText ? selection.to : selection.from;
  dispatchToStore(showAIPopover({ status, mode: chosen, pos, scenarioName, scenarioOther }));
}

function getNoteTitleForAI(): string {
  const title = (editorStore.getState().noteInformation.title ?? '').trim();
  return untitled.includes(title) ? '' : title;
}

/** The end of the text, from whole pieces; the first of them may pass the limit. */
export function cutContextFromEnd(pieces: readonly string[], withTitle = true): string {
  let text = '';
  for (let i = pieces.length - 1; i >= 0 && text.length <= contextLimit; i--) text = pieces[i] + text;
  const title = withTitle && getNoteTitleForAI();
  return (title ? `${title}\n${text}` : text).trim();
}

export function getContextBefore(position: number, pieces?: readonly string[]): string {
  const doc = currentView()?.state.doc;
  return cutContextFromEnd(pieces ?? (doc ? piecesOf(doc, 0, position) : []));
}

export function getSelectionText(pieces?: readonly string[], cut = true): string {
  const state = currentView()?.state;
  // The cell at which a selection of several has ended comes first in that.
  const ranges = [...(state?.selection.ranges ?? [])].sort((a, b) => a.$from.pos - b.$from.pos);
  const all = pieces ?? ranges.flatMap(({ $from, $to }) => piecesOf(state!.doc, $from.pos, $to.pos));
  return cut ? cutContextFromEnd(all, false) : all.join('').replace(/^\s*$|\n$/, '');
}

export function getTextBeforeWithTitle(position: number): string {
  const text = currentView()?.state.doc.textBetween(0, position, '\n') ?? '';
  return [getNoteTitleForAI(), text].filter(Boolean).join('\n');
}
