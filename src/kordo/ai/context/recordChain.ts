import { answers } from '../answer/answers.carried';
import type { AIResultBlock } from '../answer/answerTypes';
import { withoutWrap } from '../answer/withoutWrap';
import type { AIWriteRecord } from '../gateway/writeRecords';

/** The answer of a page, with the earlier ones that it continues. */
export function getRecordChain(records: readonly AIWriteRecord[], page: number): AIWriteRecord[] {
  const record = records[page - 1];
  if (!record) return [];
  const earlier = records.slice(0, page - 1);
  return [
    ...earlier.filter(({ requestInfo }) => record.dependents?.includes(requestInfo?.requestId ?? '')),
    record,
  ];
}

/** Its first two lines make a table what it is. */
const startsWithTable = ({ safeMessageText }: AIWriteRecord) => {
  const [head] = /(?:.+\n?){0,2}/.exec(safeMessageText.replace(/^\n+/, ''))!;
  return answers().parseAIMarkdownResult(head)[0]?.type === 'table';
};

const startOfBlock = /^\s*(?:(?:[-*+]|\d+[.)])\s|[>|])/;

/** Right below a list, quote or table a line of words would be a part of that. */
function goesBelow(text: string, next: string): boolean {
  const isInCode = (text.match(/^\s*```/gm)?.length ?? 0) % 2 === 1;
  const lastLine = text.slice(text.trimEnd().lastIndexOf('\n') + 1);
  return !isInCode && startOfBlock.test(lastLine) && /^\S/.test(next) && !startOfBlock.test(next);
}

const withOneLineEnd = (text: string) => text.replace(/\n{2,}$/, '\n');

/** The answers of a page as one text. */
export function chainText(chain: readonly AIWriteRecord[]): string {
  return chain.reduce((text, record, index) => {
    const next = withoutWrap(record.safeMessageText);
    if (!index) return withOneLineEnd(next);
    if (startsWithTable(record) || goesBelow(text, next)) return `${text.replace(/\n*$/, '')}\n\n${next}`;
    return text + (text.endsWith('\n') ? '' : '\n') + withOneLineEnd(next);
  }, '');
}

export function mergeRecordChain(records: readonly AIWriteRecord[], page: number): AIResultBlock[] {
  const chain = getRecordChain(records, page);
  return chain.length
    ? answers().parseAIMarkdownResult(chainText(chain), chain.at(-1)?.requestInfo ?? undefined)
    : [];
}
