import { attrsFromMarkup } from '../attrCodec';
import { styleDeclarations } from '../styles';

const chips = ['timestamp', 'memberCapsule', 'capsuletext'].map(name => `span[style*="-vq-${name}"]`).join();

const formats = 'a, abbr, b, code, em, font, i, s, span, strike, strong, sub, sup, u';

const date = /\d{4}([-/.])\d{1,2}\1\d{1,2}(?:\s+\d{1,2}:\d{2}(?::\d{2})?)?/;

/** What the chip itself says in its text, if one can tell. */
function ownText(chip: Element): { start: number; end: number } | undefined {
  const text = chip.textContent;
  const { name, title } = attrsFromMarkup(chip, { name: {}, title: {} }, false);
  const own = String(name ?? title ?? date.exec(text)?.[0] ?? '');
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

/**
 * The older editor writes into the element of a date, a member or an option what is typed beside it. Here such a
 * chip is one letter without text of its own: the words go where they were seen. It also puts links and formats
 * of a chip within.
 */
export function freeTextBesideChips(container: Element): void {
  for (const chip of container.querySelectorAll(chips)) {
    const own = ownText(chip) ?? { start: 0, end: chip.textContent.length };
    const free = (from: number, to: number, put: (beside: Element) => void) => {
      if (from === to) return;
      const range = chip.ownerDocument.createRange();
      range.setStart(...pointIn(chip, from));
      range.setEnd(...pointIn(chip, to));
      const beside = chip.cloneNode(false) as Element;
      const looks = styleDeclarations(chip.getAttribute('style')!).filter(
        ({ name }) => !/^--?vq-/.test(name),
      );
      beside.setAttribute('style', looks.map(({ name, value }) => `${name}: ${value};`).join(' '));
      beside.append(range.extractContents());
      put(beside);
    };
    free(own.end, chip.textContent.length, beside => chip.after(beside));
    free(0, own.start, beside => chip.before(beside));
    wearInnerFormats(chip);
  }
}
