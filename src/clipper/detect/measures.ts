/** 1 white space, 2 digit, 3 punctuation that stands apart from its word, 0 anything else. */
const ascii = new Uint8Array(128);
for (const code of [9, 10, 11, 12, 13, 32]) ascii[code] = 1;
for (let code = 48; code < 58; code++) ascii[code] = 2;
for (const mark of '.,?!:;()[]\'"-') ascii[mark.charCodeAt(0)] = 3;

export function isWhiteSpace(code: number): boolean {
  if (code < 128) return ascii[code] === 1;
  return (
    code === 0xa0 ||
    code === 0x1680 ||
    (code >= 0x2000 && code <= 0x200a) ||
    code === 0x2028 ||
    code === 0x2029 ||
    code === 0x202f ||
    code === 0x205f ||
    code === 0x3000 ||
    code === 0xfeff
  );
}

const markWeights = new Map<number, number>([
  [0x3001, 2],
  [0x3002, 4],
  [0x301c, 2],
  [0x2026, 2],
  [0x2025, 2],
]);
for (const mark of '\u30fb\uff65\u300c\u300d\u300e\u300f\u3014\u3015\u3008\u3009\u300a\u300b\u3010\u3011') {
  markWeights.set(mark.charCodeAt(0), 1);
}
for (const mark of '\u3016\u3017\u3018\u3019\u301a\u301b\u301d\u301e\u301f\u30a0') {
  markWeights.set(mark.charCodeAt(0), 1);
}

/** The number of characters that are not white space. */
export function textLength(text: string): number {
  let length = 0;
  for (let i = 0; i < text.length; i++) if (!isWhiteSpace(text.charCodeAt(i))) length++;
  return length;
}

/**
 * The number of words: runs of three or more characters, white space, digits and punctuation apart.
 * Languages without spaces are counted by their marks: each counts as a text of its own,
 * `[=words(N)]`, whose letters join the run before it and whose brackets join the run after it.
 */
export function wordCount(text: string): number {
  let words = 0;
  let run = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code < 128 ? ascii[code] !== 0 : isWhiteSpace(code)) {
      if (run >= 3) words++;
      run = 0;
      continue;
    }
    const weight = code >= 0x2025 ? markWeights.get(code) : undefined;
    if (weight === undefined) {
      run++;
    } else {
      words += 1 + 5 * weight;
      run = 2;
    }
  }
  return run >= 3 ? words + 1 : words;
}

/** The edit distance of two texts, by the usual table, kept one row at a time. */
export function levenshteinDistance(first: string, second: string): number {
  let start = 0;
  let endA = first.length;
  let endB = second.length;
  while (start < endA && start < endB && first.charCodeAt(start) === second.charCodeAt(start)) start++;
  while (endA > start && endB > start && first.charCodeAt(endA - 1) === second.charCodeAt(endB - 1)) {
    endA--;
    endB--;
  }
  const width = endB - start;
  if (endA === start || width === 0) return Math.max(endA - start, width);

  const row = new Uint32Array(width + 1);
  for (let j = 0; j <= width; j++) row[j] = j;
  for (let i = start; i < endA; i++) {
    const code = first.charCodeAt(i);
    let diagonal = row[0];
    let left = diagonal + 1;
    row[0] = left;
    for (let j = 1; j <= width; j++) {
      const above = row[j];
      let best = second.charCodeAt(start + j - 1) === code ? diagonal : diagonal + 1;
      if (above + 1 < best) best = above + 1;
      if (left + 1 < best) best = left + 1;
      diagonal = above;
      row[j] = left = best;
    }
  }
  return row[width];
}

/** The first characters of the markup's text, with runs of what counts as blank as one space. */
export function textStart(markup: string, length: number, isBlank: (code: number) => boolean): string {
  let text = '';
  let at = 0;
  let tagsEnd = false;
  let blank = false;
  while (at < markup.length && text.length < length) {
    const code = markup.charCodeAt(at);
    if (code === 60 && !tagsEnd) {
      const close = markup.indexOf('>', at + 1);
      if (close < 0) tagsEnd = true;
      else if (close > at + 1) {
        at = close + 1;
        continue;
      }
    }
    const space = isBlank(code);
    if (!space) text += markup[at];
    else if (!blank) text += ' ';
    blank = space;
    at++;
  }
  return text;
}

/** Pages are told apart by the first 2000 characters of their text. */
export const firstFragment = (markup: string): string => textStart(markup, 2000, isWhiteSpace);

/** The markup without its tags: what stands between angle brackets, in time that grows with the text. */
export function stripTags(markup: string): string {
  let text = '';
  let copied = 0;
  let open = markup.indexOf('<');
  while (open >= 0) {
    const close = markup.indexOf('>', open + 1);
    if (close < 0) break;
    if (close > open + 1) {
      text += markup.slice(copied, open);
      copied = close + 1;
    }
    open = markup.indexOf('<', close);
  }
  return text + markup.slice(copied);
}

const references: Record<string, string> = { '&': '&amp;', '"': '&quot;', '<': '&lt;', '>': '&gt;' };

/** For attribute values; the apostrophe stays. */
export const escapeHtml = (text: string): string => text.replace(/[&"<>]/g, mark => references[mark]);

export const escapeText = (text: string): string => text.replace(/[&<>]/g, mark => references[mark]);

/** Written text as the rules measure and compare it: an ampersand is one character. */
export const withPlainAmpersands = (markup: string): string => markup.replaceAll('&amp;', '&');
