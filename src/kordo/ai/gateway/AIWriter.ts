import type { Node } from 'prosemirror-model';
import { Selection } from 'prosemirror-state';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { isDevEnvironment } from '../../base/config/buildFlags';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { randomBase64UrlId } from '../../base/document/ids';
import { kordoL10n } from '../../base/l10n/localizer';
import { bytesToBase64 } from '../../base/text/base64';
import { isComposing } from '../../base/views/isComposing';
import { AIBlockManager } from './AIBlockManager';
import { AIWriteStatus, aiConstants, failureTextKey } from './aiConstants';
import { EventStream } from './EventStream';
import { followAnswer } from './followAnswer';
import { withBold, withoutBegunLine } from './growingText';
import type { AIWriteRecord, AIWriteRequest, AIWriteSnapshot } from './writeRecords';

/** The text as URL-safe base64 of its UTF-8 bytes. */
function toBase64Url(text: string): string {
  if (!text) return text;
  return bytesToBase64(new TextEncoder().encode(text))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');
}

const streamPath = '/third/ai-gateway/text-completion-stream-v2';
const streamEvents = ['CONTENT', 'AI_GENERATE_QUESTION', 'DONE', 'EXCEPTION'] as const;
type AIStreamEvent = (typeof streamEvents)[number];

interface AICompletionRequest {
  app_type: number;
  request_id: string;
  scenario_name: string;
  /** JSON text, as `toBase64Url` writes it. */
  description: string;
  auth?: string;
}

interface AIStreamMessage {
  event: AIStreamEvent;
  status?: { code?: number };
  data?: { text?: string; blocked_words?: { matchItem: string }[]; finish_reason?: string } | null;
}

const log = getLogger('ai');

const withSuffix = (name: string) =>
  name.endsWith(aiConstants.scenarioSuffix) ? name : name + aiConstants.scenarioSuffix;

/** A position that doesn't cut a character of two units. */
function wholeCharacters(text: string, length: number): number {
  const code = text.charCodeAt(length - 1);
  return length < text.length && code >= 0xd800 && code < 0xdc00 ? length + 1 : length;
}

/**
 * Asks the assistant and types what it answers. It tells of that by events: "writeStart", "writing",
 * "writeComplete" and "writeError".
 */
export class AIWriter extends AIBlockManager {
  status = AIWriteStatus.UnStart;
  requestParams?: Required<Omit<AIWriteRequest, 'meta'>> & Pick<AIWriteRequest, 'meta'>;
  eventSource: EventStream | null = null;
  aiMessageText = '';
  /** How much of the text has been queued for typing. */
  aiParsedLength = 0;
  aiQuestionList: string[] = [];
  aiWriteBlockedWords: { matchItem: string }[] = [];
  taskQueue: AIWriteSnapshot[] = [];
  /** Shows the end of the answer that grows in the note. */
  follow?: () => void;
  /** What was typed last, while the note still lacks its last line. */
  private begun?: AIWriteSnapshot;
  private requestTimer?: ReturnType<typeof setTimeout>;
  private messageGapTimer?: ReturnType<typeof setTimeout>;
  private taskTimer?: ReturnType<typeof setInterval>;

  request(request: AIWriteRequest): void {
    if (this.eventSource) {
      this.fail(409);
      return;
    }
    this.typeRest();
    if (!request.meta?.originRequestId) this.rememberAsked();
    if (request.writeToView) this.room.remember();
    this.follow = followAnswer(this);
    this.requestParams = this._getRequestParams(request);
    const { scenarioName, description, meta, isInputOptimize, streamOutput } = this.requestParams;
    const requestId = randomBase64UrlId();
    this.requestId = requestId;
    if (!isInputOptimize) {
      if (typeof description.scenarioName === 'string')
        description.scenarioName = withSuffix(description.scenarioName);
      this.prevRequestInfo = { scenarioName, description, requestId, meta };
    }
    // What is asked is the user's own text: it stays out of the log.
    log.info('AI Request Info', scenarioName, requestId);
    this.aiParsedLength = 0;
    if (!navigator.onLine || !this.hasService) {
      this.fail(400);
      return;
    }

    this.openStream(requestId);
    this.status = AIWriteStatus.Requesting;
    this.isResponseEnd = false;
    this.aiMessageText = '';
    this.aiQuestionList = [];
    this.aiWriteBlockedWords = [];
    if (this.requestParams.clearPrevText) this.aiWriteRecordList = [];
    if (streamOutput) {
      this.aiWriteRecordList.push({
        requestInfo: this.prevRequestInfo,
        dependents: this.requestParams.dependents,
        originMessageText: '',
        safeMessageText: '',
        questionList: [],
        status: AIWriteStatus.Requesting,
        meta,
      });
      this._startTask();
    }
    this.requestTimer = setTimeout(() => {
      this._stopTask();
      this._clearRequest();
      this.isResponseEnd = true;
      this.fail(504);
    }, aiConstants.firstEventTimeout);
  }

