import type { EditorView } from 'prosemirror-view';
import { localStore } from '../../../common/storage/localStore';
import { serviceOrigin } from '../../../common/trust/addresses';
import { platform } from '../../base/config/platform';
import { popupHelpers } from '../../base/editor/popupHelpers';
import { kordoL10n } from '../../base/l10n/localizer';
import { updateAIPopover } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { AIBlockManager } from './AIBlockManager';
import { successCode } from './aiConstants';

const gateway = '/third/ai-gateway/';

const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : []);

/** Lists that are shown again when the gateway can't be reached. */
const caches = { presetList: 'AI_PresetList', orderedScenarioList: 'AI_OrderedScenarioList' } as const;

function readCache(name: keyof typeof caches): any[] {
  return listOf(localStore.getJson(caches[name]));
}

function writeCache(name: keyof typeof caches, list: unknown[]): void {
  localStore.setItem(caches[name], JSON.stringify(list));
}

/** What the gateway answers beside the texts it writes. No operation throws. */
export class AIGatewayClient extends AIBlockManager {
  readonly ORIGIN: string;
  readonly appType = 0;
  requestId: string | null = null;
  /** The answer that is under way has ended, failed or been stopped. */
  isResponseEnd = false;

  constructor(view: EditorView) {
    super(view);
    // Not every host names one; its notes open all the same.
    this.ORIGIN = serviceOrigin(editorStore.getState().user.serviceHost) ?? '';
  }

  protected get token(): string {
    return editorStore.getState().user.authToken;
  }

  protected get hasService(): boolean {
    return this.ORIGIN !== '';
  }

  /** Without a service there is nobody to ask. */
  private addressOf(path: string): string {
    if (!this.hasService) throw new TypeError('no service is known');
    return this.ORIGIN + path;
  }

  private get authHeader(): Record<string, string> {
    return this.token ? { auth: this.token } : {};
  }

  async _get(path: string, query: Record<string, string> = {}): Promise<any> {
    const pairs = Object.entries(query).map(([name, value]) => `&${name}=${value}`);
    const address = `${this.addressOf(path)}?app_type=${this.appType}${pairs.join('')}`;
    return (await fetch(address, { headers: this.authHeader })).json();
  }

  async _post(path: string, fields: object = {}): Promise<any> {
    const response = await fetch(this.addressOf(path), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...this.authHeader },
      body: JSON.stringify({ app_type: this.appType, ...fields }),
    });
    return response.json();
  }

  /** The data of a good answer, else nothing. */
  private async read(name: string): Promise<any> {
    try {
      const { status, data } = await this._get(gateway + name);
      return status.code === successCode ? (data ?? {}) : undefined;
    } catch {
      return;
    }
  }

  /** Whether the gateway did as told; nothing when it couldn't be asked. */
  private async tell(name: string, fields: object): Promise<boolean | undefined> {
    try {
      return (await this._post(gateway + name, fields))?.status?.code === successCode;
    } catch {
      return;
    }
  }

  async getUserCounter(showToast = false): Promise<any> {
    const data = await this.read('user-request-counter');
    if (data) {
      const known = editorStore.getState().aiPopover;
      const { counter = known.counter, limit = known.limit, durationUnit = 'NOTHING' } = data;
      dispatchToStore(updateAIPopover({ counter, limit, durationUnit }));
    } else if (showToast) this._showToast(kordoL10n.t('ai network error'));
    return data;
  }

  async setUserCancelCount(): Promise<boolean | undefined> {
    if (this.isResponseEnd) return;
    const done = await this.tell('text-completion-stream/cancel', { request_id: this.requestId });
    if (done === false) void this.getUserCounter();
    return done;
  }

  async feedback(targetRequestId: string, like: number): Promise<boolean> {
    return (await this.tell('feedback', { target_request_id: targetRequestId, like })) === true;
  }

  async getUserHistory(): Promise<any[]> {
    const data = await this.read('list-history-ai-completions');
    if (!data) return [];
    const historyList = listOf(data.completions);
    dispatchToStore(updateAIPopover({ historyList }));
    return historyList;
  }

  private async loadCached(name: keyof typeof caches, data: any, field: string): Promise<any[]> {
    const list = data ? listOf(data[field]) : readCache(name);
    if (data) writeCache(name, list);
    dispatchToStore(updateAIPopover({ [name]: list }));
    return list;
  }

  async getUserPreset(): Promise<any[]> {
    return this.loadCached('presetList', await this.read('list-customized-ai-preset'), 'presets');
  }

  async getUserScenarioMenu(): Promise<any[]> {
    return this.loadCached('orderedScenarioList', await this.read('list-ai-scenario-menu'), 'scenarios');
  }

  async deleteUserHistory(guid: string): Promise<boolean> {
    const { historyList } = editorStore.getState().aiPopover;
    if (!Array.isArray(historyList)) return false;
    dispatchToStore(updateAIPopover({ historyList: historyList.filter(entry => entry?.guid !== guid) }));
    if (!(await this.tell('delete-history-ai-completions', { guid }))) return false;
    void this.getUserHistory();
    return true;
  }

  /** Phones leave it to the host to say what went wrong. */
  _showToast(message: string): void {
    if (message && (!platform.getIsMobile() || platform.getIsPad()))
      void popupHelpers.notifyAction({ type: 'error', messageText: message });
  }
}
