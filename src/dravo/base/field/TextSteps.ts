import type { StepDirection } from './historyKeys';

interface Step<Place> {
  place: Place;
  before: string;
  after: string;
}

/** A pause in writing ends a step. */
const pause = 1000;

/** Where the part of the text ends in which it differs from the one before. */
export function endOfChange(before: string, text: string): number {
  let place = text.length;
  for (let at = before.length; place && at && text[place - 1] === before[at - 1]; at--) place--;
  return place;
}

/** The steps of writing in texts that aren't the note's. */
export class TextSteps<Place> {
  private steps: Step<Place>[] = [];
  /** How many of the steps hold; those behind them were taken back. */
  private count = 0;
  private running?: { type: string; time: number };

  clear(): void {
    this.steps = [];
    this.count = 0;
  }

  /** Somebody has written there. */
  note(place: Place, before: string, after: string, event: InputEvent): void {
    if (after === before) return;
    const { running, steps, count } = this;
    const last = steps[count - 1];
    const { inputType: type, timeStamp: time } = event;
    this.running = { type, time };
    if (running?.type === type && time - running.time < pause && last?.place === place) last.after = after;
    else {
      steps.splice(count, steps.length, { place, before, after });
      this.count += 1;
    }
  }

  /** What the step changes, and into what. */
  next(direction: StepDirection): { place: Place; from: string; to: string } | undefined {
    const isUndo = direction === 'undo';
    const step = this.steps[isUndo ? this.count - 1 : this.count];
    if (!step) return;
    const { place, before, after } = step;
    return isUndo ? { place, from: after, to: before } : { place, from: before, to: after };
  }

  take(direction: StepDirection): void {
    this.count += direction === 'undo' ? -1 : 1;
    this.running = undefined;
  }
}
