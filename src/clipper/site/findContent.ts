import { hasPicture } from '../utils/waitingPicture';
import {
  addUp,
  type Content,
  isHeading,
  leastChapter,
  leastParagraph,
  leastText,
  linesOf,
  sizeOf,
  titlesIn,
} from './Content';
import { anyOf, namesOf, type Patterns } from './furniture';
import { elementAround, isWithin, shownElements } from './shownTree';
import { isSite } from './sites';
import { isAway, isFacts, isForeign, isMenu, isNotice, listsNames, saysWho, strangersIn } from './strangers';

export interface FoundContent {
  place: Element;
  /** What is in it, but doesn't belong to the article. */
  strangers: ReadonlySet<Element>;
}

/** A box may hold nothing but the title: the lists below that are worth less, and are the article all the same. */
function isOnlyHeading({ element, length, inner }: Content): boolean {
  if (isHeading(element)) return true;
  const [part, ...others] = inner.filter(({ all }) => all > 0);
  return length === 0 && part !== undefined && others.length === 0 && isOnlyHeading(part);
}

/** Posts have their photos below the text, in a box that says hardly more than how they can be seen. */
const isPhoto = ({ element, all }: Content) => all < leastText && hasPicture(element);

/** The block that holds the article, told by its texts and by what the site calls its parts. */
export function findContent(
  root: Element,
  patterns: Patterns,
  isLeftOut: (element: Element) => boolean,
): FoundContent {
  const positive = anyOf(
    patterns.positivePattern(),
    isSite('zhihu') ? patterns.positiveForZhihuPattern() : '',
  );
  const negative = anyOf(patterns.negativePattern(), 'side-?column');
  const contents = new Map<Element, Content>();
  const strangers = new Set<Element>();
  const elements = shownElements(root);
  const titles = titlesIn(elements.filter(element => !isLeftOut(element)));
  const titleAt = elements.findIndex(element => titles.has(element));
  const isHeaded = [...titles].some(title => isHeading(title) || sizeOf(title) > sizeOf(root) * 1.2);

  const contentOf = (element: Element, at: number): Content => {
    const content = linesOf(element, at, titles.has(element), contents);
    const found = strangersIn(content, element === root, titleAt);
    // What stands within a text is part of it as a whole.
    if (found.isText) for (const other of strangers) if (isWithin(other, element)) strangers.delete(other);
    // What is short may say who wrote the article, and when, but for notices. Above its title are menus.
    const isAbove = (part: Content) =>
      part.at < titleAt && !part.hasTitle && isAway(part) && (isHeaded || !saysWho(part));
    const others = new Set(
      found.strangers.filter(
        part => part.size >= leastParagraph || isNotice(part, content.inner, titleAt) || isAbove(part),
      ),
    );
    for (const part of content.inner) if (isMenu(part, content, titleAt)) others.add(part);
    for (let i = content.inner.length - 1; i >= 0; i--) {
      const part = content.inner[i];
      const headsOthers =
        isHeading(part.element) && !part.hasTitle && strangers.has(content.inner[i + 1]?.element);
      if (headsOthers) others.add(part);
      if (others.has(part)) strangers.add(part.element);
    }
    addUp(content, others);
    // Notes are part of a text, and wide tables scroll in a box of their own.
    const names = namesOf(element).replace(/footnote|scroll/gi, '');
    const liking = Number(positive.test(names)) - Number(negative.test(names));
    content.isAside ||= liking < 0;
    // Teasers of other articles may together be longer than a short article.
    content.weight = content.worth * (1 + liking / 4) * (1 - (0.75 * content.away) / (content.size || 1));
    if (content.isOver && titleAt >= 0) content.weight /= 4;
    return content;
  };

  // What is inside has its worth before what is around it.
  for (let i = elements.length - 1; i >= 0; i--) {
    const element = elements[i];
    if (element === root || !isLeftOut(element)) contents.set(element, contentOf(element, i));
  }

  let place = contents.get(root) as Content;
  let post: Content | undefined;
  for (;;) {
    const { worth, inner, hasTitle } = place;
    const part = inner.find(
      part => worth > 0 && part.worth >= worth && !isOnlyHeading(part) && !strangers.has(part.element),
    );
    if (!part) break;
    const isTitled = ({ hasTitle: isIn, hasOwnHeading, at, element }: Content) =>
      hasTitle ? isIn : hasOwnHeading && at <= part.at && !strangers.has(element);
    const titled = inner.find(isTitled);
    // Links to sources and authors can make an article worth less than a part of it, which lacks its title.
    if (titled && titled !== part && (place.element !== root || titled.hasTitle || titled.size > part.size))
      break;
    // Short lines are worth nothing by themselves, but a list of them beside the text is part of it.
    const isList = (other: Content) =>
      other !== part &&
      !strangers.has(other.element) &&
      ((other.size >= leastParagraph && isFacts(other)) ||
        (part.size < leastChapter && place.element !== root && listsNames(other, inner)));
    if (titleAt >= 0 && inner.some(isList)) break;
    // A post has no heading, but its author.
    const beside = isHeaded || place.element === root ? [] : inner.filter(other => other !== part);
    if (beside.some(saysWho)) post ??= place;
    const isPosts = (other: Content) => saysWho(other) || isPhoto(other);
    if (post) for (const other of beside) if (!isPosts(other)) strangers.add(other.element);
    place = part;
  }
  place = post ?? place;

  /** Side by side in a lesser part of the article, such as a row of it, are texts and no columns of the page. */
  const isInPart = (element: Element) => {
    // A heading goes with what it heads.
    const judged = contents.get((isHeading(element) && element.nextElementSibling) || element);
    if (!judged || isForeign(judged)) return false;
    for (let part = elementAround(element); part && part !== place.element; part = elementAround(part)) {
      const around = elementAround(part);
      const outer = around && contents.get(around);
      if (outer && (contents.get(part)?.worth ?? 0) * 2 < outer.worth) return true;
    }
    return false;
  };
  for (const element of strangers) if (isInPart(element)) strangers.delete(element);
  return { place: place.element, strangers };
}
