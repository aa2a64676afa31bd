import { currentRange, print } from '../range/rangePoints';
import { EditorLogger } from './editorLog';

const log = new EditorLogger('dravo.api.wj');
let isTracking = false;

/** For developers: from now on the log tells whenever code sets the selection. */
export function trackRange(): void {
  if (isTracking) return;
  isTracking = true;
  for (const name of ['addRange', 'setBaseAndExtent'] as const) {
    const operation = Selection.prototype[name];
    Selection.prototype[name] = function (this: Selection, ...args: unknown[]) {
      Reflect.apply(operation, this, args);
      const range = currentRange();
      if (range) log.warning(`selection set to ${print(range)}`);
    };
  }
}
