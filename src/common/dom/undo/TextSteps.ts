import type { StepDirection } from './historyKeys';

interface Step<Place> {
  place: Place;
  before: string;
  after: string;
}

/** A pause in writing ends a step. */
const pause = 1000;
/** An emoji may be put together from three. */
const longestLetter = 3;
/** Where the text is markup, a quote or an ampersand is one letter, too. */
const countLetters = (text: string) => text.replace(/&#?\w+;|[\u{10000}-\u{10ffff}]/gu, '-').length;

/** Where the part of the text ends in which it differs from the one before. */
export function endOfChange(before: string, text: string): number {
  let place = text.length;
  for (let at = before.length; place && at && text[place - 1] === before[at - 1]; at--) place--;
  return place;
}

/** Whether letters came in the place of others. What was written before is a step of its own then. */
function replaces(type: string, ...texts: [before: string, after: string]): boolean {
  // A blank is another character while it stands at the end.
  const [before, after] = texts.map(text => text.replaceAll('\u00a0', ' '));
  const behind = after.length - endOfChange(before, after);
  return type === 'insertText' && !after.startsWith(before.slice(0, before.length - behind));
}

/** A blank alone is no step: it goes with the word before it. */
const withoutBlanks = (text: string) => text.replace(/\s+/g, '');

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

  /** The place's text was changed: by somebody who writes, or at once by the page. */
  note(place: Place, before: string, after: string, event?: InputEvent): void {
    if (after === before) return;
    const { running, steps } = this;
    steps.length = this.count;
    const last = steps.at(-1);
    const { inputType: type = '', timeStamp: time = 0 } = event ?? {};
    const isSoon = running?.type === type && time - running.time < pause;
    // What an app pastes comes as if it were typed, but at once.
    const isPasted =
      type === 'insertText' &&
      after.length > before.length + longestLetter &&
      countLetters(after) > countLetters(before) + longestLetter;
    const goesOn = isSoon && last?.place === place && !isPasted && !replaces(type, before, after);
    const isBlank = last?.place === place && withoutBlanks(after) === withoutBlanks(before);
    this.running = event && !isPasted && (goesOn || !isBlank) ? { type, time } : undefined;
    if (goesOn || isBlank) last!.after = after;
    else this.count = steps.push({ place, before, after });
  }

  /** What the steps know as one text is another. */
  rewrite(was: string, is: string): void {
    for (const step of this.steps) {
      if (step.before === was) step.before = is;
      if (step.after === was) step.after = is;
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

  /** What stands there once all that was taken back is made again. */
  get latest(): string | undefined {
    return this.count < this.steps.length ? this.steps.at(-1)!.after : undefined;
  }

  take(direction: StepDirection): void {
    this.count += direction === 'undo' ? -1 : 1;
    this.running = undefined;
  }
}
