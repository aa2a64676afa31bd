import { removed, withoutSecrets } from '../host/redaction';

export interface HostLogOptions {
  /** First characters of each line: which page wrote it. */
  prefix: string;
  send: (info: { log: string; level: string }) => void;
  /** Redacts a value by its log key. */
  filter: (key: string, value: unknown) => unknown;
  normalizeCommandName: (name: string) => string;
  /** What a setup record shows of the payload outside verbose mode. */
  summarizeSetup: (option: Record<string, unknown>) => unknown;
}

export interface CommandRecord {
  cmdTypeName: 'execCmd' | 'queryCmdState' | 'queryCmdVal' | 'queryCmdEnabled';
  cmdName: string;
  cmdValue?: unknown;
  returnValue?: unknown;
  appendMsg?: string;
  /** The start of the call; now when absent. */
  date?: Date;
}

const loggedCommands = new Set(
  'rte.changes changes content resources active copy cut delete paste undo redo createlink unlink changes.v2 convertblock tovrasil rtecontent deleteblock convertRte summary title prepaste'.split(
    ' ',
  ),
);
const loggedNotifications = new Set(
  'ready setupDone contentLoaded contentChanged rteContentLoaded mindmapmodule downloadResource attachmentStatusChanged startrecordaudio'.split(
    ' ',
  ),
);

export function formatLogValue(value: unknown): string {
  if (value === undefined) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

function dateText(date = new Date()): string {
  const day = `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;
  return `${day} ${date.getHours()}:${date.getMinutes()}:${date.getSeconds()}:${date.getMilliseconds()}`;
}

function messageText(value: unknown): string {
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Selected records for the host's own log; only desktop hosts keep one, so it starts switched off. */
export class HostLog {
  private enabled = false;
  private verbose = false;
  private stage = false;

  constructor(private readonly options: HostLogOptions) {}

  enableHostLog(): void {
    this.enabled = true;
  }

  setVerboseLog(flag: boolean): void {
    this.verbose = flag;
  }

  isVerboseLog(): boolean {
    return this.verbose;
  }

  /** On a stage service every command and notification is recorded, at any length. */
  setStageLog(flag: boolean): void {
    this.stage = flag;
  }

  /** A host call such as `setup` or `cleanup`. */
  logHostCall(name: string, argument?: unknown, result?: unknown): void {
    if (!this.enabled) return;
    const resultText = formatLogValue(result);
    this.logText(`${name}(${this.argumentText(name, argument)})${resultText && ` => ${resultText}`}`);
  }

  logCommandRecord(record: CommandRecord): void {
    const { cmdTypeName, cmdName, appendMsg, date } = record;
    if (!this.enabled || !(this.stage || loggedCommands.has(cmdName))) return;
    const { filter, normalizeCommandName } = this.options;
    const name = normalizeCommandName(cmdName);
    const value = this.shortened(
      cmdTypeName === 'execCmd' ? filter(`ec_${name}`, record.cmdValue) : record.cmdValue,
    );
    const { returnValue } = record;
    const isAnswer = cmdTypeName === 'queryCmdVal' && returnValue !== undefined;
    // Run as a command, a copy answers the text, too.
    const result = this.shortened(
      isAnswer ? filter(`qcv_${name}`, returnValue) : withoutSecrets(returnValue),
    );
    this.write(
      `${dateText(date)} ${cmdTypeName}('${cmdName}'${value && `,${value}`})` +
        `${result && ` => ${result}`}${appendMsg ? ` ${appendMsg}` : ''}`,
    );
  }

  logNotificationRecord(name: string, info: unknown): void {
    if (!this.enabled || !(this.stage || loggedNotifications.has(name))) return;
    const value = this.shortened(this.options.filter(`noti_${name}`, info));
    this.write(`${dateText()} notify('${name}'${value && `,${value}`})`);
  }

  logText(text: string, level = 'info'): void {
    if (this.enabled) this.write(`${dateText()} ${text}`, level);
  }

  /** Warnings and errors as the console gets them. */
  mirrorConsole(level: 'warn' | 'error', args: unknown[]): void {
    if (this.enabled) this.logText(args.map(messageText).join(' '), level);
  }

  private write(text: string, level = 'info'): void {
    this.options.send({ log: this.options.prefix + text, level });
  }

  private get everything(): boolean {
    return this.stage || this.verbose;
  }

  /** Long values are dropped: they may hold what a user wrote. */
  private shortened(value: unknown): string {
    const text = formatLogValue(value);
    return this.everything || text.length < 10 ? text : '';
  }

  private argumentText(name: string, argument: unknown): string {
    const { filter, summarizeSetup } = this.options;
    const isRecord = typeof argument === 'object' && argument !== null;
    if (name === 'initializeKordo') {
      if (!this.everything || !isRecord) return '';
      const copy = JSON.parse(JSON.stringify(argument));
      if (copy.rte?.aiConfig) copy.rte.aiConfig = removed;
      return formatLogValue(filter('setup', copy));
    }
    if (name === 'setup' && isRecord)
      return formatLogValue(
        this.everything ? filter('setup', argument) : summarizeSetup(argument as Record<string, unknown>),
      );
    const isShort = typeof argument === 'string' && argument.length <= 10;
    return isShort || typeof argument === 'boolean' || typeof argument === 'number' ? String(argument) : '';
  }
}
