/*
 * Stands between the host and the page's apps. The host's command calls go through `answerHost` as
 * a record for the log, a callback and a fallback; the callback asks the base mediator and then
 * checks that some app was there to answer. Setup payloads are read before the base class sees
 * them, and a payload that can't be read ends the current note. Version, log and print calls skip
 * the command path and go straight to the registered dravo app, with defaults while there is none.
 */
import { browserChecks } from '../../common/dom/browserChecks';
import { hostAnswers } from '../../common/host/answerHost';
import { assert, toObject } from '../../common/host/hostCalls';
import { Mediator } from '../../common/host/mediator/Mediator';
import type { HostResource, SetupConfig } from '../../common/host/mediator/SetupConfig';
import { getLogger } from '../../common/log/loggers';
import { parseJson } from '../../common/text/parseJson';
import { serviceOrigin } from '../../common/trust/addresses';
import { analytics } from '../base/analytics/analytics';
import { plainName } from '../base/host/plainName';
import { filterLogObject } from '../base/host/redaction';
import { nativeLog } from '../base/log/nativeLog';
import { setBookCover } from '../base/store/actions';
import { dispatch } from '../base/store/pageStore';
import type { DravoApp } from './apps/DravoApp';
import { version } from './apps/version';
import { readSetupConfig } from './readSetupConfig';

const host = globalThis as { noteEditor?: { onWebViewLoaded?: () => void } };

const answerHost = hostAnswers({
  log: nativeLog,
  logFailure: message => getLogger('mediator').error(message),
  plainName,
  filter: filterLogObject,
});

/** `VQ`: what the host calls, and what the page's own code asks. */
export class DravoMediator extends Mediator {
  /**
   * Takes the function as it is when the object is built, so a later replacement of `notify` on
   * the instance doesn't show here.
   */
  readonly notifyFromTemplateManager = this.notify;
  readonly notifyAsyncFromTemplateManager = this.notifyAsync;

  /**
   * Looks at the configured apps, loaded or not, and at own keys alone, so a name like `toString`
   * is no app.
   */
  hasApp(name: string): boolean {
    return Object.hasOwn(this.options.apps, name);
  }

  private get dravo(): DravoApp | undefined {
    return this.registry.dravo as DravoApp | undefined;
  }

  /** Just what a host may call. */
  getHostInterface() {
    // These are arrow-function fields and keep their `this` when taken off the object. The
    // prototype methods below would lose it, hence their `bind`.
    const { getVersion, getLogs, getLogLevel, setLogLevel, enablePrint, disablePrint, getBuildPath } = this;
    const logs = () => this.logs;
    return {
      setup: this.setup.bind(this),
      cleanup: this.cleanup.bind(this),
      execCommand: this.execCommand.bind(this),
      queryCommandEnabled: this.queryCommandEnabled.bind(this),
      queryCommandValue: this.queryCommandValue.bind(this),
      queryCommandState: this.queryCommandState.bind(this),
      ...{ setLogLevel, getVersion, getLogs, getLogLevel, enablePrint, disablePrint, getBuildPath },
      // Stays a getter because the dravo app may not be registered yet when the host takes this
      // object; a copied value would stay undefined.
      get logs() {
        return logs();
      },
    };
  }

  /** The page's boot call: tells the native app that the page is there. */
  fireUpAndroid(): void {
    // Tries again every 100 ms until the document has a body. The hook is then called on
    // `noteEditor` itself, so that it gets the native object as its `this`.
    if (!document.body) setTimeout(() => this.fireUpAndroid(), 100);
    else if (host.noteEditor?.onWebViewLoaded) host.noteEditor.onWebViewLoaded();
    else getLogger().error('Native did not set up `noteEditor` correctly');
  }

  /** The boot scripts call it; the editor's own listeners take copies. */
  setupCopyHandler(): void {}

  override setup(payload: SetupConfig | string = {}): true | Promise<true> {
    const config = this.readPayload(payload);
    const { client } = config.env ?? {};
    // Both switches are set before the call is logged, so they already hold for the setup entry
    // itself.
    if (client === 'mac' || client === 'win' || browserChecks.isWinClient) nativeLog.enableHostLog();
    // A missing host turns into the text `undefined`, which doesn't contain `stage`, so no
    // separate check is needed.
    if (String(config.user?.serviceHost).toLowerCase().includes('stage')) nativeLog.setStageLog(true);
    nativeLog.logHostCall('setup', config);
    return super.setup(config);
  }

