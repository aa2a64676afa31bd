/*
 * Runs one note editor at a time for the command object. Each `setup` ends the last editor,
 * completes the config, builds an editor and a contact card template, shows one of the two, and
 * registers both among the receivers that the host's commands go to. Router, cache, auth and logs
 * belong to the app and outlive the editors. `deactivate` puts the editor to sleep and keeps the
 * function that wakes it, which the next `activate` runs once. Editor events also refresh a status
 * bar, on debug or realtime pages.
 */
import { Auth } from '../../../common/host/Auth';
import { Cache } from '../../../common/host/Cache';
import type { AppHandles, MediatorApp } from '../../../common/host/mediator/MediatorApp';
import type { SetupConfig } from '../../../common/host/mediator/SetupConfig';
import { hostRoutes, Router } from '../../../common/host/Router';
import { errorTrace } from '../../../common/log/errorText';
import { localStore } from '../../../common/storage/localStore';
import { parseJson } from '../../../common/text/parseJson';
import { analytics } from '../../base/analytics/analytics';
import { commandState } from '../../base/editor/commandState';
import {
  type EditorPayload,
  type FilledPayload,
  initRequiredOptions,
} from '../../base/editor/DravoEditorConfig';
import { Editor } from '../../base/editor/Editor';
import { changeNotice } from '../../base/field/changeNotice';
import { EventType } from '../../base/field/eventTypes';
import { plainName } from '../../base/host/plainName';
import { ConsoleLogger } from '../../base/log/ConsoleLogger';
import { EditorLogger, editorLog, isLevel } from '../../base/log/editorLog';
import { NetworkLogger } from '../../base/log/NetworkLogger';
import { setRootLevel } from '../../base/log/setRootLevel';
import { trackRange } from '../../base/log/trackRange';
import { PluginManager } from '../../base/plugins/PluginManager';
import { renderCounter, renderStatusBar } from '../../base/store/ComponentManager';
import { getMargin } from '../../base/store/dravoStoreSelectors';
import { store } from '../../base/store/pageStore';
import type { Margin } from '../../base/store/slices/client';
import { Context } from '../../commands/context/Context';
import { Info } from '../../commands/context/Info';
import { Template } from '../../contactCards/Template';
import { allResources, toDict } from '../../media/resources/resource';
import { Realtime } from '../../realtime/Realtime';
import { countCharacters } from '../components/CharacterCounter';
import { DravoComponentManager } from '../components/DravoComponentManager';
import { createPlugins } from '../editor/pluginOrder';
import { translateEvents, translateRealtimeEvents } from './notifications';
import { version } from './version';

const contactCard = 'corvanta.contact.1';
const trackedStates = 'bold italic underline highlight strikethrough subscript superscript'.split(' ');
const trackedValues = 'justifyleft justifyright justifycenter fontsize fontname forecolor'.split(' ');

/**
 * The host's own names come first and nothing appears twice: `x bold` joined with the tracked
 * states gives `x bold italic underline` and so on. A missing list counts as empty.
 */
const withTracked = (given: string[] = [], always: string[]) => [...new Set([...given, ...always])];
const page = globalThis as { DEBUG?: boolean };

type StatusBarState = 'dirty' | 'focus' | 'readonly' | 'version';

/** Another app has the page: until the editor is back, nobody can write in its note, and it says nothing. */
function sleep(editor: Editor): () => void {
  // The order matters: the lock comes first, and a change notice that is still waiting is flushed
  // before the editor is silenced, while it can still be sent.
  const unlock = editor.life.access.lock();
  editor.leaveEditMode(true);
  changeNotice.flush();
  const speak = editor.silence();
  return () => {
    speak();
    unlock();
    // Asked only after the unlock, so the lock taken above no longer counts. The editor returns to
    // edit mode without the focus.
    if (!editor.readOnly && editor.config.stayInEditMode) editor.enterEditMode({ focus: false });
    // The host couldn't read the note meanwhile.
    if (editor.isModified()) changeNotice.note(editor);
  };
}

