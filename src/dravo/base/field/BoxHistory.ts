import { fieldInUse } from '../../../common/dom/fieldInUse';
import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import type { StepDirection } from './historyKeys';
import { endOfChange, TextSteps } from './TextSteps';

type Box = NonNullable<ReturnType<typeof fieldInUse>>;

/**
 * What was written in the text box that one is in. The browser has one row of steps for all texts of the page:
 * asked for one more than the box has, it would change the note.
 */
export class BoxHistory {
  private readonly steps = new TextSteps<Box>();
  private box: Box | null = null;
  private text = '';
  private isStepping = false;

  /** Before somebody writes. */
  look(): void {
    const box = fieldInUse();
    if (!box) return;
    const { steps, text } = this;
    const { value } = box;
    const isChanged = box === this.box && value !== text;
    // What was sent doesn't come back.
    if (box !== this.box || (isChanged && !value)) steps.clear();
    // In a text of the note somebody else has written; in any other one has chosen what to write.
    else if (isChanged && !box.hasAttribute('data-of-note')) steps.note(box, text, value);
    this.box = box;
    this.text = value;
  }

  /** Once the page has done with the input what it does. */
  note(event: InputEvent): void {
    const { box, text } = this;
    if (!box || event.target !== box || this.isStepping) return;
    this.text = box.value;
    this.steps.note(box, text, box.value, event);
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
      runBrowserCommand(to ? 'insertText' : 'delete', to);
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
