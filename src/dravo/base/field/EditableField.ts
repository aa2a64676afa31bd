import { EventEmitter } from '../../../common/events/EventEmitter';
import type { NoteLife, Untie } from '../../../common/note/NoteLife';
import { currentRange } from '../range/rangePoints';
import { changeNotice } from './changeNotice';
import { EventType } from './eventTypes';

export type FieldEvent = Record<string, unknown>;
type DomEvent<Name> = Name extends keyof HTMLElementEventMap ? HTMLElementEventMap[Name] : Event;

/** An element of the page that a person writes in: what it says of changes, focus and selection. */
export class EditableField {
  readonly field: HTMLElement;
  private events = new EventEmitter();
  private readonly listening = new AbortController();
  private cancelSelectionChange?: Untie;
  private modified = false;
  private focused = false;
  /**
   * While another app has the page, or a part of the note is being drawn, nobody hears of this field. What is read
   * meanwhile is no news either: the page has it, or will find out for itself.
   */
  isSilent = false;

  /** The field serves one note: it ends with that note's life, and so does all that is tied to `life`. */
  constructor(
    id: string,
    readonly life: NoteLife,
  ) {
    const field = document.getElementById(id);
    if (!field) throw new Error(`the page has no element ${id}`);
    this.field = field;
    life.onEnd(() => this.unload());
  }

  // Events of its own, and listeners that end with it

  on<Told = FieldEvent>(type: string, handler: (event: Told) => void): void {
    this.events.on(type, handler);
  }

  off<Told>(type: string, handler: (event: Told) => void): void {
    this.events.off(type, handler);
  }

  dispatchEvent(type: string, event: object = {}): void {
    if (!this.isSilent) this.events.trigger(type, { ...event, type });
  }

  silence(): Untie {
    const wasSilent = this.isSilent;
    this.isSilent = true;
    return () => {
      this.isSilent = wasSilent;
    };
  }

  listen<Name extends string>(
    target: EventTarget,
    name: Name,
    handler: (event: DomEvent<Name>) => void,
    capture = false,
  ): void {
    const { signal } = this.listening;
    target.addEventListener(name, event => !this.isSilent && handler(event as DomEvent<Name>), {
      signal,
      capture,
    });
  }

  protected makeEditable(): void {
    const { field } = this;
    this.listen(field, 'input', () => this.dispatchChange());
    // A link takes the focus in a note that can't be written in, too.
    this.listen(field, 'focusin', () => field.isContentEditable && this.setFocused(true));
    this.listen(field, 'focusout', ({ relatedTarget }: FocusEvent) => {
      if (!field.contains(relatedTarget as Node | null)) this.setFocused(false);
    });
    this.dispatchEvent(EventType.LOAD);
  }

  /** From now on the field answers to nothing. */
  cleanup(): void {
    this.life.close();
  }

  protected unload(): void {
    this.dispatchEvent(EventType.UNLOAD);
    this.stopListening();
    this.events = new EventEmitter();
  }

  stopListening(): void {
    this.listening.abort();
    this.cancelSelectionChange?.();
  }

  // Focus and selection

  isFocused(): boolean {
    return this.focused;
  }

  getRange(): Range | null {
    return currentRange();
  }

  /** Told once for a burst of changes. */
  dispatchSelectionChangeEvent(): void {
    this.cancelSelectionChange?.();
    this.cancelSelectionChange = this.life.setTimeout(() => this.dispatchEvent(EventType.SELECTIONCHANGE));
  }

  private setFocused(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.dispatchEvent(focused ? EventType.FOCUS : EventType.BLUR);
  }

  // Changes

  isModified(): boolean {
    return this.modified;
  }

  resetModified(): void {
    this.modified = false;
  }

  dispatchBeforeChange(): void {
    this.dispatchEvent('beforechange');
  }

  dispatchChange(isByOthers = false): void {
    this.modified = true;
    this.dispatchEvent('change', { isByOthers });
    changeNotice.note(this);
  }

  /** For what a press has done: what one writes right after it is a step of its own to undo. */
  dispatchWholeChange(): void {
    this.dispatchChange();
    this.dispatchEvent('newstep');
  }
}
