/*
 * Sets the classes that make neighbouring marked paragraphs look like one card. It works on the
 * page alone: the wrap class tells the part, a child element holds the guid, and the siblings
 * decide the place. A refresh goes over the marked paragraphs of the whole page and then renews
 * the marks on empty thoughts.
 */
import { debounce } from '../../common/timing/debounce';
import { canWrite } from '../base/editor/noteLives';

const wrapClasses = { bookFragmentWrap: 'bookFragment', userExperienceWrap: 'userExperience' } as const;

type WrapClass = keyof typeof wrapClasses;

const kindOf = (element: Element | null) =>
  (Object.keys(wrapClasses) as WrapClass[]).find(name => element?.classList.contains(name));

/**
 * Looks at direct children only. An empty guid counts as none, so such a paragraph joins no
 * neighbour and forms a card of its own.
 */
const guidOf = (element: Element | null): string | undefined =>
  element?.querySelector<HTMLElement>(':scope > .guid')?.dataset.guid || undefined;

function placeInCard(element: Element): void {
  const kind = kindOf(element);
  const { previousElementSibling: before, nextElementSibling: after, classList } = element;
  const guid = guidOf(element);
  const isJoined = (sibling: Element | null) => !!guid && !!kindOf(sibling) && guidOf(sibling) === guid;
  const isBook = kind === 'bookFragmentWrap';
  const [isAfterOther, isBeforeOther] = [kindOf(before) !== kind, kindOf(after) !== kind];
  // A book line that follows a thought opens a new card even with the same guid. For one book line
  // and one thought of a passage, the first gets header and bookClose, the second footer and
  // userClose.
  classList.toggle('header', !isJoined(before) || (isBook && isAfterOther));
  classList.toggle('footer', !isJoined(after) || (!isBook && isBeforeOther));
  classList.toggle('bookClose', isBook && isJoined(after) && isBeforeOther);
  classList.toggle('userClose', !isBook && isJoined(before) && isAfterOther);
}

/** Tells each marked paragraph where in its card it stands, once a burst of changes is over. */
export const refreshMarkerGroupClasses = debounce(() => {
  for (const element of document.querySelectorAll('.bookFragmentWrap, .userExperienceWrap'))
    placeInCard(element);
  updateExperienceEditMarks(canWrite());
}, 5);

/** In a note that nobody may write in, thoughts that nobody wrote down leave no trace. */
export function updateExperienceEditMarks(editable: boolean): void {
  const elements = [...document.querySelectorAll<HTMLElement>('.userExperienceWrap')];
  const runs: HTMLElement[][] = [];
  for (const element of elements) {
    const last = runs.at(-1)?.at(-1);
    // Thoughts of the same guid that are separated by another element count as separate runs.
    const goesOn = last && element.previousElementSibling === last && guidOf(element) === guidOf(last);
    if (goesOn) runs.at(-1)!.push(element);
    else runs.push([element]);
  }
  for (const run of runs) {
    const text = run.map(element => element.querySelector('.p-content')?.textContent ?? '').join('');
    // Line breaks do not count as text, and one written line keeps the whole run visible.
    const isHidden = !editable && !text.replace(/[\r\n]/g, '');
    for (const { classList } of run) classList.toggle('hidden-edit-icon', isHidden);
  }
}
