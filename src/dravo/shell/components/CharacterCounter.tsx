/*
 * Shows the character count as a badge and tells the host when it is clicked. The number goes by
 * way of the store: `countCharacters` asks the page for it and dispatches it, and the component
 * draws what the store holds.
 */
import { useEffect } from 'react';
import { getLogger } from '../../../common/log/loggers';
import { CounterBadge } from '../../../common/ui/CounterBadge';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';
import { updateCounter } from '../../base/store/actions';
import { getMargin } from '../../base/store/dravoStoreSelectors';
import { dispatch } from '../../base/store/pageStore';
import { useStoreValue } from '../../base/store/useStoreValue';

export function countCharacters(): void {
  try {
    // No answer becomes `''`, on which `JSON.parse` throws: the error is logged and the old count
    // stays. An answer without `charsWithSpaces` counts as 0.
    dispatch(updateCounter(JSON.parse(pageCommands().queryCommandValue('count') ?? '').charsWithSpaces ?? 0));
  } catch (error) {
    getLogger().error(error);
  }
}

export function CharacterCounter() {
  const { show, count } = useStoreValue(state => state.components.counter);
  const { keyboardOffset } = useStoreValue(getMargin);
  useEffect(() => {
    if (show) countCharacters();
  }, [show]);
  if (!show) return null;
  const onClick = () => pageCommands().notify('counterClicked', { value: true });
  return (
    <CounterBadge
      count={count}
      locale={loc.activeLocale}
      keyboardHeight={keyboardOffset.height}
      onClick={onClick}
    />
  );
}
