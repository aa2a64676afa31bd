/** Each component that listens to the page, or waits, has ended all of that once it has gone. */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { leftBehind, watchPage } from '../testing/watchPage';
import { CounterBadge } from './CounterBadge';
import { Gallery } from './gallery/Gallery';
import { LinkPageFrame } from './LinkPageFrame';
import { MomentaryPanel } from './MomentaryPanel';
import { MenuContainer } from './menu/MenuContainer';
import { ElementPopover } from './popover/ElementPopover';
import { FloatingPanel } from './popover/FloatingPanel';
import { ToastList } from './toast/ToastList';
import { TipTarget } from './tooltip/TipTarget';

/**
 * One record, made when the module loads, serves every case below.
 */
const held = watchPage(1);
const nothing = () => {};
const toasts = { one: { id: 'one', messageText: 'a' } };
/**
 * It is enabled so that ContextMenu attaches its listeners to the body and the window and locks
 * the scroll; a dismissed record returns early from that effect and would have little to leave
 * behind.
 */
const menu = { id: 'm', enabled: true, xPosition: 0, yPosition: 0, items: [{ type: 'item', label: 'a' }] };
const labels = { previous: 'p', next: 'n', close: 'c' };

const components: Record<string, ReactNode> = {
  'a count above the keyboard': <CounterBadge count={1} locale="en" keyboardHeight={100} onClick={nothing} />,
  'a gallery': (
    <Gallery pictures={[{ src: '', alt: '' }]} initialIndex={0} labels={labels} onClose={nothing} />
  ),
  'a page of links': (
    <LinkPageFrame url="about:blank" title="a" graph={{}} graphConfig={{}} notify={nothing} />
  ),
  'a momentary panel': <MomentaryPanel since={0} shownFor={5000} onEnd={nothing} />,
  'a menu': (
    <MenuContainer
      menus={{ m: menu }}
      create={() => 'n'}
      dismiss={nothing}
      cleanup={nothing}
      translate={label => label}
    />
  ),
  'buttons above an element': <ElementPopover target={document.body} actions={[{ label: 'a' }]} />,
  'a panel': (
    <FloatingPanel label="a" anchor={() => new DOMRect()} onClose={nothing}>
      a
    </FloatingPanel>
  ),
  'a toast': <ToastList toasts={toasts} cleanup={nothing} />,
  'a tip': <TipTarget tip="a">a</TipTarget>,
};

test.each(Object.entries(components))('%s', async (_, component) => {
  const left = await leftBehind(held, async () => {
    const place = document.body.appendChild(document.createElement('main'));
    const root = createRoot(place);
    // Without flushSync the render is only scheduled, and the place could still be empty when its
    // first child is looked up.
    flushSync(() => root.render(component));
    // Effects and timers without delay get their turn here, so that listeners are in place before
    // the events below.
    await new Promise(resolve => setTimeout(resolve));
    const target = place.firstElementChild;
    // React hears events at its root and makes mouseenter out of mouseover, so this one has to
    // bubble to start what waits on hovering.
    target?.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
    // The hosts' callbacks do nothing, so a menu that closes on Escape keeps its enabled record:
    // its listeners go only with the unmounting.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    flushSync(() => root.unmount());
    place.remove();
  });
  expect(left).toEqual([]);
});
