/** `JSON.parse`, whose error doesn't quote the text: it may hold what no log may show. `Value` is not checked. */
export function parseJson<Value = unknown>(text: string): Value {
  try {
    return JSON.parse(text);
  } catch {
    throw new SyntaxError(`${text.length} characters are not JSON`);
  }
}
