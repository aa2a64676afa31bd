/*
 * Stands between a page's host and its apps: checks that a call comes at a time when it can be
 * answered, turns JSON text into values, and passes the call to the active app or to the one whose
 * route claims it. `init` loads the bundled apps and announces the page; until they are loaded,
 * `setup` throws. `setup` gives each wanted app its part of the payload, activates the default app
 * and then reports `setupDone`. An app's `enabled` flag says whether its setup succeeded, and
 * `cleanups` lets asynchronous work notice that its setup is over.
 */
import { withoutNulls } from '../../data/withoutNulls';
import { browserChecks } from '../../dom/browserChecks';
import { EventEmitter } from '../../events/EventEmitter';
import { getLogger } from '../../log/loggers';
import { parseJson } from '../../text/parseJson';
import {
  assert,
  callText,
  HostRoutes,
  inSetupOrder,
  type TextCommands,
  toObject,
  toRecordOrText,
} from '../hostCalls';
import { notifyHost } from '../notifyHost';
import type { AppDescriptor, AppHandles, MediatorApp } from './MediatorApp';
import type { SetupConfig } from './SetupConfig';

/** Where the page keeps what the mediator knows. */
export interface MediatorRecord {
  activeApp(name: string | null): void;
  user(user: unknown): void;
  teamEdition(): void;
  /**
   * Called once an app's setup has given its result, and with false by `disableApp`.
   */
  enabledApp(name: string, enabled: boolean): void;
}

export interface MediatorOptions {
  /** The global's name, as its log and its errors call it. */
  name: string;
  /** Tells the host that the page can be set up. */
  readyNotification: string;
  /**
   * The key is the app's name in the registry, and also the name of its own section in the setup
   * payload.
   */
  apps: Record<string, AppDescriptor>;
  /** Sections of the setup payload that every app is given. */
  globalSections?: readonly string[];
  /**
   * The key tells what is about to be logged: `setup`, or `ec_`, `arg_` or `qcv_` before a command
   * without its module, such as `ec_resize` for `rte.resize`.
   */
  filterLogObject: (key: string, value: unknown) => unknown;
  record: MediatorRecord;
  /**
   * Looked up by the command without its module. A command found here has its value read by
   * `toRecordOrText` instead of `parse`.
   */
  textCommands?: TextCommands;
  /** Commands to which a null says something: to all others it is a field that the host leaves out. */
  nullCommands?: readonly string[];
  /** Sees every notification on its way out. */
  onNotify?: (name: string, info: object) => void;
}

/**
 * Each name is a method of the mediator and an optional one of an app, so `answer` can use it as a
 * key.
 */
type Answer = 'queryCommandEnabled' | 'queryCommandValue' | 'queryCommandState';

const breaks = '\n\n\n';
const json = (value: unknown) => JSON.stringify(value, null, 2);
const lineText = (value: unknown) => (typeof value === 'object' ? json(value) : String(value));
/** Hosts put the name of a module before some commands. */
const ownName = (command: string) => command.replace(/^.*\./, '');
/**
 * Runs in a later task, when the host's current call has returned.
 */
const later = (run: () => void) => void setTimeout(run);

/** A page's command object: hands every call of the host to the app that answers it. */
export class Mediator {
  /**
   * Without a prototype, a name such as `constructor` or the empty string finds no app.
   */
  readonly registry: Record<string, MediatorApp> = Object.create(null);
  readonly routes = new HostRoutes();
  readonly listeners = new EventEmitter();
  readonly log = getLogger('mediator');
  activeApp: string | null = null;
  /**
   * Stays after a cleanup. Set while `setupDone` is false, it also marks a setup that threw or is
   * still running.
   */
  config?: SetupConfig;
  initialized = false;
  setupDone = false;
  /** While set, another app becomes active only when the host says so. */
  lockDefaultApp = false;
  /** What began before the last cleanup is not carried on. */
  private cleanups = 0;

  constructor(protected readonly options: MediatorOptions) {
    document.addEventListener('DOMContentLoaded', () => this.init());
  }

