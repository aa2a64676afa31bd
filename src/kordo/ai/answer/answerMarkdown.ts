import type { Parser } from './answerParser';

let parser: Parser | undefined;

export const isMarkdownLoaded = (): boolean => parser !== undefined;

/** Fetches what reads answers: most notes never need it. */
export async function loadAnswerMarkdown(): Promise<void> {
  parser ??= (await import('./answerParser')).createAnswerParser();
}

export function answerMarkdown(): Parser {
  if (!parser) throw new Error('what reads answers is still being fetched');
  return parser;
}
