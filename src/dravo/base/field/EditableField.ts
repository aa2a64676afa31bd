import { EventEmitter } from '../../../common/events/EventEmitter';
import { currentRange } from '../range/rangePoints';
import { eventGate } from './eventGate';
import { EventType } from './eventTypes';

const changeDelay = 250;

/** An element of the page that a person writes in: what it says of changes, focus and selection. */
export class EditableField {
  readonly field: HTMLElement;
  private readonly events = new EventEmitter();
  private readonly listening = new AbortController();
  private changeTimer?: ReturnType<typeof setTimeout>;
  private selectionTimer?: ReturnType<typeof setTimeout>;
  private modified = false;
  private focused = false;

  constructor(id = 'editor') {
    const field = document.getElementById(id);
    if (!field) throw new Error(`the page has no element ${id}`);
    this.field = field;
  }

  // Events of its own, and listeners that end with it

  on(type: string, handler: (event: any) => void): void {
    this.events.on(type, handler);
  }

  off(type: string, handler: (event: any) => void): void {
    this.events.off(type, handler);
  }

  dispatchEvent(type: string, event: object = {}): void {
    if (eventGate.isOpen) this.events.trigger(type, { ...event, type });
  }

  listen(target: EventTarget, name: string, handler: (event: any) => void, capture = false): void {
    const { signal } = this.listening;
    target.addEventListener(name, event => eventGate.isOpen && handler(event), { signal, capture });
  }

  protected makeEditable(): void {
    const { field } = this;
    this.listen(field, 'input', () => this.dispatchChange());
    this.listen(field, 'focusin', () => this.setFocused(true));
    this.listen(field, 'focusout', ({ relatedTarget }: FocusEvent) => {
      if (!field.contains(relatedTarget as Node | null)) this.setFocused(false);
    });
    this.dispatchEvent(EventType.LOAD);
  }

  /** From now on the field answers to nothing. */
  cleanup(): void {
    this.dispatchEvent(EventType.UNLOAD);
    this.stopListening();
  }

  stopListening(): void {
    this.listening.abort();
    clearTimeout(this.changeTimer);
    clearTimeout(this.selectionTimer);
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
    clearTimeout(this.selectionTimer);
    this.selectionTimer = setTimeout(() => this.dispatchEvent(EventType.SELECTIONCHANGE));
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

  /** The note is changed at once; one delayed event follows the last change of a burst. */
  dispatchChange(): void {
    this.modified = true;
    this.dispatchEvent('change');
    clearTimeout(this.changeTimer);
    this.changeTimer = setTimeout(() => this.dispatchEvent(EventType.DELAYEDCHANGE), changeDelay);
  }
}
