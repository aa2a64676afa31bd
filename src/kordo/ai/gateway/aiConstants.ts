export const aiConstants = {
  /** How many characters a typing step adds. */
  typedCharacters: 2,
  firstEventTimeout: 120_000,
  nextEventTimeout: 90_000,
  scenarioSuffix: '-with-question',
} as const;

export { AIWriteStatus } from '../../base/store/slices/popovers/aiRecords';

/** The gateway's word that all is well. */
export const successCode = 8200;

const failures: { readonly [code: number]: string } = {
  1004: 'ai usage exceeded',
  1005: 'ai sensitive words limit',
  6403: 'ai undo text',
  8400: 'params error',
  400: 'ai network error',
  409: 'ai is writing',
  500: 'ai error again',
  504: 'ai error again',
};

/** Which text tells the user of a failure. */
export const failureTextKey = (code: number): string =>
  Object.hasOwn(failures, code) ? failures[code] : 'ai server error';