  /** A page that makes its mediator later than its content has to call this itself. */
  async init(): Promise<void> {
    const { apps, readyNotification } = this.options;
    if (browserChecks.isFirefox) document.body.classList.add('firefox');
    const bundled = Object.keys(apps).filter(app => apps[app].bundled);
    // One bundled app that fails to load rejects the whole `init`: `initialized` stays false and
    // no ready notification goes out.
    await Promise.all(bundled.map(app => this.initApp(app)));
    // Has to come before the notification, since a host may answer that with `setup` straight
    // away.
    this.initialized = true;
    later(() => {
      // When no host takes it, there is one more try after 100 ms.
      if (!this.notify(readyNotification)) setTimeout(() => this.notify(readyNotification), 100);
    });
  }

  async initApp(name: string): Promise<MediatorApp> {
    if (this.registry[name]) return this.registry[name];
    const app = await this.options.apps[name].getApp();
    // Whoever asked at the same time may have been first.
    if (!this.registry[name]) app.init(this, this.register(name, app));
    // Read from the registry again, so that callers who asked at the same time share one app, even
    // if each load gave its own.
    return this.registry[name];
  }

  register(name: string, app: MediatorApp): AppHandles {
    // The checks come before the app is stored, so one that lacks a member never gets into the
    // registry. No `appType` counts as normal.
    assert([undefined, 'normal', 'background'].includes(app.appType), '');
    for (const member of ['setup', 'cleanup', 'activate', 'deactivate', 'run'] as const)
      assert(typeof app[member] === 'function', '');
    assert(!app.queries || typeof app.query === 'function', '');
    this.registry[name] = app;
    this.routes.add(name, app);
    // The registry key becomes the app's name, which `isWanted`, `sectionsFor` and `accept` rely
    // on. It is set before the app's `init` runs, because `register` is evaluated as an argument
    // of that call.
    app.name = name;
    app.enabled = false;
    // `listenTo` counts only for an app that has a `notify`.
    for (const heard of app.notify ? (app.listenTo ?? []) : [])
      this.listeners.on(heard, info => app.notify?.(heard, info));
    return { notify: this.notify, notifyAsync: this.notifyAsync, trigger: this.trigger };
  }

  isEnabled(name: string): boolean {
    return this.registry[name]?.enabled === true;
  }

  isActive(name: string): boolean {
    return this.activeApp === name;
  }

  getComponentManager(name = this.activeApp ?? ''): unknown {
    return this.registry[name]?.getComponentManager?.();
  }

  getEditor(name = this.activeApp ?? ''): unknown {
    return this.registry[name]?.getEditor?.();
  }

  // The host's calls

  setup(payload: SetupConfig | string): true | Promise<true> {
    const { name, filterLogObject, record } = this.options;
    // Either way the apps of the last setup are cleaned up first. The second branch is for a setup
    // that began but never finished: it may have left enabled apps, and if it is asynchronous it
    // must learn that it is outdated.
    if (this.setupDone) {
      this.log.warn(`${name}.setup() called without explicit ${name}.cleanup()`);
      this.cleanup();
    } else if (this.config) this.cleanupApps();
    assert(this.initialized, `wait for a "ready" notification before calling ${name}.setup()`);
    const config: SetupConfig = typeof payload === 'string' ? parseJson(payload) : payload;
    this.info(() => `${name}.setup(${json(filterLogObject('setup', config))})`);
    // `isWanted` and `sectionsFor` read the payload from here, so it has to be in place before
    // apps are chosen.
    this.config = config;
    record.user(config.user);
    if (config.env?.isSabrotel) record.teamEdition();
    // A lock left from the last setup would make `activate` below ask the host instead of
    // activating the default app.
    this.disableAppLock();
    const defaultApp: string = config.defaultApp || 'wj';
    if (config.async) return this.setupAsync(defaultApp);
    assert(this.registry[defaultApp], `unknown app to make default: ${defaultApp}`);
    // Without `async` nothing is loaded here: only apps already in the registry can be chosen.
    const chosen = Object.values(this.registry).filter(app => this.isWanted(app.name!, defaultApp));
    // A falsy result leaves just that app disabled and the loop goes on. A throw ends the setup,
    // with the apps before it still enabled.
    for (const app of inSetupOrder(chosen)) app.enabled = this.accept(app, app.setup(this.sectionsFor(app)));
    this.activate(defaultApp);
    return this.finishSetup();
  }

