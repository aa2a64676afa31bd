import { flushSync } from 'react-dom';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { insertIntoTextInput } from '../../base/page/textFields';
import { typeText } from '../../base/writer/typeText';

const style =
  'position: fixed; top: 0; left: 0; width: 1px; height: 1px; padding: 0; border: 0; opacity: 0; pointer-events: none; ' +
  // iOS would zoom in on smaller letters.
  'font-size: 16px';

function write(text: string): void {
  const view = getEditorInstance()?.view;
  // The note's typed patterns wait for single letters.
  if (view?.hasFocus()) for (const letter of text) typeText(view, letter);
  else insertIntoTextInput(fieldInUse(), text);
}

/** Does what the browser would at a real key, unless somebody else has an answer to it. */
function press(key: KeyboardEvent): void {
  const target = document.activeElement;
  if (!target?.dispatchEvent(new KeyboardEvent('keydown', key))) return;
  const field = fieldInUse();
  const fields = [...(field?.form?.querySelectorAll<HTMLElement>('input, textarea') ?? [])];
  if (key.key === 'Tab') fields[fields.indexOf(field!) + 1]?.focus();
  else if (field instanceof HTMLTextAreaElement) write('\n');
  else field?.form?.querySelector<HTMLElement>('[type=submit]')?.click();
}

/** The form has been sent, and waits for an answer. */
const isSending = () => !!document.activeElement?.closest('[aria-busy=true]');

/**
 * Takes what is typed for a form whose code is still on its way. In the note it would replace the selected text, and a
 * pass phrase would stand there in the clear.
 */
export class KeysAhead {
  private readonly field = document.createElement('input');
  private readonly ties: (() => void)[];
  private state: 'waiting' | 'given up' | 'over' = 'waiting';
  private isComposing = false;
  /** What was typed before the field's text. */
  private readonly typed: (string | KeyboardEvent)[] = [];

  constructor(type: 'text' | 'password') {
    const { field } = this;
    const life = noteLives.current;
    field.type = type;
    field.autocomplete = 'off';
    field.style.cssText = style;
    field.addEventListener('keydown', this.onKey);
    field.addEventListener('compositionstart', () => {
      this.isComposing = true;
    });
    field.addEventListener('compositionend', () => {
      this.isComposing = false;
    });
    this.ties = [
      life.listen(document, 'mousedown', () => this.giveUp(), true),
      life.edits.open({ close: () => this.stop('given up') }),
    ];
    document.body.append(field);
    field.focus({ preventScroll: true });
  }

  private readonly onKey = (event: KeyboardEvent): void => {
    if (isInputMethodKey(event) || !['Escape', 'Enter', 'Tab'].includes(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    // What was sent before it stays so.
    if (event.key === 'Escape' && !this.typed.length) this.giveUp();
    else {
      this.typed.push(this.field.value, event);
      this.field.value = '';
    }
  };

  private stop(state: 'given up' | 'over'): void {
    this.state = state;
    for (const untie of this.ties) untie();
    this.field.remove();
  }

  /** One writes on in the note. */
  private goBack(): void {
    if (document.activeElement === this.field) getEditorInstance()?.view.focus();
  }

  private giveUp(): void {
    this.goBack();
    this.stop('given up');
  }

  /** The form isn't wanted any more, or can't be fetched. */
  end(): void {
    if (this.state === 'waiting') this.goBack();
    if (this.state !== 'over') this.stop('over');
  }

  /** As if the form had been there: who has sent it writes on in the note. */
  private async typeAgain(): Promise<void> {
    const life = noteLives.current;
    for (const part of [...this.typed, this.field.value]) {
      while (isSending()) await new Promise(resolve => setTimeout(resolve, 20));
      if (part && !life.isOver) flushSync(() => (typeof part === 'string' ? write(part) : press(part)));
      // A form that has closed gives the focus back right after that.
      await null;
    }
  }

  /** `show` draws the form, which takes the focus. */
  async giveTo(show: () => void): Promise<void> {
    const { field } = this;
    // An input method would lose its half word. On a phone every word is composed, and the form can't wait for its end.
    if (this.isComposing && platform.getIsDesktop())
      await new Promise(resolve => field.addEventListener('compositionend', resolve, { once: true }));
    if (this.state === 'over') return;
    const isGivenUp = this.state === 'given up';
    const before = document.activeElement;
    // While the form is drawn, `end` is called once more.
    this.state = 'over';
    show();
    const isOpen = document.activeElement !== before;
    if (!isGivenUp) {
      if (isOpen) void this.typeAgain();
      this.goBack();
      this.stop('over');
    } else if (isOpen) {
      // It closes as if it had been given up now.
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
      );
      if (document.activeElement !== before) (before as HTMLElement | null)?.focus();
    }
  }
}
