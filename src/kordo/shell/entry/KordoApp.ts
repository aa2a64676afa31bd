import { errorText } from '../../../common/log/errorText';
import { formatLogValue } from '../../../common/log/HostLog';
import { localStore } from '../../../common/storage/localStore';
import { showWatermark } from '../../../common/ui/watermark';
import { normalizeCommandName } from '../../base/commands/normalizeCommandName';
import { editorConfig } from '../../base/config/editorConfig';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { filterLogObject } from '../../base/host/redaction';
import { nativeLog } from '../../base/log/nativeLog';
import { perfEnd, perfStart } from '../../base/log/performanceMarks';
import { editorStore } from '../../base/store/editorStore';
import type { ContentSnapshot } from '../../note/content/contentCommand';
import { KordoEditor } from '../editor/KordoEditor';
import type { SetupOption } from '../editor/setupOption';
import type { EditorMediatorApp } from './EditorMediatorApp';
import { release } from './release';

/** Commands that run too often, or say too much, for the host's log. */
const unloggedCommands = ['context', 'contextInfo', 'bookmark'];

type CallType = 'execCmd' | 'queryCmdState' | 'queryCmdVal' | 'queryCmdEnabled';

const asText = (answer: unknown): string => (typeof answer === 'string' ? answer : JSON.stringify(answer));

/** A note on how much the answer holds, for the host log drops the answer itself. */
function sizeNote(name: string, answer: unknown): string | undefined {
  if (name === 'content') return `vqml的长度：${(answer as ContentSnapshot | undefined)?.value?.length ?? 0}`;
  if (name === 'resources')
    return `resources的个数：${typeof answer === 'string' ? JSON.parse(answer).length : 0}`;
}

/** The editor as the host meets it: every failure ends here, as a plain answer and a line in the log. */
export class KordoApp implements EditorMediatorApp {
  readonly appType = 'normal';
  editor!: KordoEditor;
  editable = false;
  setupCalled = false;

  init(): void {
    this.editor = KordoEditor.initialize();
    this.followEditable(editorStore.getState().noteInformation.editable);
    editorStore.subscribe(() => {
      const { editable } = editorStore.getState().noteInformation;
      if (editable !== this.editable) this.followEditable(editable);
    });
    document.body.classList.add('kordo-activated');
    HostNotifier.send('editorMode', { mode: 'semantic' });
    const { view } = this.editor;
    if (view.hasFocus()) view.someProp('onFocus', handle => handle(view));
    this.editor.setActive(true);
  }

  private followEditable(editable: boolean): void {
    this.editable = editable;
    this.editor.tovrasilEditableChange(editable);
  }

  getVersion(): string {
    return release;
  }

  whereIsCursor(): string {
    const { activeElement } = document;
    const isTitle = activeElement?.getAttribute('class')?.includes('titleInput');
    const answer = { anchor: activeElement ? (isTitle ? 'header' : 'note') : '' };
    nativeLog.logHostCall('whereIsCursor', undefined, answer);
    return JSON.stringify(answer);
  }

  setup(option: SetupOption): true {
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
    if (aiWriteMode && aiRequestInfo && Object.keys(aiRequestInfo).length)
      noteLives.current.setTimeout(() => this.editor.execCommand('aiRequest', aiRequestInfo));
    return true;
  }

  private installDeveloperTools(): void {
    if (!(globalThis as { DEBUG?: boolean }).DEBUG && localStore.getItem('env') !== 'dev') return;
    import('./developerTools').then(tools => tools.installDeveloperTools(this.editor));
  }

  run(): false {
    return false;
  }

  execCommand(name: string, value?: unknown, extra?: unknown): string | false {
    const date = new Date();
    return this.guard('execCmd', name, value, false, () => {
      const returnValue = this.editor.execCommand(name, value, extra);
      this.record('execCmd', name, { cmdValue: value, returnValue, date });
      return asText(returnValue);
    });
  }

  queryCommandState(name: string, argument?: unknown): boolean {
    return this.guard('queryCmdState', name, argument, false, () => {
      const returnValue = this.stateOf(name, argument);
      this.record('queryCmdState', name, { cmdValue: argument, returnValue });
      return returnValue;
    });
  }

  private stateOf(name: string, argument: unknown): boolean {
    if (normalizeCommandName(name) !== 'createlink') return this.editor.queryCommandState(name, argument);
    return Boolean((this.editor.queryCommandValue(name, argument) as { url?: string })?.url);
  }

  queryCommandValue(name: string, argument?: unknown): string {
    return this.guard('queryCmdVal', name, argument, '', () => {
      const answer = this.editor.queryCommandValue(name, argument);
      const returnValue = asText(answer);
      const appendMsg = sizeNote(normalizeCommandName(name), answer);
      this.record('queryCmdVal', name, { cmdValue: argument, returnValue, appendMsg });
      return returnValue;
    });
  }

  queryCommandEnabled(name: string, argument?: unknown): boolean {
    return this.guard('queryCmdEnabled', name, argument, false, () => {
      const returnValue = this.editor.queryCommandEnabled(name, argument);
      this.record('queryCmdEnabled', name, { cmdValue: argument, returnValue });
      return returnValue;
    });
  }

  private guard<Answer, Failure>(
    type: CallType,
    name: string,
    value: unknown,
    failure: Failure,
    answer: () => Answer,
  ): Answer | Failure {
    try {
      return answer();
    } catch (error) {
      const shown = formatLogValue(filterLogObject(`ec_${normalizeCommandName(name)}`, value));
      nativeLog.logText(
        `[error]${type}('${name}'${shown && `,${shown}`}) Error：${errorText(error)}`,
        'error',
      );
      return failure;
    }
  }

  private record(
    cmdTypeName: CallType,
    cmdName: string,
    call: { cmdValue: unknown; returnValue: unknown; appendMsg?: string; date?: Date },
  ): void {
    if (!unloggedCommands.includes(cmdName)) nativeLog.logCommandRecord({ cmdTypeName, cmdName, ...call });
  }
}
