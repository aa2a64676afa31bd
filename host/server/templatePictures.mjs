/*
 * Draws pictures from a number and some texts: three functions return SVG source as a string, and
 * `landscape` returns the bytes of a PNG. The SVG ones share one palette, so a number has the same
 * colour in thumbnail, banner and icon. The PNG is built by hand, its pixel rows compressed and
 * wrapped in checksummed chunks.
 */
import { zlibSync } from 'fflate';

/** The stand-in catalogue's pictures, drawn from its texts. */

const colours = ['#3377dd', '#12a37f', '#e8833a', '#8b65e0', '#d9537a'];
/**
 * Wraps round the palette: 7 % 5 is 2, which gives '#e8833a'. A negative number would find no
 * colour.
 */
const colourOf = number => colours[number % colours.length];
const svg = (width, height, drawing) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="sans-serif">${drawing}</svg>`;

export function thumbnail(number, title, headings) {
  const colour = colourOf(number);
  const sections = headings.map((heading, i) => {
    // Three headings stand at 82, 134 and 186. A fourth, at 238, would have its bars at 251 and
    // 263, below the picture's edge at 250.
    const y = 82 + 52 * i;
    return `<text x="28" y="${y}" font-size="10" font-weight="600" fill="${colour}">${heading}</text><path d="M30 ${y + 13}h140M30 ${y + 25}h${80 + ((number + i) % 3) * 22}" stroke="#e4e4e8" stroke-width="4" stroke-linecap="round"/>`;
  });
  return svg(
    200,
    250,
    `<path d="M0 0h200v250H0z" fill="#fff"/><path d="M0 0h200v250H0z" fill="${colour}" opacity=".16"/><rect x="14" y="18" width="172" height="250" rx="6" fill="#fff"/><text x="28" y="54" font-size="14" font-weight="700" fill="#222">${title}</text>${sections.join('')}`,
  );
}

export const banner = (number, text) =>
  svg(
    343,
    120,
    `<path d="M0 0h343v120H0z" fill="${colourOf(number)}"/><g fill="#fff"><circle cx="300" cy="20" r="70" opacity=".14"/><circle cx="250" cy="130" r="50" opacity=".1"/><rect x="262" y="30" width="50" height="64" rx="5" opacity=".92" transform="rotate(8 287 62)"/><text x="22" y="67" font-size="19" font-weight="700">${text}</text></g><path d="M273 48h20M273 60h28M273 70h28M273 80h16" stroke="${colourOf(number)}" stroke-width="3" stroke-linecap="round" opacity=".5" transform="rotate(8 287 62)"/>`,
  );

const signs = [
  'M24 13l3.4 7 7.6 1-5.5 5.4 1.3 7.6-6.8-3.6-6.8 3.6 1.3-7.600L13 21l7.6-1z',
  'M13 19h22v15H13zM19 19v-5h10v5M13 26h22',
  'M13 24l11-10 11 10M16 22v12h16V22M22 34v-7h4v7',
  'M12 21l12-6 12 6-12 6zM17 24v7c4 3 10 3 14 0v-7',
  'M24 17c-3-2-7-3-11-2v17c4-1 8 0 11 2 3-2 7-3 11-2V15c-4-1-8 0-11 2v17',
];
export const seriesIcon = number =>
  svg(
    48,
    48,
    `<path d="M0 0h48v48H0z" fill="${colourOf(number)}"/><path d="${signs[number % signs.length]}" fill="none" stroke="#fff" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"/>`,
  );

function chunk(type, data) {
  // The checksum covers type and data, while the length written in front counts the data alone.
  const body = Buffer.concat([Buffer.from(type), data]);
  let crc = ~0;
  for (const byte of body) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  }
  const bytes = Buffer.alloc(body.length + 8);
  bytes.writeUInt32BE(data.length);
  body.copy(bytes, 4);
  // `~crc` is a signed 32-bit number, often negative, which `writeUInt32BE` would refuse.
  bytes.writeInt32BE(~crc, body.length + 4);
  return bytes;
}

/** Hills under a sky, as a PNG file: what a note keeps as a resource. */
export function landscape(width = 480, height = 160) {
  const pixels = [];
  for (let y = 0; y < height; y++) {
    // Each PNG row starts with its filter type; 0 means the bytes are stored as they are.
    pixels.push(0);
    for (let x = 0; x < width; x++) {
      // The front hill is tested first, because its pixels mostly pass the test for the hill
      // behind as well.
      if (y > 120 + 14 * Math.sin(x / 55)) pixels.push(24, 130, 104);
      else if (y > 92 + 22 * Math.cos(x / 80)) pixels.push(92, 184, 150);
      else pixels.push(150 + (y >> 1), 196 + (y >> 2), 245);
    }
  }
  const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0]);
  head.writeUInt32BE(width);
  head.writeUInt32BE(height, 4);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', head),
    chunk('IDAT', zlibSync(Uint8Array.from(pixels))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
