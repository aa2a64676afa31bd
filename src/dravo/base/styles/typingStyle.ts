import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { currentRange, selectRange } from '../range/rangePoints';

const switches = ['bold', 'italic', 'underline', 'strikeThrough', 'subscript', 'superscript'];
const values = ['fontName', 'foreColor', 'backColor'];

const read = (command: string) =>
  switches.includes(command) ? document.queryCommandState(command) : document.queryCommandValue(command);

/**
 * What was chosen at the caret for text not yet typed stands in no element, and the browser forgets it as
 * soon as the caret is set. This takes it, and gives a function that chooses it again wherever the caret is then.
 */
export function takeTypingStyle(): () => void {
  const caret = currentRange();
  if (!caret?.collapsed) return () => {};
  const shown = [...switches, ...values].map(command => [command, read(command)] as const);
  selectRange(caret.cloneRange());
  const chosen = shown.filter(([command, state]) => state !== read(command));
  return () => {
    if (!currentRange()?.collapsed) return;
    for (const [command, state] of chosen)
      if (state !== read(command)) runBrowserCommand(command, String(state));
  };
}
