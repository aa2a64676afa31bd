/** What assistants begin with before they come to the text that they were asked for. */
export const opening = new RegExp(
  [
    /sure|certainly|of course|here(?:['’]s| is| are)|below is|(?:corrected|revised|translated) (?:text|version)/,
    /以下|下面|这是|好的|当然|(?:翻译|修改|润色|优化)(?:后|如下|结果)/,
  ]
    .map(({ source }) => `^(?:${source})`)
    .join('|'),
  'i',
);

/**
 * Models often put a whole answer, or all below "Here is the text:", into a fence that says it is markdown. That is no code,
 * and the fence not part of it.
 */
export function withoutWrap(text: string): string {
  const [above, words = ''] = /^\s*(\S.*)\n\s*(?=`{3})/.exec(text) ?? [];
  const start = above && opening.test(words) ? above.length : 0;
  const [wrap, fence] = /^\s*(`{3,}) *(?:markdown|md) *(?:\r?\n|$)/i.exec(text.slice(start)) ?? [];
  if (!wrap) return text;
  const lines = text.slice(start + wrap.length).split('\n');
  let isInCode = false;
  const end = lines.findIndex(line => {
    const [, signs, language] = /^(`{3,}) *(\S*)\s*$/.exec(line) ?? [];
    if (!signs || (language && isInCode)) return false;
    if (!isInCode && !language) return signs.length >= fence.length;
    isInCode = !isInCode;
    return false;
  });
  if (end >= 0) lines[end] = '';
  return (start ? `${words}\n\n` : '') + lines.join('\n');
}
