/** The parser's own message would take some of the text into the log. */
function check(text: string): void {
  try {
    JSON.parse(text);
  } catch {
    throw new Error('the code is no valid JSON');
  }
}

/** Puts each member and element on a line of its own. Numbers and texts stay as they are written. */
export function formatJson(text: string): string {
  check(text);
  const tokens = text.match(/"(?:[^"\\]|\\.)*"|[{}[\],:]|[^\s{}[\],:"]+/g) ?? [];
  let written = '';
  let depth = 0;
  const newLine = () => `\n${'  '.repeat(depth)}`;
  tokens.forEach((token, index) => {
    const opens = token === '{' || token === '[';
    const closes = token === '}' || token === ']';
    const before = tokens[index - 1];
    const isEmpty = closes && (before === '{' || before === '[');
    if (closes) depth--;
    if (closes && !isEmpty) written += newLine();
    written += token === ':' ? ': ' : token;
    if (opens) depth++;
    const next = tokens[index + 1];
    if (token === ',' || (opens && next !== '}' && next !== ']')) written += newLine();
  });
  return written;
}
