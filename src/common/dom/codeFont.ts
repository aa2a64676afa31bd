/** Fonts in which programs show code. */
export const codeFont = /mono|menlo|monaco|consolas|courier|fira code|source code/i;
