import { vi } from 'vitest';

// As long as `expect.poll`: the second that it gives by itself is a limit by the wall clock.
const { waitFor } = vi;
vi.waitFor = (check, options = { timeout: 10_000 }) => waitFor(check, options);
