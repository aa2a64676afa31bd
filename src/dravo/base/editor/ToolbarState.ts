import type { Untie } from '../../../common/note/NoteLife';
import { EventType } from '../field/eventTypes';
import { equal } from '../range/rangePoints';
import type { DravoEditorConfig } from './DravoEditorConfig';
import type { Editor } from './Editor';

/** What the toolbar shows: of each command whether it is on, its value, and whether it can run. */
export interface StyleChange {
  state?: Record<string, boolean>;
  value?: Record<string, unknown>;
  enabled?: Record<string, boolean>;
}

const isStep = (command: string) => command === 'undo' || command === 'redo';

/** What the host's toolbar shows of the commands that it tracks, kept up with the caret. */
export class ToolbarState {
  /** The text whose style the toolbar shows: while the caret stays in it, nothing has changed. */
  private styledText: Node | null = null;
  /** The browser may write a letter with a format of its own into the same text, and put the others into a new one. */
  private styledParent: Node | null = null;
  /** Where the browser's own shortcut has chosen a format: it is over as soon as the caret leaves. */
  private chosenAt: Range | null = null;
  private cancelStyleChange?: Untie;
  private cancelFollowing?: Untie;
  /** What the host has last been told, or is about to be. */
  private readonly style: Required<StyleChange> = { state: {}, value: {}, enabled: {} };
  private hasChanges = false;

  constructor(private readonly editor: Editor) {
    editor.on(EventType.SELECTIONCHANGE, () => this.followCaret());
    editor.on('afterexeccommand', () => {
      this.styledText = null;
      this.followCells();
    });
    // The browser's own shortcuts for formats: at a caret nothing tells when they are done, nor when the caret leaves them.
    editor.listen(editor.field, 'beforeinput', ({ inputType }: InputEvent) => {
      if (!inputType.startsWith('format')) return;
      this.chosenAt = editor.getRange()?.cloneRange() ?? null;
      editor.life.setTimeout(() => this.dispatchStyleChange());
    });
    // Once the history has heard of it. A letter that is deleted takes the caret along, and no selection changes.
    editor.on('change', () => {
      if (editor.isFocused()) editor.life.setTimeout(() => this.followHistory());
    });
  }

  calculateNewStyle(tracked: DravoEditorConfig['trackchanges'], current: Required<StyleChange>) {
    const style: Required<StyleChange> = { state: {}, value: {}, enabled: {} };
    let hasChanges = false;
    const compare = (map: keyof StyleChange, names: string[], query: (name: string) => unknown) => {
      for (const name of names) {
        const answer = query(name);
        if (answer === current[map][name]) continue;
        (style[map] as Record<string, unknown>)[name] = answer;
        hasChanges = true;
      }
    };
    compare('state', tracked.state, name => this.editor.queryCommandState(name));
    compare('value', tracked.value, name => this.editor.queryCommandValue(name));
    compare('enabled', tracked.enabled, name => this.editor.queryCommandEnabled(name));
    return { style, hasChanges };
  }

  /** Announces what changed, once for all changes of the same turn. */
  dispatchStyleChange(given?: StyleChange, force = false): void {
    if (!this.editor.multirange.isEmpty() && !force) return;
    const { style } = this;
    let change = given;
    if (force || !change) {
      const found = this.calculateNewStyle(this.editor.config.trackchanges, style);
      if (!found.hasChanges) return;
      change = found.style;
    }
    for (const map of ['state', 'value', 'enabled'] as const) Object.assign(style[map], change[map]);
    this.hasChanges = true;
    this.cancelStyleChange?.();
    this.cancelStyleChange = this.editor.life.setTimeout(() => {
      if (!this.hasChanges) return;
      this.hasChanges = false;
      this.editor.dispatchEvent(EventType.STYLE_CHANGED, { style: { ...style } });
    });
  }

  /** While cells are selected there is no caret that tells of a command, or of an undo that brought them back. */
  private followCells(): void {
    const { multirange, life } = this.editor;
    if (multirange.isEmpty()) return;
    this.cancelFollowing?.();
    this.cancelFollowing = life.setTimeout(() => this.dispatchStyleChange(undefined, !multirange.isEmpty()));
  }

  private followCaret(): void {
    this.followCells();
    const range = this.editor.getRange();
    const text =
      range?.collapsed && range.startContainer.nodeType === Node.TEXT_NODE ? range.startContainer : null;
    const { chosenAt } = this;
    if (!equal(chosenAt, range)) this.chosenAt = null;
    if (!chosenAt && text && text === this.styledText && text.parentNode === this.styledParent) return;
    this.styledText = text;
    this.styledParent = text?.parentNode ?? null;
    this.dispatchStyleChange();
  }

  /** While one writes on in a text, nothing else changes. */
  private followHistory(): void {
    const { state, value } = this.editor.config.trackchanges;
    const tracked = { state: state.filter(isStep), value: value.filter(isStep), enabled: [] };
    const { style, hasChanges } = this.calculateNewStyle(tracked, this.style);
    if (hasChanges) this.dispatchStyleChange(style);
  }
}
