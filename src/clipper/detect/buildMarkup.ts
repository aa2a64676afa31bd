/*
 * Turns a page node into article markup by walking it with a stack. Entering a node drops it,
 * writes it at once if it is text or self-closing, or opens a frame. When a frame has no children
 * left, its content is judged, then wrapped, unwrapped or removed, and added to the parent.
 * Lengths travel with the markup, so the rules needn't measure written strings again. Counts of
 * text, links and pictures come from exploration records, made on demand where the caller has
 * none.
 */
import { addressRuns, mayFetch, sourceRuns } from '../../common/trust/addresses';
import { computedStyleOf, getAttribute, nodeValue, queryAll, queryFirst, shownChildren } from '../page/dom';
import { waitingAddress } from '../utils/waitingPicture';
import type { DetectComponent, MarkupMode } from './DetectComponent';
import type { ExploreRecord } from './ExploreRecord';
import { explore } from './explore';
import { isNodeHidden } from './isNodeHidden';
import { escapeHtml, escapeText, textLength, withPlainAmpersands } from './measures';
import { matchesHost, parseOptions } from './parseOptions';
import { type TagTraits, tagTraits } from './tagTraits';

type Component = Pick<DetectComponent, 'language' | 'queryLib' | 'debugOutline'>;

/** A stretch of written markup, with the lengths that the rules ask of it (white space apart). */
interface Markup {
  html: string;
  /** Tags included, line breaks and rules left out. */
  length: number;
  /** Tags left out. */
  text: number;
  /** Of the length, the part that cell tags and row tags take. */
  cellTags: number;
  rowTags: number;
}

/**
 * An open element: written gathers its content, start waits until that content has been judged,
 * and next is the index of the child to visit.
 */
interface Frame {
  element: Element;
  tag: TagTraits;
  start: string;
  written: Markup;
  children: ArrayLike<Node>;
  next: number;
}

/**
 * Shared and returned as it is, so it must not be changed. Whatever append writes to has to be a
 * copy of it.
 */
const nothing: Markup = { html: '', length: 0, text: 0, cellTags: 0, rowTags: 0 };
const breaks = '<br /><br />';
const charactersAllowed: Record<string, number> = {
  h1: 130,
  h2: 390,
  h3: 650,
  h4: 650,
  h5: 650,
  b: 1625,
  i: 1625,
  em: 1625,
  strong: 1625,
};
const embedded = 'iframe,object,embed,button,input,select,textarea';

const hasPictures = (record: ExploreRecord) =>
  record._count__images_large > 0 || record._count__images_medium > 0;

