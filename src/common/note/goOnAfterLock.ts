import type { NoteLife } from './NoteLife';

/**
 * A lock takes the focus from somebody who writes in the field. Once they may write again, `goOn` leads them back, unless
 * they have turned to something else in the page. Who is in the app by then goes on when the page has the focus again.
 */
export function goOnAfterLock(
  life: NoteLife,
  field: HTMLElement,
  isPhone: boolean,
  goOn: () => unknown,
): void {
  const page = field.ownerDocument;
  const { scrollY } = window;
  /** The focus would scroll back, and the space bar, which has only scrolled, would write. */
  const readsElsewhere = () => Math.abs(window.scrollY - scrollY) > window.innerHeight / 2;
  const end = () => {
    for (const untie of ties) untie();
  };
  const resume = () => {
    if (!life.access.canWrite || !page.hasFocus()) return;
    end();
    if ((page.activeElement ?? page.body) === page.body && !readsElsewhere()) goOn();
  };
  /** On phones a tap doesn't lead the caret into a text that can't be written in. */
  const onPress = ({ target }: Event) => {
    if (isPhone || !field.contains(target as Node)) end();
  };
  const ties = [
    life.access.onChange(resume),
    life.listen(page.defaultView!, 'focus', resume),
    life.listen(page.defaultView!, 'mousedown', onPress, true),
  ];
}