  /** An answer that the app has asked for grows in the note. */
  get growsInNote(): boolean {
    return this.status === AIWriteStatus.Requesting && !!this.requestParams?.writeToView;
  }

  /**
   * Undo takes back a question that has no answer in the note yet. In a shared note nobody could tell the line that was
   * made for that from an empty one beside it. Answers whether there is no such line to undo.
   */
  withdraw(): boolean {
    const { room, view } = this;
    if (!this.growsInNote || view.state.doc !== room.note) return false;
    this.trigger('removed');
    return room.note === room.unchanged;
  }

  /** Abandons the answer that is under way. */
  stop(clearRecords = true, focus = true): void {
    this._destroySSE();
    this._stopTask();
    clearTimeout(this.requestTimer);
    this.isResponseEnd = true;
    this.status = AIWriteStatus.UnStart;
    this.taskQueue = [];
    // Who has it go on later has that behind what the note shows.
    const record = this.begun && this.aiWriteRecordList.at(-1);
    if (record) record.originMessageText = withoutBegunLine(record.originMessageText);
    this.begun = undefined;
    this.requestId = null;
    if (clearRecords) this.aiWriteRecordList = [];
    if (!focus) return;
    try {
      this.view.focus();
    } catch {
      // The view may be gone already.
    }
  }

  /** Ends the assistant's work in the note. */
  complete(): void {
    const { tr, selection } = this.view.state;
    tr.setSelection(Selection.near(selection.$to, -1)).setMeta('addToHistory', false);
    if (!platform.getIsPad()) this.view.focus();
    this.view.dispatch(tr);
  }

  _getRequestParams(request: AIWriteRequest): NonNullable<AIWriter['requestParams']> {
    return {
      scenarioName: request.scenarioName ?? '',
      description: request.description ?? {},
      writeToView: request.writeToView ?? false,
      clearPrevText: request.clearPrevText ?? false,
      isInputOptimize: request.isInputOptimize ?? false,
      streamOutput: request.streamOutput ?? true,
      dependents: request.dependents ?? [],
      meta: request.meta,
    };
  }

  private openStream(requestId: string): void {
    const { scenarioName, description, isInputOptimize } = this.requestParams!;
    const { token } = this;
    const body: AICompletionRequest = {
      app_type: this.appType,
      request_id: requestId,
      scenario_name: isInputOptimize ? (scenarioName ?? '') : withSuffix(scenarioName ?? ''),
      description: toBase64Url(JSON.stringify(description)),
      ...(token && { auth: token }),
    };
    const other = isDevEnvironment ? localStore.getItem('aiRequestUrl') : null;
    const stream = new EventStream(other || this.ORIGIN + streamPath, {
      headers: { 'Content-Type': 'application/json' },
      credentials: token ? 'omit' : 'include',
      body: JSON.stringify(body),
    });
    for (const event of streamEvents) stream.on(event, ({ data }: { data: string }) => this.receive(data));
    stream.on('error', ({ status }: { status: number }) => this.streamFailed(status));
    this.eventSource = stream;
  }

  private streamFailed(status: number): void {
    clearTimeout(this.messageGapTimer);
    // After a failure that the gateway itself has told, the end of the stream is no news.
    if (this.isResponseEnd) return;
    log.error('xxx---eventSource_onError', status);
    clearTimeout(this.requestTimer);
    this.isResponseEnd = true;
    this.breakOff(500);
  }