/** Players are often named without a scheme. */
const isOnTheWeb = (address: string) => mayFetch(address.replace(/^\s*\/\//, 'https://'));

/** Whoever shows the markup must not run the page's code with it. */
function isHarmless(tag: string, attribute: string, value: string): boolean {
  if (attribute === 'data' || attribute === 'codebase') return isOnTheWeb(value);
  if (attribute === 'src' || attribute === 'poster') return !sourceRuns(value);
  // A param may carry a player's address in its value, so its other attributes are checked just as
  // href is on any tag.
  return (attribute !== 'href' && tag !== 'param') || !addressRuns(value);
}

function tagMarkup(html: string): Markup {
  return { ...nothing, html, length: textLength(html) };
}

function append(to: Markup, piece: Markup): void {
  to.html += piece.html;
  to.length += piece.length;
  to.text += piece.text;
  to.cellTags += piece.cellTags;
  to.rowTags += piece.rowTags;
}

/**
 * Writes clean markup of a page node: few attributes, no wrappers that only decorate, and none of the
 * blocks that are lists of links, ads, side boxes or empty. `known` holds records that exploration has
 * made already.
 */
export function buildMarkup(
  component: Component,
  root: Node,
  mode: MarkupMode,
  known: ReadonlyMap<Node, ExploreRecord> = new Map(),
): string {
  const cjk = component.language === 'cjk';
  const aboveTarget = mode === 'above-the-target';
  const measured = new Map<Node, ExploreRecord | undefined>();
  // Looks in known, then in what this call has measured, and only then explores. One walk also
  // brings the records of the elements below, so asking about those later costs nothing. An
  // element without a record is remembered as undefined, or it would be explored again each time.
  const recordOf = (element: Node): ExploreRecord | undefined => {
    const record = known.get(element);
    if (record || measured.has(element)) return record ?? measured.get(element);
    const walk = explore(component, element, true);
    for (const [node, found] of walk.records) measured.set(node, found);
    if (!walk.root) measured.set(element, undefined);
    return walk.root;
  };
  // Without a target both share tests below are false, so they spare nothing.
  const target = aboveTarget ? undefined : recordOf(root);
  const shareOfTarget = (record: ExploreRecord, share: number) =>
    target !== undefined && record._length__plain_text > share * target._length__plain_text;
  const wordShareOfTarget = (record: ExploreRecord, share: number) =>
    target !== undefined && record._count__plain_words > share * target._count__plain_words;

  // An object names its film in a param, the other tags in src. Without an address, or with one
  // from a host that isn't listed, the element is dropped.
  const wantedVideo = (element: Element, tag: string): boolean => {
    const holder = tag === 'object' ? queryFirst(element, 'param[name="movie"]') : element;
    const source = holder && getAttribute(holder, tag === 'object' ? 'value' : 'src');
    return !!source && isOnTheWeb(source) && matchesHost(source, parseOptions._keep_video_from_domain);
  };

  const linkHeavy = (record: ExploreRecord): boolean => {
    if (record._length__plain_text > 390 || (cjk && record._length__plain_text > 195)) return false;
    if (record._count__links <= 1) return false;
    if (shareOfTarget(record, 0.5) || wordShareOfTarget(record, 0.5)) return false;
    if (record._length__plain_text < 25 && hasPictures(record)) return false;
    // Without any text this is 0 / 0, which is NaN. The negated test on the next line then counts
    // the block as link heavy; a plain share >= 0.5 would let it through.
    const share = record._length__links_text / record._length__all_text;
    if (!(share < 0.5)) return true;
    if (record._count__links_skip === 0) return false;
    return !(record._count__links_skip > 0.25 * record._count__links && share < 0.05);
  };

  const floatingBox = (record: ExploreRecord): boolean => {
    if (record._length__plain_text > 390 || (cjk && record._length__plain_text > 195)) return false;
    if (shareOfTarget(record, 0.25) || wordShareOfTarget(record, 0.25)) return false;
    if (record._length__plain_text < 25 && record._length__links_text < 25 && hasPictures(record))
      return false;
    // Asked for only when the counts haven't spared the block, since computed styles can make the
    // browser recalculate.
    const { float } = computedStyleOf(record.__node);
    if (float !== 'left' && float !== 'right') return false;
    // A short block with a heading stays, so that a floated title isn't taken for a side box.
    if (record._length__plain_text < 195 && queryFirst(record.__node, 'h1,h2,h3,h4')) return false;
    return !(record._length__links_text === 0 && hasPictures(record));
  };

  /** Why an element isn't written at all, or nothing. */
  const reasonToSkip = (element: Element, tag: TagTraits): string | undefined => {
    const { name } = tag;
    if (name === 'object' || name === 'embed' || name === 'iframe') {
      if (!wantedVideo(element, name)) return 'object-embed-iframe';
    }
    if (name === 'a' || name === 'li') {
      const record = recordOf(element) as ExploreRecord;
      const smallPictures = record._count__images_small + record._count__images_skip > 0;
      const wordless = smallPictures && record._length__plain_text < 65;
      if (!record._is__unskippable && (record._is__link_skip || wordless)) return 'skip-link';
    }
    if (tag.linkDensity) {
      const record = recordOf(element) as ExploreRecord;
      if (!record._is__unskippable && linkHeavy(record)) return 'link-density';
    }
    if (tag.floating) {
      const record = recordOf(element) as ExploreRecord;
      if (!record._is__unskippable && floatingBox(record)) return 'floating';
    }
    if (aboveTarget) {
      if (parseOptions._elements_above_target_ignore.has(name)) return 'above-target';
      if (name === 'img') {
        const record = recordOf(element) as ExploreRecord;
        if (!record._is__unskippable && !record._is__image_large) return 'above-target';
      }
    }
    if (tag.heading) {
      const record = recordOf(element) as ExploreRecord;
      const pictures =
        hasPictures(record) || record._count__images_small > 0 || record._count__images_skip > 0;
      if (record._length__plain_text < 10 && pictures) return 'skip-heading';
    }
  };

  const startTag = (element: Element, tag: TagTraits): string => {
    let start = `<${tag.name}`;
    for (const name of [...(parseOptions._elements_keep_attributes[tag.name] ?? []), 'id']) {
      // An address that waitingAddress finds goes before the src the page has now, and passes the
      // same check below.
      const waiting = tag.name === 'img' && name === 'src' && waitingAddress(element);
      const value = waiting || getAttribute(element, name);
      // Empty values are left out, so alt="" isn't written.
      if (value && isHarmless(tag.name, name, value)) start += ` ${name}="${escapeHtml(value)}"`;
    }
    if (tag.name === 'a') start += ' target="_blank"';
    return start + (tag.selfClosing ? ' />' : '>');
  };

  const finishImage = (element: Element, start: string): Markup => {
    const record = recordOf(element) as ExploreRecord;
    if (record._is__unskippable) return tagMarkup(start);
    if (record._is__image_skip && !waitingAddress(element)) {
      component.debugOutline(element, 'clean-after', 'skip-img');
      return nothing;
    }
    if (!record._is__image_large) return tagMarkup(start);
    const image = component.queryLib(element);
    // An image of 200 by 300 is narrow; one of 200 by 200 or 300 by 600 isn't.
    const narrow = image.width() <= 250 && image.height() >= 250;
    // The pattern ends at the next quote, so it relies on escapeHtml to leave no bare quotes
    // inside values.
    const sizeless = start.replace(/ (?:width|height)="[^"]*"/g, '');
    return tagMarkup(`<div class="readableLargeImageContainer${narrow ? ' float' : ''}">${sizeless}</div>`);
  };

  const finishSelfClosing = (element: Element, tag: TagTraits, start: string): Markup => {
    if (tag.name === 'img') return finishImage(element, start);
    if (tag.name === 'iframe' || tag.name === 'embed') {
      return tagMarkup(`<div class="readableLargeObjectContainer">${start}</div>`);
    }
    // Bare line breaks and rules never count as content.
    return start === '<br />' || start === '<hr />' ? { ...nothing, html: start } : tagMarkup(start);
  };

  /** The rules on an element whose content is written. */
  const finishElement = ({ element, tag, start, written }: Frame): Markup => {
    const { name } = tag;
    // Wraps the content in its tags and adds them to length but not to text. An empty cell with a
    // bare start tag has length 9, and cellTags 9 as well.
    const whole = (opening = start): Markup => {
      const end = `</${name}>`;
      const tags = textLength(opening) + end.length;
      return {
        html: opening + written.html + end,
        length: written.length + tags,
        text: written.text,
        cellTags: written.cellTags + (name === 'td' ? tags : 0),
        rowTags: written.rowTags + (name === 'tr' ? tags : 0),
      };
    };
    const removed = (reason: string): Markup => {
      component.debugOutline(element, 'clean-after', reason);
      return nothing;
    };

    // Only objects with a wanted video get here. Returning early keeps them out of the rules on
    // blank and thin content below.
    if (name === 'object') {
      const object = whole();
      object.html = `<div class="readableLargeObjectContainer">${object.html}</div>`;
      // The wrapper's tags without their space, as lengths leave white space out.
      object.length += '<divclass="readableLargeObjectContainer"></div>'.length;
      return object;
    }
    if (name === 'a') {
      const record = recordOf(element) as ExploreRecord;
      // Exactly one picture is asked for: two large ones and no medium one give no class.
      const size =
        record._count__images_large === 1 ? 'Large' : record._count__images_medium === 1 ? 'Medium' : '';
      if (size) return whole(`${start.slice(0, -1)} class="readableLinkWith${size}Image">`);
    }
    const limit = charactersAllowed[name];
    if (limit !== undefined) {
      const record = recordOf(element) as ExploreRecord;
      // An h1 with 131 characters loses its tag, and its content moves up to the parent; with 130
      // it stays a heading.
      if (!record._is__unskippable && record._length__all_text > limit) {
        component.debugOutline(element, 'clean-after', 'too-much-content');
        return written;
      }
    }
    // Empty cells stay, or the cells after them would move into other columns.
    if (name !== 'td') {
      // A row of two empty cells has length 18, all of it cell tags, so 0 remains and the row is
      // blank. A table's rows are taken off in the same way.
      const length =
        written.length - (name === 'tr' ? written.cellTags : 0) - (name === 'table' ? written.rowTags : 0);
      if (length < (tag.hideable ? 5 : 1) && !recordOf(element)?._is__unskippable) {
        const emptied = removed('blank');
        // An empty paragraph still leaves its line breaks, which keep the text around it apart.
        // They have no length, so the parent can still turn out blank.
        return length === 0 && name === 'p' ? { ...nothing, html: breaks } : emptied;
      }
    }
    if (tag.linkDensity && written.text > 0) {
      const record = recordOf(element) as ExploreRecord;
      const share = cjk ? 0.1 : 0.5;
      if (!record._is__unskippable && !shareOfTarget(record, cjk ? 0.1 : 0.25)) {
        const pictures = record._count__images_small + record._count__images_skip;
        // Compares the text written with the text explored, each picture counting as 10 characters
        // more. Of 400 characters with 2 small pictures, half of 420 is needed, so a block with
        // fewer than 210 written is removed.
        const missing = (extras: number) =>
          written.text < share * (record._length__all_text + 10 * (pictures + extras));
        // The demand grows with the extras, so if 1000 of them wouldn't make the block fall short,
        // fewer won't either, and the query is spared. With 300 written in the example above, 20
        // embedded elements raise the demand to 310 and the block goes.
        if (missing(0) || (missing(1000) && missing(queryAll(element, embedded).length))) {
          return removed('missing-density');
        }
      }
    }
    return whole();
  };

  const result: Markup = { ...nothing };
  // A stack instead of recursion, so that deeply nested pages can't exhaust the call stack.
  const stack: Frame[] = [];

  const enter = (node: Node, into: Markup): void => {
    const tag = tagTraits(node);
    if (tag.ignored) return;
    if (tag.name === '#text') {
      const html = escapeText(nodeValue(node) ?? '');
      const length = textLength(withPlainAmpersands(html));
      // Text nodes are the one source of the text length; tags add to length alone.
      append(into, { ...nothing, html, length, text: length });
      return;
    }
    const element = node as Element;
    // Elements in known were taken up by the caller's exploration, so their visibility isn't
    // tested again.
    if (tag.hideable && !known.has(element) && isNodeHidden(element, tag.name)) return;
    const reason = reasonToSkip(element, tag);
    if (reason) {
      component.debugOutline(element, 'clean-before', reason);
      return;
    }
    // An unwrapped element needs no start tag: its content goes to the parent as it is, without
    // the rules on finished elements.
    const start = tag.unwrapped ? '' : startTag(element, tag);
    if (tag.selfClosing) append(into, finishSelfClosing(element, tag, start));
    else
      stack.push({ element, tag, start, written: { ...nothing }, children: shownChildren(element), next: 0 });
  };

  // A root that is dropped, or is text or self-closing, is settled here, and the loop doesn't run.
  enter(root, result);
  while (stack.length > 0) {
    const top = stack[stack.length - 1];
    // Past the last child this is undefined, which means that the element is finished.
    const child = top.children[top.next++] as Node | undefined;
    if (child) {
      enter(child, top.written);
    } else {
      stack.pop();
      // The frame is popped first, so the top of the stack is now the parent; the root itself goes
      // to result.
      const into = stack.length > 0 ? stack[stack.length - 1].written : result;
      append(into, top.tag.unwrapped ? top.written : finishElement(top));
    }
  }
  return result.html;
}
