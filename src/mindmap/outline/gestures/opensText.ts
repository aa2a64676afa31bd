/** Whether a press here means the node's text: its link and its image have gestures of their own. */
export const opensText = (target: Element): boolean =>
  Boolean(target.closest('.outline__content')) &&
  !target.closest('.outline__link, .outline__image, [data-outline-chrome]');
