/*
 * Counts words, characters, paragraphs and lines of a document, at once or in slices between which
 * the page can work. Both ways add up the same counts per node and share two caches keyed by node,
 * so unchanged nodes are not walked again. The sliced way keeps its own stack, and a run number
 * lets a newer count stop an older one. The debounced function at the end uses it to bring the
 * character counter in the store up to date.
 */
import type { Node } from 'prosemirror-model';
import { getLogger } from '../../../common/log/loggers';
import { type TextCounts, wordLetter } from '../../../common/text/countedWords';
import { debounce } from '../../../common/timing/debounce';
import { isDevEnvironment } from '../../base/config/buildFlags';
import { updateCounter } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const log = getLogger('textCounts');

const nothing = (): TextCounts => ({
  words: 0,
  charsWithoutSpaces: 0,
  charsWithSpaces: 0,
  paragraphs: 0,
  lines: 0,
});

/**
 * Changes only its first argument. The second may be a cached object, which has to stay as it is.
 */
function add(sum: TextCounts, more: TextCounts): void {
  sum.words += more.words;
  sum.charsWithoutSpaces += more.charsWithoutSpaces;
  sum.charsWithSpaces += more.charsWithSpaces;
  sum.paragraphs += more.paragraphs;
  sum.lines += more.lines;
}

/**
 * Line feeds and tabs are among these, so in prose they don't count as characters.
 */
const isControl = (unit: number) =>
  unit < 0x20 || (unit >= 0x7f && unit <= 0x9f) || unit === 0x200b || unit === 0xfeff;
/** A word by itself. */
const isChinese = (unit: number) => unit >= 0x4e00 && unit <= 0x9fa5;
const letter = new RegExp(wordLetter, 'u');
/**
 * Takes a single UTF-16 unit. Plain letters, digits and the apostrophe are settled by range; the
 * expression is tried only above 0x7f.
 */
const isWordCharacter = (unit: number) =>
  (unit >= 0x30 && unit <= 0x39) ||
  (unit >= 0x41 && unit <= 0x5a) ||
  (unit >= 0x61 && unit <= 0x7a) ||
  unit === 0x27 ||
  (unit > 0x7f && !isChinese(unit) && letter.test(String.fromCharCode(unit)));
/**
 * In prose 0xfeff never gets here, being dropped as a control character; in a title it counts as a
 * space.
 */
const isSpace = (unit: number) =>
  unit === 0x20 ||
  (unit >= 0x09 && unit <= 0x0d) ||
  (unit >= 0xa0 &&
    (unit === 0xa0 ||
      unit === 0x1680 ||
      (unit >= 0x2000 && unit <= 0x200a) ||
      unit === 0x2028 ||
      unit === 0x2029 ||
      unit === 0x202f ||
      unit === 0x205f ||
      unit === 0x3000 ||
      unit === 0xfeff));

/** `isProse` text has lines, and control characters that don't count. */
function countString(text: string, counts: TextCounts, full: boolean, isProse: boolean): void {
  if (full && isProse) counts.lines++;
  let inWord = false;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    // Has to come before the next check, which skips the line feed: "a\nb" gives 2 lines and 2
    // characters.
    if (full && isProse && unit === 0x0a) counts.lines++;
    // Skipping leaves `inWord` alone, so an invisible character inside a word doesn't make two of
    // it.
    if (isProse && isControl(unit)) continue;
    counts.charsWithSpaces++;
    if (!full) continue;
    if (!isSpace(unit)) counts.charsWithoutSpaces++;
    const isWordPart = isWordCharacter(unit);
    // A Chinese character counts by itself, other words at their first letter. "你好ab" gives 1 + 1
    // + 1 = 3, as the "b" finds `inWord` already true.
    if (isChinese(unit) || (isWordPart && !inWord)) counts.words++;
    inWord = isWordPart;
  }
}

/**
 * What a node adds by itself, without its children.
 */
function ownCounts(node: Node, full: boolean): TextCounts {
  const counts = nothing();
  if (node.isText) countString(node.text!, counts, full, true);
  else if (node.type.name === 'p' && full) counts.paragraphs = 1;
  else if (node.type.name === 'codeblock') countString(titleOf(node), counts, full, false);
  return counts;
}

function titleOf(codeBlock: Node): string {
  // The `meta` attribute may be null and its title may be something other than text; both give no
  // title.
  const title = codeBlock.attrs.meta?.title;
  return typeof title === 'string' ? title : '';
}

