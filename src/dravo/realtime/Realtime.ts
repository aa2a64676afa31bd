/*
 * Stands between the editor and a shared note that is loaded only after the editor is there. Until
 * the note exists, changes simply run, other calls do nothing or answer with a default, and
 * callbacks that need the connector wait in a queue. The note then reports back through a
 * listener: joining opens the document and undo to the editor, while a stop locks the layer and
 * informs both user and host.
 */
import { inertDocument } from '../../common/dom/inertDocument';
import { errorPlace } from '../../common/log/errorText';
import type { Editor } from '../base/editor/Editor';
import type { ChangeKind, RealtimeConnector, RealtimeLayer } from '../base/editor/RealtimeLayer';
import { loc } from '../base/l10n/loc';
import { EditorLogger } from '../base/log/editorLog';
import { renderStatusBar } from '../base/store/ComponentManager';
import { showToast } from '../base/store/uiHelpers';
import type { SharedNote, SharedNoteListener } from './SharedNote';

const log = new EditorLogger('dravo.realtime');

/** Connects a note; `loaded` is a copy of its content as the host handed it over. */
export type ShareNote = (editor: Editor, loaded: ChildNode[], listener: SharedNoteListener) => SharedNote;

/**
 * The keys are also the codes sent with the error event; two of them share one text.
 */
const explanations = {
  otherEditor: 'shared-in-other-editor',
  deleted: 'shared-deleted',
  replaced: 'shared-interrupted',
  failed: 'shared-interrupted',
};

/** The real-time layer as the editor knows it. All that it takes to share a note is fetched when one opens. */
export class Realtime implements RealtimeLayer {
  isLocked = false;
  undoManager?: RealtimeLayer['undoManager'];
  onReadOnly?: (readOnly: boolean) => void;
  note?: SharedNote;
  private hasJoined = false;
  private waiting: ((connector: RealtimeConnector) => void)[] = [];

  constructor(
    private readonly editor: Editor,
    /** What the host last said, in the setup or by a command. */
    private isMeantReadOnly: boolean,
    private readonly load: () => Promise<ShareNote>,
  ) {}

  /**
   * Stays undefined until the note has joined, whereas the connector is there as soon as the note
   * is.
   */
  get doc() {
    return this.hasJoined ? this.note?.doc : undefined;
  }

  get connector() {
    return this.note?.connector;
  }

  get syncMetadata() {
    return this.connector?.syncMetadata ?? null;
  }

  get changedByOthers(): boolean {
    return this.note?.changedByOthers ?? false;
  }

  init(): void {
    const { editor } = this;
    if (!editor.life.stands) return;
    // Copied before the wait, so that what is typed during loading isn't taken for the host's
    // content.
    const loaded = [...inertDocument.importNode(editor.field, true).childNodes];
    editor.on('change', () => {
      if (!this.hasJoined) editor.context.realtime.saved = false;
    });
    editor.life.inTime(this.load()).then(
      share => {
        const listener: SharedNoteListener = {
          joined: () => this.joined(),
          drawn: () => editor.updateEmpty(false),
          stopped: (reason, error) => this.stop(reason, error),
        };
        this.note = share(editor, loaded, listener);
        // Emptying the queue runs each callback once, in order of arrival. The note is already
        // set, so a `waitFor` from inside a callback runs at once.
        for (const run of this.waiting.splice(0)) run(this.note.connector);
      },
      error => this.stop('failed', error),
    );
  }

  waitFor(_state: 'connectorReady', run: (connector: RealtimeConnector) => void): void {
    if (this.connector) run(this.connector);
    else this.waiting.push(run);
  }

  /**
   * Before joining, the remembered value decides whether `joined` activates the editor.
   */
  setReadOnly(readOnly: boolean): void {
    this.isMeantReadOnly = readOnly;
    this.onReadOnly?.(readOnly);
  }

  switchAssociation(old: Element, fresh: Element): void {
    this.note?.binding?.switchAssociation(old, fresh);
  }

  change<Result>(kind: ChangeKind, run: () => Result): Result {
    return this.note ? this.note.change(kind, run) : run();
  }

  settle(): void {
    this.note?.settle();
  }

  holdSelection(): (() => void) | undefined {
    return this.note?.holdSelection();
  }

  /**
   * Must not be called before `share` has returned: the note is read once here, and the undo
   * functions hold on to that value.
   */
  private joined(): void {
    const { editor, note } = this;
    this.hasJoined = true;
    this.undoManager = {
      undo: () => note!.step('undo'),
      redo: () => note!.step('redo'),
      can: direction => note!.can(direction),
    };
    editor.undoRedo?.refreshCurrentState();
    if (!this.isMeantReadOnly) editor.execCommand('active', true);
    this.showStatus({ loading: false });
    editor.dispatchEvent('realtimeSetupDone');
  }

  /**
   * Reached both from a failed load and from a running note. Nothing in this class lifts the lock
   * again.
   */
  private stop(code: keyof typeof explanations, error?: unknown): void {
    const { editor } = this;
    log.severe(`the shared note has stopped: ${code}`, error ? errorPlace(error) : '');
    this.isLocked = true;
    editor.execCommand('active', false);
    this.showStatus({ loading: false, error: true });
    const message = loc.t(explanations[code]);
    showToast({ type: 'error', messageText: message, timeout: 30 });
    editor.dispatchEvent('realtimeErrorHandler', { error: { code, message } });
    // Only this code asks for a reload, though `failed` shows the same text.
    if (code === 'replaced') editor.dispatchEvent('reload');
  }

  private showStatus(status: { loading: boolean; error?: boolean }): void {
    // Changes the status bar's own object in place, so a field left out keeps its value: `joined`
    // passes no `error` and wouldn't clear one.
    renderStatusBar(Object.assign(this.editor.context.statusbar, status));
  }
}
