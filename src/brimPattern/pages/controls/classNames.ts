/**
 * Joins the given class names with spaces, skipping false, undefined and empty ones.
 */
export const classNames = (...names: (string | false | undefined)[]): string =>
  names.filter(Boolean).join(' ');
