import { Plugin } from 'prosemirror-state';

/** When the last two presses began. A tap is only recognised when the next press may have begun. */
let last = 0;
let previous = 0;
let answered: number | undefined;

/**
 * One press reaches a block as a click, a read-only click and a tap, in an order that depends on the device.
 * The first of them runs `answer`; the second half of a double click belongs to the first.
 */
export function oncePerPress(event: MouseEvent, answer: () => void): void {
  const isByKey = event.type === 'click' && event.detail === 0;
  if (event.isTrusted && !isByKey) {
    const press = event.timeStamp >= last ? last : previous;
    const isAnswered = answered === press || (event.detail > 1 && answered === previous);
    answered = press;
    if (isAnswered) return;
  }
  answer();
}

function begin({ timeStamp }: Event): void {
  previous = last;
  last = timeStamp;
}

export const pressesPlugin = () =>
  new Plugin({
    view({ dom }) {
      dom.addEventListener('pointerdown', begin, true);
      return { destroy: () => dom.removeEventListener('pointerdown', begin, true) };
    },
  });