/** The editor as the page's command object knows it: builds one for each setup, and speaks for it. */
export class DravoApp implements MediatorApp {
  readonly isEditor = true;
  readonly runCommands: string[] = [];
  readonly logs = new ConsoleLogger();
  private readonly networkLogger = new NetworkLogger();
  currentMargin?: Margin;
  /**
   * Does nothing until `init` brings the real handles, so a notice sent earlier is dropped and
   * doesn't throw.
   */
  private handles: Pick<AppHandles, 'notify' | 'notifyAsync'> = { notify() {}, notifyAsync() {} };
  private readonly router = new Router({
    ...hostRoutes,
    // Looks up the handles at each call, as the router is built before `init` replaces them.
    // `cache` and `auth` take this router and so must stay below it.
    sendMessage: (name, info) => this.handles.notifyAsync(name, info),
    ignoreUnknownReplies: true,
  });
  private readonly cache = new Cache(this.router);
  private readonly auth = new Auth(this.router);
  private readonly receivers = new PluginManager();
  private purgesLogs = false;
  private editor?: Editor;
  private template?: Template;
  /**
   * Starts as a function that does nothing, so cleanup can call it before there was any
   * `activate`.
   */
  private storeUnsubscribe = () => {};
  private wake?: () => void;

  constructor() {
    // Capturing starts with the app, so that errors from before the first setup are in the log
    // too. The window listener is added once here and serves all later editors.
    this.logs.setCapturing(true);
    const log = new EditorLogger('dravo.api.wj');
    window.addEventListener('error', ({ error }) => log.severe(`Unhandled error: ${errorTrace(error)}`));
  }

  init(_mediator: unknown, handles: AppHandles): void {
    this.handles = handles;
  }

  setup(given: SetupConfig | string = {}): true {
    // Goes by what the previous setup asked for, since `setupLogging` sets the flag further down.
    // The first setup therefore keeps what was logged since the app was built.
    if (this.purgesLogs) this.logs.clear();
    const config: EditorPayload = typeof given === 'string' ? parseJson(given) : given;
    // A payload given as an object is changed in place from here on, so the caller's object gets
    // the version, the services and the filled options.
    config.version = version;
    this.cleanupInternal_();
    this.setupLogging(config);
    Object.assign(config, { cache: this.cache, auth: this.auth, router: this.router });
    // Must run before the lines below, which count on `config.rte` being there.
    initRequiredOptions(config);
    config.rte.trackStateChanges = withTracked(config.rte.trackStateChanges, trackedStates);
    config.rte.trackValueChanges = withTracked(config.rte.trackValueChanges, trackedValues);
    // The old wake function belongs to the editor that was just cleaned up; `activate` must not
    // run it for the new one.
    this.wake = undefined;
    const editor = new Editor(config.id ?? 'vq-note', config, {
      plugins: createPlugins,
      recordCommand: analytics.trackDravo,
    });
    this.editor = editor;
    // The counter, the notices and the status listeners are attached before `editor.setup()`, so
    // that an event sent during the setup, such as the first content load, isn't missed.
    this.followCounter(editor);
    translateEvents(editor, config.rte.imageConfig, this.handles);
    this.followStatus(editor);
    const template = new Template(config.id ?? 'vq-note', config, editor, root =>
      allResources(root).map(media => toDict(media)),
    );
    this.template = template;
    editor.setup();
    this.showCardOrNote(config, editor, template);
    if (editor.config.realtime.enabled) this.setupRealtime(config);
    // `cleanupInternal_` has emptied the receivers above, so those of earlier notes don't pile up.
    this.receivers.add(new Context(editor.life));
    this.receivers.add(new Info());
    this.receivers.add(template);
    this.receivers.add(editor);
    editor.context.statusbar.version = this.getVersion();
    renderStatusBar(editor.context.statusbar);
    return true;
  }

  setupRealtime(config?: EditorPayload): void {
    const { editor } = this;
    // Does nothing without an editor, or if the editor already has its realtime part, so a second
    // call doesn't attach the listeners twice.
    if (!config || !editor || editor.realtime) return;
    // The module is imported when this function is called, so pages that don't share notes needn't
    // load it.
    const load = async () => (await import('../editor/shareNote')).shareNote;
    editor.realtime = new Realtime(editor, config.rte?.active === false, load);
    translateRealtimeEvents(editor, this.handles);
    editor.on('realtimeServerVersionUpdated', () => this.refreshStatus('version'));
  }

