import { narrow } from '../../base/text/narrow';
import { numberPattern } from './cellValues';

/** The significant digits of a number, which stay the same wherever its point is moved. */
export const digitsOf = (number: string) => number.replace(/\D/g, '').replace(/^0+|0+$/g, '');

let usersAmounts: Intl.NumberFormat | undefined;

/** Whether the user's other programs have a point in ten thousand, as in Austria only with a currency. */
function hasPointsInThousands(): boolean {
  usersAmounts ??= new Intl.NumberFormat([], { style: 'currency', currency: 'EUR' });
  return usersAmounts.formatToParts(10_000).some(({ type, value }) => type === 'group' && value === '.');
}

/**
 * A text whose numbers have nothing but a point before their decimals. Our own figures have a comma between each three
 * digits, and Indian ones between each two before the last three. In much of Europe a comma stands before the decimals,
 * and a point, a blank or, in Switzerland, an apostrophe between each three digits. A currency behind an amount, or apart
 * from it, isn't ours either.
 */
export function ungrouped(text: string, isCopied = false): string {
  const isForeign = isCopied || /[¥$€](?:\s|$)/.test(text);
  return narrow(text).replace(/\d+(?:[\u00a0\u202f'’]\d{3}(?!\d))*(?:[.,]\d+)*/g, found => {
    const digits = /^[1-9]\d{0,2}[^\d.,]/.test(found) ? found.replace(/[^\d.,]/g, '') : found;
    if (/^[1-9]\d{0,2}(?:,\d{2,3})*,\d{3}(?:\.\d+)?$/.test(digits)) return digits.replaceAll(',', '');
    const isEuropean =
      /^(?:\d+|[1-9]\d{0,2}(?:\.\d{3})+),\d+$/.test(digits) ||
      (isForeign && /^[1-9]\d{0,2}(?:\.\d{3})+$/.test(digits) && hasPointsInThousands());
    return isEuropean ? digits.replace(/\D/g, sign => (sign === ',' ? '.' : '')) : digits;
  });
}

/** The first number in a text. */
export const numberIn = (text: string) => numberPattern.exec(ungrouped(text))?.[0] ?? '';

/** Whether a number is all that a text says. */
export const isAll = (text: string, number: string) => text.replace(/^\s*[¥$€]?|%?\s*$/g, '') === number;
