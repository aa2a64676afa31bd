import { Mark, type Node, type Schema } from 'prosemirror-model';
import type { XmlElement } from 'yjs';
import type { Attrs } from '../../base/schema/specTypes';
import { cleanMarkAttrs } from './cleanShared';

/** A text's comment marks travel as one attribute, which other clients of the service write too. */
export const commentsAttribute = 'tt';
const commentSign = 'comment|';
/** Until the comments say what has become of the thread. */
const unknownThread = 2;

export type Attributes = Attrs;

export const commentIdsIn = (attributes: Attributes): string[] => {
  const title: unknown = attributes[commentsAttribute]?.title;
  if (typeof title !== 'string' || !title.includes(commentSign)) return [];
  return title
    .split('&')
    .map(part => part.replace(commentSign, ''))
    .filter(Boolean);
};

/** What other clients know a comment by. */
export const sharedComments = (threads: readonly string[]): Attributes => ({
  [commentsAttribute]: {
    title: threads.map(id => `${commentSign}${id}`).join('&'),
    color: 'inherit',
    style: 'border: 0;',
  },
});

/** The formatting attributes of a text node's run. */
export function marksToSharedAttrs(marks: readonly Mark[]): Attributes {
  const attributes: Attributes = {};
  const threads: string[] = [];
  for (const { type, attrs } of marks) {
    if (type.name === 'comment') threads.push(attrs.id);
    else if (type.name !== 'ychange') attributes[type.name] = attrs;
  }
  return threads.length ? { ...attributes, ...sharedComments(threads) } : attributes;
}

/** The mark of a shared formatting attribute; nothing when this schema has no such mark. */
function markOf(schema: Schema, name: string, value: unknown): Mark | undefined {
  const type = schema.marks[name];
  if (!type || name === 'comment') return;
  try {
    const mark = type.create(cleanMarkAttrs(type, value));
    // What can't be drawn or saved must not reach the view.
    type.spec.toDOM?.(mark, true);
    type.spec.toVQML?.(mark);
    return mark;
  } catch {
    return;
  }
}

/** What is known of the threads whose marks stand on these text nodes. */
export const threadStatesOf = (nodes: readonly Node[]): Map<string, number> =>
  new Map(
    nodes.flatMap(({ marks }) =>
      marks
        .filter(({ type }) => type.name === 'comment')
        .map(({ attrs }) => [attrs.id, attrs.status] as const),
    ),
  );

export function marksFromShared(
  schema: Schema,
  attributes: Attributes = {},
  threads?: Map<string, number>,
): readonly Mark[] {
  const ids = commentIdsIn(attributes);
  const marks = ids.map(id => schema.marks.comment.create({ id, status: threads?.get(id) ?? unknownThread }));
  for (const [name, value] of Object.entries(attributes)) {
    if (name === commentsAttribute && ids.length) continue;
    const mark = markOf(schema, name, value);
    if (mark) marks.push(mark);
  }
  // Two pages can give one text marks that exclude each other.
  return marks.reduce((set, mark) => mark.addToSet(set), Mark.none);
}

/** What a run says that the editor doesn't show: that is other clients', and stays as it is. */
export function hiddenAttributes(schema: Schema, attributes: Attributes): Attributes | undefined {
  const hidden = Object.entries(attributes).filter(
    ([name, value]) => name !== commentsAttribute && !markOf(schema, name, value),
  );
  return hidden.length ? Object.fromEntries(hidden) : undefined;
}

/** The formats of an element in a line, such as the colour of a check box, are one of its attributes. */
export const formatsAttribute = 'marks';

export function formatsOfElement(node: Node): Attributes {
  const formats = node.isInline ? marksToSharedAttrs(node.marks) : {};
  return Object.keys(formats).length ? { [formatsAttribute]: formats } : {};
}

/** The same with some threads more; nothing where the element has them all. */
export function formatsWithThreads(element: XmlElement, threads: readonly string[]): Attributes | undefined {
  const { [formatsAttribute]: formats = {} }: Attributes = element.getAttributes();
  const known = commentIdsIn(formats);
  const all = [...new Set([...known, ...threads])];
  return all.length > known.length ? { ...formats, ...sharedComments(all) } : undefined;
}

export const sharedAttrsOf = (node: Node): Attributes => marksToSharedAttrs(node.marks);
