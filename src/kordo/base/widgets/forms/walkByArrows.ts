import type { KeyboardEvent } from 'react';
import { isInputMethodKey } from '../../../../common/dom/inputMethod';

/** The arrow keys lead from one of the controls to another, as many further as its step says. */
export function walkByArrows(
  event: KeyboardEvent<HTMLElement>,
  controls: string,
  steps: { readonly [key: string]: number },
): void {
  const step = steps[event.key];
  if (!step || isInputMethodKey(event.nativeEvent)) return;
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(controls)];
  const to = all[all.indexOf(event.target as HTMLElement) + step];
  if (!to) return;
  event.preventDefault();
  to.focus();
}
