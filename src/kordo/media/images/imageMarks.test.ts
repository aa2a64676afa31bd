/*
 * Checks that marks in either form, URI-encoded or base64 JSON, keep their other members when an
 * alignment is added.
 */
import { expect, test } from 'vitest';
import { encodeBase64Text } from '../../base/text/base64';
import { encodeExtras, imageExtras } from './imageMarks';

test.each([
  [
    'a newer client’s member',
    encodeURIComponent('{"frame":"thin","link":"https://a.test"}'),
    { frame: 'thin' },
  ],
  [
    'an older client’s comment',
    encodeBase64Text('{"id":"1","content":"Nice"}'),
    { id: '1', content: 'Nice' },
  ],
])('%s outlives the alignment of its picture', (_, marks, kept) => {
  // `align` comes after the spread, so it wins over the undefined one from imageExtras.
  const aligned = encodeExtras({ ...imageExtras(marks), align: 'center' });
  expect(JSON.parse(decodeURIComponent(aligned))).toMatchObject({ ...kept, align: 'center' });
});
