import { withoutInvalidXml } from '../../../common/text/withoutInvalidXml';

/** Text of the note as it stands in the markup. */
export const escapeText = (text: unknown): string =>
  withoutInvalidXml(String(text ?? ''))
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;');

export const escapeAttribute = (text: unknown): string => escapeText(text).replaceAll('"', '&quot;');

/** `backgroundColor` is `background-color`. */
export const kebabCase = (name: string): string =>
  name.replace(/[A-Z]/g, (letter, index) => (index ? '-' : '') + letter.toLowerCase());

const look = '(?:\\p{Emoji_Modifier}|\\ufe0f)';
const joined = `(?:\\u200d\\p{Extended_Pictographic}${look}?)*`;
/** Emojis in their sequences: with skin colours, joined to families, flags, keys. */
const emoji = new RegExp(
  `\\p{Regional_Indicator}{2}|[\\d#*]\\ufe0f?\\u20e3|(?:\\p{Emoji_Presentation}${look}?|\\p{Extended_Pictographic}${look})${joined}`,
  'gu',
);

const drawn = new Map<string, string>();

function drawEmoji(text: string): string {
  const known = drawn.get(text);
  if (known) return known;
  const canvas = document.createElement('canvas');
  canvas.width = 24;
  canvas.height = 24;
  const context = canvas.getContext('2d')!;
  context.font = '18px Arial';
  context.fillText(text, 0, 18);
  const data = canvas.toDataURL('image/png');
  drawn.set(text, data);
  return data;
}

/** Emojis as pictures, for a reader that has no font for them. */
export function emojiToImage(text: string): string {
  const replaced = text.replace(emoji, found => `<img src="${drawEmoji(found)}" />`);
  return replaced === text ? text : `<vq-withemoji>${replaced}</vq-withemoji>`;
}
