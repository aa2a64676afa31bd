import { setPageLanguage } from '../../common/dom/setPageLanguage';
import type { Untie } from '../../common/note/NoteLife';
import { parseJson } from '../../common/text/parseJson';
import { endAIWork } from '../base/ai/aiWork';
import type { EditorDelegator } from '../base/EditorDelegator';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteChanges } from '../base/noteChanges';
import { noteLives } from '../base/noteLives';
import { PLATFORM, SETUP_STATE } from '../base/pageConstants';
import { openTree } from '../base/tree/nodeRecords';
import { getHashProperty } from '../base/tree/treeImages';
import type { BaseUrl, MindMapRoot, ResourceMap } from '../base/tree/treeRecord';
import { generateBlockVqml } from '../base/tree/treeStorage';
import { walkTree } from '../base/tree/walkTree';
import { unsavedChanges } from '../base/unsavedChanges';
import { Connector } from './Connector';
import { type CoreLoaders, type CoreModule, coreOf, cores } from './cores';
import { isSameTree } from './merge/isSameTree';
import { carryOver, isNoNews, isOtherMap, withUnsavedChanges } from './merge/withUnsavedChanges';
import { NotifyDelegator } from './NotifyDelegator';
import { type MindMapSetupOptions, normalizeOptions } from './normalizeOptions';
import { pageCommands } from './pageCommands';
import { log, redact } from './pageLog';
import { pageQueries } from './pageQueries';
import { accessCommands, handOverSettings, keepSetting, showTheme } from './pageSettings';
import { showUnreadable } from './showUnreadable';
import type { VQInterface } from './VQInterface';

const holds = <Table extends object>(table: Table, name: string): name is keyof Table & string =>
  Object.hasOwn(table, name);

function optionsOf(payload: MindMapSetupOptions | string | undefined): MindMapSetupOptions | undefined {
  try {
    return typeof payload === 'string' ? parseJson(payload) : payload;
  } catch {
    return undefined;
  }
}

/** Between two tries to fetch a core: the connection may be away. */
const fetchPause = 2000;

/** The page's one object for the host: it sets notes up, and hands calls to the core that shows the tree. */
export class MindMapPage implements VQInterface {
  resourceBaseUrlList: BaseUrl[] = [];
  readonly notifyDelegator = new NotifyDelegator();
  readonly connector = new Connector({ notifyDelegator: this.notifyDelegator, invoker: this });
  /** "mindmap" or "outline" while a core is loaded. */
  mode = '';
  /** The core, from the moment that it can be asked. */
  editorDelegator?: EditorDelegator;
  /** As the host last wanted them: every core starts from a copy. */
  configs?: MindMapConfigs;
  resourcesMap: ResourceMap = {};
  /** The tree as the host last knew it, as JSON text. */
  previousData?: string;
  /** The same, but for trees of which the host only knows that they have changed: its newer ones lack those. */
  private givenData?: string;
  /** The host's newer tree, while a read-only page, a search or a snapshot shows the one before. */
  private awaited?: MindMapRoot;
  private stopWaiting?: Untie;
  currentData?: string;
  /** The node that links and images from the host go to. */
  editNodeId?: string;
  /** The node that has asked for a picture, until that comes. */
  pictureNodeId?: string;
  /** The page holds the tree itself until the core for it is ready. */
  private coming?: { tree: MindMapRoot; isAsHostKnowsIt: boolean; core?: EditorDelegator };

  constructor(readonly modules: CoreLoaders = cores) {}

  setup(payload?: MindMapSetupOptions | string, rest: object = {}): number | undefined {
    this.cleanup();
    const life = noteLives.begin();
    unsavedChanges.clear();
    const options = optionsOf(payload);
    try {
      const { configs, data } = normalizeOptions({ options: payload, rest });
      const { mindmapData, resourcesMap, outlineModeEnabled } = data;
      this.resourcesMap = resourcesMap;
      this.hostHas(mindmapData);
      this.configs = {
        data: mindmapData,
        module: mindmapData.module ?? false,
        platform: options?.rte?.platform || PLATFORM.ANDROID,
        ...configs,
      };
      life.access.setByHost(!configs.readonly);
      showTheme(configs.theme);
      setPageLanguage(configs.locale);
      const { isCorvantaChina } = configs;
      const mode = isCorvantaChina && outlineModeEnabled && this.modules.outline ? 'outline' : 'mindmap';
      if (isCorvantaChina) mindmapData.mode = mode;
      this.showTree(mindmapData, mode, true);
      if (Object.keys(resourcesMap).length === 0)
        this.notifyDelegator.notify('exportOrShareEnabled', { enabled: true });
      if (!isCorvantaChina) return;
      this.notifyDelegator.notify('setupDone');
      return SETUP_STATE.SUCCEED;
    } catch (error) {
      log.error(String(error));
      this.closeCore();
      this.previousData = undefined;
      this.configs = undefined;
      life.fail();
      showTheme(options?.theme);
      life.onEnd(showUnreadable(options?.rte?.locale));
      return SETUP_STATE.FAILED;
    }
  }

