import { AIErrorCode } from '../../../common/ai/AIErrorCode';
export const aiConstants = {
  /** How many characters a typing step adds. */
  typedCharacters: 2,
  /** Steps that come no later than this, in milliseconds, are in time, however short the host wants them. */
  shortestTurn: 20,
  firstEventTimeout: 120_000,
  nextEventTimeout: 90_000,
  scenarioSuffix: '-with-question',
} as const;

export { AIWriteStatus } from '../../base/store/slices/popovers/aiRecords';

const failures: { readonly [code: number]: string } = {
  [AIErrorCode.EXCEED_REQUEST_LIMIT]: 'ai usage exceeded',
  [AIErrorCode.EXCEED_HIGH_RISK_REQUEST_LIMIT]: 'ai sensitive words limit',
  [AIErrorCode.AUDIT_FAILED]: 'ai undo text',
  [AIErrorCode.PARAM_ERROR]: 'params error',
  400: 'ai network error',
  409: 'ai is writing',
  500: 'ai error again',
  504: 'ai error again',
};

/** Which text tells the user of a failure. */
export const failureTextKey = (code: number): string =>
  Object.hasOwn(failures, code) ? failures[code] : 'ai server error';
