import { bodyOf, getAttribute } from '../page/dom';
import { sumOf } from '../page/sumOf';
import type { DetectComponent } from './DetectComponent';
import { isWhiteSpace, stripTags, textLength, withPlainAmpersands } from './measures';
import { parseOptions } from './parseOptions';

export const titleStart = '<div id="articleHeader"><h1>';
export const titleEnd = '</h1></div>';

export const hasIsolatedTitle = (markup: string): boolean => markup.startsWith(titleStart);

/** The inner markup of the title block, empty without one or when it runs over a line. */
export function isolatedTitle(markup: string): string {
  if (!hasIsolatedTitle(markup)) return '';
  const title = /<div id="articleheader"><h1>(.*?)<\/h1><\/div>/i.exec(markup);
  return title?.[1] ?? '';
}

/** The markup without its first title block. */
export const withoutTitleBlock = (markup: string): string =>
  markup.replace(/<div id="articleheader"><h1>.*?<\/h1><\/div>/i, '');

/** How often `needle` stands in `haystack` from `offset` on; false when one ends beyond `length`. */
export function countOccurrences(
  haystack: string,
  needle: string,
  offset?: number,
  length?: number,
): number | false {
  if (!needle) return false;
  const limit = Number(length) || 0;
  let count = 0;
  let at = haystack.indexOf(needle, Number(offset) || 0);
  while (at >= 0) {
    if (limit > 0 && at + needle.length > limit) return false;
    count++;
    at = haystack.indexOf(needle, at + 1);
  }
  return count;
}

const closingExamined = 100;

/** Drops the closing tags at the start, and those of `div`s, among the first hundred, that have lost their opening one. */
export function balanceDivsAtStart(markup: string): string {
  const html = markup.replace(/^(?:\s*<\s*\/[^<>]*>)+/, '');
  let balanced = '';
  let copied = 0;
  let opened = 0;
  let closed = 0;
  let search = 0;
  for (let i = 0; i < closingExamined; i++) {
    const at = html.indexOf('</div>', search);
    if (at < 0) break;
    for (
      let open = html.indexOf('<div', search);
      open >= 0 && open < at;
      open = html.indexOf('<div', open + 1)
    ) {
      opened++;
    }
    if (opened === 0 || opened < closed + 1) {
      balanced += html.slice(copied, at);
      copied = at + '</div>'.length;
    } else {
      closed++;
    }
    search = at + '</div>'.length;
  }
  return balanced + html.slice(copied);
}

/** Whether a heading of level 2 to 6 says what the page's title says. `title` has a blank on both sides. */
function resembles(heading: string, length: number, title: string, level: number): boolean {
  const at = title.indexOf(heading);
  if (length > 20 && at >= 0) return true;
  if (length > 10 && at >= 0 && (at === 1 || at + heading.length === title.length - 1)) return true;

  const words = heading.split(' ').filter(word => word && title.includes(` ${word} `));
  const matched = sumOf(words, word => word.length + 1);
  const titleLength = title.length - 2;
  if (level > 2 && length > titleLength * 2) return false;
  if (length < Math.ceil(titleLength * 0.5)) return false;
  if (length < 25 && matched < Math.ceil(length * 0.75)) return false;
  if (length < 50 && matched < Math.ceil(length * 0.65)) return false;
  return matched >= Math.ceil(length * 0.55);
}

const headingGroups = [/<h(1)(?:\s[^>]*)?>/i, /<h(2)(?:\s[^>]*)?>/i, /<h([3-6])(?:\s[^>]*)?>/i];

const plainText = (markup: string) => withPlainAmpersands(stripTags(markup));
const oneBlank = (text: string) => text.replace(/\s+/g, ' ');

/** The text before `end`, white space and tags apart, counted no further than `enough`. */
function reachesBefore(html: string, end: number, enough: number): boolean {
  let count = 0;
  for (let at = 0; at < end; at++) {
    const code = html.charCodeAt(at);
    if (code === 60) {
      const close = html.indexOf('>', at);
      if (close > at + 1) {
        at = close;
        continue;
      }
    }
    if (!isWhiteSpace(code) && ++count >= enough) return true;
  }
  return false;
}

/**
 * Moves the article's heading into a title block at the very start, and drops what stood before it.
 * Only the first heading of each group is looked at.
 */
export function isolateTitle(
  component: Pick<DetectComponent, 'document'>,
  html: string,
  documentTitle: string,
): string {
  const body = bodyOf(component.document);
  const { _use_document_title_attribute: use, _use_document_title_attribute_value: yes } = parseOptions;
  if (body && getAttribute(body, use) === yes) return html;
  const title = ` ${oneBlank(plainText(documentTitle))} `;

  for (const group of headingGroups) {
    const start = group.exec(html);
    if (!start) continue;
    const level = Number(start[1]);
    const from = start.index + start[0].length;
    const end = new RegExp(`</h${level}>`, 'i').exec(html.slice(from));
    if (!end || end.index === 0) continue;

    const text = html.slice(from, from + end.index).replace(/\s*(?:<br(?:\s[^>]*)?\/?>|[\r\n])\s*/gi, ' ');
    const plain = oneBlank(plainText(text));
    const length = textLength(plain);
    if (length <= 5 || length >= 195 || reachesBefore(html, start.index, 390)) continue;
    if (level > 1 && !resembles(plain, length, title, level)) continue;
    return titleStart + text + titleEnd + balanceDivsAtStart(html.slice(from + end.index + end[0].length));
  }
  return html;
}
