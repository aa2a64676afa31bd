import { parseJson } from '../../common/text/parseJson';
import type { EditorDelegator } from '../base/EditorDelegator';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { PLATFORM, SETUP_STATE } from '../base/pageConstants';
import { getHashProperty } from '../base/tree/treeImages';
import type { BaseUrl, MindMapRoot, ResourceMap } from '../base/tree/treeRecord';
import { Connector } from './Connector';
import { type CoreLoaders, coreOf, cores } from './cores';
import { NotifyDelegator } from './NotifyDelegator';
import { type MindMapSetupOptions, normalizeOptions } from './normalizeOptions';
import { pageCommands, pageQueries } from './pageCommands';
import { log, redact } from './pageLog';

const holds = (table: object | undefined, name: string): boolean => !!table && Object.hasOwn(table, name);

/** The page's one object for the host: it sets notes up, and hands calls to the core that shows the tree. */
export class MindMapPage {
  resourceBaseUrlList: BaseUrl[] = [];
  readonly notifyDelegator = new NotifyDelegator();
  readonly connector = new Connector({ notifyDelegator: this.notifyDelegator, invoker: this });
  /** "mindmap" or "outline" while a core is loaded. */
  mode = '';
  editorDelegator?: EditorDelegator;
  configs?: MindMapConfigs;
  resourcesMap: ResourceMap = {};
  /** The tree as the host last knew it, as JSON text. */
  previousData?: string;
  currentData?: string;
  /** The node that links and images from the host go to. */
  editNodeId?: string;
  /** Counts the trees shown: a core that arrives after its tree was replaced stays unused. */
  private shown = 0;

  constructor(readonly modules: CoreLoaders = cores) {}

  setup(payload?: MindMapSetupOptions | string, rest: object = {}): number | undefined {
    try {
      const { configs, data } = normalizeOptions({ options: payload, rest });
      const { mindmapData, resourcesMap, outlineModeEnabled } = data;
      const options = typeof payload === 'string' ? parseJson(payload) : payload;
      this.cleanup();
      this.resourcesMap = resourcesMap;
      if (Object.keys(resourcesMap).length === 0)
        this.notifyDelegator.notify('exportOrShareEnabled', { enabled: true });
      this.previousData = JSON.stringify(mindmapData);
      this.configs = {
        callback: () => this.followCore(),
        data: mindmapData,
        module: mindmapData.module ?? false,
        platform: options?.rte?.platform ?? PLATFORM.ANDROID,
        ...configs,
      };
      if (!configs.isCorvantaChina) {
        this.showTree(mindmapData, 'mindmap');
        return;
      }
      const mode = outlineModeEnabled && this.modules.outline ? 'outline' : 'mindmap';
      mindmapData.mode = mode;
      this.showTree(mindmapData, mode);
      this.notifyDelegator.notify('setupDone');
      return SETUP_STATE.SUCCEED;
    } catch (error) {
      log.error(String(error));
      return SETUP_STATE.FAILED;
    }
  }

  /** Loads the core of that mode and gives it the tree. */
  async showTree(data: MindMapRoot, mode: string): Promise<void> {
    this.shown += 1;
    const { shown } = this;
    try {
      const Core = coreOf(await this.modules[mode]!());
      if (shown !== this.shown || !this.configs) return;
      this.editorDelegator = new Core(data === this.configs.data ? this.configs : { ...this.configs, data });
      this.mode = mode;
    } catch (error) {
      log.error(`the ${mode} core can't be loaded: ${error}`);
    }
  }

  private followCore(): void {
    if (this.editorDelegator) this.connector.setup({ editorDelegator: this.editorDelegator });
    this.checkShareEnabled();
  }

  execCommand(name: string, value?: any, ...more: unknown[]): unknown {
    log.info('EXEC COMMAND', name, JSON.stringify(redact(name, value)));
    const core = this.editorDelegator;
    if (core && holds(core.commands?.execs, name)) {
      if (name !== 'switchmode') return core.execCommand(name, value, ...more);
      return core.execCommand(name, typeof value === 'object' ? value?.mode : value);
    }
    if (holds(pageCommands, name)) pageCommands[name](this, value);
  }

  queryCommandValue(name: string): string | undefined {
    const core = this.editorDelegator;
    if (core && holds(core.commands?.queryValue, name)) {
      const answer = core.queryCommandValue(name);
      return typeof answer === 'string' ? answer : JSON.stringify(answer);
    }
    if (holds(pageQueries, name)) return pageQueries[name](this);
  }

  queryCommandState(name: string): boolean | null {
    return name === 'rte.changes' ? this.isModified() : null;
  }

  queryCommandEnabled(name: string): boolean {
    if (name === 'paste' || name === 'copy') return true;
    if (name === 'undo') return this.editorDelegator?.canUndo() ?? false;
    if (name === 'redo') return this.editorDelegator?.canRedo() ?? false;
    return false;
  }

  /** Whether the tree has changed since the host last knew it; who asks is told once. */
  isModified(): boolean {
    if (this.previousData === undefined || !this.editorDelegator) return false;
    const data = JSON.stringify(this.editorDelegator.getData());
    if (data === this.previousData || data === '{}') return false;
    this.previousData = data;
    return true;
  }

  /** Tells the host once every image of the tree has an address that an export can use. */
  checkShareEnabled(list?: BaseUrl[] | string): void {
    const { shown } = this;
    const timer = setInterval(() => {
      if (shown !== this.shown) return clearInterval(timer);
      const core = this.editorDelegator;
      const tree = core?.getData();
      if (!core || !tree || Object.keys(tree).length === 0) return;
      clearInterval(timer);
      if (list) core.setResourceBaseUrlList?.(list);
      const images = new Set(getHashProperty(tree as MindMapRoot)).size;
      if (images === 0 || images === this.resourceBaseUrlList.length)
        this.notifyDelegator.notify('exportOrShareEnabled', { enabled: true });
    }, 200);
  }

  getVersion(): string {
    return '1.0.0';
  }

  /** Older hosts call these two; nothing is left for them to do. */
  getCurrentMode(): void {}
  setupCopyHandler(): void {}

  cleanup(): void {
    this.shown += 1;
    this.editorDelegator?.cleanup();
    this.editorDelegator = undefined;
    this.editNodeId = undefined;
    this.previousData = undefined;
    this.mode = '';
  }
}
