import type { AIAnswerPiece } from './requestAI';

/** A piece of the answer with its blocked words covered. */
export function answerText({ text = '', blocked_words = [] }: AIAnswerPiece['data']): string {
  return blocked_words.reduce(
    (shown, { matchItem }) =>
      matchItem ? shown.replaceAll(matchItem, () => '*'.repeat([...matchItem].length)) : shown,
    text,
  );
}

const messages: { readonly [code: string]: string } = {
  1002: 'AI.service.unavailable',
  6403: 'AI.service.sensitive',
  1005: 'AI.service.violations',
  8403: 'AI.service.disabling',
};

/** The key of the text for a code of the service, or for a connection that broke. */
export const messageKey = (reason: number | Event): string =>
  (typeof reason === 'number' && messages[reason]) || 'AI.service.nofeedback';
