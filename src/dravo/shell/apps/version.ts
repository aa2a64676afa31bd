/**
 * Keeps the version in one place, as a dotted string.
 */
export const version = '76.0.13159';