  private readPayload(payload: SetupConfig | string): SetupConfig {
    try {
      // Parsing and reading both stand inside the `try`, so a failure in either one ends the old
      // note before the error goes on to the caller.
      return readSetupConfig(typeof payload === 'string' ? parseJson(payload) : payload);
    } catch (error) {
      // The host has gone on to another note: the last one must not be saved in its place.
      this.cleanup();
      throw error;
    }
  }

  override cleanup(): void {
    nativeLog.logHostCall('cleanup');
    super.cleanup();
  }

  /**
   * The analytics props follow whichever editor came up; other apps leave them alone. `kordo` is
   * reported as `Kordo` and the version, and events reach the host only if the config says exactly
   * `true`.
   */
  override activate(name: string, payload?: unknown, async = false): boolean | Promise<boolean> {
    const isActive = super.activate(name, payload, async);
    if (isActive && (name === 'dravo' || name === 'kordo'))
      analytics.setProps({
        version: `${name[0].toUpperCase()}${name.slice(1)} ${version}`,
        reporter: this.config?.analytics === true ? events => this.notify('analytics', events) : null,
      });
    return isActive;
  }

  /**
   * Tells an app that answered `undefined` from there being no app at all: only `undefined` leads
   * to the look for an app, while `false`, `null` and an empty text pass as they are.
   */
  private answered<Answer>(cmdName: string, answer: Answer): Answer {
    assert(answer !== undefined || this.appFor(cmdName), 'no app is active before VQ.setup()');
    return answer;
  }

  override execCommand(cmdName: string, cmdValue?: unknown, extra?: unknown): unknown {
    // Handed over without being run, so the assertion in `answered` fails inside `answerHost` and
    // not before it.
    const call = () => this.answered(cmdName, super.execCommand(cmdName, cmdValue, extra));
    return answerHost({ cmdTypeName: 'execCmd', cmdName, cmdValue }, call, false) ?? false;
  }

  protected override runCommand(command: string, value: unknown, extra: unknown): unknown {
    // This one command changes the page store, so no app is asked. A null, empty or missing value
    // is dispatched as `undefined`; a non-empty text fails the assertion.
    if (command !== 'setbookcover') return super.runCommand(command, value, extra);
    assert(!value || typeof value === 'object', 'a book cover is a record');
    dispatch(setBookCover(value || undefined));
    return true;
  }

  override queryCommandEnabled(cmdName: string, cmdValue?: unknown): boolean {
    const call = () => this.answered(cmdName, super.queryCommandEnabled(cmdName, cmdValue));
    return Boolean(answerHost({ cmdTypeName: 'queryCmdEnabled', cmdName, cmdValue }, call, false));
  }

  override queryCommandState(cmdName: string, cmdValue?: unknown): boolean {
    const call = () => this.answered(cmdName, super.queryCommandState(cmdName, cmdValue));
    return Boolean(answerHost({ cmdTypeName: 'queryCmdState', cmdName, cmdValue }, call, false));
  }

  /** Always text: what isn't, goes out as JSON. */
  override queryCommandValue(cmdName: string, cmdValue?: unknown): string | undefined {
    const call = () => this.answered(cmdName, super.queryCommandValue(cmdName, cmdValue));
    const result = answerHost({ cmdTypeName: 'queryCmdVal', cmdName, cmdValue }, call, '');
    // An object such as `{ success: false }` leaves as JSON text, so callers like the editor
    // chooser have to parse it. `undefined` has no JSON form and stays `undefined`, which is why
    // the return type allows it.
    return typeof result === 'string' ? result : JSON.stringify(result);
  }

  /** The next editor that is set up shows this note. */
  resetConfigNoteContent(vqml: string, resources: Record<string, HostResource>): void {
    // Without a config from a setup this does nothing. `html` is emptied along with the change, or
    // the config would hold the old note beside the new `vqml`.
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
  setLogLevel = (name?: string): void => this.dravo?.setLogLevel(name);
  enablePrint = (value?: unknown, options?: unknown): boolean =>
    this.dravo?.enablePrint(toObject(value), toObject(options)) ?? false;
  disablePrint = (): boolean => this.dravo?.disablePrint() ?? false;
  getBuildPath = (): string => this.dravo?.getBuildPath() ?? '';

  get logs(): DravoApp['logs'] | undefined {
    return this.dravo?.logs;
  }
}
