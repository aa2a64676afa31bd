/*
 * Turns a shared element into a JSON string and builds a new element from such a string.
 * Describing walks down the tree and makes each text a list of runs with their marks; rebuilding
 * walks the JSON the same way, gathers runs into texts and fills each element before its parent
 * takes it.
 */
import { XmlElement, XmlText } from 'yjs';
import { isSharedChild, type SharedChild } from './sharedTypes';

/**
 * A shared element that the editor's schema lacks, as JSON. A `fallback` node carries it, so that the
 * element outlives being moved, copied and stored.
 */
interface ElementDescription {
  type: { name: string };
  attrs?: Record<string, unknown>;
  content: { content: (ElementDescription | RunDescription | RunDescription[])[] };
}

interface RunDescription {
  type: { name: 'text' };
  text: string;
  content: { content: [] };
  isText: true;
  marks: { type: string; attrs: unknown }[];
}

const runsOf = (text: XmlText): RunDescription[] =>
  text.toDelta().map(({ insert, attributes = {} }: { insert: unknown; attributes?: object }) => ({
    type: { name: 'text' },
    text: typeof insert === 'string' ? insert : '',
    content: { content: [] },
    isText: true,
    marks: Object.entries(attributes).map(([type, attrs]) => ({ type, attrs })),
  }));

function describe(element: XmlElement, isOuter: boolean): ElementDescription {
  const attrs = element.getAttributes();
  const children = element.toArray().filter(isSharedChild);
  const content = children.flatMap((child): ElementDescription['content']['content'] => {
    if (child instanceof XmlElement) return [describe(child, false)];
    const runs = runsOf(child);
    // Directly under the outermost element each text keeps a list of its own, so neighbouring
    // texts stay apart and an empty one survives as `[]`. Deeper down the runs lie loose: texts
    // "ab" and "cd" side by side come back as one text "abcd".
    return isOuter ? [runs] : runs;
  });
  return {
    type: { name: element.nodeName },
    ...(Object.keys(attrs).length && { attrs }),
    content: { content },
  };
}

export const describeElement = (element: XmlElement): string => JSON.stringify(describe(element, true));

function textFrom(runs: readonly RunDescription[]): XmlText {
  const text = new XmlText();
  text.applyDelta(
    runs.map(({ text: insert, marks = [] }) => ({
      insert,
      attributes: Object.fromEntries(marks.map(({ type, attrs }) => [type, attrs])),
    })),
  );
  return text;
}

function elementFrom({ type, attrs = {}, content }: ElementDescription): XmlElement {
  const element = new XmlElement(type.name);
  for (const [name, value] of Object.entries(attrs))
    if (value !== null && name !== 'ychange') element.setAttribute(name, value as string);
  const children: SharedChild[] = [];
  let runs: RunDescription[] = [];
  // Loose runs wait until something else follows them, and the last ones until the loop is over.
  // So run, run, element, run becomes text, element, text, in that order.
  const endRuns = () => {
    if (runs.length) children.push(textFrom(runs));
    runs = [];
  };
  for (const entry of content?.content ?? []) {
    if (Array.isArray(entry)) {
      endRuns();
      children.push(textFrom(entry));
    } else if ('isText' in entry && entry.isText) runs.push(entry);
    else {
      endRuns();
      children.push(elementFrom(entry as ElementDescription));
    }
  }
  endRuns();
  element.insert(0, children);
  return element;
}

/** The shared element that a description stands for; throws when the text is no description. */
export function elementOfDescription(description: string): XmlElement {
  const parsed: ElementDescription = JSON.parse(description);
  // Broken JSON has already thrown in the parser; this catches text that parses but has another
  // form, such as `null` or `[]`.
  if (typeof parsed?.type?.name !== 'string') throw new Error('no description of a shared element');
  return elementFrom(parsed);
}
