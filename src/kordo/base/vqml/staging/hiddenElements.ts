const hiddenStart = /<center\b[^<>]*\sstyle\s*=\s*["'][^<>"']*display\s*:\s*none[^<>]*>/gi;

/** Takes out the elements that carry a service's data unseen; they are saved again as they came. */
export function cutHiddenElements(markup: string): { markup: string; hidden: string } {
  let visible = '';
  let hidden = '';
  let at = 0;
  hiddenStart.lastIndex = 0;
  for (let start = hiddenStart.exec(markup); start; start = hiddenStart.exec(markup)) {
    const end = start[0].endsWith('/>') ? hiddenStart.lastIndex : closingEnd(markup, hiddenStart.lastIndex);
    if (end < 0) continue;
    visible += markup.slice(at, start.index);
    hidden += markup.slice(start.index, end);
    at = end;
    hiddenStart.lastIndex = end;
  }
  return { markup: visible + markup.slice(at), hidden };
}

/** Where the `center` element ends whose content starts here; -1 when it never does. */
function closingEnd(markup: string, from: number): number {
  const tag = /<(\/?)center\b[^<>]*?(\/?)>/gi;
  tag.lastIndex = from;
  let depth = 1;
  for (let match = tag.exec(markup); match; match = tag.exec(markup)) {
    if (match[1]) depth--;
    else if (!match[2]) depth++;
    if (!depth) return tag.lastIndex;
  }
  return -1;
}
