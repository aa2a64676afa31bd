/** How far the host has come with a resource's data. */
export const STATE = { UNLOADED: 'unloaded', LOADING: 'loading', LOADED: 'loaded' } as const;
