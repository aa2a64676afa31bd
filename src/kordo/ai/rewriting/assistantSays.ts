import type { Node } from 'prosemirror-model';
import { opening } from '../answer/withoutWrap';
import { oldLinesOf } from './oldLinesOf';
import { answeredLines, type NewLine, type OldLine, texts } from './selectedLines';

/** Around a text that they were asked for, assistants speak to whoever has asked: none of the selected lines became that. */

const closing =
  /let me know|feel free|hope (?:this|that|it) helps|would you like|if you(?:['’]d| would) like|告诉我|需要我|随时|希望.*帮/i;
const explaining =
  /^(?:(?:key |main )?(?:changes|corrections|edits)(?: made)?|explanation|what i(?:['’]ve)? changed|(?:主要)?(?:修改|改动)(?:说明|内容|之处)?)[:：]?$|^[(（]?(?:note|注)[:：]/i;

/** "Here is the corrected text:" */
export const opensAnswer = ({ textContent }: Node): boolean => opening.test(textContent);

/** Rules only part the text from the rest. */
const isText = ({ line }: NewLine) => !line.isLeaf;

/** Where an answer to all of the lines ends, and tells what was changed, or what else one may ask for. */
export function endOfText(answer: readonly Node[], olds: readonly OldLine[]): number {
  const says = ({ textContent }: Node, isLast: boolean) =>
    explaining.test(textContent.trim()) || (isLast && closing.test(textContent));
  if (olds.some(({ line }, i) => says(line, i === olds.length - 1))) return answer.length;
  const isWhole = (end: number) =>
    end > 0 && answeredLines(answer.slice(0, end)).filter(isText).length >= olds.length;
  const end = answer.findIndex(
    (node, i) => node.isTextblock && says(node, i === answer.length - 1) && isWhole(i),
  );
  return end < 0 ? answer.length : end;
}

/** For each line of an answer the old one that it repeats or rewrites. */
export function sourcesOf(olds: readonly OldLine[], news: readonly NewLine[]): (number | undefined)[] {
  const found = oldLinesOf(texts(olds), texts(news.filter(isText)));
  return news.map(now => (isText(now) ? found.shift() : undefined));
}
