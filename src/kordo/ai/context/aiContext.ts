import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { showAIPopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { answers } from '../answer/answers.carried';
import type { AIResultBlock } from '../answer/answerTypes';
import { calledAIHelper } from '../gateway/viewAIHelper';
import type { AIWriteRecord } from '../gateway/writeRecords';
import { AIPopoverMode, AIPopoverStatus } from './popoverStates';
import { aiConfig } from './scenarios';

/** What the input shows as an example of a scenario's prompt, to Chinese writers. */
const examplePrompts: { readonly [scenario: string]: string } = {
  outline: '写一份关于「时间管理」的分享大纲',
  article: '写一篇关于「如何养成阅读习惯」的文章',
  'social-media': '写一条推荐周末徒步路线的社交媒体文案',
  brainstorm: '为读书会想十个讨论话题',
  'todo-list': '列一份搬家前的待办清单',
  email: '写一封邀请同事参加项目复盘会的邮件',
  'meeting-agenda': '写一份一小时产品评审会的议程',
  'press-release': '写一篇新产品发布的新闻稿',
  'job-description': '写一份前端工程师的职位描述',
  'weekly-report': '写一份本周工作周报，包括进展、问题和下周计划',
  story: '写一个发生在雨夜车站的短故事',
  poem: '写一首关于秋天的诗',
};

/**
 * How much of the note goes to the assistant as context, in characters. An answer takes the place of all that was selected:
 * what the assistant hasn't read would be gone.
 */
export const contextLimit = 20_000;

const leastWidth = { chinese: 500, other: 560 };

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

/** The panel types its answer, or holds it: the app's question would cut that short. */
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
  if (!view || mustWait(view)) return;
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

/** The answer of a page, with the earlier ones that it continues. */
export function getRecordChain(records: readonly AIWriteRecord[], page: number): AIWriteRecord[] {
  const record = records[page - 1];
  if (!record) return [];
  const earlier = records.slice(0, page - 1);
  return [
    ...earlier.filter(({ requestInfo }) => record.dependents?.includes(requestInfo?.requestId ?? '')),
    record,
  ];
}

/** Its first two lines make a table what it is. */
const startsWithTable = ({ safeMessageText }: AIWriteRecord) => {
  const [head] = /(?:.+\n?){0,2}/.exec(safeMessageText.replace(/^\n+/, ''))!;
  return answers().parseAIMarkdownResult(head)[0]?.type === 'table';
};

const startOfBlock = /^\s*(?:(?:[-*+]|\d+[.)])\s|[>|])/;

/** Right below a list, quote or table a line of words would be a part of that. */
function goesBelow(text: string, next: string): boolean {
  const isInCode = (text.match(/^\s*```/gm)?.length ?? 0) % 2 === 1;
  const lastLine = text.slice(text.trimEnd().lastIndexOf('\n') + 1);
  return !isInCode && startOfBlock.test(lastLine) && /^\S/.test(next) && !startOfBlock.test(next);
}

const withOneLineEnd = (text: string) => text.replace(/\n{2,}$/, '\n');

/** The answers of a page as one text. */
export function chainText(chain: readonly AIWriteRecord[]): string {
  return chain.reduce((text, record, index) => {
    const next = record.safeMessageText;
    if (!index) return withOneLineEnd(next);
    if (startsWithTable(record) || goesBelow(text, next)) return `${text.replace(/\n*$/, '')}\n\n${next}`;
    return text + (text.endsWith('\n') ? '' : '\n') + withOneLineEnd(next);
  }, '');
}

export function mergeRecordChain(records: readonly AIWriteRecord[], page: number): AIResultBlock[] {
  const chain = getRecordChain(records, page);
  return chain.length
    ? answers().parseAIMarkdownResult(chainText(chain), chain.at(-1)?.requestInfo ?? undefined)
    : [];
}

/** A scenario's example, where the input shows one. */
export function examplePromptOf(scenarioName: string | null): string | undefined {
  const isKnown = scenarioName && Object.hasOwn(examplePrompts, scenarioName);
  return isKnown && editorStore.getState().client.isChinese ? examplePrompts[scenarioName] : undefined;
}

export function getInputPlaceholder(status: string, mode: string, scenarioName: string | null): string {
  if (status === AIPopoverStatus.Complete) return kordoL10n.t('ai write next');
  const example = examplePromptOf(scenarioName);
  if (mode !== AIPopoverMode.SelectedText) return example ?? kordoL10n.t('ai helps me write');
  return scenarioName ? (example ?? kordoL10n.t('ai how to edit')) : kordoL10n.t('ai how to edit or choose');
}

/** Where the popover stands in the page, below the caret. */
export function getPopoverGeometry(
  position: unknown,
): { width: number; left: number; top: number } | undefined {
  const view = currentView();
  if (!view?.state.doc || typeof position !== 'number') return;
  const style = getComputedStyle(view.dom);
  const left = Number.parseFloat(style.paddingLeft) || 0;
  const right = Number.parseFloat(style.paddingRight) || 0;
  const least = editorStore.getState().client.isChinese ? leastWidth.chinese : leastWidth.other;
  const { bottom } = view.coordsAtPos(Math.min(position, view.state.doc.content.size));
  return {
    width: Math.max(view.dom.clientWidth - left - right, least),
    left,
    top: bottom + window.scrollY,
  };
}
