/*
 * Checks which player or map card an address turns into, and which addresses give nothing. The
 * sources include page addresses, embedding code and an address without its scheme.
 */
import { expect, test } from 'vitest';
import { mapCardOf, playerAddress } from './embedAddresses';

// Part 1 adds nothing to the player's address, while part 12 adds "&p=12". Two of the refused rows
// merely contain a video site's name, as the front of another host or behind a javascript scheme.
test.each([
  [
    'https://www.bilibili.com/video/BV1xx411c7mD?p=1',
    'https://player.bilibili.com/player.html?bvid=BV1xx411c7mD',
  ],
  [
    'https://www.bilibili.com/video/BV1xx411c7mD/?p=12&share_source=copy_web',
    'https://player.bilibili.com/player.html?bvid=BV1xx411c7mD&p=12',
  ],
  ['https://v.qq.com/x/cover/abc/x0012.html', 'https://v.qq.com/txp/iframe/player.html?vid=x0012'],
  [
    '<iframe src="//tv.sohu.com/s/player.html?bid=1" width="10"></iframe>',
    'https://tv.sohu.com/s/player.html?bid=1',
  ],
  ['www.bilibili.com/video/BV1xx411c7mD', 'https://player.bilibili.com/player.html?bvid=BV1xx411c7mD'],
  ['https://www.youtube.com/watch?app=desktop&v=a-b_c', 'https://www.youtube.com/embed/a-b_c'],
  ['https://qq.com.example.org/x', undefined],
  ['javascript:alert(1)//v.qq.com', undefined],
  ['not an address', undefined],
])('the player of %s', (source, player) => {
  expect(playerAddress(source)).toBe(player);
});

// Names are read from the decoded path; the short address has none, so its host stands in.
test.each([
  ['https://map.baidu.com/poi/%E5%A4%96%E6%BB%A9/@1,2,3z', { mapType: 'poi', poiName: '外滩' }],
  ['https://map.baidu.com/dir/A/B/@1,2', { mapType: 'dir', fromName: 'A', toName: 'B' }],
  ['https://j.map.baidu.com/a1/b2', { mapType: 'poi', poiName: 'j.map.baidu.com' }],
])('the card of %s', (baiduLink, card) => {
  expect(mapCardOf(baiduLink)).toEqual({ ...card, baiduLink });
});

test('no other page becomes a map', () => {
  // The map's host appears only in the path here, which must not count.
  expect(mapCardOf('https://example.org/map.baidu.com')).toBeUndefined();
});
