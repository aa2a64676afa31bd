import type { Untie } from '../../../common/note/NoteLife';
import { EventType } from '../field/eventTypes';
import type { DravoEditorConfig } from './DravoEditorConfig';
import type { Editor } from './Editor';
import type { StyleChange } from './EditorContext';

/** What the host's toolbar shows of the commands that it tracks, kept up with the caret. */
export class ToolbarState {
  /** The text whose style the toolbar shows: while the caret stays in it, nothing has changed. */
  private styledText: Node | null = null;
  private cancelStyleChange?: Untie;

  constructor(private readonly editor: Editor) {
    editor.on(EventType.SELECTIONCHANGE, () => this.followCaret());
    editor.on('afterexeccommand', () => {
      this.styledText = null;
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
    const { style } = this.editor.context;
    let change = given;
    if (force || !change) {
      const found = this.calculateNewStyle(this.editor.config.trackchanges, style);
      if (!found.hasChanges) return;
      change = found.style;
    }
    for (const map of ['state', 'value', 'enabled'] as const) Object.assign(style[map], change[map]);
    style.hasChanges = true;
    this.cancelStyleChange?.();
    this.cancelStyleChange = this.editor.life.setTimeout(() => {
      if (!style.hasChanges) return;
      style.hasChanges = false;
      const { state, value, enabled } = style;
      this.editor.dispatchEvent(EventType.STYLE_CHANGED, { style: { state, value, enabled } });
    });
  }

  private followCaret(): void {
    const range = this.editor.getRange();
    const text =
      range?.collapsed && range.startContainer.nodeType === Node.TEXT_NODE ? range.startContainer : null;
    if (text && text === this.styledText) return;
    this.styledText = text;
    this.dispatchStyleChange();
  }
}
