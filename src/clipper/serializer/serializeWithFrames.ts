import { stripTags } from '../detect/measures';
import { addressOf, bodyOf, documentQuery, queryAll, setAttribute, textContent } from '../page/dom';
import type { FrameData } from './frameMarkup';
import { RuleIndex } from './RuleIndex';
import { serializeTree, type TreeContext } from './serializeTree';

/** Frames smaller than this are no part of what one reads. */
const leastSide = 50;

/** The document of a frame that shows a page of the same site; other frames are closed, or hold ads. */
function frameContext(frame: HTMLIFrameElement, context: TreeContext): TreeContext | undefined {
  if (!frame.getAttribute('src') && !frame.hasAttribute('srcdoc')) return;
  if (frame.offsetWidth < leastSide || frame.offsetHeight < leastSide) return;
  const { contentDocument, contentWindow } = frame;
  const body = contentDocument && bodyOf(contentDocument);
  if (!body || !contentWindow || !(textContent(body)?.trim() || queryAll(body, 'img').length > 0)) return;
  const base = documentQuery<HTMLBaseElement>(contentDocument, 'base');
  return {
    ...context,
    element: body,
    window: contentWindow,
    baseAddress: base?.href || addressOf(contentDocument),
    rules: new RuleIndex(contentDocument),
    frameData: undefined,
  };
}

const showsSomething = (markup: string): boolean =>
  markup.includes('<img') || stripTags(markup).trim() !== '';

/** Writes the clip markup of a tree together with what its frames show. */
export function* serializeWithFrames(context: TreeContext): Generator<void, string> {
  const frameData: FrameData = {};
  const marked: Element[] = [];
  for (const frame of queryAll(context.element, 'iframe')) {
    const inner = frameContext(frame as HTMLIFrameElement, context);
    if (!inner) continue;
    const id = `frame-${marked.length + 1}`;
    frameData[id] = yield* serializeWithFrames(inner);
    setAttribute(frame, 'data-vq_id', id);
    marked.push(frame);
  }
  try {
    const markup = yield* serializeTree({ ...context, frameData });
    if (showsSomething(markup)) return markup;
    // Until its scripts have run, all of a page may be hidden: then that is what the user wants to keep.
    return yield* serializeTree({ ...context, frameData, counters: new Map(), showHidden: true });
  } finally {
    for (const frame of marked) frame.removeAttribute('data-vq_id');
  }
}
