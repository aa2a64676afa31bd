import { type RefObject, useEffect, useRef } from 'react';

/**
 * Whatever sends a text may come only with its first letter, and goes down with each further line. Near a lower edge it
 * would stand below that. Answers the place for it.
 */
export function useActionsInSight(
  field: RefObject<HTMLTextAreaElement | null>,
  text: string,
  areShown: boolean,
): RefObject<HTMLDivElement | null> {
  const actions = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const area = field.current;
    if (areShown && area === document.activeElement && area?.selectionEnd === text.length)
      actions.current?.scrollIntoView({ block: 'nearest' });
  }, [field, text, areShown]);
  return actions;
}
