import { createParagraph } from '../../base/paragraphs/paragraph';
import { runsCode } from '../links/runsCode';

export interface SummaryValue {
  summary?: string;
  /** How long the summarised text is. */
  characterNumber?: string | number;
  imageNum?: string | number;
  /** In minutes. */
  readTime?: string | number;
  evaluationLink?: string;
}

type Content = string | Node;

function element(name: 'div' | 'span' | 'a', style: string, ...content: Content[]): HTMLElement {
  const created = document.createElement(name);
  if (style) created.setAttribute('style', style);
  created.append(...content);
  return created;
}

const span = (style: string, ...content: Content[]) => element('span', style, ...content);
const nested = (styles: string[], content: Content): Content =>
  styles.reduceRight<Content>((inner, style) => span(style, inner), content);

const font = 'font-family: -webkit-standard;';
const grey = (text: string) => span('color: #7B848C;', text);
const green = (value: unknown) => span('color: #00B548;', String(value ?? ''));
const separator = () => span('color: #D9D9D9;', '\u00a0 |\u00a0 ');

function figures({ characterNumber, imageNum, readTime }: SummaryValue): HTMLElement {
  const line = span(
    'font-size: 12px;',
    ...[grey('原文约 '), green(characterNumber), grey(' 字 '), separator()],
    ...[grey('图片 '), green(imageNum), grey(' 张'), separator()],
    ...[grey('建议阅读 '), green(readTime), grey(' 分钟')],
  );
  return span(font, line, separator());
}

function feedback({ evaluationLink = '' }: SummaryValue): HTMLElement {
  const link = element('a', '', nested([font, 'font-size: 12px;', 'color: #7B848C;'], '评价反馈'));
  link.setAttribute('name', '___qz_evaluation___');
  if (!runsCode(evaluationLink)) link.setAttribute('href', evaluationLink);
  return link;
}

/** The blocks of a summary: its heading, its text and its figures, between empty lines. */
export const createSummary = (value: SummaryValue): HTMLElement[] => [
  createParagraph(),
  element(
    'div',
    '--vq-summary:true;padding:14px 18px 10px 18px;text-align:start;background-color:#f7f7f7;margin-bottom: 0',
    nested(['font-size: 18px;', 'color: rgb(0, 181, 72);'], '智能摘要'),
  ),
  element(
    'div',
    '--vq-summary:true;padding:0px 18px;text-align:start;background-color:#f7f7f7;margin-top: 0;margin-bottom: 0',
    nested(
      [font, 'font-size: 14px;', 'color: rgb(0, 0, 0);', 'background-color: #f7f7f7;'],
      value.summary ?? '',
    ),
  ),
  element(
    'div',
    '--vq-summary:true;padding: 8px 18px 16px 16px;margin-top: 0;margin-bottom:12px;text-align:start;background-color:#f7f7f7;',
    figures(value),
    feedback(value),
  ),
  createParagraph(),
];
