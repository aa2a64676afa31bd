/*
 * Takes the popover through one path for a table of typed times: it opens for 3 January 2026 at
 * 10:30, the 5th is clicked, a time is typed and Enter pressed. Each row gives the type and the
 * moment that the callback must receive.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { editorConfig } from '../../base/config/editorConfig';
import { showDateTimePopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { DatePopover } from './DatePopover';

// Months count from 0, so 0 is January. "12 AM" is midnight, an empty field gives a plain date at
// noon, and "25:00" must not call back at all.
test.each([
  ['9:30', 'en', ['datetime', new Date(2026, 0, 5, 9, 30).getTime()]],
  ['14.05', 'en', ['datetime', new Date(2026, 0, 5, 14, 5).getTime()]],
  ['2:05 pm', 'en', ['datetime', new Date(2026, 0, 5, 14, 5).getTime()]],
  ['12 AM', 'en', ['datetime', new Date(2026, 0, 5).getTime()]],
  ['14h', 'en', ['datetime', new Date(2026, 0, 5, 14).getTime()]],
  ['14：05', 'zh_Hans_CN', ['datetime', new Date(2026, 0, 5, 14, 5).getTime()]],
  ['１４：０５', 'en', ['datetime', new Date(2026, 0, 5, 14, 5).getTime()]],
  ['', 'zh_Hans_CN', ['date', new Date(2026, 0, 5, 12).getTime()]],
  ['25:00', 'en', undefined],
])('another day is picked, and the time "%s", in %s', async (time, locale, expected) => {
  editorConfig.init({ env: { client: 'web' }, rte: { locale }, user: {} } as never);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => root.unmount());
  root.render(<DatePopover />);
  const callback = vi.fn();
  const timestamp = new Date(2026, 0, 3, 10, 30).getTime();
  dispatchToStore(showDateTimePopover({ pos: { left: 10, top: 10 }, type: 'datetime', timestamp, callback }));
  // `exact` keeps 15 and 25 from matching.
  await page.getByRole('button', { name: '5', exact: true }).first().click();
  const field = page.getByRole('textbox');
  // Picking another day must leave the time as it was.
  await expect.element(field).toHaveValue('10:30');
  await field.fill(time);
  await userEvent.keyboard('{Enter}');
  expect(callback.mock.calls.map(([type, at]) => [type, at])).toEqual(expected ? [expected] : []);
});
