import { fieldInUse } from '../fieldInUse';
import { isInputMethodKey } from '../inputMethod';
import { typeInField } from '../typeInField';
import { browserStep, historyKey, type StepDirection } from './historyKeys';
import { endOfChange, TextSteps } from './TextSteps';

type Box = NonNullable<ReturnType<typeof fieldInUse>>;
type Listen = (
  target: Document | Window,
  type: string,
  listener: (event: Event) => void,
  isEarly?: boolean,
) => unknown;

/**
 * What was written in the text box that one is in. The browser has one row of steps for all texts of the page:
 * asked for one more than the box has, it would change the note.
 */
export class BoxHistory {
  private readonly steps = new TextSteps<Box>();
  private box: Box | null = null;
  private text = '';
  private isStepping = false;
  /** What somebody is writing. Some blocks keep it to themselves that it was written. */
  private coming?: InputEvent;

  /** Hears of all that is written in the page's boxes. `run` takes the step that a key asks for there. */
  follow(listen: Listen, run: (direction: StepDirection) => void): void {
    listen(document, 'focusin', () => this.look(), true);
    listen(document, 'beforeinput', event => this.takeInput(event as InputEvent, run), true);
    listen(window, 'input', event => this.note(event as InputEvent));
    listen(document, 'keydown', event => this.takeKey(event as KeyboardEvent, run), true);
  }

  private takeInput(event: InputEvent, run: (direction: StepDirection) => void): void {
    this.look();
    const direction = event.target === fieldInUse() ? browserStep(event) : undefined;
    if (!direction) this.coming = event;
    else if (!event.defaultPrevented) {
      event.preventDefault();
      run(direction);
    }
  }

  private takeKey(event: KeyboardEvent, run: (direction: StepDirection) => void): void {
    // A host that takes the keys itself sends the command.
    if (event.target !== fieldInUse() || isInputMethodKey(event) || event.defaultPrevented) return;
    const direction = historyKey(event);
    if (!direction) return;
    event.preventDefault();
    run(direction);
  }

  /** Before somebody writes. */
  private look(): void {
    const box = fieldInUse();
    // A slider or a switch holds no text.
    if (!box || box.selectionStart === null) return;
    const { steps, text, coming } = this;
    const { value } = box;
    this.coming = undefined;
    const isChanged = box === this.box && value !== text;
    // What was sent doesn't come back.
    if (box !== this.box || (isChanged && !value && !coming)) steps.clear();
    // In a text of the note somebody else has written; in any other one has chosen what to write.
    else if (isChanged && (coming || !box.hasAttribute('data-of-note'))) steps.note(box, text, value, coming);
    this.box = box;
    this.text = value;
  }

  /** Once the page has done with the input what it does. */
  private note(event: InputEvent): void {
    const { box } = this;
    if (!box || event.target !== box || this.isStepping) return;
    this.coming = undefined;
    this.steps.note(box, this.text, box.value, event);
    this.text = box.value;
  }

  /** What was written in the box that one is in, or was in last, and has been taken back. */
  get takenBack(): string | undefined {
    return this.steps.latest;
  }

  can(direction: StepDirection): boolean {
    this.look();
    const box = fieldInUse();
    const step = this.steps.next(direction);
    return box !== null && !box.readOnly && box === step?.place && box.value === step.from;
  }

  step(direction: StepDirection): boolean {
    if (!this.can(direction)) return false;
    const { place: box, from, to } = this.steps.next(direction)!;
    this.isStepping = true;
    try {
      box.select();
      typeInField(box, to);
    } finally {
      this.isStepping = false;
    }
    this.steps.take(direction);
    const place = endOfChange(from, to);
    if (box.value === to) box.setSelectionRange(place, place);
    else this.steps.rewrite(to, box.value);
    this.text = box.value;
    return true;
  }
}
