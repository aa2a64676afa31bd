import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';

export interface PickerFieldProps {
  /** Typing begins at once; on phones that would cover the list with the keyboard. */
  takesFocus?: boolean;
  /** Is given what takes a name that is typed without Enter, for a sheet that is confirmed. */
  onFinish?: (finish: () => void) => void;
}

interface Typed<Choice> extends PickerFieldProps {
  text: string;
  /** What stood in the cell anyway: nobody means it as a name. */
  given: string | undefined;
  all: readonly Choice[];
  /** The one of just that name. */
  named: Choice | undefined;
  nameOf(choice: Choice): string;
  isPicked(choice: Choice): boolean;
  pick(choice: Choice): void;
  /** Makes a new one of the text. */
  add(): void;
}

/** The field of a picker, in which one looks for a choice or types a new one. */
export function usePickerField<Choice>(typed: Typed<Choice>): RefObject<HTMLInputElement | null> {
  const { takesFocus, onFinish } = typed;
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (takesFocus) field.current?.focus({ preventScroll: true });
  }, [takesFocus]);

  const finish = useEffectEvent(() => {
    const { text, given, all, named, nameOf, isPicked, pick, add } = typed;
    const letters = text.trim().toLowerCase();
    if (text === given || !letters) return;
    // "anna" means "Anna", where there is one.
    const meant = named ?? all.find(choice => nameOf(choice).toLowerCase() === letters);
    // Part of a name was only looked for. What is picked already stays so.
    if (!meant && !all.some(choice => nameOf(choice).toLowerCase().includes(letters))) add();
    else if (meant && !isPicked(meant)) pick(meant);
  });
  useEffect(() => onFinish?.(() => finish()), [onFinish]);
  return field;
}