  cleanup(): void {
    this.cleanupApps();
    this.setupDone = false;
  }

  /** A setup that failed halfway leaves apps that are set up, too. */
  private cleanupApps(): void {
    // Counted even when no app is enabled, since an asynchronous setup may still be loading its
    // first one.
    this.cleanups += 1;
    for (const app of Object.values(this.registry)) {
      if (app.enabled) app.cleanup();
      app.enabled = false;
    }
  }

  execCommand(command: string, value?: unknown, extra?: unknown): unknown {
    const { name, filterLogObject, textCommands } = this.options;
    assert(
      this.initialized,
      `wait for a 'ready' notification before calling ${name}.execCommand(${command})`,
    );
    // An empty value is shown as it is, without asking the filter.
    const shown = (given: unknown) => given && filterLogObject(`ec_${ownName(command)}`, given);
    const call = `${name}.execCommand`;
    this.info(() => callText(call, command, shown(value), shown(extra)));
    const fields = textCommands?.get(ownName(command));
    const argument = fields ? withoutNulls(toRecordOrText(value, fields)) : this.parse(command, value);
    // `extra` is read by `parse` for text commands too.
    const result = this.runCommand(command, argument, this.parse(command, extra));
    this.info(() => `${call} '${command}' returning: ${lineText(result)}${breaks}`);
    return result;
  }

  protected runCommand(command: string, value: unknown, extra: unknown): unknown {
    // Gives undefined when no app is active, or when the app takes no commands.
    if (command !== 'activateapp') return this.appFor(command)?.execCommand?.(command, value, extra);
    // Needs a list by now; a value that cannot be iterated throws. Entries go through
    // `execCommand` again, so each is parsed, logged and routed by itself, and one without a
    // command's name is skipped.
    for (const entry of value as { execCommand?: string; value?: unknown }[])
      if (entry.execCommand) this.execCommand(entry.execCommand, entry.value);
    return true;
  }

  queryCommandEnabled(name: string, value?: unknown): unknown {
    return this.answer('queryCommandEnabled', name, value);
  }

  queryCommandValue(name: string, value?: unknown): unknown {
    return this.answer('queryCommandValue', name, value);
  }

  queryCommandState(name: string, value?: unknown): unknown {
    return this.answer('queryCommandState', name, value);
  }

  run(name: string, ...args: unknown[]): boolean {
    const app = this.routes.find('command', name);
    assert(this.isEnabled(app), `a disabled app cannot accept commands: ${app}::${name}`);
    // Any truthy result counts as done, a promise as well, whatever it later resolves to.
    return Boolean(this.registry[app].run(name, ...args));
  }

  query(name: string, ...args: unknown[]): Promise<unknown> {
    const app = this.routes.find('query', name);
    // Like a missing route, this throws at once; only the app's answer comes as a promise.
    assert(this.isEnabled(app), `a disabled app cannot accept queries: ${app}::${name}`);
    const answer = this.registry[app].query?.(name, ...args);
    return answer instanceof Promise ? answer : Promise.resolve(answer);
  }

  // Which app is active

  activate(name: string, payload?: unknown, async = false): boolean | Promise<boolean> {
    // With no active app yet the lock does not hold. It is checked before the name, so the host
    // can be asked for an app that this page does not know.
    if (this.lockDefaultApp && this.activeApp) {
      this.notify('activateapp', { app: name, payload });
      return false;
    }
    const app = this.registry[name];
    assert(app, `unknown app to activate: ${name}`);
    const before = this.activeApp;
    // Set before the app is asked, so that commands it causes while it starts reach it. A refusal
    // puts the former app back.
    this.setActiveApp(name);
    const result = app.activate();
    if (result === false) {
      this.setActiveApp(before);
      return false;
    }
    if (typeof result === 'string') {
      app.redirectedTo = result;
      // The redirect goes through `activate` again, so the target may refuse or redirect in its
      // turn, and the payload runs only in the app that finally accepts.
      if (this.isEnabled(result)) return this.activate(result, payload, async);
      assert(async, 'cannot synchronously redirect to an unloaded app');
      return this.enableAppAsync(result).then(() => this.activate(result, payload, true));
    }
    for (const other of Object.values(this.registry)) {
      if (other === app) continue;
      // What it sends while it stops is its own.
      this.activeApp = other.name!;
      other.deactivate();
      // Set directly and not through `setActiveApp`, so the record does not hear of the apps that
      // are only being stopped.
      this.activeApp = name;
    }
    // Runs last, when the other apps have stopped and `activeApp` is final.
    if (payload) this.execCommand('activateapp', payload);
    return true;
  }

