/*
 * Types into a real text area and checks the markup, preview, suggestions and selection that come
 * of it. The helper feeds letters one by one, because the content follows each edit and its caret,
 * so the states in between are passed through as well. Stored markup is then read back to see that
 * it survives the round trip.
 */
import { expect, test } from 'vitest';
import { CommentContent } from './CommentContent';

const people = [
  { username: 'ana', name: 'Ana "M" Ruiz', photoUrl: 'https://example.com/a?b&c' },
  { username: 'anton', name: 'Anton Berg' },
];
/**
 * "an" finds both people by username; "anton b" finds the second alone, by the full name.
 */
const matcher = (query: string) =>
  people.filter(({ username, name }) =>
    [username, name.toLowerCase()].some(text => text.startsWith(query.toLowerCase())),
  );
const anton = '<span data-username="anton" data-name="Anton Berg">@anton</span>';

function box(markup = '') {
  const content = new CommentContent(markup, matcher);
  const area = document.createElement('textarea');
  area.value = content.source;
  const type = (text: string) => {
    for (const letter of text) {
      area.setRangeText(letter, area.selectionStart, area.selectionEnd, 'end');
      content.applyChange(area);
    }
  };
  return { content, area, type };
}

test.each([
  ['*a* _b_ ~c~ `d`', '<b>a</b> <em>b</em> <s>c</s> <code>d</code>'],
  ['**', '**'],
  ['*a\nb*', '*a<br>b*'],
  ['2*3*4 snake_case_name', '2*3*4 snake_case_name'],
  ['```a\n*b* @anton```\nc', '<pre>a\n*b* @anton</pre>c'],
  ['\n\n<i> & co\n', '&lt;i&gt; &amp; co'],
  ['mail@anton (@anton) @nobody @', `mail@anton (${anton}) @nobody @`],
  ['*@anton*', `<b>${anton}</b>`],
  ['5\u00a0000 –\u00a0@anton, M.\u00a0Ruiz', `5 000 – ${anton}, M. Ruiz`],
])('%j is stored as %j, and shown so', (typed, markup) => {
  const { content, type } = box();
  type(typed);
  expect(content.getRichText()).toBe(markup);
  // No matcher is given here, so the person has to come from the span's own data attributes.
  expect(new CommentContent(markup).getRichText()).toBe(markup);
});

test('a mention keeps all that it says of a person, and nothing else of stored markup is shown', () => {
  const { content, type } = box();
  type('@ana ');
  const shown = document.createElement('div');
  shown.innerHTML = new CommentContent(content.getRichText()).getRichText();
  expect({ ...shown.querySelector('span')!.dataset }).toEqual(people[0]);
  // The username holds quotes and the look of another attribute, all of which must come back as
  // the value of data-username.
  const hostile =
    '<img src=x onerror=go()><span data-username="a&quot; onclick=&quot;go()" onmouseover="go()">@a</span><a href="javascript:go()">b';
  shown.innerHTML = new CommentContent(hostile).getRichText();
  expect([...shown.querySelectorAll('*')].flatMap(each => each.getAttributeNames())).toEqual([
    'data-username',
  ]);
});

test.each(['select', 'start'] as const)('a mention stays when words behind it return (%s)', selects => {
  const { content, area, type } = box();
  type('@anton can you');
  const at = area.value.indexOf('can');
  area.setRangeText('', at, at + 3, 'end');
  content.applyChange(area);
  // Whether the word returns selected or with the caret before it, the mention's no-break spaces
  // must not turn into blanks.
  area.setRangeText('can', at, at, selects);
  content.applyChange(area);
  expect(content.getRichText()).toBe(`${anton} can you`);
});

test('a mention is completed, and then edited as a whole', () => {
  const { content, area, type } = box();
  type('hi @an');
  expect(content.getSuggestions()).toEqual(people);
  type('ton b');
  // The mention has grown over the blank to "anton b".
  expect(content.getSuggestions()).toEqual([people[1]]);
  content.setSuggestion(area, 'anton');
  expect([area.value, area.selectionStart]).toEqual(['hi \u00a0@anton\u00a0 ', 12]);
  area.setSelectionRange(11, 11);
  expect(content.allowDelete(area, true)).toBe(true);
  // The mention spans 3 to 11: deleting backwards at 11 only moves the caret to 10, and
  // applySelection widens that to the whole mention.
  expect(content.allowDelete(area, false)).toBe(false);
  expect(content.applySelection(area)).toBe(true);
  expect([area.selectionStart, area.selectionEnd]).toEqual([3, 11]);

  type('@an, ');
  expect(content.getPreview()).toContain('<span data-token-start="4"><span></span>@an</span>');
  // Offset 4 lies within the mention at 3 to 8, which has no person yet, so it becomes the one
  // that setSuggestion replaces.
  area.setSelectionRange(4, 4);
  content.applySelection(area);
  content.setSuggestion(area, 'ana');
  expect(area.value).toBe('hi \u00a0@ana\u00a0 ,  ');
});
