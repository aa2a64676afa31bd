const parameter = String.raw`;[a-z0-9\-.!#$%*+{}|~\`]+=[a-z0-9\-.!#$%*+{}|~\`]+`;
const dataUrl = new RegExp(
  String.raw`^\s*data:(?:[a-z]+/[a-z0-9\-+.]+(?:${parameter})*)?(?:;base64)?,[a-z0-9!$&'()*+;=\-._~:/?%@\s]*$`,
  'i',
);

export function isDataUrl(text: string | null | undefined): boolean {
  return !!text && dataUrl.test(text);
}

/** Reads plain and URL-safe base64, with or without padding and line breaks. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const plain = text
    .replace(/[\r\n]/g, '')
    .replaceAll('-', '+')
    .replaceAll('_', '/');
  const binary = atob(plain.padEnd(Math.ceil(plain.length / 4) * 4, '='));
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

export function bytesToBase64(bytes: Uint8Array): string {
  const chunk = 32768;
  let binary = '';
  for (let i = 0; i < bytes.length; i += chunk) {
    // Spread, the bytes of a long note would go through an iterator one by one.
    binary += String.fromCharCode.apply(null, bytes.subarray(i, i + chunk) as unknown as number[]);
  }
  return btoa(binary);
}

/**
 * The form in which notes store formula sources and meeting-card identifiers: base64 of the UTF-8
 * bytes with "_" for "+", while "/" stays.
 */
export function encodeBase64Text(text: string): string {
  return bytesToBase64(new TextEncoder().encode(text)).replaceAll('+', '_');
}

export function decodeBase64Text(text: string): string {
  return new TextDecoder().decode(base64ToBytes(text.replaceAll('_', '+')));
}

/** Base64 of a record's JSON, in which escapes take the place of all characters that aren't ASCII. */
export const encodeRecord = (record: object): string =>
  btoa(
    JSON.stringify(record).replace(
      /[\u0080-\uffff]/g,
      char => `\\u${char.charCodeAt(0).toString(16).padStart(4, '0')}`,
    ),
  );
