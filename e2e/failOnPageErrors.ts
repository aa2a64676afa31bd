import { afterEach } from 'vitest';
import { takePageErrors } from './browser.ts';

afterEach(() => {
  const errors = takePageErrors();
  // Reports keep a message whole, but of two values that differ only how many there are.
  if (errors.length) throw new Error(`The page did not catch:\n${errors.join('\n')}`);
});