/** Nodes never change and documents share them: after an edit only what changed is counted again. */
const fullCounts = new WeakMap<Node, TextCounts>();
/**
 * Kept apart because these counts have zeros in the other fields and must not be taken for full
 * ones.
 */
const characterCounts = new WeakMap<Node, TextCounts>();

const cacheFor = (full: boolean) => (full ? fullCounts : characterCounts);
/**
 * A full count can answer for characters too, but not the other way round.
 */
const known = (node: Node, full: boolean) =>
  full ? fullCounts.get(node) : (characterCounts.get(node) ?? fullCounts.get(node));

/**
 * The result may be the cached object itself, so callers must only read it.
 */
function countNode(node: Node, full: boolean): TextCounts {
  const cached = known(node, full);
  if (cached) return cached;
  const counts = ownCounts(node, full);
  for (const child of node.children) add(counts, countNode(child, full));
  cacheFor(full).set(node, counts);
  return counts;
}

/** With `full` false only `charsWithSpaces` is counted. */
export function countText(doc: Node, full = true): TextCounts {
  // The sum is a new object that no cache holds, so the caller may change it.
  const counts = nothing();
  for (const child of doc.children) add(counts, countNode(child, full));
  return counts;
}

/**
 * A node whose children are being counted: `childIndex` is the next child to visit, and `subtotal`
 * holds the node's own counts and those of the children done.
 */
interface Frame {
  node: Node;
  childIndex: number;
  subtotal: TextCounts;
  cacheable: boolean;
}

const stepsPerSlice = 200;
export const cancelled = { cancelled: true } as const;

let run = 0;
let isCancelled = false;

/** Stops the count that is going on; its promise is rejected with `{cancelled: true}`. */
export function cancelCountText(): void {
  // Takes effect when the count's next slice begins. Starting another count clears the flag again.
  isCancelled = true;
}

/** Counts in slices that leave the page free in between. A new count cancels the old one. */
export function lazyCountText(doc: Node, full = true): Promise<TextCounts> {
  isCancelled = false;
  // An older count compares its own number with `run`, so it stops even though the flag was just
  // cleared.
  const thisRun = ++run;
  const label = `lazyCountText-${thisRun}`;
  if (isDevEnvironment) console.time(label);
  // The document's frame isn't cached, as its subtotal is the result.
  const stack: Frame[] = [{ node: doc, childIndex: 0, subtotal: nothing(), cacheable: false }];

  /** The result, once the last frame is done. */
  const step = (): TextCounts | undefined => {
    // Each step either visits one child of the top frame or closes that frame. The stack replaces
    // recursion, so the work can pause between two steps.
    const frame = stack[stack.length - 1];
    if (frame.childIndex < frame.node.childCount) {
      const child = frame.node.child(frame.childIndex++);
      const cached = known(child, full);
      if (cached) add(frame.subtotal, cached);
      else stack.push({ node: child, childIndex: 0, subtotal: ownCounts(child, full), cacheable: true });
      return undefined;
    }
    stack.pop();
    // Stored only when all children are in; from then on the subtotal is shared and must not
    // change.
    if (frame.cacheable) cacheFor(full).set(frame.node, frame.subtotal);
    const above = stack.at(-1);
    if (!above) return frame.subtotal;
    add(above.subtotal, frame.subtotal);
    return undefined;
  };

  return new Promise((resolve, reject) => {
    const slice = () => {
      if (isCancelled || thisRun !== run) {
        reject(cancelled);
        return;
      }
      for (let i = 0; i < stepsPerSlice; i++) {
        // Undefined until the document's frame closes. An object is truthy even when its counts
        // are zero, so an empty document ends at the first step.
        const result = step();
        if (!result) continue;
        if (isDevEnvironment) console.timeEnd(label);
        resolve({ ...result });
        return;
      }
      setTimeout(slice);
    };
    // Even the first slice waits for a timer, so a call that is overtaken at once does no
    // counting.
    setTimeout(slice);
  });
}

/** Keeps the character counter under the note up to date, where it is shown. */
export const debouncedCountText = debounce(
  (doc: Node) => {
    // Looked up when the delay is over, as the counter may have been hidden meanwhile.
    if (!editorStore.getState().components.counter?.show) return;
    lazyCountText(doc, false).then(
      ({ charsWithSpaces }) => dispatchToStore(updateCounter(charsWithSpaces)),
      error => {
        // Giving way to a newer count is expected and isn't logged; it is recognised by being the
        // very same object.
        if (error !== cancelled) log.error('xxx---debouncedCountText-error', error);
      },
    );
  },
  500,
  { maxWait: 10_000 },
);
