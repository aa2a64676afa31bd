import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import type { AIAnswerPiece } from './requestAI';

/** A piece of the answer with its blocked words covered. The service may send null where it has none. */
export function answerText({ text, blocked_words }: AIAnswerPiece['data']): string {
  return (blocked_words ?? []).reduce(
    (shown, { matchItem }) =>
      matchItem ? shown.replaceAll(matchItem, () => '*'.repeat([...matchItem].length)) : shown,
    text ?? '',
  );
}

const messages: { readonly [code: string]: string } = {
  [AIErrorCode.AI_FAILED]: 'AI.service.unavailable',
  [AIErrorCode.AUDIT_FAILED]: 'AI.service.sensitive',
  [AIErrorCode.EXCEED_HIGH_RISK_REQUEST_LIMIT]: 'AI.service.violations',
  [AIErrorCode.AUTH_FAILED]: 'AI.service.disabling',
};

/** The key of the text for a code of the service, or for a connection that broke. */
export const messageKey = (reason: number | Event): string =>
  (typeof reason === 'number' && messages[reason]) || 'AI.service.nofeedback';
