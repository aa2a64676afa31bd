import { decodeBase64Text, encodeBase64Text } from '../text/base64';

const ending = '_wemeet';

/** How a meeting's identifiers and times travel on the clipboard. Absent values stay absent. */
export const meetingValueCodec = {
  encode<T>(value: T): T | string {
    if (value === null || value === undefined || value === '') return value;
    const text = String(value);
    return text.includes(ending) ? text : encodeBase64Text(text) + ending;
  },
  decode<T>(value: T): T | string {
    if (typeof value !== 'string' || !value.includes(ending)) return value;
    try {
      return decodeBase64Text(value.slice(0, value.indexOf(ending)));
    } catch {
      return value;
    }
  },
};
