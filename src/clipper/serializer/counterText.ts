/**
 * Turns a list counter's value into text in the style asked for. The style picks padded digits, a
 * sign or one of two recursive spellers, which write small letters and get only values from 1 to
 * 3999.
 */
const romanDigits = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

/**
 * Relies on the entries running from the largest worth down: 1994 gives m, cm, xc, iv.
 */
function roman(value: number): string {
  const digit = romanDigits.find(([, worth]) => worth <= value);
  return digit ? digit[0] + roman(value - digit[1]) : '';
}

/**
 * There is no letter for zero, hence the value less one: 26 gives z, 27 gives aa.
 */
const lettered = (value: number): string =>
  value > 0 ? lettered(Math.floor((value - 1) / 26)) + String.fromCharCode(97 + ((value - 1) % 26)) : '';

const signs = new Map(Object.entries({ none: '', disc: '\u2022', circle: '\u25e6', square: '\u25aa' }));

/** A counter's value in a list style; in digits where the style is none of the common ones. */
export function counterText(value: number, style = 'decimal'): string {
  if (style === 'decimal-leading-zero') return String(value).padStart(2, '0');
  const [, size, kind] = /^(lower|upper)-(roman|alpha|latin)$/.exec(style) ?? [];
  if (!kind || value < 1 || value > 3999) return signs.get(style) ?? String(value);
  const text = kind === 'roman' ? roman(value) : lettered(value);
  return size === 'upper' ? text.toUpperCase() : text;
}
