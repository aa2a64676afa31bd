/*
 * Runs the picker in a browser through a tap on a day, a tap on an hour and a scroll of the minute
 * wheel, and compares the calls it makes.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import './sheets.css';
import MobileDateTimePicker from './MobileDateTimePicker';

test('another day keeps the time, and a wheel that is turned or tapped chooses one', async () => {
  const box = document.body.appendChild(document.createElement('div'));
  box.className = 'bottom-sheet raised';
  const root = createRoot(box);
  onTestFinished(() => root.unmount());
  const onChange = vi.fn();
  // Months count from 0, so this is January.
  const at = (day: number, hour: number, minute: number) => new Date(2026, 0, day, hour, minute).getTime();
  root.render(<MobileDateTimePicker locale="en" showTime defaultValue={at(3, 10, 30)} onChange={onChange} />);
  await page.getByRole('button', { name: '5', exact: true }).first().click();
  await page.getByText('Set time').click();
  await page.getByRole('listbox', { name: 'Hour' }).getByText('11').click();
  // Rows are 40 pixels high: 80 moves the wheel two rows, from 30 to 32.
  page.getByRole('listbox', { name: 'Minute' }).element().scrollBy(0, 80);
  // Polled, since the scroll event arrives after `scrollBy` returns.
  await expect
    .poll(() => onChange.mock.calls)
    .toEqual([
      [at(5, 10, 30), false],
      [at(5, 11, 30), true],
      [at(5, 11, 32), true],
    ]);
});
