/*
 * Shows the character count that the store holds. When the badge becomes visible, `countNow` asks
 * the page's commands for the number and dispatches it, and the changed store redraws the badge. A
 * later count has to reach the store from elsewhere.
 */
import { useEffect } from 'react';
import { getLogger } from '../../../common/log/loggers';
import { CounterBadge } from '../../../common/ui/CounterBadge';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { updateCounter } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';

/**
 * `ComponentsRoot` draws this component on `show` alone; the content may not be loaded by then.
 */
const isShown = ({ components, client }: StoreState) =>
  Boolean(components.counter?.show && client.contentLoaded);
const currentCount = ({ components }: StoreState) => components.counter?.count ?? 0;
const keyboardHeight = ({ client }: StoreState) => client.margin?.keyboardOffset?.height;

function countNow(): void {
  try {
    // The answer is read as JSON text. An undefined one becomes the string "undefined", which
    // doesn't parse: the error is logged and the store keeps its last count.
    const { charsWithSpaces } = JSON.parse(String(pageCommands().queryCommandValue('count')));
    // A missing or null number counts as 0.
    dispatchToStore(updateCounter(charsWithSpaces || 0));
  } catch (error) {
    getLogger('counter').error('解析字符数失败', error);
  }
}

/** How many characters the note has, at the bottom of the page. */
export default function CharacterCounter() {
  const shown = useStoreValue(isShown);
  const count = useStoreValue(currentCount);
  const keyboard = useStoreValue(keyboardHeight);
  useEffect(() => {
    if (shown) countNow();
  }, [shown]);
  // Stands after the hooks, which React needs in the same order at each render.
  if (!shown) return null;
  const onClick = () => {
    HostNotifier.send('counterClicked', { value: true });
  };
  return (
    <CounterBadge count={count} locale={kordoL10n.activeLocale} keyboardHeight={keyboard} onClick={onClick} />
  );
}
