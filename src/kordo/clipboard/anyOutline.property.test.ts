/** One text with lists, as each program writes it to the clipboard: each line stands in the note as it stood there. */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterAll, expect, test } from 'vitest';
import { createSchema } from '../base/schema/createSchema';
import { transformPastedHTML } from '../code/pastedCode';
import { ClipboardParser } from './ClipboardParser';
import { ClipboardSerializer } from './ClipboardSerializer';
import { clipboardPlugin } from './clipboardPlugin';
import { pasteCommand } from './paste/pasteCommand';

const schema = createSchema();
const view = new EditorView(document.body.appendChild(document.createElement('vq-note')), {
  state: EditorState.create({ schema }),
  clipboardParser: ClipboardParser.fromSchema(schema),
  clipboardSerializer: ClipboardSerializer.fromSchema(schema),
});
afterAll(() => view.destroy());

/**
 * One line of the text, both as `linesOf` expects it and as `found` reads it from the note. The
 * two are compared whole, so they must fill the fields alike.
 */
interface Line {
  /** The lists around it, the innermost last; none for other lines. */
  lists: ('ul' | 'ol')[];
  /**
   * Its place in the innermost list, counted from 1; 0 outside lists.
   */
  number: number;
  /**
   * 1 to 4 for the drawn headings, 0 for other lines.
   */
  heading: number;
  /**
   * The name of the mark on the text, or empty for none.
   */
  format: string;
  text: string;
}

/**
 * `item` fills four of six places, so about two lines in three belong to lists and nesting is
 * common.
 */
const drawn = fc.record({
  what: fc.constantFrom('item', 'item', 'item', 'item', 'line', 'heading'),
  kind: fc.constantFrom('ul' as const, 'ol' as const),
  level: fc.nat(3),
  format: fc.constantFrom('', '', 'bold', 'italic', 'strikethrough'),
});

/** A line goes one list deeper than the one above at most. */
function linesOf(drawings: { what: string; kind: 'ul' | 'ol'; level: number; format: string }[]): Line[] {
  // The lists that the next item can join, outermost first, with the items counted in each so far.
  let open: { kind: 'ul' | 'ol'; count: number }[] = [];
  return drawings.map(({ what, kind, level, format }, i) => {
    // The index makes each text unique, so a lost or moved line shows.
    const line = { lists: [], number: 0, heading: 0, format, text: `w${i}x` };
    if (what !== 'item') {
      // A line outside lists ends them, and the next list counts from 1 again.
      open = [];
      return { ...line, heading: what === 'heading' ? level + 1 : 0 };
    }
    // Drops lists deeper than the item. With two lists open, level 0 goes on counting in the
    // first, while level 3 keeps both and opens a third. The drawn kind matters only for a new
    // list; an item that joins an open one takes over its kind.
    open = open.slice(0, level + 1);
    // Another kind right below a list is one of its own.
    if (level >= open.length) open.push({ kind, count: 0 });
    // `slice` copies the array but not its entries, so the raised count is still there for the
    // next line.
    const own = open[open.length - 1];
    own.count++;
    return { ...line, lists: open.map(list => list.kind), number: own.count };
  });
}

/**
 * The keys here and in `tags` are the mark names that `found` reads from the note.
 */
const signs = { '': '', bold: '**', italic: '*', strikethrough: '~~' };
const tags = { '': 'span', bold: 'b', italic: 'i', strikethrough: 's' };
const inTag = ({ format, text }: Line) => {
  const tag = tags[format as 'bold'];
  return `<${tag}>${text}</${tag}>`;
};

/**
 * 1 gives `a`, 2 gives `b`; at most nine lines are drawn, so it never runs past `i`.
 */
const letter = (number: number) => String.fromCharCode(96 + number);

