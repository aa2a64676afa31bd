/*
 * Opens a page that throws one error and leaves one rejection unhandled, and expects both to be
 * handed over.
 */
import { afterAll, expect, test } from 'vitest';
import { launch, takePageErrors } from './browser.ts';

const browser = await launch();
afterAll(() => browser.close());

test('what a page throws or rejects is noticed', async () => {
  const page = await browser.newPage();
  await page.setContent('<script>Promise.reject(new Error("late")); throw new Error("now")</script>');
  const noticed: string[] = [];
  // push returns the new length, so what the polls gather adds up to 2.
  await expect.poll(() => noticed.push(...takePageErrors())).toBe(2);
  expect(noticed.join()).toMatch(/now.*late/s);
});