  private receive(data: string): void {
    clearTimeout(this.requestTimer);
    clearTimeout(this.messageGapTimer);
    let message: AIStreamMessage;
    try {
      message = JSON.parse(data) ?? {};
    } catch {
      this.streamFailed(0);
      return;
    }
    const code = message.status?.code ?? 0;
    if (code === AIErrorCode.SUCCESS) this.takeMessage(message);
    else this.refused(code);
  }

  private takeMessage({ event, data: given }: AIStreamMessage): void {
    const data = given ?? {};
    const text = typeof data.text === 'string' ? data.text : '';
    if (event === 'CONTENT') {
      this.messageGapTimer = setTimeout(() => this.breakOff(504), aiConstants.nextEventTimeout);
      if (Array.isArray(data.blocked_words) && data.blocked_words.length)
        this.aiWriteBlockedWords = data.blocked_words;
      this._handleTextStream(text);
    } else if (event === 'AI_GENERATE_QUESTION') this._handleTextStream('', text);
    if (event === 'DONE' || (event === 'CONTENT' && data.finish_reason)) {
      this._clearRequest();
      this.isResponseEnd = true;
    }
    if (this.isResponseEnd && !this.requestParams?.streamOutput) this._onWriteComplete();
  }

  private refused(code: number): void {
    const { isInputOptimize, writeToView } = this.requestParams!;
    if (!isInputOptimize && this.prevRequestInfo) this.prevRequestInfo.errorCode = code;
    this.isResponseEnd = true;
    const message = kordoL10n.t(failureTextKey(code));
    if (code !== AIErrorCode.AUDIT_FAILED) this.typeWaiting();
    this._handleTextStream(`{color:#FF0000}${message}{color}`);
    if (code === AIErrorCode.AUDIT_FAILED && writeToView) {
      this.stop(false, false);
      const refusedId = this.aiWriteRecordList.pop()?.requestInfo?.requestId;
      if (refusedId) this._undoAIBlock(refusedId);
    }
    this.fail(code);
    void this.getUserCounter();
  }

  _handleTextStream(text = '', question = ''): void {
    const { streamOutput } = this.requestParams!;
    if (text) {
      this.aiMessageText += text;
      const { length } = this.aiMessageText;
      if (streamOutput) {
        for (let n = this.aiParsedLength; n <= length; n += aiConstants.typedCharacters) this.queue(n);
        this.queue(length);
      }
      this.aiParsedLength = length;
    }
    if (question) {
      this.aiQuestionList.push(question);
      if (streamOutput) this.queue(this.aiMessageText.length);
    }
  }

  private queue(length: number): void {
    this.taskQueue.push(this.snapshot(wholeCharacters(this.aiMessageText, length), [...this.aiQuestionList]));
  }

  private snapshot(length: number, questionList: string[]): AIWriteSnapshot {
    const originMessageText = this.aiMessageText.slice(0, length);
    return {
      id: Date.now(),
      requestInfo: this.prevRequestInfo,
      dependents: this.requestParams!.dependents,
      originMessageText,
      safeMessageText: this._getSafeText(originMessageText),
      questionList,
    };
  }

  /** Masks the passages that the gateway doesn't want to be seen. */
  _getSafeText(text: string): string {
    return this.aiWriteBlockedWords.reduce(
      (safe, entry) =>
        entry?.matchItem ? safe.replace(entry.matchItem, () => '*'.repeat(entry.matchItem.length)) : safe,
      text,
    );
  }

  /**
   * Somebody composes a word in the answer: were its line to change, keyboards would repeat the letters. Those of phones
   * open each word that the caret comes to, and a line that is as it was `typed` has no letters yet.
   */
  private isWordBegun(typed: Node): boolean {
    const made = isComposing(this.view) && this._findCurrentAIBlockInfo(this.requestId ?? '');
    const { from, to, $from } = this.view.state.selection;
    return !!made && from > made.start && to < made.end && !typed.children.includes($from.node(1));
  }

