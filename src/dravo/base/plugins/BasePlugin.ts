import type { Editor } from '../editor/Editor';
import { EditorLogger } from '../log/editorLog';
import { Mode } from './EditorMultiRange';

export interface CommandEvent {
  command: string;
  value?: unknown;
}

export interface DomUpdateEvent {
  /** The content that came in. */
  range: Range;
  paste: boolean;
}

/** A command, a filter or a listener of the editor: it joins in by the members that it defines. */
export class BasePlugin<ClientTable extends object = object> {
  editor: Editor | null = null;
  /** What the plugin does otherwise on the host's client. */
  client = {} as ClientTable;
  /** Whether a host command runs on each of several selected ranges. */
  readonly multiRangeMode: Mode = Mode.FIRST;
  /** Works in view mode too. */
  readonly activeOnUneditableFields: boolean = false;
  /** Its commands change the note, so a read-only one refuses them. To be said where they work in view mode. */
  readonly changesNote: boolean = false;
  /** False: only while the selection lies in the note. */
  readonly activeOnRangeOutsideOfEditor?: boolean;
  protected readonly log: EditorLogger;
  private enabled = false;

  /** The id is also the name of the plugin's logger. */
  constructor(
    readonly trogClassId: string,
    readonly allClients: Record<string, ClientTable> = {},
  ) {
    this.log = new EditorLogger(trogClassId);
  }

  getTrogClassId(): string {
    return this.trogClassId;
  }

  registerFieldObject(editor: Editor): void {
    this.editor = editor;
    const table = this.allClients[editor.config.client] ?? this.allClients.generic ?? {};
    const bound = Object.entries(table).map(([name, run]) => [name, (run as () => unknown).bind(this)]);
    this.client = Object.fromEntries(bound);
  }

  unregisterFieldObject(): void {
    this.enabled = false;
    this.editor = null;
  }

  enable(editor: Editor): void {
    this.switchFor(editor, true);
  }

  disable(editor: Editor): void {
    this.switchFor(editor, false);
  }

  isEnabled(editor: Editor): boolean {
    return this.enabled && editor === this.editor;
  }

  private switchFor(editor: Editor, enabled: boolean): void {
    if (editor === this.editor) this.enabled = enabled;
    else this.log.severe('a plugin works for its own field only');
  }

  // Commands

  isSupportedCommand(_name: string): boolean {
    return false;
  }

  /** A silent command reports its changes itself. */
  isSilentCommand(_name: string): boolean {
    return false;
  }

  /**
   * Reports what `execCommandInternal` changes, as a step to undo and for the host to save. To be overridden only
   * by a command that changes nothing, or reports its changes itself.
   */
  execCommand(name: string, value?: unknown, extra?: unknown, fromHost?: boolean): unknown {
    const { editor } = this;
    if (!editor || !this.execCommandInternal) return false;
    if (this.isSilentCommand(name)) return this.execCommandInternal(name, value, extra, fromHost);
    editor.dispatchBeforeChange();
    try {
      return this.execCommandInternal(name, value, extra, fromHost);
    } finally {
      editor.dispatchChange();
      editor.dispatchSelectionChangeEvent();
    }
  }

  /** What the command does to the note. */
  execCommandInternal?(name: string, value?: unknown, extra?: unknown, fromHost?: boolean): unknown;
  queryCommandValue?(name: string, argument?: unknown): unknown;
  queryCommandEnabled?(name: string, argument?: unknown): boolean;

  // Keys and selection. True: the event is taken, and no further plugin hears of it.

  /** Never a key of an input method. */
  handleKeyDown?(event: KeyboardEvent): unknown;
  /** What such a key writes or deletes is told only by the input that follows. */
  handleInputMethodKey?(event: KeyboardEvent): void;
  handleKeyPress?(event: KeyboardEvent): unknown;
  handleKeyUp?(event: KeyboardEvent): unknown;
  handleKeyboardShortcut?(event: KeyboardEvent, key: string, isModifierPressed: boolean): unknown;
  handleSelectionChange?(): unknown;

  // Content on its way in and out

  prepareContentsHtml?(markup: string): string;
  prepareContentsDom?(content: DocumentFragment): void;
  cleanContentsDom?(copy: HTMLElement): void;
  cleanContentsHtml?(markup: string): string;
  /** What is selected in something that the plugin draws beside the note, as the clipboard takes it. */
  getSelectedOutside?(): { html: string; plain: string } | undefined;
  /** Puts what the plugin draws over the note into a copy that is only looked at: on paper, in a picture. */
  drawIntoCopy?(copy: HTMLElement): void;

  // Events

  handleClick?(event: MouseEvent): unknown;
  handleLongTouch?(event: Event): unknown;
  handleDoubleClick?(event: MouseEvent): unknown;
  handleMouseDown?(event: MouseEvent): unknown;
  handleMouseUp?(event: MouseEvent): unknown;
  handleMouseOver?(event: MouseEvent): unknown;
  handleMouseOut?(event: MouseEvent): unknown;
  handleMouseMove?(event: MouseEvent): unknown;
  handleDragStart?(event: DragEvent): unknown;
  handleDragOver?(event: DragEvent): unknown;
  handleDragEnter?(event: DragEvent): unknown;
  handleDragLeave?(event: DragEvent): unknown;
  handleDragExit?(event: DragEvent): unknown;
  handleDrop?(event: DragEvent): unknown;
  handleDragEnd?(event: DragEvent): unknown;
  handleTextInput?(event: Event): unknown;
  handleInput?(event: InputEvent): unknown;
  handleBeforeInput?(event: InputEvent): unknown;
  handleCompositionStart?(event: CompositionEvent): unknown;
  handleCompositionUpdate?(event: CompositionEvent): unknown;
  handleCompositionEnd?(event: CompositionEvent): unknown;
  handleCopy?(event: ClipboardEvent): unknown;
  handleCut?(event: ClipboardEvent): unknown;
  handlePaste?(event: ClipboardEvent): unknown;
  handleDomUpdate?(event: DomUpdateEvent): unknown;
  handleBeforeExecCommand?(event: CommandEvent): unknown;
  handleAfterExecCommand?(event: CommandEvent): unknown;
  handleDelayedChange?(event: unknown): unknown;
  handleNativeSelectionChange?(event: Event): unknown;
  handleUniqueSelectionChange?(event: Event): unknown;
  handleSelectStart?(event: Event): unknown;
  handleWindowResize?(event: Event): unknown;
  handleScroll?(event: Event): unknown;
  handleContextMenu?(event: MouseEvent): unknown;
  handleWindowMouseUp?(event: MouseEvent): unknown;
  handleWindowMouseDown?(event: MouseEvent): unknown;
  handleWindowMouseMove?(event: MouseEvent): unknown;
  handleBlur?(event: Event): unknown;
}
