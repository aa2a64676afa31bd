/*
 * Builds the blocks of a summary as new elements from the host's values and leaves it to the
 * caller to put them into the note. Small helpers wrap content in styled spans and divs; `figures`
 * and `feedback` together fill the last block. The three visible blocks carry the custom property
 * `--vq-summary`, by which the `Summary` command finds them again when it is asked for their text.
 */
import { addressRuns } from '../../../common/trust/addresses';
import { type Content, createElement } from '../../base/dom/createElement';
import { createParagraph } from '../../base/paragraphs/paragraph';

export interface SummaryValue {
  summary?: string;
  /** How long the summarised text is. */
  characterNumber?: string | number;
  imageNum?: string | number;
  /** In minutes. */
  readTime?: string | number;
  evaluationLink?: string;
}

const span = (style: string, ...content: Content[]) => createElement('span', { style }, ...content);
const block = (style: string, ...content: Content[]) => createElement('div', { style }, ...content);
/**
 * Wraps from the inside out, so the first style ends up outermost: `[font, size]` around a text
 * gives a `font` span that holds a `size` span that holds the text.
 */
const nested = (styles: string[], content: Content): Content =>
  styles.reduceRight<Content>((inner, style) => span(style, inner), content);

const font = 'font-family: -webkit-standard;';
const grey = (text: string) => span('color: #7B848C;', text);
/**
 * Null and undefined show as nothing, but a count of 0 still shows as 0.
 */
const green = (value: unknown) => span('color: #00B548;', String(value ?? ''));
const separator = () => span('color: #D9D9D9;', '\u00a0 |\u00a0 ');

function figures({ characterNumber, imageNum, readTime }: SummaryValue): HTMLElement {
  const line = span(
    'font-size: 12px;',
    ...[grey('原文约 '), green(characterNumber), grey(' 字 '), separator()],
    ...[grey('图片 '), green(imageNum), grey(' 张'), separator()],
    ...[grey('建议阅读 '), green(readTime), grey(' 分钟')],
  );
  // This last separator stands outside the 12px line and divides the figures from the feedback
  // link that follows them in the block.
  return span(font, line, separator());
}

function feedback({ evaluationLink = '' }: SummaryValue): HTMLElement {
  // If `addressRuns` holds for the link, `href` is passed as undefined, and the words are shown
  // all the same.
  const href = addressRuns(evaluationLink) ? undefined : evaluationLink;
  const text = nested([font, 'font-size: 12px;', 'color: #7B848C;'], '评价反馈');
  return createElement('a', { name: '___qz_evaluation___', href }, text);
}

/** The blocks of a summary: its heading, its text and its figures, between empty lines. */
export const createSummary = (value: SummaryValue): HTMLElement[] => [
  createElement(
    'div',
    { title: /android/i.test(navigator.userAgent) ? String(Date.now()) : '' },
    createElement('br'),
  ),
  block(
    '--vq-summary:true;padding:14px 18px 10px 18px;text-align:start;background-color:#f7f7f7;margin-bottom: 0',
    nested(['font-size: 18px;', 'color: rgb(0, 181, 72);'], '智能摘要'),
  ),
  block(
    '--vq-summary:true;padding:0px 18px;text-align:start;background-color:#f7f7f7;margin-top: 0;margin-bottom: 0',
    nested(
      [font, 'font-size: 14px;', 'color: rgb(0, 0, 0);', 'background-color: #f7f7f7;'],
      value.summary ?? '',
    ),
  ),
  block(
    '--vq-summary:true;padding: 8px 18px 16px 16px;margin-top: 0;margin-bottom:12px;text-align:start;background-color:#f7f7f7;',
    figures(value),
    feedback(value),
  ),
  createParagraph(),
];
