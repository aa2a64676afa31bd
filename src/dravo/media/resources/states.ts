/** How far the host has got with a file. Any other word means that it failed. */
export const STATES = { LOADING: 'loading', UNLOADED: 'unloaded', LOADED: 'loaded', MOCK: 'mock' } as const;