  _startTask(): void {
    this._stopTask();
    let isFirst = true;
    let typed = this.view.state.doc;
    let lastTurn = performance.now();
    const { writingInterval } = editorConfig.getConfig().artificialIntelligence;
    const usualTurn = Math.max(writingInterval, aiConstants.shortestTurn);
    const type = () => {
      if (this.isWordBegun(typed)) return;
      if (isFirst) {
        isFirst = false;
        this.trigger('writeStart', {
          aiWriteRecordList: this.aiWriteRecordList,
          meta: this.requestParams?.meta,
        });
      }
      // The timers of a hidden window are slowed down, and so is a phone that draws a table at each turn: letter by letter,
      // the answer would take minutes.
      const now = performance.now();
      const due = document.hidden ? Infinity : (now - lastTurn) / usualTurn;
      lastTurn = now;
      this.taskQueue.splice(0, Math.min(due, this.taskQueue.length) - 1);
      const task = this.taskQueue.shift();
      if (task) {
        this._takeAIText(task);
        typed = this.view.state.doc;
      } else if (this.isResponseEnd) {
        this._stopTask();
        this._onWriteComplete();
        if (this.requestParams?.writeToView) this.setVirtualSelection();
      }
    };
    this.taskTimer = setInterval(type, writingInterval);
  }

  _stopTask(): void {
    clearInterval(this.taskTimer);
  }

  _takeAIText(task: AIWriteSnapshot): void {
    const record = this.aiWriteRecordList.at(-1);
    const originMessageText = withBold(task.originMessageText);
    const safeMessageText = withBold(task.safeMessageText);
    if (record) {
      const { questionList } = task;
      Object.assign(record, { originMessageText, safeMessageText, questionList });
      record.status = AIWriteStatus.Writing;
    }
    if (this.requestParams?.writeToView) {
      const shown = withoutBegunLine(safeMessageText);
      const isWhole = !safeMessageText.slice(shown.length).trim();
      this.begun = isWhole ? undefined : { ...task, safeMessageText };
      this.appendAIBlockToView({ ...task, safeMessageText: shown });
    }
    this.tellWriting(task);
  }

  /** Nothing more comes that could tell what the last line is. */
  private writeBegun(): void {
    if (this.begun) this.appendAIBlockToView(this.begun);
    this.begun = undefined;
  }

  private tellWriting(task: AIWriteSnapshot): void {
    const { aiWriteRecordList, requestParams } = this;
    this.trigger('writing', { task, aiWriteRecordList, meta: requestParams?.meta });
  }

  /** All that has come of the answer is there at once. Answers whether any of it still waited to be typed. */
  private typeWaiting(): boolean {
    const last = this.taskQueue.at(-1);
    this.taskQueue = [];
    if (last) this._takeAIText(last);
    this.writeBegun();
    return !!last;
  }

  /** A new request doesn't cut short what still waits. */
  private typeRest(): void {
    this._stopTask();
    const record = this.aiWriteRecordList.at(-1);
    if (this.typeWaiting() && record) this.takeWhole(record);
  }

  /** All has come: signs that only looked like those of bold words stand as they are. */
  private takeWhole(record: AIWriteRecord): void {
    const whole = this.snapshot(this.aiMessageText.length, this.aiQuestionList);
    const { originMessageText, safeMessageText } = whole;
    const isShown = record.safeMessageText === safeMessageText;
    Object.assign(record, { originMessageText, safeMessageText, status: AIWriteStatus.Complete });
    if (this.requestParams!.writeToView && !isShown) this.appendAIBlockToView(whole);
    this.tellWriting(whole);
  }

  /** No more comes of the answer. Whoever hears of it stops the typing. */
  private breakOff(code: number): void {
    this.typeWaiting();
    this.fail(code);
  }

  _onWriteComplete(): void {
    this.status = AIWriteStatus.Complete;
    this.writeBegun();
    const record = this.aiWriteRecordList.at(-1);
    if (record?.requestInfo?.requestId === this.requestId && record?.status === AIWriteStatus.Writing)
      this.takeWhole(record);
    const safeMessageText = this._getSafeText(this.aiMessageText);
    const { requestId, requestParams } = this;
    this.trigger('writeComplete', { requestId, safeMessageText, meta: requestParams?.meta });
  }

  private fail(code: number): void {
    this._onWriteError(kordoL10n.t(failureTextKey(code)), code);
  }

  _onWriteError(message: string, code: number): void {
    this.trigger('writeError', { message, code, meta: this.requestParams?.meta });
  }

  _clearRequest(): void {
    if (this.eventSource) void this.getUserCounter();
    this._destroySSE();
  }

  _destroySSE(): void {
    clearTimeout(this.messageGapTimer);
    this.eventSource?.close();
    this.eventSource = null;
  }
}
