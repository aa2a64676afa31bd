/*
 * Mounts a popover over the second of two blocks in a note, then inserts another block before it,
 * and checks that the toolbar's lower edge ends up 2 pixels above the target again.
 */
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { ElementPopover } from './ElementPopover';

test('the buttons stay above their element when a line comes in above it', async () => {
  const note = document.body.appendChild(document.createElement('div'));
  note.style.minHeight = '600px';
  note.innerHTML = '<div style="height: 100px"></div><div style="height: 20px">here</div>';
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<ElementPopover target={note.lastElementChild} actions={[{ label: 'Edit' }]} />);
  const distance = () =>
    note.lastElementChild!.getBoundingClientRect().top -
    page.getByRole('toolbar').element().getBoundingClientRect().bottom;
  await expect.element(page.getByRole('toolbar')).toBeVisible();
  await expect.poll(distance).toBeCloseTo(2);
  // The content grows from 120 to 220 pixels, still under the note's minimum of 600, so the note
  // keeps its size and a size observer alone wouldn't notice the move.
  note.prepend(note.firstElementChild!.cloneNode());
  await expect.poll(distance).toBeCloseTo(2);
  root.unmount();
  note.remove();
});
