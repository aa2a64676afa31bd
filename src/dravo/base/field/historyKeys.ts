import { browserChecks } from '../../../common/dom/browserChecks';

export type HistoryCommand = 'undo' | 'redo';

/** What the key asks for, pressed with Control or Command. */
export function historyKey(event: KeyboardEvent): HistoryCommand | undefined {
  const key = event.key.toLowerCase();
  if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return key === 'y' && event.ctrlKey && !browserChecks.isMac ? 'redo' : undefined;
}

/** The step that the browser is about to take by itself. */
export const browserStep = ({ inputType }: InputEvent): HistoryCommand | undefined =>
  ({ historyUndo: 'undo', historyRedo: 'redo' })[inputType] as HistoryCommand | undefined;
