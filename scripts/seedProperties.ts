import fc from 'fast-check';

// The same inputs in every run, so that a counter-example stays. `VITE_SEED=7` tries others.
fc.configureGlobal({ seed: Number((import.meta as { env?: { VITE_SEED?: string } }).env?.VITE_SEED ?? 1) });
