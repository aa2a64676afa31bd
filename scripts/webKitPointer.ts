import { type Locator, page } from 'vitest/browser';

/** In the window that holds the test's frame. */
export interface Place {
  x: number;
  y: number;
}

interface Pointing {
  position?: Place;
}

type Trigger = (command: string, target: string | Place, options?: Pointing) => Promise<void>;

const prototype: { triggerCommand: Trigger } = Object.getPrototypeOf(
  page.elementLocator(document.documentElement),
);
const { triggerCommand } = prototype;

/** Where it is, once it has come to rest. */
async function restOf(element: Element): Promise<DOMRect> {
  element.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  for (let before: DOMRect | undefined; ; ) {
    const now = element.getBoundingClientRect();
    if (before && JSON.stringify(before) === JSON.stringify(now)) return now;
    before = now;
    await new Promise(requestAnimationFrame);
  }
}

/** The driver knows no selectors, only places. */
prototype.triggerCommand = async function (this: Locator, command, _, options) {
  const element = await this.findElement();
  for (let before = ''; ; ) {
    const { x, y, width, height } = await restOf(element);
    const { position = { x: width / 2, y: height / 2 } } = options ?? {};
    const frame = window.frameElement!.getBoundingClientRect();
    // A frame that is larger than the window is shown smaller.
    const scale = frame.width / innerWidth;
    const place = { x: frame.x + (x + position.x) * scale, y: frame.y + (y + position.y) * scale };
    // What the pointer meets on its way there may move it once more.
    if (before === JSON.stringify(place)) return triggerCommand.call(this, command, place, options);
    before = JSON.stringify(place);
    await triggerCommand.call(this, '__vitest_hover', place);
  }
};
