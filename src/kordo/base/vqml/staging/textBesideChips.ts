import { formatDateMarkupText } from '../../dates/formatDateMarkupText';
import { attrsFromMarkup } from '../attrCodec';
import { styleDeclarations } from '../styles';

const chips = ['timestamp', 'memberCapsule', 'capsuletext'].map(name => `span[style*="-vq-${name}"]`).join();

const formats = 'a, abbr, b, code, em, font, i, s, span, strike, strong, sub, sup, u';
/** What shows without a text. */
const objects = 'br, embed, hr, img, vq-crypt, vq-media, vq-todo';

const date = /\d{4}([-/.])\d{1,2}\1\d{1,2}/;
const datetime = new RegExp(`${date.source}(?:\\s+\\d{1,2}:\\d{2}(?::\\d{2})?)?`);

/** Behind a day alone, a time is somebody's own words. */
const dateIn = (text: string, type: unknown) => (type === 'datetime' ? datetime : date).exec(text)?.[0];

const inOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
const minute = 60_000;
const hour = 60 * minute;

/** Whether a clock somewhere on earth shows that day at that time, and that time of day if one is written. */
function isShownAt(written: string, timestamp: number): boolean {
  const [year, month, day, hours, minutes] = written.split(/\D+/).map(Number);
  const start = Date.UTC(year, month - 1, day, hours ?? 0, minutes ?? 0);
  if (hours === undefined) return start <= timestamp + 14 * hour && timestamp - 12 * hour < start + 24 * hour;
  const ahead = start - Math.floor(timestamp / minute) * minute;
  return ahead >= -12 * hour && ahead <= 14 * hour && ahead % (15 * minute) === 0;
}

/** Whether the text is another date than the chip's, or none. */
function isOtherDate(text: string, timestamp: number, type: unknown): boolean {
  const own = formatDateMarkupText(timestamp, 'datetime');
  // Who has only shortened it gets the whole date again.
  if (!own || own.startsWith(text) || own.slice(0, 10).endsWith(text)) return false;
  const written = dateIn(text, type);
  if (written) return !isShownAt(written, timestamp);
  const numbers = (text.match(/\d+/g) ?? []).map(Number);
  // Other apps have forms of their own, like "5 March 2026".
  const isNamed = [-12, 0, 14].some(zone => {
    const there = new Date(timestamp + zone * hour);
    return numbers.includes(there.getUTCFullYear()) && numbers.includes(there.getUTCDate());
  });
  return /^\d{4}-/.test(text) || !isNamed;
}

/** Whether somebody has written over what the chip says. */
function isWrittenOver(chip: Element): boolean {
  const text = inOneLine(chip.textContent);
  const table = { name: {}, title: {}, timestamp: { type: 'number' }, type: {} } as const;
  const { name, title, timestamp, type } = attrsFromMarkup(chip, table, false);
  const own = inOneLine(String(name ?? title ?? ''));
  // Enter behind a chip gives the next line an element like it.
  if (!text) return !!chip.querySelector(objects);
  return own ? !text.includes(own) : timestamp !== undefined && isOtherDate(text, Number(timestamp), type);
}

/** What the chip itself says in its text, if one can tell. */
function ownText(chip: Element): { start: number; end: number } | undefined {
  const text = chip.textContent;
  const table = { name: {}, title: {}, timestamp: {}, type: {} };
  const { name, title, timestamp, type } = attrsFromMarkup(chip, table, false);
  // Its last letters were deleted: what is left of the time is no text beside it.
  const whole = timestamp ? formatDateMarkupText(String(timestamp), String(type)) : '';
  if (whole.startsWith(text.replace(/[/.]/g, '-'))) return undefined;
  const own = String(name ?? title ?? dateIn(text, type) ?? '');
  const start = own ? text.indexOf(own) : -1;
  return start < 0 ? undefined : { start, end: start + own.length };
}

