/** `JSON.parse`, whose error doesn't quote the text: it may hold what no log may show. */
export function parseJson(text: string): any {
  try {
    return JSON.parse(text);
  } catch {
    throw new SyntaxError(`${text.length} characters are not JSON`);
  }
}
