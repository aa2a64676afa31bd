/*
 * Renders real panels into a page and sends them events, comparing the order in which the panels'
 * callbacks and the page itself hear of them. Everything reports into the shared `heard`, which is
 * emptied before each event, so an expectation covers one step alone. The callbacks only record: a
 * panel that has reported its close stays mounted until the next `show` leaves it out.
 */
import type { ComponentProps } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NoteLives } from '../../note/NoteLives';
import form from '../controls/form.module.css';
import '../tokens.css';
import { FloatingPanel } from './FloatingPanel';

let root: ReturnType<typeof createRoot>;
let heard: string[] = [];
beforeEach(() => {
  heard = [];
  document.body.innerHTML = '<button class="toggle">x</button><p>text</p><main></main>';
  root = createRoot(document.querySelector('main')!);
});
afterEach(() => root.unmount());

type Props = Partial<ComponentProps<typeof FloatingPanel>>;
/**
 * The name is also the key, so a panel that appears in two successive `show` calls stays mounted
 * with its new props and keeps its place in the order of opening.
 */
const panel = (name: string, { children = <input name={name} />, ...props }: Props = {}) => (
  <FloatingPanel
    key={name}
    label={name}
    anchor={() => new DOMRect(50, 50, 20, 20)}
    onClose={() => heard.push(`close ${name}`)}
    {...props}
  >
    {children}
  </FloatingPanel>
);
/**
 * Rendered synchronously, so that the panels' listeners are in place, or gone, before the next
 * event is sent.
 */
const show = (...panels: ReturnType<typeof panel>[]) => flushSync(() => root.render(panels));
/** What is heard of an event, and whether the page gets it too. */
function send(selector: string, event: Event): string[] {
  heard = [];
  const target = document.querySelector(selector)!;
  // The panels listen on the document in the capture phase, before this listener on the target.
  // Their entries therefore come first, and a missing 'page' means that the event was stopped on
  // its way.
  const onPage = () => heard.push('page');
  target.addEventListener(event.type, onPage);
  target.dispatchEvent(event);
  target.removeEventListener(event.type, onPage);
  return heard;
}
const press = (selector: string) => send(selector, new MouseEvent('mousedown', { bubbles: true }));
const key = (selector: string, name: string, more = {}) =>
  send(selector, new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));

test('a panel closes by a press outside or by Escape, by nothing else, and leaves the page its keys', () => {
  show(panel('one', { toggle: '.toggle' }));
  expect(press('input')).toEqual(['page']);
  expect(press('.toggle')).toEqual(['page']);
  expect(press('p')).toEqual(['close one', 'page']);
  expect(key('input', 'Enter')).toEqual(['page']);
  // It ends the word that is being composed.
  expect(key('input', 'Escape', { isComposing: true })).toEqual(['page']);
  expect(key('input', 'Escape')).toEqual(['close one']);
  // The same panel, now without its toggle: Escape goes to `onEscape` in place of `onClose`,
  // wherever the focus is.
  show(panel('one', { onEscape: () => heard.push('cancel') }));
  expect(key('p', 'Escape')).toEqual(['cancel']);
  show();
  expect(press('p')).toEqual(['page']);
  expect(key('p', 'Escape')).toEqual(['page']);
});

test('of two panels the one goes in which nobody presses, or the upper by Escape, and the other has its keys back', () => {
  show(panel('one'));
  // Two calls, so that 'two' surely opens after 'one' and is the upper panel.
  show(panel('one'), panel('two'));
  // Escape goes by the order of opening, not by the field in which it was pressed.
  expect(key('[name=one]', 'Escape')).toEqual(['close two']);
  expect(press('[name=one]')).toEqual(['close two', 'page']);
  expect(press('[name=two]')).toEqual(['close one', 'page']);
  show(panel('two'));
  expect(press('[name=two]')).toEqual(['page']);
  expect(key('p', 'Escape')).toEqual(['close two']);
});

test('in an enlarged page or above a phone’s keyboard, a form’s buttons don’t cover the field that Tab leads to', async () => {
  const children = (
    <form className={form.form}>
      <textarea style={{ height: innerHeight }} />
      <input className={form.input} />
      <div className={form.actions}>
        <button type="submit">OK</button>
      </div>
    </form>
  );
  show(panel('low', { children }));
  await expect.poll(() => document.querySelector<HTMLElement>('[role=dialog]')!.style.maxHeight).toBeTruthy();
  // The textarea is as high as the window, so the panel has to scroll to reach this field.
  const field = document.querySelector('input')!;
  // As Tab does with a field of which a part is in sight.
  field.scrollIntoView({ block: 'nearest' });
  // Near the field's lower edge, which is the part that the row of buttons would cover first.
  const { left, bottom } = field.getBoundingClientRect();
  expect(document.elementFromPoint(left + 9, bottom - 2)).toBe(field);
});

test('what is written in a panel is in the save of its note, and goes with that note alone', () => {
  const lives = new NoteLives();
  const open = () => {
    const life = lives.begin();
    life.stand();
    life.access.setByHost(true);
    return life;
  };
  const note = (name: string) => ({
    lives,
    write: () => heard.push(`write ${name}`),
    close: () => heard.push(`end ${name}`),
  });
  const first = open();
  // The third panel has no note, so it must stay silent in all that follows.
  show(panel('one', { note: note('one') }), panel('two', { note: note('two') }), panel('page'));
  const hear = (run: () => unknown) => {
    heard = [];
    run();
    return heard;
  };
  expect(hear(() => first.edits.write())).toEqual(['write one', 'write two']);
  show(panel('one', { note: note('one') }));
  // Withdrawing the right to write saves first and closes after that; the other order would lose
  // what was written.
  expect(hear(() => first.access.setByHost(false))).toEqual(['write one', 'end one']);
  show();
  expect(hear(open)).toEqual([]);
  show(panel('one', { note: { lives } }));
  // Without a `close` of its own for the note, the panel falls back on `onClose`, and with no
  // `write` there is nothing to save.
  expect(hear(open)).toEqual(['close one']);
});
