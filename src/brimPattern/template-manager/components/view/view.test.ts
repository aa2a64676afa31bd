/*
 * Checks the view's plain functions without rendering: who may change a template, how the gallery
 * is grouped and filtered, and which sketch an id gets.
 */
import { expect, test } from 'vitest';
import { filterTemplates, galleryGroups } from './filterTemplates';
import { canEdit } from './itemActions';
import { sketchOf } from './TemplateListItem';

// Each row holds the name, the template, the view and the expected answer. The fourth has no
// `isBusinessAdmin`, which counts as 0, so being the maker doesn't help in a team.
test.each([
  ['its maker', { mine: true }, {}, true],
  ['somebody else', { mine: false }, {}, false],
  ['an administrator of the team', {}, { businessID: 1, isBusinessAdmin: 1 }, true],
  ['a member of the team, of a template of their own', { mine: true }, { businessID: 1 }, false],
  ['anybody, where nothing is checked', {}, { sanityChecksEnabled: false }, true],
  ['anybody, of a gallery template', { mine: true, public: true }, {}, false],
])('who may change a template: %s', (_, template, view, expected) => {
  expect(canEdit({ guid: 'a', ...template }, view)).toBe(expected);
});

test('the gallery is filtered by text and by the groups that its templates name', () => {
  const templates = [
    { guid: 'a', description: 'Weekly Plan', public: true, metadata: [{ label: 'Work', type: 'Category' }] },
    { guid: 'b', description: 'Planets', public: true, metadata: [{ label: 'New', type: 'Collection' }] },
    { guid: 'c', description: 'My plan' },
  ];
  // The types come back in lower case, which the group filter at the end depends on.
  const { collections, categories } = galleryGroups(templates)!;
  expect([collections, categories]).toEqual([
    [{ label: 'New', type: 'collection' }],
    [{ label: 'Work', type: 'category' }],
  ]);
  const found = (filter: Parameters<typeof filterTemplates>[1]) =>
    filterTemplates(templates, filter).map(({ guid }) => guid);
  // The blank and the capitals are ignored. 'a' matches the text too but is public, so it belongs
  // to the other tab.
  expect(found({ listType: 'my-templates', text: 'PLAN ' })).toEqual(['c']);
  expect(found({ listType: 'community-templates', text: 'plan' })).toEqual(['a', 'b']);
  expect(found({ listType: 'community-templates', text: 'plan', group: categories[0] })).toEqual(['a']);
});

test('a template keeps the sketch that its id gives it', () => {
  // First characters: 10 % 3 = 1, 9 % 3 = 0, and 122, the code of 'z', % 3 = 2.
  expect(['a1', '9f', 'z'].map(sketchOf)).toEqual([1, 0, 2]);
});
