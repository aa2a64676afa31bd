/**
 * Puts a backslash before signs of pattern syntax, so they match literally.
 */
export function escapeRegExp(text: string): string {
  return text.replace(/[-[\]/{}()*+?.\\^$|]/g, '\\$&');
}
