import { browserChecks } from '../browserChecks';
import { shortcutKey } from '../shortcutKey';

export type StepDirection = 'undo' | 'redo';

/** What the key asks for, pressed with Control or Command. */
export function historyKey(event: KeyboardEvent): StepDirection | undefined {
  const key = shortcutKey(event);
  if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return key === 'y' && event.ctrlKey && !browserChecks.isMac ? 'redo' : undefined;
}

/** The step that the browser is about to take by itself. */
export const browserStep = ({ inputType }: InputEvent): StepDirection | undefined =>
  ({ historyUndo: 'undo', historyRedo: 'redo' })[inputType] as StepDirection | undefined;
