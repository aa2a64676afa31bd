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
    if (box !== this.box) this.steps.clear();
    this.box = box;
    this.text = box.value;
  }

  note(event: InputEvent): void {
    const { box, text } = this;
    if (!box || event.target !== box || this.isStepping) return;
    this.text = box.value;
    this.steps.note(box, text, box.value, event);
  }

  can(direction: StepDirection): boolean {
    const box = fieldInUse();
    const step = this.steps.next(direction);
    // Else it was sent, or somebody else has written there.
    return box !== null && box === step?.place && box.value === step.from;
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
    const place = endOfChange(from, to);
    box.setSelectionRange(place, place);
    this.steps.take(direction);
    this.text = box.value;
    return true;
  }
}
