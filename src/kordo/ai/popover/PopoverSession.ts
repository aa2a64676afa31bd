import type { EditorView } from 'prosemirror-view';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { EventAction } from '../../../common/analytics/vocabulary';
import type { NoteLife } from '../../../common/note/NoteLife';
import { cutTo } from '../../../common/text/cutTo';
import { WriteMode } from '../../base/config/AIConfig';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { kordoL10n } from '../../base/l10n/localizer';
import {
  type AIPopoverState,
  hideAIPopover,
  updateAIPopover,
  updateAIPopoverWriteRecodeList,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import type { AIDescription, AIRequestInfo, AIResultBlock } from '../answer/answerTypes';
import { renderAIResultHtml } from '../answer/renderAIResultHtml';
import {
  contextLimit,
  cutContextFromEnd,
  getContextBefore,
  getSelectionText,
  getTextBeforeWithTitle,
} from '../context/aiContext';
import { examplePromptOf } from '../context/popoverLook';
import { AIPopoverMode, AIPopoverStatus } from '../context/popoverStates';
import { getRecordChain, mergeRecordChain } from '../context/recordChain';
import { aiConfig, scenarioOf } from '../context/scenarios';
import type { AIWriter } from '../gateway/AIWriter';
import type { AIRequestMeta, AIWriteRecord, AIWriteRequest } from '../gateway/writeRecords';
import '../gateway/viewAIHelper';
import { report } from './aiAnalytics';
import { type AIMenuItem, AIMenuItemType, extraFields } from './menuEntries';

/** Settles a promise as `[null, value]` or `[error]`; an error takes the extra fields along. */
async function toErrorTuple<Value, Failure = Error>(
  promise: Promise<Value>,
  extra?: object,
): Promise<[null, Value] | [Failure, undefined]> {
  try {
    return [null, await promise];
  } catch (error) {
    if (extra) Object.assign(error as object, extra);
    return [error as Failure, undefined];
  }
}

const { Initial, Writing, Complete, Polishing } = AIPopoverStatus;

/** A prompt as it was typed, as the assistant has improved it, and which of them is in the input. */
export interface PolishState {
  before: string;
  after: string;
  selected: 0 | 1;
}

export interface StopOptions {
  cancelAtGateway?: boolean;
  close?: boolean;
  putInputBack?: boolean;
}

interface WriteCompleteEvent {
  requestId: string | null;
  safeMessageText: string;
  meta?: AIRequestMeta;
}

/** A prompt that is half-written when its panel closes is there again when the note's next one opens. */
const unsentPrompts = new WeakMap<NoteLife, string>();

const historyDelay = 2000;
const polishScenario = 'prompt-optimize';
/** Their message says more than that polishing failed. */
const tellingCodes = [400, 500, 504, AIErrorCode.EXCEED_REQUEST_LIMIT];

const popover = (): AIPopoverState => editorStore.getState().aiPopover;
const chainTextOf = (chain: readonly AIWriteRecord[]) =>
  chain.map(({ originMessageText }) => originMessageText).join('');

const toast = (type: string, messageText: string) => void popupHelpers.notifyAction({ type, messageText });

const isImprovement = (type: WriteMode | undefined) =>
  type === WriteMode.Override || type === WriteMode.Rewrite;

/**
 * One opening of the popover: what the user has typed, the requests that come of it, and what follows from
 * their outcome. What the popover shows beside the input stands in the store.
 */
export class PopoverSession {
  /** Replaced at every change. */
  state: { input: string; polish: PolishState | null };
  /** What was sent with the last words that the user wrote or chose. */
  private sent?: AIDescription;
  private readonly listeners = new Set<() => void>();
  private readonly handlers = {
    writeStart: () => this.showRecords(),
    writing: () => this.showRecords(),
    writeComplete: (event: WriteCompleteEvent) => this.completed(event),
    writeError: (event: { message: string; code: number; meta?: AIRequestMeta }) => this.failed(event),
  };

  /** `onInputPut` hears when the input gets a text that the user didn't type. */
  constructor(
    private readonly view: EditorView,
    private readonly onInputPut: () => void,
  ) {
    this.state = { input: unsentPrompts.get(noteLives.current) ?? '', polish: null };
  }

  private get writer(): AIWriter | undefined {
    return this.view.AIHelper;
  }

  /** An answer that the app has asked for since is heard by the app alone, and so would be the panel's next. */
  private follow(): void {
    const { writer, handlers } = this;
    for (const [event, handler] of Object.entries(handlers)) {
      writer?.remove(event);
      writer?.on(event, handler);
    }
  }

  /** Follows the writer; answers how to end that. */
  attach(): () => void {
    const { writer, handlers } = this;
    const note = noteLives.current;
    this.follow();
    return () => {
      for (const [event, handler] of Object.entries(handlers)) writer?.off(event, handler);
      unsentPrompts.set(note, this.state.input);
    };
  }

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  getState = () => this.state;

  private set(change: Partial<PopoverSession['state']>): void {
    this.state = { ...this.state, ...change };
    for (const listener of [...this.listeners]) listener();
  }

  private putInput(input: string): void {
    this.set({ input });
    this.onInputPut();
  }

  type(input: string): void {
    // A prompt that is typed on is no longer one of the two that were compared.
    const { polish } = this.state;
    const isCompared = polish && input === (polish.selected ? polish.after : polish.before);
    this.set({ input, polish: isCompared ? polish : null });
  }

  chooseScenario(scenarioName: string | null): void {
    dispatchToStore(updateAIPopover({ scenarioName, scenarioOther: null }));
  }

  private get chain(): AIWriteRecord[] {
    const { aiWriteRecordList, currPage } = popover();
    return getRecordChain(aiWriteRecordList, currPage);
  }

  /** Also with an answer that the app has asked for: another question would cut that short. */
  private get isBusy(): boolean {
    const { status } = popover();
    return status === Writing || status === Polishing || !!this.writer?.growsInNote;
  }

  /** Connects a request with the one that the conversation began with. */
  private metaFor(chain: readonly AIWriteRecord[]): AIRequestMeta {
    const last = chain.at(-1);
    return {
      status: popover().status,
      originRequestId: last?.meta?.originRequestId ?? last?.requestInfo?.requestId,
      originScenarioName: last?.meta?.originScenarioName ?? last?.requestInfo?.scenarioName,
    };
  }

  private start(request: AIWriteRequest, leavesEditor = platform.getIsPad()): void {
    // The keyboard of the device would cover the answer.
    if (leavesEditor) this.view.dom.blur();
    dispatchToStore(updateAIPopover({ status: Writing, scenarioName: null, scenarioOther: null }));
    this.follow();
    // What the app has asked for before is none of the panel's answers.
    this.writer?.request({ ...request, clearPrevText: !popover().aiWriteRecordList.length });
  }

  send(): void {
    if (this.isBusy) return;
    const { status, mode, scenarioName, scenarioOther } = popover();
    const { polish } = this.state;
    if (status === Complete) report('click_ask');
    else {
      const kind = polish ? ['without_reprompt', 'with_reprompt'][polish.selected] : 'normal';
      report(`click_ask_${kind}`, EventAction.AIHelpMeWrite);
    }
    const isFollowUp = status === Complete;
    const input = this.state.input || (isFollowUp ? '' : examplePromptOf(scenarioName)) || '';
    if (!input.trim()) return;
    const { chain } = this;
    const description: AIDescription = { input };
    // An option that was chosen together with the scenario.
    if (!isFollowUp && scenarioOther) Object.assign(description, extraFields(scenarioOther));
    if (isFollowUp)
      description.context = cutContextFromEnd(
        chain.map(({ originMessageText }) => originMessageText),
        false,
      );
    else if (mode === AIPopoverMode.SelectedText)
      description.context = cutTo(getSelectionText(), contextLimit);
    const { suggestedQuestionScenarioName, defaultScenarioName } = aiConfig();
    const scenario = isFollowUp ? suggestedQuestionScenarioName : scenarioName || defaultScenarioName;
    const meta = this.metaFor(chain);
    this.sent = description;
    this.set({ input: '', polish: null });
    this.start({ scenarioName: scenario, description, meta });
  }

  execAIByPageContent = (
    scenarioName: string | null,
    fields: Record<string, unknown> | null,
    onAnswer = false,
  ): void => {
    if (this.isBusy) return;
    const scenario = scenarioName ?? aiConfig().defaultScenarioName;
    const type = scenarioOf(scenario)?.type;
    const isRewrite = type === WriteMode.Rewrite;
    let { input } = this.state;
    let content = '';
    let chain: AIWriteRecord[] = [];
    if (onAnswer || popover().mode === AIPopoverMode.SelectedText) {
      if (onAnswer) chain = this.chain;
      content = getSelectionText(undefined, !isRewrite);
      if (isImprovement(type)) input = content;
      if (onAnswer) input = chainTextOf(chain);
    } else {
      const { to } = this.view.state.selection;
      input = isImprovement(type) ? getTextBeforeWithTitle(to) : getContextBefore(to);
    }
    if (!input && !content) {
      toast('error', kordoL10n.t('ai no content'));
      return;
    }
    const meta = this.metaFor(chain);
    this.start({ scenarioName: scenario, description: { input, ...fields }, meta });
  };

  execContinueAfter = (): void => {
    const { chain } = this;
    const info = chain.at(-1)?.requestInfo;
    if (!info || this.isBusy) return;
    const { continueAfter: _, input, ...others } = info.description ?? {};
    const dependents = [...new Set(chain.flatMap(({ requestInfo }) => requestInfo?.requestId ?? []))];
    const request = {
      scenarioName: info.scenarioName,
      description: { input, continueAfter: chainTextOf(chain), ...others },
      dependents,
      meta: this.metaFor(chain),
    };
    this.start(request, platform.getIsIPad());
  };

  execReload = (): void => {
    const { chain } = this;
    const last = chain.at(-1);
    if (!last || this.isBusy) return;
    const origin = popover().aiWriteRecordList.find(
      ({ requestInfo }) => requestInfo?.requestId === last.meta?.originRequestId,
    );
    const info = (origin ?? last).requestInfo;
    const request = {
      scenarioName: info?.scenarioName,
      description: { ...info?.description },
      meta: { ...this.metaFor(chain), reload: true },
    };
    this.start(request, platform.getIsIPad());
    report(info?.scenarioName ?? undefined);
  };

  ask = (question: string): void => {
    if (this.isBusy) return;
    const { chain } = this;
    const description = { input: question, context: chainTextOf(chain) };
    this.sent = description;
    this.set({ input: '', polish: null });
    this.start({
      scenarioName: aiConfig().suggestedQuestionScenarioName,
      description,
      meta: this.metaFor(chain),
    });
  };

  onMenuClick = (event: Pick<Event, 'stopPropagation' | 'preventDefault'>, entry: AIMenuItem): void => {
    event.stopPropagation();
    event.preventDefault();
    const { type, scenarioName, scenarioType, text } = entry;
    if (type === AIMenuItemType.History || type === AIMenuItemType.Preset) {
      const isFree = !scenarioName || scenarioName === aiConfig().defaultScenarioName;
      this.chooseScenario(isFree ? null : scenarioName);
      this.set({ polish: null });
      this.putInput(text);
      if (type === AIMenuItemType.Preset) report('custom-prompt', EventAction.AISticky);
      else report('recent_history', EventAction.AIRecent);
      return;
    }
    if (scenarioName && scenarioType === WriteMode.Create) {
      this.chooseScenario(scenarioName);
      report(scenarioName.toLowerCase(), EventAction.AIHelpMeWrite);
    } else if (scenarioName && isImprovement(scenarioType)) {
      const fields = extraFields(entry.other);
      this.execAIByPageContent(scenarioName, fields);
      const suffixes = scenarioName.startsWith('change-tone') ? [] : Object.values(fields);
      report([scenarioName, ...suffixes].join('_').toLowerCase(), EventAction.AIHelpMeImprove);
    } else if (!scenarioName) entry.callback?.(event);
    this.putInput('');
  };

  getNodeList = (): AIResultBlock[] => {
    const { aiWriteRecordList, currPage } = popover();
    return mergeRecordChain(aiWriteRecordList, currPage);
  };

  /** Answers whether the clipboard has it. */
  execCopy = async (): Promise<boolean> => {
    const { html, text } = renderAIResultHtml(this.getNodeList(), true);
    const parts = { 'text/html': html, 'text/plain': text };
    const item = Object.entries(parts).map(([type, part]) => [type, new Blob([part], { type })]);
    report('click_copy');
    const write = async () => navigator.clipboard.write([new ClipboardItem(Object.fromEntries(item))]);
    const [error] = await toErrorTuple(write());
    if (!error) toast('success', kordoL10n.t('Copy Succ'));
    return !error;
  };

  /** Lets the assistant improve the prompt that has been typed. */
  polish(): void {
    const { input, polish } = this.state;
    if (this.isBusy || !input.trim()) return;
    this.set({ polish: { before: polish?.before ?? input, after: polish?.after ?? '', selected: 0 } });
    dispatchToStore(updateAIPopover({ status: Polishing }));
    this.follow();
    this.writer?.request({
      scenarioName: polishScenario,
      description: { input },
      isInputOptimize: true,
      streamOutput: false,
    });
  }

  cancelPolish(): void {
    void this.writer?.setUserCancelCount();
    this.writer?.stop(false, false);
    dispatchToStore(updateAIPopover({ status: Initial }));
    this.set({ polish: null });
    this.onInputPut();
  }

  choosePrompt(selected: 0 | 1): void {
    const { polish } = this.state;
    if (!polish) return;
    this.set({ polish: { ...polish, selected } });
    this.putInput(selected ? polish.after : polish.before);
  }

  private showRecords(): void {
    const records = [...(this.writer?.aiWriteRecordList ?? [])];
    dispatchToStore(updateAIPopoverWriteRecodeList(records, Math.max(records.length, 1)));
  }

  private reloadHistoryLater(): void {
    if (platform.getIsDesktop() || platform.getIsIPad())
      noteLives.current.setTimeout(() => void this.writer?.getUserHistory(), historyDelay);
  }

  private polished(text: string): void {
    dispatchToStore(updateAIPopover({ status: Initial }));
    if (text) {
      const before = this.state.polish?.before || this.state.input;
      this.set({ input: text, polish: { before, after: text, selected: 1 } });
    } else {
      toast('error', kordoL10n.t('ai polish fail'));
      this.set({ polish: null });
    }
    this.onInputPut();
  }

  private completed({ requestId, safeMessageText, meta }: WriteCompleteEvent): void {
    if (popover().status === Polishing) this.polished(safeMessageText);
    else if (safeMessageText) {
      dispatchToStore(updateAIPopover({ requestId, status: Complete, showAlert: false }));
      this.reloadHistoryLater();
    } else {
      toast('error', kordoL10n.t('ai error again'));
      this.stop({ cancelAtGateway: false, putInputBack: !meta?.reload });
    }
  }

  private failed({ message, code, meta }: { message: string; code: number; meta?: AIRequestMeta }): void {
    if (popover().status === Polishing) {
      this.writer?.stop(false, false);
      dispatchToStore(updateAIPopover({ status: Initial }));
      this.set({ polish: null });
      this.onInputPut();
      toast('error', tellingCodes.includes(code) ? message : kordoL10n.t('ai polish fail'));
      return;
    }
    if (message) toast('error', message);
    report(
      'ask_result_failed',
      meta?.status === Complete ? EventAction.AIResultPanel : EventAction.AIHelpMeWrite,
    );
    if (code === AIErrorCode.AUDIT_FAILED) this.takeRefusedBack();
    // Nobody should have to type a prompt again because the network was away.
    else this.stop({ cancelAtGateway: false, putInputBack: !meta?.reload });
  }

  /** Takes the last answer off the conversation and shows what is left of that. */
  private dropLastRecord(): AIWriteRecord | undefined {
    const dropped = this.writer?.aiWriteRecordList.pop();
    const records = [...(this.writer?.aiWriteRecordList ?? [])];
    dispatchToStore(updateAIPopoverWriteRecodeList(records, Math.max(records.length, 1)));
    dispatchToStore(updateAIPopover({ status: records.length ? Complete : Initial }));
    return dropped;
  }

  /** A prompt that brought no answer is there again, to be changed. */
  private putPromptBack(asked: AIRequestInfo | null | undefined): void {
    const { scenarioName, description } = asked ?? {};
    // To go on with an answer, or to have another one, nobody has written anything.
    if (!description || description !== this.sent) return;
    const { input = '', context: _, ...scenarioOther } = description;
    if (scenarioName !== aiConfig().defaultScenarioName)
      dispatchToStore(updateAIPopover({ scenarioName, scenarioOther }));
    this.set({ input });
  }

  private takeRefusedBack(): void {
    const refused = this.dropLastRecord();
    if (!refused?.meta?.reload) this.putPromptBack(refused?.requestInfo);
    this.writer?.stop(false, false);
    this.onInputPut();
  }

  stop({ cancelAtGateway = true, close = false, putInputBack = false }: StopOptions = {}): void {
    const { writer } = this;
    if (cancelAtGateway) void writer?.setUserCancelCount();
    this.reloadHistoryLater();
    if (close) {
      writer?.stop(true, true);
      dispatchToStore(updateAIPopover({ show: false, aiWriteRecordList: [], status: Initial }));
      dispatchToStore(hideAIPopover());
      return;
    }
    writer?.stop(false, false);
    const last = writer?.aiWriteRecordList.at(-1);
    const isEmpty = last && !last.originMessageText;
    if (isEmpty) this.dropLastRecord();
    // What couldn't even be sent has left no record.
    const asked = writer?.prevRequestInfo;
    if (putInputBack && asked && (isEmpty || asked !== last?.requestInfo)) {
      this.putPromptBack(asked);
      setTimeout(this.onInputPut);
    }
    dispatchToStore(updateAIPopover({ status: popover().aiWriteRecordList.length ? Complete : Initial }));
  }

  /**
   * Closes the popover. What has been written stays, below the line that it was asked at, or on the clipboard
   * if the note has become read-only. Where neither can be, the popover stays.
   */
  async leave(): Promise<void> {
    // A question that nobody has answered yet gives way to the answer before it.
    if (!this.getNodeList().length) this.stop();
    const blocks = this.getNodeList();
    if (blocks.length && !this.view.editable && !(await this.execCopy())) return;
    this.stop({ close: true });
    this.writer?.insert(blocks);
  }
}