  /** Loads the core of that mode and gives it the tree. */
  async showTree(tree: MindMapRoot, mode: string, isAsHostKnowsIt = false): Promise<void> {
    // However far down one was in what was shown before.
    window.scrollTo(0, 0);
    const coming: NonNullable<MindMapPage['coming']> = { tree, isAsHostKnowsIt };
    this.coming = coming;
    const life = noteLives.current;
    const load = this.modules[mode]!;
    let module: CoreModule;
    try {
      module = await load();
    } catch (error) {
      log.error(`the ${mode} core can't be fetched:`, error);
      if (coming !== this.coming) return;
      life.setTimeout(() => {
        if (coming === this.coming) void this.showTree(coming.tree, mode, coming.isAsHostKnowsIt);
      }, fetchPause);
      return;
    }
    try {
      const Core = coreOf(module);
      if (coming !== this.coming || !this.configs) return;
      const readonly = !noteLives.current.access.isEditable;
      const given = { ...this.configs, readonly, data: coming.tree };
      const callback = () => {
        if (coming === this.coming) this.followCore(given);
      };
      coming.core = new Core({ ...given, callback });
      this.mode = mode;
    } catch (error) {
      log.error(`the ${mode} core can't be loaded:`, error);
    }
  }

  /** The core is ready, and learns what the host has said since it was made. */
  private followCore(given: MindMapConfigs): void {
    const { core, tree, isAsHostKnowsIt } = this.coming ?? {};
    if (!core || !tree || !this.configs) return;
    this.coming = undefined;
    this.editorDelegator = core;
    if (tree !== given.data) core.update(tree);
    handOverSettings(core, given, this.configs);
    if (this.resourceBaseUrlList.length) core.setResourceBaseUrlList?.(this.resourceBaseUrlList);
    // What a core fills in for itself is no change of the note.
    if (isAsHostKnowsIt) this.hostHas(core.getData() as MindMapRoot);
    noteLives.current.stand();
    this.connector.setup({ editorDelegator: core });
    this.checkShareEnabled();
  }

  private hostHas(tree: MindMapRoot, hasAll = true): void {
    this.previousData = JSON.stringify(tree);
    this.givenData = this.previousData;
    if (hasAll) unsavedChanges.saved(tree);
  }

  saved(tree: MindMapRoot): void {
    this.previousData = JSON.stringify(tree);
    this.hostHasRead(tree);
  }

  /** What is shown while a newer tree waits is in the one that was read, too. */
  private hostHasRead(tree: MindMapRoot): void {
    this.givenData = JSON.stringify(this.awaited ? this.shownTree : tree);
    unsavedChanges.saved(tree);
    this.awaited &&= tree;
  }

  /** A map that is a block of a note is saved by the core, which knows nothing of a newer tree that waits. */
  private saveBlock(answer: string): string {
    const { awaited } = this;
    const tree = this.getTree();
    if (!tree) return answer;
    this.hostHasRead(tree);
    return awaited ? JSON.stringify({ ...JSON.parse(answer), vqml: generateBlockVqml(tree) }) : answer;
  }

  /** What can't be written in goes on showing its tree. What is written after that must be in the newer one. */
  replaceTreeOnceWritable(tree: MindMapRoot): void {
    if (this.canWrite) {
      this.replaceTree(tree);
      return;
    }
    this.awaited = tree;
    this.previousData = JSON.stringify(tree);
    const life = noteLives.current;
    this.stopWaiting ??= life.access.onChange(() =>
      life.setTimeout(() => {
        if (this.canWrite && this.awaited) this.replaceTree(this.awaited);
      }),
    );
  }

  /** The host's newer tree takes the place of the one that is shown, or about to be. */
  replaceTree(tree: MindMapRoot): void {
    this.stopAwaiting();
    const { editorDelegator: core, coming, shownTree, givenData } = this;
    if (!core && !coming) return;
    const given: MindMapRoot | undefined = givenData && JSON.parse(givenData);
    // Who has something selected, or wants a step back, keeps it.
    if (shownTree && given && isNoNews(tree, given)) return;
    // What was written in another note has no place in this one: the host can still read it.
    const isOtherNote = given && given.name !== tree.name && isOtherMap(tree, given);
    if (isOtherNote) noteChanges.flush();
    const kept = isOtherNote ? undefined : shownTree && this.withUnsaved(tree, shownTree);
    if (coming) Object.assign(coming, { tree: kept || tree, isAsHostKnowsIt: !kept });
    const isOther = shownTree && isOtherMap(kept || tree, shownTree);
    core?.update(kept || tree, isOther ? undefined : carryOver);
    this.hostHas((!kept && (core?.getData() as MindMapRoot)) || tree, !kept);
    if (!kept) return;
    this.noteMerged(tree, kept);
    this.connector.tellChange(core ?? { getData: () => kept });
  }