  private followCounter(editor: Editor): void {
    // The setup's wish holds at first; what the host says later holds over further loads.
    let isWanted = Boolean(editor.config.components.counter);
    editor.on(EventType.CONTENT_LOADED, () => {
      // With a counter wished for in the setup, the first load shows it and uses up the wish. If
      // the host then hides it, the second load finds neither condition true and leaves it hidden.
      if (store.getState().components.counter.show) countCharacters();
      else if (isWanted) renderCounter(true);
      isWanted = false;
    });
  }

  /** A contact card has a surface of its own, in the place of the note's field. */
  private showCardOrNote(config: FilledPayload, editor: Editor, template: Template): void {
    const { note, rte } = config;
    const isCard = Boolean(config.template) || note.contentClass === contactCard;
    if (isCard) {
      config.template ??= {};
      const { template: card } = config;
      card.contentClass ??= note.contentClass;
      // Content is filled in only if the card has neither form, so one that brings `vqml` isn't
      // joined by the note's `html`. The config's own fields go before those in `rte`.
      if (!card.html && !card.vqml) {
        card.html = config.html ?? rte.html ?? '';
        card.vqml = config.vqml ?? rte.vqml ?? '';
      }
      // The editor has been set up for a card as well, so it has to stop listening before the
      // template takes over.
      editor.stopListening();
      template.setup(config);
    }
    // Both displays are set each time, as the note before may have been of the other kind.
    editor.field.style.display = isCard ? 'none' : '';
    template.getElement().style.display = isCard ? '' : 'none';
  }

  private setupLogging(config: EditorPayload): void {
    const { level, cachingEnabled, maxEntries = 1000, purgeLogsOnSetup = true } = config.logging ?? {};
    // A level kept in local storage beats the one in the config, and `CONFIG` is used if neither
    // is there. An empty stored text still wins, and `setLogLevel` reads it as `ALL`.
    this.setLogLevel(localStore.getItem('wj_loglevel') ?? level ?? 'CONFIG');
    // Left out, caching follows the page's debug flag; an explicit `false` holds even on a debug
    // page.
    this.logs.configure({ cachingEnabled: cachingEnabled ?? Boolean(page.DEBUG), maxEntries });
    this.purgesLogs = purgeLogsOnSetup;
    if (config.realtime?.enabled) {
      this.networkLogger.configure({ whitelist: ['resources'] });
      this.networkLogger.setCapturing(true);
    }
    if (page.DEBUG && localStore.getItem('wj_trackRange')) trackRange();
  }

  cleanup(): true {
    this.cleanupInternal_();
    // Sent only when cleanup is asked for from outside. `setup` uses `cleanupInternal_`, so the
    // host gets no `cleanupDone` between two notes.
    this.handles.notifyAsync('cleanupDone');
    return true;
  }

  cleanupInternal_(): true {
    // The fields keep pointing at the finished editor and template, which is why
    // `queryCommandValue` has to ask whether the editor's life is over.
    this.editor?.cleanup();
    this.template?.cleanup();
    this.receivers.clear();
    document.body.scrollTo(0, 0);
    window.scrollTo(0, 0);
    this.storeUnsubscribe();
    return true;
  }

  activate(): true {
    this.applyMargin();
    // Drops the earlier subscription first; two calls in a row would otherwise leave one that
    // nobody can end.
    this.storeUnsubscribe();
    this.storeUnsubscribe = store.subscribe(() => {
      // The store reports every change, so the margins are applied only if the selector returns a
      // different value from the last one.
      if (getMargin() !== this.currentMargin) this.applyMargin();
    });
    document.body.classList.remove('wj-deactivated');
    this.wake?.();
    this.wake = undefined;
    this.handles.notifyAsync('editorMode', { mode: 'formatting' });
    this.editor?.updateEmpty();
    return true;
  }

  private applyMargin(): void {
    this.currentMargin = getMargin();
    this.editor?.setFieldMargins(this.currentMargin);
    this.template?.setFieldMargins(this.currentMargin);
  }

