import { afterEach, expect } from 'vitest';
import { takePageErrors } from './browser.ts';

afterEach(() => expect(takePageErrors(), 'errors that the page did not catch').toEqual([]));
