import { putOffLayout } from '../geometry/pendingLayout';
import { placeKeeping } from '../geometry/placeKeeping';
import { editorStore, type StoreState } from './editorStore';

export interface StoreChange<Values> {
  prevValue: Values;
  currValue: Values;
}

/**
 * Follows a few values of the store for the page's life. When one is another than before, `reaction`
 * runs on a zero-delay timer, so that it sees all of what the current call changes.
 */
export function watchStore<const Values extends readonly unknown[]>(
  selector: (state: StoreState) => Values,
  reaction: (change: StoreChange<Values>) => void,
  later: (react: () => void) => void = react => setTimeout(react),
): void {
  let currValue = selector(editorStore.getState());
  editorStore.subscribe(() => {
    const prevValue = currValue;
    const next = selector(editorStore.getState());
    if (next.every((value, i) => Object.is(value, prevValue[i]))) return;
    currValue = next;
    later(() => reaction({ prevValue, currValue: next }));
  });
}

/** The same for a reaction that moves the note's text: it runs sooner if the page is measured for the host. */
export function watchLayout<const Values extends readonly unknown[]>(
  selector: (state: StoreState) => Values,
  reaction: (change: StoreChange<Values>) => void,
): void {
  watchStore(selector, reaction, react => {
    const finish = () => {
      clearTimeout(timer);
      takeBack();
      placeKeeping.catchUp?.();
      react();
    };
    const timer = setTimeout(finish);
    const takeBack = putOffLayout(finish);
  });
}
