/**
 * Writes "rgb(…)" as a number sign and six digits. Anything else stays as it is: hosts know the
 * colours of stored notes by these texts.
 */
export function rgbToHex(colour: string): string {
  if (!/^rgb/i.test(colour)) return colour;
  const channels = colour.replace(/rgb|[()]/gi, '').split(',');
  const hex = `#${channels.map(channel => Number(channel).toString(16).padStart(2, '0')).join('')}`;
  return hex.length === 7 ? hex : colour;
}

export function hexToRgb(colour: string): { r: number; g: number; b: number; rbgString: string } {
  const digits = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(colour);
  if (!digits) throw new TypeError(`${colour} is no colour of six digits`);
  const [r, g, b] = digits.slice(1).map(pair => Number.parseInt(pair, 16));
  return { r, g, b, rbgString: `rgb(${r}, ${g}, ${b})` };
}
