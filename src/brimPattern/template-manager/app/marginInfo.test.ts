/*
 * Checks how the host's margins become CSS lengths, with mixed numbers and strings and with none
 * at all.
 */
import { expect, test } from 'vitest';
import { marginInfo } from './marginInfo';

test('what the host lays over the page is added to its margins', () => {
  const { appMargin, contentPadding } = marginInfo({
    scroll: { bottom: 10, top: '5px' },
    offset: { height: 40 },
    note: { left: 12 },
  });
  // The bottom is 10 of scroll plus 40 of offset height; '5px' passes through unchanged.
  expect(appMargin).toEqual({
    marginTop: '5px',
    marginRight: '0px',
    marginBottom: '50px',
    marginLeft: '0px',
  });
  expect(contentPadding.paddingLeft).toBe('12px');
});

test('an app that has no margins may send null for them', () => {
  expect(marginInfo(null)).toEqual(marginInfo({}));
});