  /**
   * Turns what `activate` throws into a rejection, and allows a redirect to an app that has to be
   * loaded first.
   */
  async activateAsync(name: string): Promise<boolean> {
    return this.activate(name, undefined, true);
  }

  enableAppLock(): void {
    this.lockDefaultApp = this.config?.lockDefaultApp ?? false;
  }

  disableAppLock(): void {
    this.lockDefaultApp = false;
  }

  enableApp(name: string, enable: boolean, async = false): boolean {
    if (!enable) return this.disableApp(name);
    assert(this.options.apps[name], `unknown app to enable: ${name}`);
    const app = this.registry[name];
    assert(app || async, `app must already be loaded to enable synchronously: ${name}`);
    // The result says whether this call enabled the app, so one that already works gives false.
    if (app?.enabled) return false;
    if (async) {
      this.enableAppAsync(name);
      // Not enabled yet: the outcome comes later, through the `enabled` flag and the record.
      return false;
    }
    app.enabled = this.accept(app, app.setup(this.sectionsFor(app)));
    return app.enabled;
  }

  async enableAppAsync(name: string): Promise<boolean> {
    assert(this.options.apps[name], `unknown app to enable: ${name}`);
    const { cleanups } = this;
    const app = await this.initApp(name);
    // A cleanup came while the app was loading, so the payload that wanted it is over. The app
    // stays registered but is not set up.
    if (cleanups !== this.cleanups) return false;
    if (!app.enabled) {
      const config = this.sectionsFor(app);
      // `setup` is called only when the app has no `setupAsync`; its second argument tells it that
      // a promise is welcome.
      app.enabled = this.accept(app, await (app.setupAsync?.(config) ?? app.setup(config, true)));
    }
    return app.enabled;
  }

  /**
   * Clears the flag, so that `run` and `query` refuse the app. The false is what `enableApp`
   * passes on.
   */
  disableApp(name: string): false {
    if (this.registry[name]) this.registry[name].enabled = false;
    this.options.record.enabledApp(name, false);
    return false;
  }

  // To the host

  notify = (name: string, info: object = {}): boolean => {
    this.options.onNotify?.(name, info);
    const { filterLogObject } = this.options;
    return notifyHost({ log: this.log, filterLogObject, report: this.trigger }, name, info);
  };

  /**
   * `info` is read when the timer fires, so a change made to the object before then is sent too.
   */
  notifyAsync = (name: string, info?: object): void => later(() => this.notify(name, info));

  private trigger = (name: string, info?: object): void => this.listeners.trigger(name, info);

  private info(line: () => string): void {
    // Spelling a payload out takes time; most pages show no such line.
    if (this.log.getLevel() <= this.log.levels.INFO) this.log.info(line());
  }

