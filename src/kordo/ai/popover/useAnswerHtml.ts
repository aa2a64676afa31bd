/*
 * Renders an answer to HTML piece by piece as its text grows. GrowingAnswer splits the text into
 * parts, and a part object it returns again keeps the HTML made for it.
 */
import { useMemo } from 'react';
import { type AnswerPart, GrowingAnswer } from '../answer/GrowingAnswer';
import { renderAIResultHtml } from '../answer/renderAIResultHtml';
import { chainText, getRecordChain } from '../context/aiContext';
import type { AIWriteRecord } from '../gateway/writeRecords';

/** The HTML of a page's answer in parts: while it grows, only its end is made anew. */
export function useAnswerHtml(records: readonly AIWriteRecord[], page: number): string[] {
  const info = records[page - 1]?.requestInfo ?? undefined;
  // Both are replaced together when the request changes; the WeakMap lets go of HTML whose part is
  // gone.
  const { answer, rendered } = useMemo(
    () => ({ answer: new GrowingAnswer(info), rendered: new WeakMap<AnswerPart, string>() }),
    [info],
  );
  const text = chainText(getRecordChain(records, page));
  return useMemo(
    () =>
      answer.update(text).map(part => {
        const html = rendered.get(part) ?? renderAIResultHtml(part.blocks).html;
        rendered.set(part, html);
        return html;
      }),
    [answer, rendered, text],
  );
}
