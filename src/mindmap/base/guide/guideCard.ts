/*
 * Builds a detached card from a title, a text and an optional picture. The caller places it and
 * also removes it, since the button merely calls onConfirm.
 */
import { element } from '../ui/element';
import './guideCard.css';

export interface CardContent {
  title: string;
  desc: string;
  picture?: string;
}

/** A card that introduces something, with one button to be done with it. */
export function createGuideCard(
  { title, desc, picture }: CardContent,
  className: string,
  onConfirm: () => void,
): HTMLElement {
  const confirm = element('button', { type: 'button', class: 'popupConfirm' }, '知道了');
  confirm.addEventListener('click', event => {
    // Keeps the click from handlers on whatever element the card was put into.
    event.stopPropagation();
    onConfirm();
  });
  const card = element(
    'div',
    { class: `guideCard ${className}`, role: 'note' },
    element(
      'div',
      { class: 'popupDetailWrap' },
      element('div', { class: 'popupTitle' }, title),
      element('div', { class: 'popupDesc' }, desc),
      element('div', { class: 'popupBtns' }, confirm),
    ),
  );
  // An empty address counts as no picture, so no empty frame is left above the text.
  if (picture)
    card.prepend(element('div', { class: 'popupImageWrap' }, element('img', { src: picture, alt: '' })));
  return card;
}
