/*
 * Stands between the host's calls and the one editor, and brings the editor's answers into a form
 * the host can take. init makes the editor and has to run before the calls that use it. Each
 * command method describes its call and hands answerHost a function that does the work, along with
 * the answer for a failure. Commands and values go out as text, states and enabled flags as
 * booleans. setup catches the editor's errors itself and then goes on with the steps that follow
 * the note.
 */
import { hostAnswers } from '../../../common/host/answerHost';
import { errorText } from '../../../common/log/errorText';
import { formatLogValue } from '../../../common/log/HostLog';
import { localStore } from '../../../common/storage/localStore';
import { showWatermark } from '../../../common/ui/watermark';
import { normalizeCommandName } from '../../base/commands/normalizeCommandName';
import { editorConfig } from '../../base/config/editorConfig';
import { focusedTitleField } from '../../base/editor/noteHeader';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { filterLogObject } from '../../base/host/redaction';
import { nativeLog } from '../../base/log/nativeLog';
import { perfEnd, perfStart } from '../../base/log/performanceMarks';
import { KordoEditor } from '../editor/KordoEditor';
import type { SetupOption } from '../editor/setupOption';
import type { EditorMediatorApp } from './EditorMediatorApp';
import { release } from './release';

/** Commands that run too often, or say too much, for the host's log. */
const unloggedCommands = ['context', 'contextInfo', 'bookmark'];

const answerHost = hostAnswers({
  log: nativeLog,
  logFailure: message => nativeLog.logText(`[error]${message}`, 'error'),
  plainName: normalizeCommandName,
  filter: filterLogObject,
  unlogged: unloggedCommands,
});

/**
 * Text goes out as it is, without quotes around it; true becomes 'true' and an object its JSON.
 */
const asText = (answer: unknown): string => (typeof answer === 'string' ? answer : JSON.stringify(answer));

/** The editor as the host meets it: every failure ends here, as a plain answer and a line in the log. */
export class KordoApp implements EditorMediatorApp {
  readonly appType = 'normal';
  editor!: KordoEditor;
  setupCalled = false;

  init(): void {
    this.editor = KordoEditor.initialize();
    document.body.classList.add('kordo-activated');
    HostNotifier.send('editorMode', { mode: 'semantic' });
    const { view } = this.editor;
    // Focus that came before this point brings no new event, so the handlers are called by hand.
    // someProp goes from one to the next until one returns something truthy.
    if (view.hasFocus()) view.someProp('onFocus', handle => handle(view));
    this.editor.setActive(true);
  }

  getVersion(): string {
    return release;
  }

  whereIsCursor(): string {
    const { activeElement } = document;
    // The class is read as an attribute because className is no string on an SVG element.
    const isTitle = focusedTitleField() || activeElement?.getAttribute('class')?.includes('titleInput');
    // Focus in the title gives {"anchor":"header"}, focus on any other element gives 'note', and
    // no active element leaves the anchor empty.
    const answer = { anchor: activeElement ? (isTitle ? 'header' : 'note') : '' };
    nativeLog.logHostCall('whereIsCursor', undefined, answer);
    return JSON.stringify(answer);
  }

  setup(option: SetupOption): true {
    // The wait ends with the first setup; later ones must not close that mark again.
    if (!this.setupCalled) perfEnd('wait call setup');
    this.setupCalled = true;
    perfStart('setup');
    try {
      if (typeof option?.saveLogInfo === 'boolean') nativeLog.setVerboseLog(option.saveLogInfo);
      nativeLog.logHostCall('setup', option);
      this.editor.setup(option);
    } catch (error) {
      const shown = formatLogValue(filterLogObject('setup', option));
      nativeLog.logText(`setup(${shown}) Error：${errorText(error)}`, 'error');
    }
    perfEnd('setup');
    this.installDeveloperTools();
    const { watermarkContent, printMode, aiWriteMode, aiRequestInfo } = editorConfig.getConfig();
    showWatermark(watermarkContent);
    if (printMode) this.editor.execCommand('printmode', true);
    // An empty aiRequestInfo counts as none. The request runs from a timer, so setup has returned
    // before it starts.
    if (aiWriteMode && aiRequestInfo && Object.keys(aiRequestInfo).length)
      noteLives.current.setTimeout(() => this.editor.execCommand('aiRequest', aiRequestInfo));
    return true;
  }

  private installDeveloperTools(): void {
    // Either switch is enough, DEBUG or an env of 'dev' in local storage. The tools come by a
    // dynamic import, made only past this check.
    if (!(globalThis as { DEBUG?: boolean }).DEBUG && localStore.getItem('env') !== 'dev') return;
    import('./developerTools').then(tools => tools.installDeveloperTools(this.editor));
  }

  run(): false {
    return false;
  }

  execCommand(name: string, value?: unknown, extra?: unknown): string | false {
    const call = { cmdTypeName: 'execCmd', cmdName: name, cmdValue: value } as const;
    // asText runs inside the function, so an editor that answers false gives the text 'false',
    // while a failure gives the boolean false.
    return answerHost(call, () => asText(this.editor.execCommand(name, value, extra)), false);
  }

  queryCommandState(name: string, argument?: unknown): boolean {
    const call = { cmdTypeName: 'queryCmdState', cmdName: name, cmdValue: argument } as const;
    return answerHost(call, () => this.stateOf(name, argument), false);
  }

  private stateOf(name: string, argument: unknown): boolean {
    // A link's state is read from its value: { url: 'x' } gives true, and no value or no url gives
    // false.
    if (normalizeCommandName(name) !== 'createlink') return this.editor.queryCommandState(name, argument);
    return Boolean((this.editor.queryCommandValue(name, argument) as { url?: string })?.url);
  }

  queryCommandValue(name: string, argument?: unknown): string {
    const call = { cmdTypeName: 'queryCmdVal', cmdName: name, cmdValue: argument } as const;
    // Here asText stands outside, so answerHost handles the raw value and its fallback passes
    // through asText too.
    return asText(answerHost(call, () => this.editor.queryCommandValue(name, argument), ''));
  }

  queryCommandEnabled(name: string, argument?: unknown): boolean {
    const call = { cmdTypeName: 'queryCmdEnabled', cmdName: name, cmdValue: argument } as const;
    return answerHost(call, () => this.editor.queryCommandEnabled(name, argument), false);
  }
}