/** The place behind so many letters. */
function pointIn(chip: Element, offset: number): [Node, number] {
  const texts = chip.ownerDocument.createTreeWalker(chip, NodeFilter.SHOW_TEXT);
  let rest = offset;
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const { length } = text as Text;
    if (rest <= length) return [text, rest];
    rest -= length;
  }
  return [chip, chip.childNodes.length];
}

/** An element that looks like the chip, and is none. */
function plainTwin(chip: Element): Element {
  const twin = chip.cloneNode(false) as Element;
  const looks = styleDeclarations(chip.getAttribute('style')!).filter(({ name }) => !/^--?vq-/.test(name));
  twin.setAttribute('style', looks.map(({ name, value }) => `${name}: ${value};`).join(' '));
  return twin;
}

/** The formats within the chip, as around it. */
function wearInnerFormats(chip: Element): void {
  let inner = chip.firstChild;
  while (inner instanceof Element && inner.matches(formats) && !inner.matches(chips) && !inner.nextSibling) {
    chip.replaceWith(inner);
    chip.append(...inner.childNodes);
    inner.append(chip);
    inner = chip.firstChild;
  }
}

/** Of a card only its address is read. A person's words before it, behind it or within it stand beside the card. */
function freeTextInCard(card: Element): void {
  const shown = card.cloneNode(true) as Element;
  for (const hidden of shown.querySelectorAll('var, [style*="display"]')) hidden.remove();
  const { textContent: text } = shown;
  const address = card.getAttribute('href') ?? '';
  let start = 0;
  if (!text.endsWith(address)) while (start < address.length && text[start] === address[start]) start++;
  const rest = address.slice(start);
  const words = text.slice(start, text.length - rest.length).trim();
  if (!address || !text.endsWith(rest) || !/[\p{L}\p{N}]/u.test(words)) return;
  if (start) card.after(words);
  else card.before(words);
}

/** A meeting's whole line is read as its card: what stands before or behind it gets lines of its own. */
export function partFromMeetings(container: Element): void {
  // The container itself is no line.
  for (const link of container.querySelectorAll('div div > a[title="wemeet"][hreflang]')) {
    const line = link.parentElement!;
    const [head, rest] = [0, 1].map(() => line.cloneNode(false) as Element);
    while (link.previousSibling) head.prepend(link.previousSibling);
    while (link.nextSibling) rest.append(link.nextSibling);
    const holdsContent = (part: Element) =>
      /\S/.test(part.textContent) || part.querySelector(':not(br)') !== null;
    if (holdsContent(head)) line.before(head);
    if (holdsContent(rest)) line.after(rest);
  }
}

/**
 * The older editor writes into the element of a date, a member or an option what is typed beside it. Here such a
 * chip is one letter without text of its own: the words go where they were seen, and a chip that was written over
 * is only words. It also puts links and formats of a chip within.
 */
export function freeTextBesideChips(container: Element): void {
  for (const card of container.querySelectorAll('a[style*="--vq-type"]')) freeTextInCard(card);
  for (const chip of container.querySelectorAll(chips)) {
    if (isWrittenOver(chip)) {
      const words = plainTwin(chip);
      words.append(...chip.childNodes);
      chip.replaceWith(words);
      continue;
    }
    const own = ownText(chip) ?? { start: 0, end: chip.textContent.length };
    const free = (range: Range, put: (beside: Element) => void) => {
      if (range.collapsed || !(String(range) || range.cloneContents().querySelector(objects))) return;
      const beside = plainTwin(chip);
      beside.append(range.extractContents());
      put(beside);
    };
    const [behind, ahead] = [chip.ownerDocument.createRange(), chip.ownerDocument.createRange()];
    behind.selectNodeContents(chip);
    behind.setStart(...pointIn(chip, own.end));
    free(behind, beside => chip.after(beside));
    ahead.selectNodeContents(chip);
    ahead.setEnd(...pointIn(chip, own.start));
    free(ahead, beside => chip.before(beside));
    wearInnerFormats(chip);
  }
}
