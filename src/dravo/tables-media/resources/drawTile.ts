/*
 * Draws an SVG tile for a file that isn't shown as a picture and returns it as a data URL for an
 * `img`. Name and kind are escaped before they go into the markup.
 */
import { escapeMarkup } from '../../../common/text/escapeMarkup';

interface TileProps {
  filename?: string;
  filesize?: string | number;
  type?: string;
}

const units = ['B', 'KB', 'MB', 'GB'];

function sizeText(filesize: string | number | undefined): string {
  let size = Number(filesize);
  // A missing, zero or unreadable size gives no text.
  if (!size) return '';
  let unit = 0;
  // 1536 becomes "1.5 KB" and 20480 becomes "20 KB"; beyond GB the number just grows.
  for (; size >= 1024 && unit < units.length - 1; unit++) size /= 1024;
  return `${size < 10 && unit ? size.toFixed(1) : Math.round(size)} ${units[unit]}`;
}

const shorten = (name: string) => (name.length > 30 ? `${name.slice(0, 20)}…${name.slice(-8)}` : name);

/** A file of the note as a picture: its name, its size and its kind. Readable on light and dark. */
export function drawTile({ filename = '', filesize, type = '' }: TileProps): string {
  // "report.docx" gives "docx". Without an ending of one to four characters the type's last part
  // is used: "image/svg+xml" gives "xml".
  const kind = (/\.([a-z0-9]{1,4})$/i.exec(filename)?.[1] ?? type.split(/[/+.-]/).at(-1) ?? '').slice(0, 4);
  const name = escapeMarkup(shorten(filename || type || 'file'));
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="60" font-family="Helvetica Neue, Helvetica, Arial, sans-serif">
<rect x=".5" y=".5" width="319" height="59" rx="6" fill="#f6f6f8" stroke="#dedee2"/>
<path d="M16 12h16l8 8v28H16z" fill="#fff" stroke="#99999e"/><path d="M32 12v8h8" fill="none" stroke="#99999e"/>
<text x="28" y="40" font-size="8" font-weight="700" text-anchor="middle" fill="#3377dd">${escapeMarkup(kind.toUpperCase())}</text>
<text x="54" y="27" font-size="14" fill="#333">${name}</text><text x="54" y="45" font-size="12" fill="#7a7a7f">${sizeText(filesize)}</text></svg>`;
  // Unencoded, the `#` of the first colour would end the URL's data.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
