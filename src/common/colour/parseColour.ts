export interface Colour {
  /** Channels from 0 to 255. */
  r: number;
  g: number;
  b: number;
  /** From 0 to 1. */
  a: number;
}

let pixel: CanvasRenderingContext2D | null | undefined;
/** That nobody writes. */
const unlikely = 'rgba(1, 2, 3, 0.01)';
const parsed = new Map<string, Colour | null>();

/** Reads any notation that the browser knows, by painting with it. */
function read(text: string): Colour | null {
  if (!CSS.supports('color', text) || /^currentcolor$/i.test(text.trim())) return null;
  pixel ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
  // What only an element can have, such as "inherit", is no colour to a canvas: it keeps the one before.
  pixel.fillStyle = unlikely;
  const before = pixel.fillStyle;
  pixel.fillStyle = text.replace('-webkit-link', 'linktext');
  const written = String(pixel.fillStyle);
  if (written === before) return null;
  const hex = /^#(..)(..)(..)$/.exec(written);
  if (hex) {
    const [r, g, b] = hex.slice(1).map(channel => Number.parseInt(channel, 16));
    return { r, g, b, a: 1 };
  }
  const rgba = /^rgba?\(([^)]+)\)$/.exec(written);
  if (rgba) {
    const [r, g, b, a = 1] = rgba[1].split(/[\s,/]+/).map(Number);
    return { r, g, b, a };
  }
  pixel.clearRect(0, 0, 1, 1);
  pixel.fillRect(0, 0, 1, 1);
  const [r, g, b, a] = pixel.getImageData(0, 0, 1, 1).data;
  return { r, g, b, a: a / 255 };
}

/** The colour that a CSS text names, or null. */
export function parseColour(text: string | null | undefined): Colour | null {
  if (!text || typeof text !== 'string') return null;
  let colour = parsed.get(text);
  if (colour === undefined) {
    colour = read(text);
    // Notes hold few colours; a page that tries thousands must not keep them all.
    if (parsed.size > 1000) parsed.clear();
    parsed.set(text, colour);
  }
  return colour;
}

export interface Hsl {
  /** Degrees. */
  h: number;
  /** Per cent. */
  s: number;
  l: number;
}

export function toHsl({ r, g, b }: Colour): Hsl {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const l = (max + min) / 2;
  const range = max - min;
  if (range === 0) return { h: 0, s: 0, l: l * 100 };
  const s = range / (1 - Math.abs(2 * l - 1));
  let h = (red - green) / range + 4;
  if (max === red) h = ((green - blue) / range + 6) % 6;
  else if (max === green) h = (blue - red) / range + 2;
  return { h: h * 60, s: s * 100, l: l * 100 };
}

export function fromHsl({ h, s, l }: Hsl, a = 1): Colour {
  const light = l / 100;
  const amplitude = (s / 100) * Math.min(light, 1 - light);
  const channel = (n: number) => {
    const k = (n + h / 30) % 12;
    return Math.round(255 * (light - amplitude * Math.max(-1, Math.min(k - 3, 9 - k, 1))));
  };
  return { r: channel(0), g: channel(8), b: channel(4), a };
}

/** A number sign and six upper-case digits, whatever the alpha. */
export function toHex({ r, g, b }: Colour): string {
  const digits = [r, g, b].map(channel => Math.round(channel).toString(16).padStart(2, '0'));
  return `#${digits.join('').toUpperCase()}`;
}
