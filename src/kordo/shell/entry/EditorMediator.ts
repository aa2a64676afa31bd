/*
 * Takes the host's calls on the page and hands them to the registered apps. init registers the
 * apps once, in the order of the object they came in, while setup goes by inSetupOrder. The
 * command and query calls meet in route, which logs the call, takes in typed text, picks the app,
 * brings the arguments into shape and logs the answer. run and query look their app up by other
 * routes and skip those steps. The log lines are passed as functions, so that building them costs
 * nothing while the log is quiet.
 */
import { withoutNulls } from '../../../common/data/withoutNulls';
import { browserChecks } from '../../../common/dom/browserChecks';
import {
  assert,
  callText,
  HostRoutes,
  inSetupOrder,
  pasteFields,
  type TextCommands,
  toObject,
  toRecordOrText,
} from '../../../common/host/hostCalls';
import { errorText } from '../../../common/log/errorText';
import { parseJson } from '../../../common/text/parseJson';
import { analytics } from '../../base/analytics/analyticsTracker';
import { normalizeCommandName } from '../../base/commands/normalizeCommandName';
import { eventBus } from '../../base/config/eventBus';
import { takeInTypedText } from '../../base/editor/frameworkInternals';
import type { PageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { filterLogObject } from '../../base/host/redaction';
import { setupLogging } from '../../base/log/logging';
import { nativeLog } from '../../base/log/nativeLog';
import { type BookCover, setBookCover, updateFlatten } from '../../base/store/actions';
import { dispatchToStore, editorStore, type StoreState } from '../../base/store/editorStore';
import { KordoEditor } from '../editor/KordoEditor';
import { startLoadTimer } from '../editor/noteLoader';
import type { SetupOption } from '../editor/setupOption';
import type { EditorMediatorApp } from './EditorMediatorApp';
import type { KordoOperations } from './KordoOperations';
import { release } from './release';

type Apps = { readonly [name: string]: EditorMediatorApp };
type Answer = 'execCommand' | 'queryCommandValue' | 'queryCommandState' | 'queryCommandEnabled';

/**
 * The field names that toRecordOrText gets for these commands; the value of any other command goes
 * through toObject. The keys have to be normalized names, because route looks them up after
 * normalizeCommandName.
 */
const textCommands: TextCommands = new Map([
  ['title', ['title']],
  ['paste', pasteFields],
  ['accentuate', ['term', 'action']],
]);

const breaks = '\n\n\n';

/** What they bring is laid over a card that stands there: null takes away what its page or meeting no longer has. */
const nullCommands = ['bookmark', 'updateWemeetBlock'];

/** A value that is null itself says something to some commands: cells are split by it. */
const withoutNullFields = (value: unknown) => (value === null ? value : withoutNulls(value));

/** The page's command object `VQ`: all that the host asks of the page comes through here. */
export class EditorMediator implements PageCommands, Omit<KordoOperations, 'initializeKordo'> {
  private static instance?: EditorMediator;

  readonly log = setupLogging();
  readonly registry = new Map<string, EditorMediatorApp>();
  readonly routes = new HostRoutes();
  readonly getVersion: () => string = () => release;
  /** The payloads that the page was started with. */
  initConfig?: unknown;
  config?: unknown;

  /** The page's mediator; the first call makes it, over these apps. */
  static getInstance(apps: Apps = {}): EditorMediator {
    if (!EditorMediator.instance) {
      // The empty default serves later callers, who want the mediator that is there. Apps given
      // once it exists are ignored.
      if (!Object.keys(apps).length) throw new Error('初始化时apps不能为空。');
      // Stored before init runs, so that an app asking for the mediator from within its own init
      // gets this one and does not start a second.
      EditorMediator.instance = new EditorMediator(apps);
      EditorMediator.instance.init();
    }
    return EditorMediator.instance;
  }

  private constructor(readonly apps: Apps) {}

  private init(): void {
    analytics.setProps({
      version: `kordo ${release}`,
      reporter: events => HostNotifier.send('analytics', events),
    });
    if (browserChecks.isFirefox) document.body.classList.add('firefox');
    for (const [name, app] of Object.entries(this.apps)) {
      this.registry.set(name, app);
      this.routes.add(name, app);
      app.init(this);
    }
  }

  notify = (name: string, info?: object): boolean => HostNotifier.send(name, info);

  setup(argument: SetupOption | string): true {
    // What is still being typed belongs to the note on show, so it is taken in before the apps are
    // set up with the new option.
    this.takeIn();
    startLoadTimer();
    console.time('time analysis - setup耗时');
    try {
      // Parsed inside the try, so that an error here ends as one from an app does: logged, and
      // told to the editor through setupFailed. The host gets true either way.
      const option: SetupOption = typeof argument === 'string' ? parseJson(argument) : argument;
      this.info(() => `VQ.setup(${JSON.stringify(filterLogObject('setup', option), null, 2)})`);
      // An app that throws ends the loop, and those after it in the order are not set up.
      for (const app of inSetupOrder(this.registry.values())) app.setup(option);
    } catch (error) {
      this.log.error('VQ.setup Error:', errorText(error));
      // The note before this one must not stand in for it.
      KordoEditor.getInstance()?.setupFailed();
    }
    console.timeEnd('time analysis - setup耗时');
    return true;
  }

  cleanup(): true {
    this.log.info('VQ.cleanup()');
    this.takeIn();
    KordoEditor.getInstance()?.cleanup();
    return true;
  }

  execCommand(name: string, value?: unknown, extra?: unknown): unknown {
    // Goes straight to the store, with no app and no taking in of text. The name is compared as
    // given, before any normalizing.
    if (name === 'setbookcover') {
      this.logCall('execCommand', name, value, extra);
      dispatchToStore(setBookCover(toObject(value) as BookCover));
      return true;
    }
    return this.route('execCommand', name, value, extra);
  }

  queryCommandValue(name: string, argument?: unknown): unknown {
    return this.route('queryCommandValue', name, argument);
  }

  queryCommandState(name: string, argument?: unknown): unknown {
    return this.route('queryCommandState', name, argument);
  }

  queryCommandEnabled(name: string, argument?: unknown): unknown {
    return this.route('queryCommandEnabled', name, argument);
  }

  /** Hands a call to the background app that takes the name, else to the editor. */
  private route(method: Answer, name: string, value?: unknown, extra?: unknown): unknown {
    this.logCall(method, name, value, extra);
    this.takeIn();
    // A name that no app has claimed for itself belongs to the editor's app.
    const app = this.registry.get(this.routes.interceptExecCommands.get(name) ?? 'kordo');
    // An app without queryCommandState is asked for its value in place of the state, with the same
    // name and argument.
    const answer = method === 'queryCommandState' && !app?.queryCommandState ? 'queryCommandValue' : method;
    const command = normalizeCommandName(name);
    const fields = textCommands.get(command);
    const given = fields ? toRecordOrText(value, fields) : toObject(value);
    const argument = nullCommands.includes(command) ? given : withoutNullFields(given);
    // The app gets the name as the host wrote it; the normalized one serves only the lookups
    // above. If there is no such app, or it lacks the method, the result is undefined.
    const result = app?.[answer]?.(name, argument, withoutNullFields(toObject(extra)));
    this.info(() => {
      // The prefix tells the filter the direction and not the method: ec_ for what comes in, qcv_
      // for what goes out, even when the call was execCommand.
      const shown = filterLogObject(`qcv_${normalizeCommandName(name)}`, result);
      return `VQ.${method} '${name}' returning: ${shown}${breaks}`;
    });
    return result;
  }

  /** Every call finds the note as the page shows it. */
  private takeIn(): void {
    // A call may come before there is an editor or a view; then no text is waiting and the call
    // goes on.
    const view = KordoEditor.getInstance()?.view;
    if (!view) return;
    takeInTypedText(view);
    // Code has an editor of its own.
    eventBus.trigger('takeInTypedText');
  }

  run(name: string, ...args: unknown[]): boolean {
    const app = this.registry.get(this.routes.find('command', name));
    // Only the truth of the answer counts: no app or undefined gives false, and a promise would
    // give true, whatever it resolves to.
    return Boolean(app?.run(name, ...args));
  }

  query(name: string, ...args: unknown[]): Promise<unknown> {
    const answer = this.registry.get(this.routes.find('query', name))?.query?.(name, ...args);
    // The caller can wait on any answer: a plain value is wrapped, and a name without an app
    // resolves to undefined. An app that throws at once still throws here, since nothing turns
    // that into a rejection.
    return answer instanceof Promise ? answer : Promise.resolve(answer);
  }

  assert(condition: unknown, message: string): void {
    assert(condition, message);
  }

  toggleFlatten(): void {
    nativeLog.logHostCall('toggleFlatten');
    this.log.info('VQ.toggleFlatten();');
    dispatchToStore(updateFlatten(!editorStore.getState().noteInformation.flatten));
  }

  whereIsCursor(): string | undefined {
    return this.registry.get('kordo')?.whereIsCursor?.();
  }

  getEditor(): KordoEditor | undefined {
    return KordoEditor.getInstance();
  }

  getStoreState(): StoreState {
    return editorStore.getState();
  }

  private logCall(method: Answer, name: string, value: unknown, extra: unknown): void {
    this.info(() => {
      const key = `ec_${normalizeCommandName(name)}`;
      const shown = (given: unknown) => (given === undefined ? undefined : filterLogObject(key, given));
      return callText(`VQ.${method}`, name, shown(value), shown(extra));
    });
  }

  /** Writes a line only where somebody reads it: some hold a whole note's worth of text to go through. */
  private info(line: () => string): void {
    // Levels rise from wordy to quiet, so the line is built at INFO or anything wordier.
    if (this.log.getLevel() <= this.log.levels.INFO) this.log.info(line());
  }
}