/** What each of them writes for a line. */
const programs: Record<string, { type: string; write: (lines: Line[]) => string }> = {
  markdown: {
    type: 'text/plain',
    write: lines =>
      lines
        .map(({ lists, number, heading, format, text }) => {
          // Each list around the innermost one indents by the width of its sign, three for `1. `
          // and two for `- `. A bullet inside a numbered list thus starts after three spaces.
          const indent = lists.slice(0, -1).map(kind => (kind === 'ol' ? '   ' : '  '));
          // Outside lists `at(-1)` is undefined and finds no sign, so `??` goes on to the heading
          // or to nothing.
          const sign =
            { ul: '- ', ol: `${number}. ` }[lists.at(-1)!] ?? (heading ? `${'#'.repeat(heading)} ` : '');
          const around = signs[format as 'bold'];
          return `${indent.join('')}${sign}${around}${text}${around}`;
        })
        .join('\n'),
  },
  'a word processor': {
    type: 'text/html',
    write: lines =>
      lines
        .map(line => {
          const { lists, number, heading } = line;
          if (heading) return `<h${heading}>${inTag(line)}<o:p></o:p></h${heading}>`;
          if (!lists.length) return `<p class=MsoNormal style='mso-x:y'>${inTag(line)}<o:p></o:p></p>`;
          // The sign changes with the depth: bullets begin with `o`, then `§`, then `·`, and
          // numbered lists alternate between `a.` at depth 1 and `1.` at depth 2.
          const sign =
            lists.at(-1) === 'ul'
              ? '·o§'[lists.length % 3]
              : [`${number}.`, `${letter(number)}.`][lists.length % 2];
          // No list elements here: the level stands in `mso-list`, and the kind shows only in the
          // sign. Depth 3 gives a margin of 1.5in and `level3`. The sign is ordinary text in a
          // span marked `Ignore` and must not arrive in the note's line.
          return (
            `<p class=MsoListParagraph style='margin-left:${lists.length / 2}in;mso-list:l0 level${lists.length} lfo1'><span lang=EN>` +
            `<span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span></span>${inTag(line)}<o:p></o:p></p>`
          );
        })
        .join('\n'),
  },
  slides: {
    type: 'text/html',
    write: lines =>
      lines
        .map(line => {
          const { lists, number, heading } = line;
          const tag = heading ? `h${heading}` : 'p';
          if (!lists.length) return `<${tag}>${inTag(line)}</${tag}>`;
          const [kind, sign] = lists.at(-1) === 'ul' ? ['bullet', '•'] : ['numbullet3', `${number}.`];
          // Depths 1, 2 and 3 give 0.25, 0.75 and 1.25 inches. No level is written out, so the
          // margin alone tells the depth.
          const margin = lists.length / 2 - 0.25;
          return (
            `<div style="margin-left:${margin}in;text-indent:-.25in;mso-line-break-override:none">` +
            `<span><span style="mso-special-format:${kind}">${sign}</span></span>${inTag(line)}</div>`
          );
        })
        .join('\n'),
  },
  'a browser': {
    type: 'text/html',
    write: lines => {
      // The lists whose tags are still unclosed, each with an open item in it.
      let open: string[] = [];
      // Writes the tags that lead from the open lists to those of the next line, then takes these
      // as open. From a bullet to a numbered list inside it that is `<ol><li>`, within the item
      // still open; on the way back it is `</li></ol>` and then `</li><li>`.
      const reach = (lists: string[]) => {
        let same = 0;
        while (same < open.length && open[same] === lists[same]) same++;
        const html = [...open.slice(same)]
          .reverse()
          .map(kind => `</li></${kind}>`)
          .join('');
        const opened = lists
          .slice(same)
          .map(kind => `<${kind}><li>`)
          .join('');
        // A list just opened has brought its first item, so only a line that goes on in an open
        // list needs a new one.
        const next = opened || !lists.length ? '' : '</li><li>';
        open = lists;
        return html + next + opened;
      };
      const html = lines.map(line => {
        const tag = line.heading ? `h${line.heading}` : 'p';
        return reach(line.lists) + (line.lists.length ? inTag(line) : `<${tag}>${inTag(line)}</${tag}>`);
      });
      // The last call closes what the final line left open.
      return html.join('') + reach([]);
    },
  },
};

/** The lines of the note. */
function found(doc: Node): Line[] {
  const lines: Line[] = [];
  doc.descendants((node, pos) => {
    // Drawn lines always have text, so empty blocks are passed over instead of counting as lines.
    if (!node.isTextblock || !node.childCount) return true;
    const $line = doc.resolve(pos);
    const around = Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1));
    const lists = around.map(({ type }) => type.name as 'ul').filter(name => /^[uo]l$/.test(name));
    // The position is right before the text block, so its parent is the item and one level further
    // up is the list. The item's own index is included, and the filter below leaves out children
    // that are no items, so the count starts at 1.
    const items = lists.length ? $line.node(-1).children.slice(0, $line.index(-1) + 1) : [];
    lines.push({
      lists,
      number: items.filter(({ type }) => type.name === 'li').length,
      heading: node.type.name === 'h' ? node.attrs.level : 0,
      format: node.firstChild!.marks.map(({ type }) => type.name).join(),
      text: node.textContent,
    });
    // A text block holds only inline content, so there is nothing to descend into.
    return false;
  });
  return lines;
}

test.each(Object.entries(programs))('what %s writes', (_, { type, write }) => {
  fc.assert(
    fc.property(fc.array(drawn, { minLength: 1, maxLength: 9, size: 'max' }), drawings => {
      const lines = linesOf(drawings);
      const plugins = [clipboardPlugin()];
      // A new state empties the note, so that no run sees the lines of the one before.
      view.updateState(EditorState.create({ schema, plugins }));
      view.setProps({ transformPastedHTML });
      // Read only after the update, since the command has to work on the new state.
      const { state } = view;
      const value = { values: [{ type, value: write(lines) }] };
      pasteCommand.execCommand!({ name: 'paste', value, state, dispatch: tr => view.dispatch(tr), view });
      view.state.doc.check();
      // Compares all lines at once: order, lists, numbers, headings, formats and texts must match,
      // and an extra line fails too.
      expect(found(view.state.doc)).toEqual(lines);
    }),
    { numRuns: 100 },
  );
});
