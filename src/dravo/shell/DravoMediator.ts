import { Mediator, type MediatorOptions } from '../../common/host/mediator/Mediator';
import type { SetupConfig } from '../../common/host/mediator/MediatorApp';
import { getLogger } from '../../common/log/loggers';
import { serviceOrigin } from '../../common/trust/addresses';
import { analytics } from '../base/analytics/analytics';
import { nativeLog } from '../base/log/nativeLog';
import { setBookCover } from '../base/store/actions';
import { dispatch } from '../base/store/pageStore';
import type { DravoApp } from './apps/DravoApp';
import { version } from './apps/version';

const host = globalThis as { noteEditor?: { onWebViewLoaded?: () => void } };

/** `VQ`: what the host calls, and what the page's own code asks. */
export class DravoMediator extends Mediator {
  private readonly appTable: MediatorOptions['apps'];

  constructor(options: MediatorOptions) {
    super(options);
    this.appTable = options.apps;
  }

  hasApp(name: string): boolean {
    return Object.hasOwn(this.appTable, name);
  }

  private get dravo(): DravoApp | undefined {
    return this.registry.dravo as DravoApp | undefined;
  }

  /** The page's boot call: tells the native app that the page is there. */
  fireUpAndroid(): void {
    if (!document.body) setTimeout(() => this.fireUpAndroid(), 100);
    else if (host.noteEditor?.onWebViewLoaded) host.noteEditor.onWebViewLoaded();
    else getLogger().error('Native did not set up `noteEditor` correctly');
  }

  /** The boot scripts call it; the editor's own listeners take copies. */
  setupCopyHandler(): void {}

  override setup(payload: SetupConfig | string): true | Promise<true> {
    const config: SetupConfig = typeof payload === 'string' ? JSON.parse(payload) : payload;
    const { client } = config.env ?? {};
    if (client === 'mac' || client === 'win') nativeLog.enableHostLog();
    if (String(config.user?.serviceHost).toLowerCase().includes('stage')) nativeLog.setVerboseLog(true);
    nativeLog.logHostCall('setup', config);
    return super.setup(config);
  }

  override activate(name: string, payload?: unknown, async = false): boolean | Promise<boolean> {
    const isActive = super.activate(name, payload, async);
    if (name === 'dravo' && isActive)
      analytics.setProps({
        version: `Dravo ${version}`,
        reporter: this.config?.analytics === true ? events => this.notify('analytics', events) : null,
      });
    return isActive;
  }

  override execCommand(command: string, value?: unknown, extra?: unknown): unknown {
    if (!this.initialized || command !== 'setbookcover') return super.execCommand(command, value, extra);
    dispatch(setBookCover(typeof value === 'string' ? JSON.parse(value) : (value as object)));
    return true;
  }

  /** Always text: what isn't, goes out as JSON. */
  override queryCommandValue(name: string, value?: unknown): string | undefined {
    try {
      const result = super.queryCommandValue(name, value);
      const text = typeof result === 'string' ? result : JSON.stringify(result);
      nativeLog.logCommandRecord({
        cmdTypeName: 'queryCmdVal',
        cmdName: name,
        cmdValue: value,
        returnValue: text,
        appendMsg: sizeMessage(name, result),
      });
      return text;
    } catch (error) {
      this.log.error(`queryCmdVal('${name}') Error：`, error);
      return '';
    }
  }

  /** The next editor that is set up shows this note. */
  resetConfigNoteContent(vqml: string, resources: object): void {
    const config = this.config;
    if (config) config.rte = { ...config.rte, vqml, html: undefined, resources };
  }

  convertCorvantaLinkToPublicLink(href: string): string {
    const [, user, shard, guid] = /^corvanta:\/\/\/view\/([^/]+)\/([^/]+)\/([^/]+)/.exec(href) ?? [];
    const service = serviceOrigin(this.config?.user?.serviceHost);
    if (!guid || !service) return href;
    return `${service}/shard/${shard}/nl/${user}/${guid}`;
  }

  // Answered by the editor

  getVersion = (): string => this.dravo?.getVersion() ?? version;
  getLogs = (): string => this.dravo?.getLogs() ?? '';
  getLogLevel = (): string => this.dravo?.getLogLevel() ?? '';
  setLogLevel = (name: string): void => this.dravo?.setLogLevel(name);

  get logs(): DravoApp['logs'] | undefined {
    return this.dravo?.logs;
  }
}

function sizeMessage(name: string, result: unknown): string | undefined {
  if (name === 'content') return `vqml的长度：${(result as { value?: string })?.value?.length ?? 0}`;
  if (name === 'resources') return `resources的个数：${Array.isArray(result) ? result.length : 0}`;
}