  deactivate(): void {
    document.body.classList.add('wj-deactivated');
    this.storeUnsubscribe();
    // Keeps the first wake function. Going to sleep a second time would take another lock and lose
    // the function that opens the first.
    this.wake ??= this.editor && sleep(this.editor);
  }

  // The host's calls

  execCommand(name: string, value?: unknown, extra?: unknown): boolean {
    const plain = plainName(name);
    // The router looks first, and what it takes as its own never reaches the receivers.
    return this.router.fromHost(plain, value) || this.receivers.execCommand(plain, value, extra, true);
  }

  queryCommandEnabled(name: string, argument?: unknown): boolean {
    return this.receivers.queryCommandEnabled(plainName(name), argument, true);
  }

  queryCommandValue(name: string, argument?: unknown): unknown {
    // A finished editor has no note to give, and this answer says so. The editor chooser relies on
    // `success` and won't carry a note over without it.
    if (plainName(name) === 'content' && this.editor?.life.isOver) return { success: false };
    const value = this.receivers.queryCommandValue(plainName(name), argument, true);
    this.refreshStatus('dirty');
    return value;
  }

  queryCommandState(name: string, argument: unknown = null): boolean {
    const plain = plainName(name);
    return commandState(plain, () => this.receivers.queryCommandValue(plain, argument));
  }

  run(name: string): Promise<never> {
    return Promise.reject(new Error(`unknown command ${name}`));
  }

  setLogLevel(name?: string): void {
    const level = String(name || 'ALL').toUpperCase();
    // An unknown name leaves the level as it was, while a missing or empty one means `ALL`. Case
    // doesn't matter.
    if (isLevel(level)) setRootLevel(level);
  }

  getLogLevel(): string {
    return editorLog.level;
  }

  getLogs(): string {
    return this.logs.cache.map(({ formattedText }) => formattedText).join('\n');
  }

  getVersion(): string {
    // The server's part is empty until the editor knows it; `setupRealtime` refreshes the status
    // bar when it changes.
    if (this.editor?.config.realtime.enabled) return `WJ ${version} ${this.getRealtimeServerVersion()}`;
    return page.DEBUG ? `WJ ${version}` : version;
  }

  getRealtimeServerVersion(): string {
    return this.editor?.getRealtimeServerVersion() ?? '';
  }

  enablePrint(value?: unknown, options?: unknown): boolean {
    return this.editor?.execCommand('printpreview', value, options) ?? false;
  }

  disablePrint(): boolean {
    return this.enablePrint(null, { disable: true });
  }

  /** Where the sources lie, on a page that a developer runs from them. */
  getBuildPath(): string {
    const script = [...document.scripts].find(({ src }) => src.includes('/deps.js'));
    // A script at `base/src/deps.js` gives `base/src/`. A page without such a script gives an
    // empty text.
    return script?.src.replace(/\/deps\.js$/, '/') ?? '';
  }

  getComponentManager() {
    return DravoComponentManager;
  }

  getEditor(): Editor | undefined {
    return this.editor;
  }

  setEditorColor(color: string): void {
    this.editor?.setEditorColor(color);
  }

  // What developers see

  private followStatus(editor: Editor): void {
    editor.on(EventType.DELAYEDCHANGE, () => this.refreshStatus('dirty'));
    editor.on(EventType.EDIT_MODE_CHANGED, () => this.refreshStatus('readonly'));
    for (const type of [EventType.FOCUS, EventType.BLUR]) editor.on(type, () => this.refreshStatus('focus'));
  }

  private refreshStatus(name: StatusBarState): void {
    const { editor } = this;
    // Pages that are neither in debug mode nor realtime skip this work on each event.
    if (!editor || !(page.DEBUG || editor.config.realtime.enabled)) return;
    const value = {
      dirty: editor.dirty,
      focus: editor.isFocused(),
      readonly: editor.readOnly,
      version: this.getVersion(),
    }[name];
    const { statusbar } = editor.context;
    // Events come more often than the values change, so an equal value isn't rendered again.
    if (statusbar[name] === value) return;
    Object.assign(statusbar, { [name]: value });
    renderStatusBar(statusbar);
  }
}
