/*
 * Hands records from editorLog to the subclass's write unless their logger is filtered out; it
 * hears nothing before setCapturing(true).
 */
import { editorLog, type LogRecord } from './editorLog';

/** An output of the editor's loggers. */
export abstract class DebugConsole {
  private readonly filtered = new Set<string>();
  /**
   * Kept as one function per instance, since the Set can only delete the same reference.
   */
  private readonly hear = (record: LogRecord) => this.addLogRecord(record);

  setCapturing(isOn: boolean): void {
    if (isOn) editorLog.outputs.add(this.hear);
    else editorLog.outputs.delete(this.hear);
  }

  addFilter(loggerName: string): void {
    this.filtered.add(loggerName);
  }

  removeFilter(loggerName: string): void {
    this.filtered.delete(loggerName);
  }

  addLogRecord(record: LogRecord): void {
    if (!this.filtered.has(record.loggerName)) this.write(record);
  }

  protected abstract write(record: LogRecord): void;
}
