/*
 * Asks the AI gateway for counters, lists and small commands, and puts what comes back into the
 * popover state of the editor store. Reads go through `read` and commands through `tell`; both
 * catch what `_get` and `_post` reject with, so callers see a missing result instead of an
 * exception. An answer counts as good by the status code in its JSON body, as `dataOf` checks it.
 * Presets and scenarios also pass through local storage, which stands in when no good answer came.
 */
import type { EditorView } from 'prosemirror-view';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import { isRecord } from '../../../common/data/isRecord';
import { EventEmitter } from '../../../common/events/EventEmitter';
import { localStore } from '../../../common/storage/localStore';
import { serviceOrigin } from '../../../common/trust/addresses';
import { platform } from '../../base/config/platform';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { kordoL10n } from '../../base/l10n/localizer';
import { updateAIPopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import type { AIPrompt } from '../../base/store/slices/popovers/aiRecords';

const gateway = '/third/ai-gateway/';

type Fields = Record<string, unknown>;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const promptsOf = (value: unknown): AIPrompt[] => listOf(value).filter(isRecord);
/**
 * Null or undefined gives `known`, and so does anything that isn't a finite number: with `known`
 * 5, "12" gives 12 while "abc" gives 5. A real 0 is kept.
 */
const countOf = (value: unknown, known: number): number => {
  const count = Number(value ?? known);
  return Number.isFinite(count) ? count : known;
};

/** The data of a good answer, else nothing. */
function dataOf(answer: unknown): Fields | undefined {
  // Success without data gives an empty object, not undefined, because `tell` takes undefined for
  // a refusal.
  if (!isRecord(answer) || !isRecord(answer.status) || answer.status.code !== AIErrorCode.SUCCESS) return;
  return isRecord(answer.data) ? answer.data : {};
}

/** Lists that are shown again when the gateway can't be reached. */
const caches = { presetList: 'AI_PresetList', orderedScenarioList: 'AI_OrderedScenarioList' } as const;

function keptList(name: keyof typeof caches, data: Fields | undefined, field: string): unknown[] {
  // Only a missing answer falls back to storage. A good answer without the field gives an empty
  // list, and that replaces the stored one.
  if (!data) return listOf(localStore.getJson(caches[name]));
  const list = listOf(data[field]);
  localStore.setItem(caches[name], JSON.stringify(list));
  return list;
}

/** What the gateway answers beside the texts it writes. No operation throws. */
export class AIGatewayClient extends EventEmitter {
  readonly ORIGIN: string;
  readonly appType = 0;
  requestId: string | null = null;
  /** The answer that is under way has ended, failed or been stopped. */
  isResponseEnd = false;

  constructor(readonly view: EditorView) {
    super();
    // Not every host names one; its notes open all the same.
    this.ORIGIN = serviceOrigin(editorStore.getState().user.serviceHost) ?? '';
  }

  /**
   * Read from the store at each request, so a token that changes later is used without making a
   * new client.
   */
  protected get token(): string {
    return editorStore.getState().user.authToken;
  }

  protected get hasService(): boolean {
    return this.ORIGIN !== '';
  }

  /** Without a service there is nobody to ask. */
  private addressOf(path: string): string {
    // Both callers are async, so this reaches them as a rejected promise, which `read` and `tell`
    // treat like a failed network.
    if (!this.hasService) throw new TypeError('no service is known');
    return this.ORIGIN + path;
  }

  private get authHeader(): Record<string, string> {
    return this.token ? { auth: this.token } : {};
  }

  async _get(path: string, query: Record<string, string> = {}): Promise<unknown> {
    const pairs = Object.entries(query).map(([name, value]) => `&${name}=${value}`);
    const address = `${this.addressOf(path)}?app_type=${this.appType}${pairs.join('')}`;
    return (await fetch(address, { headers: this.authHeader })).json();
  }

  async _post(path: string, fields: object = {}): Promise<unknown> {
    // The HTTP status isn't looked at here. An error response with a JSON body is still handed on,
    // and `dataOf` judges it by the code inside.
    const response = await fetch(this.addressOf(path), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...this.authHeader },
      body: JSON.stringify({ app_type: this.appType, ...fields }),
    });
    return response.json();
  }

  private async read(name: string): Promise<Fields | undefined> {
    try {
      return dataOf(await this._get(gateway + name));
    } catch {
      return;
    }
  }

  /** Whether the gateway did as told; nothing when it couldn't be asked. */
  private async tell(name: string, fields: object): Promise<boolean | undefined> {
    try {
      return dataOf(await this._post(gateway + name, fields)) !== undefined;
    } catch {
      return;
    }
  }

  async getUserCounter(showToast = false): Promise<Fields | undefined> {
    const data = await this.read('user-request-counter');
    if (data) {
      // Taken after the answer has come, so a field that it lacks keeps the latest value in the
      // store.
      const known = editorStore.getState().aiPopover;
      const counter = countOf(data.counter, known.counter);
      const limit = countOf(data.limit, known.limit);
      const durationUnit = String(data.durationUnit ?? 'NOTHING');
      dispatchToStore(updateAIPopover({ counter, limit, durationUnit }));
    } else if (showToast) this._showToast(kordoL10n.t('ai network error'));
    return data;
  }

  async setUserCancelCount(): Promise<boolean | undefined> {
    if (this.isResponseEnd) return;
    const done = await this.tell('text-completion-stream/cancel', { request_id: this.requestId });
    // False means that the gateway answered and refused, so the counter is fetched anew. Undefined
    // means that it couldn't be asked, and another request is spared.
    if (done === false) void this.getUserCounter();
    return done;
  }

  async feedback(targetRequestId: string, like: number): Promise<boolean> {
    return (await this.tell('feedback', { target_request_id: targetRequestId, like })) === true;
  }

  async getUserHistory(): Promise<AIPrompt[]> {
    const data = await this.read('list-history-ai-completions');
    // The store isn't touched on failure: an empty result here doesn't empty the history that is
    // already shown.
    if (!data) return [];
    const historyList = promptsOf(data.completions);
    dispatchToStore(updateAIPopover({ historyList }));
    return historyList;
  }

  async getUserPreset(): Promise<AIPrompt[]> {
    const presetList = promptsOf(
      keptList('presetList', await this.read('list-customized-ai-preset'), 'presets'),
    );
    dispatchToStore(updateAIPopover({ presetList }));
    return presetList;
  }

  async getUserScenarioMenu(): Promise<unknown[]> {
    const data = await this.read('list-ai-scenario-menu');
    const orderedScenarioList = keptList('orderedScenarioList', data, 'scenarios');
    dispatchToStore(updateAIPopover({ orderedScenarioList }));
    return orderedScenarioList;
  }

  async deleteUserHistory(guid: string): Promise<boolean> {
    const { historyList } = editorStore.getState().aiPopover;
    // The entry leaves the store before the gateway is asked, so the list changes without waiting.
    // After a confirmed deletion the history is loaded again, and the caller doesn't wait for
    // that.
    dispatchToStore(updateAIPopover({ historyList: historyList.filter(entry => entry.guid !== guid) }));
    if (!(await this.tell('delete-history-ai-completions', { guid }))) return false;
    void this.getUserHistory();
    return true;
  }

  /** Phones leave it to the host to say what went wrong. */
  _showToast(message: string): void {
    // Pads count as mobile too, hence the second test: they get the message as desktops do.
    if (message && (!platform.getIsMobile() || platform.getIsPad()))
      void popupHelpers.notifyAction({ type: 'error', messageText: message });
  }
}
