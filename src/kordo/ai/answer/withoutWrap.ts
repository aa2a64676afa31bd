/** Models often put a whole answer into a fence that says it is markdown. That is no code, and the fence not part of it. */
export function withoutWrap(text: string): string {
  const [wrap, fence] = /^\s*(`{3,}) *(?:markdown|md) *(?:\r?\n|$)/i.exec(text) ?? [];
  if (!wrap) return text;
  const lines = text.slice(wrap.length).split('\n');
  let isInCode = false;
  const end = lines.findIndex(line => {
    const [, signs, language] = /^(`{3,}) *(\S*)\s*$/.exec(line) ?? [];
    if (!signs || (language && isInCode)) return false;
    if (!isInCode && !language) return signs.length >= fence.length;
    isInCode = !isInCode;
    return false;
  });
  if (end >= 0) lines.splice(end, 1);
  return lines.join('\n');
}
