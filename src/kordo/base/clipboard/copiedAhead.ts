import { clipboardPatience } from '../../../common/host/clipboardPatience';
import { getEditorInstance } from '../editor/editorInstance';
import { noteLives } from '../editor/noteLives';

type Name = 'copy' | 'cut';

/** What the page was faster with than the app, in the order of the keys. */
let ready: { name: Name; payload: unknown; time: number }[] = [];
let stopWaiting: (() => void) | undefined;

/**
 * The app hears of the key, and fetches what is copied or cut a moment later. Whoever writes on, or goes elsewhere, before
 * that has it done first.
 */
export function copyBeforeNextKey(name: Name): void {
  stopWaiting?.();
  const life = noteLives.current;
  const copy = (event: Event) => {
    if (event instanceof KeyboardEvent && /^(?:Shift|Control|Alt|Meta)$/.test(event.key)) return;
    // The command would answer with what is ready, and copy nothing.
    const earlier = ready;
    ready = [];
    const payload = getEditorInstance()?.execCommand(name);
    ready = [...earlier, { name, payload, time: performance.now() }];
  };
  const ties = ['keydown', 'pointerdown'].map(type => life.listen(window, type, copy, true));
  stopWaiting = () => {
    stopWaiting = undefined;
    for (const untie of ties) untie();
  };
}

/** What the app fetches, if the page was faster. */
export function takeCopied(name: string): unknown {
  ready = ready.filter(({ time }) => performance.now() - time < clipboardPatience);
  const copied = ready.find(each => each.name === name);
  if (copied) ready = ready.filter(each => each !== copied);
  // It is copied only now: the next key needn't do that any more.
  else stopWaiting?.();
  return copied?.payload;
}
