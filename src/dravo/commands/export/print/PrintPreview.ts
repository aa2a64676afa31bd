import { EventType } from '../../../base/field/eventTypes';
import { pageCommands } from '../../../base/host/pageCommands';
import { SingleCommand } from '../../../base/plugins/SingleCommand';
import { isDarkmodeEnabled } from '../../../base/store/dravoStoreSelectors';
import { CONTAINER_ID, HTML_PRINT_CLASS } from './printNames';
import { createPrintVersion, type NoteInfo, readLabels, readRecord } from './printVersion';

/** The print version on the page, whichever editor made it. */
let shown: HTMLElement | null = null;

/** What marks places in the note has none while the note is hidden. */
const replacedClass = 'vq-note-replaced';

/** Puts a version for paper in the note's place, and the note back. */
export class PrintPreview extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  private wasInDarkMode = false;
  /** The note loses the keyboard while it is hidden. */
  private takesFocusBack = false;

  constructor() {
    super('PrintPreview', 'printpreview');
  }

  override unregisterFieldObject(): void {
    this.restore();
    super.unregisterFieldObject();
  }

  override queryCommandValue(): boolean {
    return Boolean(document.getElementById(CONTAINER_ID)?.getClientRects().length);
  }

  override execCommand(_: string, labels?: unknown, given?: unknown): true {
    const editor = this.editor!;
    const info = readRecord<NoteInfo>(given);
    if (info.disable) {
      this.restore();
      const isElsewhere = document.activeElement !== document.body;
      if (this.takesFocusBack && !isElsewhere && editor.returnToPlace())
        editor.field.focus({ preventScroll: true });
      this.takesFocusBack = false;
      return true;
    }
    if (isDarkmodeEnabled()) {
      this.wasInDarkMode = true;
      pageCommands().execCommand('darkmode', false);
    }
    const version = createPrintVersion(editor, info, readLabels(labels));
    this.takesFocusBack ||= editor.isFocused();
    // The browser does so a little later. A key that comes before would take the caret to the note's start.
    editor.field.blur();
    editor.surface.style.display = 'none';
    if (shown?.isConnected) shown.replaceWith(version);
    else editor.surface.parentElement?.append(version);
    shown = version;
    document.body.classList.add(replacedClass);
    if (!editor.config.disableBackgroundPrint) document.documentElement.classList.add(HTML_PRINT_CLASS);
    editor.dispatchEvent(EventType.PRINT_READY);
    return true;
  }

  private restore(): void {
    if (this.wasInDarkMode) pageCommands().execCommand('darkmode', true);
    this.wasInDarkMode = false;
    if (this.editor) this.editor.surface.style.display = '';
    shown?.remove();
    shown = null;
    document.body.classList.remove(replacedClass);
    document.documentElement.classList.remove(HTML_PRINT_CLASS);
  }
}
