/*
 * Builds the block for a clipped address out of detached elements with inline styles, so that it
 * needs no style sheet. The parts are returned along with the whole, and a caller can go on
 * changing them after placing it.
 */
import { message } from './localize';

/** The parts of the block that stands for a clipped web address; nothing is in the page yet. */
export interface UrlClipBlock {
  content: HTMLElement;
  textPortion: HTMLElement;
  link: HTMLElement;
  url: HTMLAnchorElement;
}

const lettering = 'font-family: Helvetica, Arial, sans-serif; color: #0C0C0C;';

function block<K extends 'div' | 'a'>(name: K, style: string, text = ''): HTMLElementTagNameMap[K] {
  const element = document.createElement(name);
  element.style.cssText = style;
  // Set as text, so markup in a page's title shows as written.
  element.textContent = text;
  return element;
}

/**
 * An empty title is replaced by a message, which may be empty itself if the host has none.
 */
export function createTitleAndLinkPortionOfUrlClipContent(title: string, address: string): UrlClipBlock {
  const content = block('div', 'white-space: nowrap;');
  const heading = block(
    'div',
    `${lettering} font-size: 14px; font-weight: bold; overflow-x: hidden; text-overflow: ellipsis; margin-bottom: 9px;`,
    title || message('quickNote_untitledNote'),
  );
  const divider = block('div', 'border-top: 1px solid #D8D8D8; height: 0; width: 100%;');
  const textPortion = block(
    'div',
    'display: inline-block; vertical-align: top; margin: 15px 0 0 0; width: 364px;',
  );
  const link = block('div', `${lettering} font-size: 12px; display: block;`);
  const url = block(
    'a',
    'display: inline-block; text-decoration: none; white-space: nowrap; overflow: hidden; text-overflow: ellipsis; color: #0C0C0C; width: 345px;',
    address,
  );
  // The link keeps the full address even where the fixed width cuts its text short.
  url.href = address;
  link.append(url);
  textPortion.append(link);
  content.append(heading, divider, textPortion);
  return { content, textPortion, link, url };
}
