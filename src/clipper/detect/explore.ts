/*
 * Walks a part of the page depth first and sums up text, links, images and containers for each
 * element it keeps. `enter` opens a record and adds text to the one on top of the stack; `leave`
 * closes it, judges it and adds its totals to its parent, so a record's counts are complete only
 * once it has been left. Running totals shared by both steps tell each record what came before it.
 */
import { getAttribute, linkAddress, nodeValue, shownChildren } from '../page/dom';
import type { DetectComponent } from './DetectComponent';
import { ExploreRecord, type ExploreResult } from './ExploreRecord';
import { isNodeHidden } from './isNodeHidden';
import { textLength, wordCount } from './measures';
import { matchesHost, parseOptions } from './parseOptions';
import { type TagTraits, tagTraits } from './tagTraits';

const lineLength = 65;

interface Frame {
  /**
   * An element still open in the walk; `next` is the position of the child to visit when the walk
   * comes back to it.
   */
  record: ExploreRecord;
  tag: TagTraits;
  children: ArrayLike<Node>;
  next: number;
}

export interface Exploration extends ExploreResult {
  /** The walk's root, unless the root itself was skipped. */
  root?: ExploreRecord;
  /** The records of all elements that were not skipped. */
  records: Map<Node, ExploreRecord>;
}

type Component = Pick<DetectComponent, 'language' | 'queryLib'>;

function classifyImage(record: ExploreRecord, component: Component): void {
  const source = getAttribute(record.__node, 'src');
  // A skipped host does not end the sorting: the image still gets its size flag below and may
  // count under both.
  if (source && matchesHost(source, parseOptions._skip_image_from_domain)) record._is__image_skip = true;
  const image = component.queryLib(record.__node);
  const width = image.width();
  const height = image.height();
  if (width * height >= 50000 || (width >= 350 && height >= 75)) record._is__image_large = true;
  else if (width * height >= 20000 || (width >= 150 && height >= 150)) record._is__image_medium = true;
  else if (width <= 5 && height <= 5) record._is__image_skip = true;
  else record._is__image_small = true;
}

/**
 * Expects finished counts. Outside cjk, 3 links need at least 7 plain words, and a third of a line
 * of 65 means at least 22 characters. For cjk the links play no part.
 */
function qualifies(record: ExploreRecord, language: DetectComponent['language']): boolean {
  if (language === 'cjk') return record._length__plain_text >= 10 && record._count__plain_words >= 2;
  return (
    record._count__links * 2 < record._count__plain_words &&
    record._length__plain_text >= lineLength / 3 &&
    record._count__plain_words >= 5
  );
}

/**
 * Adds the child's totals and the child itself, which is why a record never counts itself.
 */
function addChild(record: ExploreRecord, child: ExploreRecord): void {
  record._count__links += child._count__links + Number(child._is__link);
  record._count__links_skip += child._count__links_skip + Number(child._is__link_skip);
  record._count__images_large += child._count__images_large + Number(child._is__image_large);
  record._count__images_medium += child._count__images_medium + Number(child._is__image_medium);
  record._count__images_small += child._count__images_small + Number(child._is__image_small);
  record._count__images_skip += child._count__images_skip + Number(child._is__image_skip);
  record._count__containers += child._count__containers + Number(child._is__container);
  record._count__candidates += child._count__candidates + Number(child._is__candidate);

  const length = child._length__plain_text + child._length__links_text;
  const words = child._count__plain_words + child._count__links_words;
  record._length__all_text += length;
  record._count__all_words += words;
  // Everything inside a link becomes link text for the parent, even what the link's own record
  // holds as plain.
  if (child._is__link) {
    record._length__links_text += length;
    record._count__links_words += words;
  } else {
    record._length__plain_text += child._length__plain_text;
    record._count__plain_words += child._count__plain_words;
    record._length__links_text += child._length__links_text;
    record._count__links_words += child._count__links_words;
  }
}

/**
 * Measures everything below `root` in one walk. Without `measuring` it also picks the containers
 * that may be the article. The walk keeps its own stack, since pages nest deeper than scripts may
 * call.
 */
export function explore(component: Component, root: Node, measuring: boolean): Exploration {
  const result: Exploration = { _candidates: [], _links: [], records: new Map() };
  const stack: Frame[] = [];
  // Counts skipped nodes too, starting at 1 for the root, which leaves 0 free to mean "no link"
  // below.
  let index = 0;
  let link = 0;
  let plainText = 0;
  let plainWords = 0;
  let candidates = 0;

  const enter = (node: Node): void => {
    index++;
    const tag = tagTraits(node);
    if (tag.ignored) return;
    const parent = stack[stack.length - 1] as Frame | undefined;
    if (tag.name === '#text') {
      const text = nodeValue(node) ?? '';
      const length = textLength(text);
      const words = length > 0 ? wordCount(text) : 0;
      // `link` holds the index of the outermost open link. Text within it stays out of the running
      // totals at once, but is plain in the link's own record until `addChild` turns it over.
      if (!link) {
        plainText += length;
        plainWords += words;
      }
      if (!parent) return;
      const { record } = parent;
      record._length__plain_text += length;
      record._count__plain_words += words;
      record._length__all_text += length;
      record._count__all_words += words;
      return;
    }
    // Nothing is pushed for a hidden element, so all that lies below it is left out as well.
    if (tag.hideable && isNodeHidden(node, tag.name)) return;
    if (tag.selfClosing && tag.name !== 'img') return;

    const record = new ExploreRecord(node as Element, index, plainText, plainWords, candidates);
    if (tag.container || tag.name === 'img') {
      record._is__container = tag.container;
      record._is__unskippable =
        getAttribute(record.__node, parseOptions._unskippable_attribute) ===
        parseOptions._unskippable_attribute_value;
    }
    if (tag.name === 'a') {
      const address = linkAddress(record.__node);
      if (address) {
        record._is__link = true;
        record._is__link_skip = matchesHost(address, parseOptions._skip_link_from_domain);
        // A link nested in another must not take over, or leaving it would end the outer one too
        // early.
        if (!link) link = index;
        result._links.push(record);
      }
    } else if (tag.name === 'img') {
      classifyImage(record, component);
    }
    result.records.set(node, record);
    stack.push({ record, tag, children: shownChildren(node), next: 0 });
  };

  const leave = ({ record, tag }: Frame): void => {
    // Everything entered below the element has an index above `__index` and up to this one, so the
    // two numbers show whether one element lies within another.
    record.__last_index = index;
    if (link === record.__index) link = 0;
    if (!measuring) {
      if (tag.container && qualifies(record, component.language)) {
        record._is__candidate = true;
        candidates++;
        // Elements are left from the inside out, so inner candidates come before those around
        // them.
        result._candidates.push(record);
      } else if (record.__index === 1) {
        // A root that does not qualify still enters the list, marked as bad, so that a page with
        // hardly any text has a candidate.
        record._is__candidate = true;
        record._is__bad = true;
        result._candidates.push(record);
      }
    }
    const parent = stack[stack.length - 1] as Frame | undefined;
    if (parent) addChild(parent.record, record);
    else result.root = record;
  };

  enter(root);
  while (stack.length > 0) {
    const top = stack[stack.length - 1];
    const child = top.children[top.next++] as Node | undefined;
    if (child) {
      enter(child);
    } else {
      // The frame must be gone before `leave` looks for the parent, or the record would be added
      // to itself.
      stack.pop();
      leave(top);
    }
  }
  return result;
}
