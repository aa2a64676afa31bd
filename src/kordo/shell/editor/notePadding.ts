import { platform } from '../../base/config/platform';
import type { EditorInfo } from '../../base/store/actions';

/** A phone's note has the same margins whatever the host says. */
export function sidePaddings(sides: Pick<EditorInfo, 'paddingLeft' | 'paddingRight' | 'marginRight'>) {
  if (platform.getIsMobile()) return { paddingLeft: 20, paddingRight: 20, marginRight: 0 };
  const { paddingLeft, paddingRight, marginRight } = sides;
  return { paddingLeft: paddingLeft ?? 0, paddingRight: paddingRight ?? 0, marginRight: marginRight ?? 0 };
}

/** Places the note's content inside the host's margins. A top or bottom padding of 0 keeps the old one. */
export function applyNotePadding({ paddingTop, paddingBottom, ...sides }: Omit<EditorInfo, 'width'>): void {
  const { paddingLeft, paddingRight, marginRight } = sidePaddings(sides);
  const find = (tag: string) => document.querySelector<HTMLElement>(tag);
  const note = find('vq-note');
  const cover = find('vq-book-cover');
  const pad = (element: HTMLElement | null) => {
    if (element)
      Object.assign(element.style, { paddingLeft: `${paddingLeft}px`, paddingRight: `${paddingRight}px` });
  };
  pad(note);
  pad(find('vq-tags'));
  pad(cover);
  if (cover) cover.style.marginRight = `${marginRight}px`;
  if (!note) return;
  note.style.marginRight = `${marginRight}px`;
  if (paddingTop) {
    if (cover) cover.style.paddingTop = `${paddingTop}px`;
    note.style.paddingTop = cover ? '0px' : `${paddingTop}px`;
  }
  if (paddingBottom) note.style.paddingBottom = `${paddingBottom}px`;
}
