/*
 * Checks both kinds of search by the pieces of text they find: the note search, which takes whole
 * words and folds accents, and the plain one, which takes a term as it looks. `found` runs a
 * matcher through `matchesIn` and cuts out each range, so the characters that a match needs around
 * it must not show up.
 */
import { expect, test } from 'vitest';
import { matchesIn, noteSearchMatcher, plainTermMatcher } from './searchTermMatcher';

const found = (matcher: ReturnType<typeof noteSearchMatcher>, text: string) =>
  matcher && [...matchesIn(matcher, text)].map(([start, end]) => text.slice(start, end));

// In "ab ab" one blank ends the first match and begins the second, so it must not be used up.
test.each([
  ['cafe', 'Le Café.', ['Café']],
  ['cafe', 'CAFÉ', ['CAFÉ']],
  ['cafe', 'cafeteria', []],
  ['cafe*', 'cafeteria', ['cafe']],
  ['ab', 'ab ab', ['ab', 'ab']],
  ['a b', 'a-b, a  b; a, b but ab', ['a-b', 'a  b', 'a, b']],
  ['中文', '中文 中 文 中，文', ['中文', '中 文', '中，文']],
  ['中 文', '中 文 中文', ['中 文']],
  ['文', '中文字', ['文']],
  ['snake_case', 'snake_case snake-case snakecase', ['snake_case']],
  ['case', 'snake_case', ['case']],
  ['naïve', 'naive ⓝaive', ['naive', 'ⓝaive']],
])('%s in "%s"', (term, text, matches) => {
  expect(found(noteSearchMatcher(term), text)).toEqual(matches);
});

// The star and the blanks go first, wide ones included; what is left is empty or a stop word in
// any letter case.
test.each(['  The* ', '*', ' \u00a0\u3000\n', 'WITH'])('"%s" finds nothing', term => {
  expect(noteSearchMatcher(term)).toBeUndefined();
});

test('a plain term stands for itself', () => {
  expect(found(plainTermMatcher('a.b'), 'A.B axb')).toEqual(['A.B']);
  expect(found(plainTermMatcher('(1|2)[^$]\\'), '(1|2)[^$]\\')).toEqual(['(1|2)[^$]\\']);
  expect(found(plainTermMatcher(/a.b/), 'axb')).toEqual(['axb']);
  expect(found(plainTermMatcher('a b'), 'a\u00a0b a b a\nb')).toEqual(['a\u00a0b', 'a b']);
  expect(found(plainTermMatcher('κα'), 'και ΚΑΙ')).toEqual(['κα', 'ΚΑ']);
});

test.each(['tiếng Việt', 'パン', '한국', '\u0958लम'])(
  '"%s" is found however its accents are stored',
  term => {
    // The last accent is stored apart from a letter that already has the other, which is neither
    // the composed nor the decomposed form.
    const apart = term.replace('ế', 'ê\u0301').replace('ệ', 'ê\u0323');
    const forms = [term, term.normalize('NFD'), apart];
    expect(found(plainTermMatcher(term), forms.join())).toEqual(forms);
    expect(found(plainTermMatcher(apart), forms.join())).toEqual(forms);
  },
);

test.each([
  ['ma', 'má mà ma'],
  ['trâ', 'trấn trâ'],
  ['か', 'が か'],
  ['하', '한 하'],
])('"%s" is no part of a letter that is stored in parts: %s', (term, text) => {
  // Stored in parts, the earlier word begins with the very characters of the term, so only the
  // check on what follows rules it out.
  for (const apart of [text.normalize('NFD'), text.replace('ấ', 'â\u0301')])
    expect(found(plainTermMatcher(term), apart)).toEqual([apart.split(' ').at(-1)]);
});

test.each(['izmir', 'İzmir', 'İZMİR'.normalize('NFD')])('%s is found in any letter case', term => {
  const forms = ['izmir', 'İzmir', 'İZMİR', 'İzmir'.normalize('NFD')];
  for (const matcher of [plainTermMatcher(term), noteSearchMatcher(term)])
    expect(found(matcher, forms.join(' '))).toEqual(forms);
  for (const matcher of [plainTermMatcher('izmir', true), noteSearchMatcher('izmir', true)])
    expect(found(matcher, forms.join(' '))).toEqual(['izmir']);
});

// If a letter had two equal forms to try, twenty such letters would give about a million ways to
// fail at the missing "!".
test('a long term that a note has but for its end is looked through at once', () => {
  const text = 'नमस्ते दुनिया यह हिन्दी में लिखा हुआ एक वाक्य है और यह भी हिन्दी में लिखा है';
  expect(found(plainTermMatcher(`${text}!`), `${text}. ${text}`)).toEqual([]);
});

test.each(['tiếng', 'tiê\u0301ng', 'tieng'])(
  'the note search finds accents that are stored apart: %s',
  term => {
    expect(found(noteSearchMatcher(term), 'tiếng tiê\u0301ng tie\u0302\u0301ng')).toHaveLength(3);
  },
);

test('characters that later Unicode versions made letters end a word', () => {
  // U+0560 isn't counted as a letter, so the first "ab" is a whole word; U+0561 is one and
  // continues the second.
  expect(found(noteSearchMatcher('ab'), 'ab\u0560 ab\u0561')).toEqual(['ab']);
});
