import { errorTrace } from '../../../common/log/errorText';

/** How loud a line is. */
export const Level = {
  SHOUT: 1200,
  SEVERE: 1000,
  WARNING: 900,
  INFO: 800,
  CONFIG: 700,
  FINE: 500,
  FINER: 400,
  FINEST: 300,
  ALL: 0,
} as const;

export type LevelName = keyof typeof Level;

export interface LogRecord {
  level: LevelName;
  loggerName: string;
  message: string;
  time: number;
}

/** Where the lines of the editor go, and from which level on. */
export const editorLog = {
  level: 'CONFIG' as LevelName,
  outputs: new Set<(record: LogRecord) => void>(),
};

export const isLevel = (name: unknown): name is LevelName => Object.hasOwn(Level, String(name));

const textOf = (part: unknown) => (part instanceof Error ? errorTrace(part) : String(part));

/** The editor's named logger. What it is given must hold no text of a note. */
export class EditorLogger {
  constructor(readonly name: string) {}

  severe = (...parts: unknown[]): void => this.write('SEVERE', parts);
  warning = (...parts: unknown[]): void => this.write('WARNING', parts);
  info = (...parts: unknown[]): void => this.write('INFO', parts);
  fine = (...parts: unknown[]): void => this.write('FINE', parts);

  private write(level: LevelName, parts: unknown[]): void {
    if (Level[level] < Level[editorLog.level]) return;
    const record = {
      level,
      loggerName: this.name,
      message: parts.map(textOf).join(' '),
      time: performance.now(),
    };
    for (const output of editorLog.outputs) output(record);
  }
}
