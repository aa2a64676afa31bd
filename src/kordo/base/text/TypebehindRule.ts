import type { EditorState } from 'prosemirror-state';
import type { Dispatch } from '../commands/commandModule';

/** What typed last: a blank, a line break, or the blanks of Tab. */
export type Trigger = ' ' | '\n' | '    ';

/** The matched text, and what the rule wants to know of it. */
export type MatchResult = readonly string[];

export interface TriggerType {
  /** As if the rule hadn't matched. */
  skip?: boolean;
  /** False: at once, and not behind what the key does. */
  append?: boolean;
  /** At once, and the key does nothing else. */
  stopPropagation?: boolean;
}

type At<Result> = (
  state: EditorState,
  match: MatchResult,
  start: number,
  end: number,
  trigger: Trigger,
) => Result;

/** A pattern that people type, and what becomes of it when they go on. */
export interface TypebehindRule {
  readonly name: string;
  /** Only where the block around the line can hold such a node. */
  readonly matchSchema?: string;
  /** What matches ends where the text ends. */
  match(state: EditorState, lookBack: string, trigger: Trigger): MatchResult | null | undefined;
  getTriggerType?: At<TriggerType | undefined>;
  /** `end` is in front of what the trigger typed. Nothing is dispatched where the rule doesn't apply. */
  process(
    state: EditorState,
    dispatch: Dispatch,
    match: MatchResult,
    start: number,
    end: number,
    trigger: Trigger,
  ): void;
}