  private parse(command: string, value: unknown): unknown {
    // Text that still is text and starts with a bracket was meant as JSON. That is logged, and the
    // text goes on to the app as it came.
    const parsed = toObject(value);
    // The parser's own message would quote the text.
    if (typeof parsed === 'string' && /^[[{]/.test(parsed))
      this.log.error(`the value of '${command}' is no JSON`);
    return this.options.nullCommands?.includes(ownName(command)) ? parsed : withoutNulls(parsed);
  }

  private setActiveApp(name: string | null): void {
    this.activeApp = name;
    this.options.record.activeApp(name);
  }

  private isWanted(name: string, defaultApp: string): boolean {
    // An app's type is known only once it is registered, so a background app that is not loaded
    // yet is wanted only if the payload names it.
    const { enabledApps = [], templates } = this.config!;
    return (
      name === defaultApp ||
      enabledApps.includes(name) ||
      this.registry[name]?.appType === 'background' ||
      (name === 'templatemanager' && Boolean(templates?.enabled))
    );
  }

  private async setupAsync(defaultApp: string): Promise<true> {
    const { apps } = this.options;
    // Checks the table of apps and not the registry, because the default app may still have to be
    // loaded.
    assert(apps[defaultApp], `unknown app to make default: ${defaultApp}`);
    const chosen = Object.keys(apps).filter(name => this.isWanted(name, defaultApp));
    const isBackground = (name: string) => this.registry[name]?.appType === 'background';
    // Fixes the order in which the apps are started, not finished, as they run side by side. One
    // not loaded yet counts as no background app.
    const ordered = [...chosen.filter(isBackground), ...chosen.filter(name => !isBackground(name))];
    // Taken before the wait, since a newer setup replaces both.
    const { config, cleanups } = this;
    // One app that fails does not keep the others from working; the loop below warns of those that
    // the payload listed.
    await Promise.allSettled(ordered.map(name => this.enableAppAsync(name)));
    // The host has closed the note, or gone on to another.
    if (cleanups !== this.cleanups) return true;
    for (const name of config?.enabledApps ?? [])
      if (!this.isEnabled(name)) this.log.warn(`Could not setup app specified in enabledApps list: ${name}`);
    await this.activateAsync(defaultApp);
    return this.finishSetup();
  }

  private finishSetup(): true {
    // Only now, after the default app has been activated, may the lock hold.
    this.enableAppLock();
    // Sent from a timer, so a synchronous `setup` has returned to the host before this arrives.
    this.notifyAsync('setupDone', { module: 'document' });
    this.info(() => `${this.options.name}.setup returning: true${breaks}`);
    this.setupDone = true;
    return true;
  }

  /** The payload as the app sees it: its own section unpacked, and the sections that it asks for. */
  private sectionsFor(app: MediatorApp): SetupConfig {
    const sections: Record<string, unknown> = {};
    for (const [name, section] of Object.entries(this.config ?? {})) {
      // The key alone counts: a `config` of `{ user: undefined }` asks for `user`.
      const isAsked = this.options.globalSections?.includes(name) || Object.hasOwn(app.config ?? {}, name);
      // For the app `list`, `{ user, list: { size: 3 } }` becomes `{ user, size: 3 }` if it asks
      // for `user`. Where a field and a section share a name, the later one in the payload wins.
      if (name === app.name) Object.assign(sections, section);
      else if (isAsked || app.isEditor) sections[name] = section;
    }
    return sections;
  }

  private accept(app: MediatorApp, result: unknown): boolean {
    const isSetUp = Boolean(result);
    if (!isSetUp) this.log.warn(`Could not setup app ${app.name}`);
    this.options.record.enabledApp(app.name!, isSetUp);
    return isSetUp;
  }

  protected appFor(command: string): MediatorApp | undefined {
    // A route for the command goes before the active app. With neither, the empty name finds
    // nothing.
    return this.registry[this.routes.interceptExecCommands.get(command) ?? this.activeApp ?? ''];
  }

  private answer(operation: Answer, query: string, value?: unknown): unknown {
    const { name, filterLogObject } = this.options;
    assert(this.initialized, `wait for a 'ready' notification before calling ${name}.${operation}(${query})`);
    const call = `${name}.${operation}`;
    this.info(() => callText(call, query, value && filterLogObject(`arg_${ownName(query)}`, value)));
    const app = this.appFor(query);
    // An app without `queryCommandState` is asked for the value. The log line below goes by the
    // method really called, so that value is filtered too.
    const method = operation === 'queryCommandState' && !app?.[operation] ? 'queryCommandValue' : operation;
    const result = app?.[method]?.(query, this.parse(query, value));
    const shown = () =>
      method === 'queryCommandValue' ? filterLogObject(`qcv_${ownName(query)}`, result) : result;
    this.info(() => `${call} '${query}' returning: ${lineText(shown())}${breaks}`);
    return result;
  }
}
