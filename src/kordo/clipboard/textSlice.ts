import { Fragment, type ResolvedPos, Slice } from 'prosemirror-model';
import { linesOf } from '../../common/text/linesOf';

/** Text just as it is: a paragraph for each line, or in a code block lines of its code. */
export function textSlice(text: string, { parent }: ResolvedPos): Slice {
  const { schema } = parent.type;
  const lines = linesOf(text);
  if (parent.type.name === 'codeblock') {
    // A picture has none.
    const code = lines.join('\n');
    return new Slice(Fragment.from(code ? schema.text(code) : null), 0, 0);
  }
  const paragraphs = lines.map(line => schema.nodes.p.create(null, line ? schema.text(line) : null));
  return new Slice(Fragment.from(paragraphs), 1, 1);
}
