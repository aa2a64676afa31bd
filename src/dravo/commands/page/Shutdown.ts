/*
 * Locks the note, then reports the end of its work through a SHUTDOWN_COMPLETE event. A note
 * without realtime is reported at once. A shared one waits until its changes are saved or the time
 * limit passes, and both paths meet in tryShutdown, whose flags let only the first of them report.
 */
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** How long a shared note may take to save its last changes. */
const limit = 2000;

/** Locks the note, and tells the host when nothing of it can be lost any more. */
export class Shutdown extends SingleCommand {
  private isShuttingDown = false;
  private isShutdownComplete = false;
  private isForceShutdown = false;
  private timeoutTimerID?: ReturnType<typeof setTimeout>;

  constructor() {
    super('Shutdown', 'shutdown');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    // Saves are also announced while nobody is shutting down; tryShutdown ignores those.
    editor.on('realtimeNoteSavedNotification', () => this.tryShutdown());
  }

  override unregisterFieldObject(): void {
    // A timer that outlived the field would report on an editor that is gone.
    clearTimeout(this.timeoutTimerID);
    super.unregisterFieldObject();
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    this.log.info('Beginning shutdown protocol! NOTE LOCKED');
    editor.execCommand('active', false);
    if (!editor.config.realtime.enabled) {
      this.report('success');
      return true;
    }
    this.isShuttingDown = true;
    // Changes may be saved already, and then no further notification needs to come.
    this.tryShutdown();
    this.timeoutTimerID = setTimeout(() => {
      this.isForceShutdown = true;
      this.tryShutdown();
    }, limit);
    return true;
  }

  private tryShutdown(): void {
    const isSaved = this.isShuttingDown && this.editor!.context.realtime.saved;
    if (this.isShutdownComplete || !(this.isForceShutdown || isSaved)) return;
    // Set before reporting, so the timer, which keeps running after a successful save, finds the
    // work done and reports nothing more.
    this.isShutdownComplete = true;
    this.isShuttingDown = false;
    this.report(this.isForceShutdown ? 'timeout' : 'success');
  }

  private report(code: 'success' | 'timeout'): void {
    const syncMetadata = this.editor!.realtime?.syncMetadata ?? null;
    this.editor!.dispatchEvent(EventType.SHUTDOWN_COMPLETE, { code, syncMetadata });
  }
}