  /** What was left out of the host's tree, or put elsewhere, stays so when the next one comes. */
  private noteMerged(newer: MindMapRoot, kept: MindMapRoot): void {
    unsavedChanges.noteChange(walkTree(openTree(newer)), kept);
  }

  private stopAwaiting(): void {
    this.stopWaiting?.();
    this.stopWaiting = undefined;
    this.awaited = undefined;
  }

  private withUnsaved(newer: MindMapRoot, shown: MindMapRoot): MindMapRoot | undefined {
    if (!this.givenData) return;
    const trees = { newer, given: JSON.parse(this.givenData), current: shown };
    return withUnsavedChanges(trees, unsavedChanges.sinceSaved());
  }

  /** While the note loads, the host's word alone says whether it may be edited. */
  get canWrite(): boolean {
    const { access, stands } = noteLives.current;
    return stands ? access.canWrite : access.isEditable;
  }

  /** What a save would hold; nothing until the note stands. */
  getTree(): MindMapRoot | undefined {
    const { shownTree, awaited } = this;
    return shownTree && awaited ? (this.withUnsaved(awaited, shownTree) ?? awaited) : shownTree;
  }

  /** The same for another core to show: what waited is in it. */
  takeTree(): MindMapRoot | undefined {
    const { awaited } = this;
    const tree = this.getTree();
    if (awaited && tree) {
      if (tree !== awaited) this.noteMerged(awaited, tree);
      this.givenData = JSON.stringify(awaited);
      this.stopAwaiting();
    }
    return tree;
  }

  private get shownTree(): MindMapRoot | undefined {
    const { stands } = noteLives.current;
    const tree = stands ? (this.editorDelegator?.getData() ?? this.coming?.tree) : undefined;
    return tree?.id ? (tree as MindMapRoot) : undefined;
  }

  execCommand(name: string, given?: unknown, ...more: unknown[]): unknown {
    const value = accessCommands.includes(name) && given === 'false' ? false : given;
    log.info('EXEC COMMAND', name, JSON.stringify(redact(name, value)));
    if (this.configs) keepSetting(this.configs, name, value);
    const core = this.editorDelegator;
    if (core && Object.hasOwn(core.commands?.execs ?? {}, name)) {
      if (name !== 'switchmode') return core.execCommand(name, value, ...more);
      return core.execCommand(name, typeof value === 'object' ? (value as { mode?: string })?.mode : value);
    }
    if (holds(pageCommands, name)) pageCommands[name](this, value as never);
  }

  queryCommandValue(name: string): string | undefined {
    const core = this.editorDelegator;
    if (core && Object.hasOwn(core.commands?.queryValue ?? {}, name)) {
      const answer = core.queryCommandValue(name);
      const text = typeof answer === 'string' ? answer : JSON.stringify(answer);
      return name === 'mindmapmodule' ? this.saveBlock(text) : text;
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
    const tree = this.getTree();
    if (!tree || this.previousData === undefined) return false;
    if (isSameTree(tree, JSON.parse(this.previousData))) return false;
    this.previousData = JSON.stringify(tree);
    return true;
  }

  /** Tells the host once every image of the tree has an address that an export can use. */
  checkShareEnabled(list?: BaseUrl[] | string): void {
    const life = noteLives.current;
    // A check that began earlier goes by this list too, and may tell the host before this one does.
    const asked = this.editorDelegator;
    if (list) asked?.setResourceBaseUrlList?.(list);
    const stop = life.setInterval(() => {
      const core = this.editorDelegator;
      const tree = this.getTree();
      if (life.state === 'unreadable') stop();
      if (!core || !tree) return;
      stop();
      if (list && core !== asked) core.setResourceBaseUrlList?.(list);
      const known = new Set<string | undefined>(this.resourceBaseUrlList.map(({ hash }) => hash));
      if (getHashProperty(tree).every(hash => !hash || known.has(hash)))
        this.notifyDelegator.notify('exportOrShareEnabled', { enabled: true });
    }, 200);
  }

  getVersion(): string {
    return '1.0.0';
  }

  /** Older hosts call these two; nothing is left for them to do. */
  getCurrentMode(): void {}
  setupCopyHandler(): void {}

  /** Takes the core off the page, ready or not, with the dialogs and answers that were meant for it. */
  closeCore(): void {
    const core = this.editorDelegator ?? this.coming?.core;
    noteChanges.flush();
    this.editorDelegator = undefined;
    this.coming = undefined;
    endAIWork();
    core?.cleanup();
  }

  cleanup(): void {
    noteLives.end();
    this.closeCore();
    this.stopAwaiting();
    this.editNodeId = undefined;
    this.pictureNodeId = undefined;
    this.previousData = undefined;
    this.currentData = undefined;
    this.mode = '';
  }
}
